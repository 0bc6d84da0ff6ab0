import type { ShellContents, Undo } from '../../platform/shell';

interface Watch<Interest> {
  contents: ShellContents;
  subscriptionId: string;
  interest: Interest;
  revision: number;
  /** The last snapshot that was pushed, as text, so that only changes travel. */
  pushed: string | null;
}

/**
 * What windows have asked to be kept informed of. A watch is named by its window and the subscription id that the
 * window chose; it ends with `unwatch`, with the window, or with a reload, after which its id is lost.
 */
export class WatchRegistry<Interest> {
  private readonly watches = new Map<string, Watch<Interest>>();
  private readonly windows = new Map<number, Undo[]>();

  constructor(private readonly onReleased: (interest: Interest) => void = () => {}) {}

  get size(): number {
    return this.watches.size;
  }

  /** Starts or replaces a watch, and returns its key. */
  watch(contents: ShellContents, subscriptionId: string, interest: Interest): string {
    const key = watchKey(contents, subscriptionId);
    const previous = this.watches.get(key);
    this.watches.set(key, {
      contents,
      subscriptionId,
      interest,
      revision: previous?.revision ?? 0,
      pushed: null,
    });
    if (previous) this.onReleased(previous.interest);
    if (!this.windows.has(contents.id)) {
      const release = () => this.releaseWindow(contents.id);
      this.windows.set(contents.id, [contents.on('destroyed', release), contents.on('navigated', release)]);
    }
    return key;
  }

  unwatch(contents: ShellContents, subscriptionId: string): void {
    this.release(watchKey(contents, subscriptionId));
  }

  get(contents: ShellContents, subscriptionId: string): Interest | undefined {
    return this.watches.get(watchKey(contents, subscriptionId))?.interest;
  }

  /** The watches with their keys. */
  *entries(): IterableIterator<[key: string, interest: Interest]> {
    for (const [key, watch] of this.watches) yield [key, watch.interest];
  }

  /** Sends a snapshot to the window of a watch when it differs from the last one sent; its `revision` rises. */
  push(key: string, channel: string, snapshot: object): boolean {
    const watch = this.watches.get(key);
    if (!watch || watch.contents.isDestroyed()) return false;
    const text = JSON.stringify(snapshot);
    if (text === watch.pushed) return false;
    watch.pushed = text;
    watch.revision += 1;
    const { subscriptionId, revision } = watch;
    watch.contents.send(channel, { subscriptionId, snapshot: { ...snapshot, revision } });
    return true;
  }

  /** Ends every watch, as when the account changes. */
  clear(): void {
    for (const key of [...this.watches.keys()]) this.release(key);
    for (const contentsId of [...this.windows.keys()]) this.releaseWindow(contentsId);
  }

  private releaseWindow(contentsId: number): void {
    for (const stopListening of this.windows.get(contentsId) ?? []) stopListening();
    this.windows.delete(contentsId);
    for (const [key, watch] of [...this.watches]) if (watch.contents.id === contentsId) this.release(key);
  }

  private release(key: string): void {
    const watch = this.watches.get(key);
    if (!watch) return;
    this.watches.delete(key);
    this.onReleased(watch.interest);
  }
}

function watchKey(contents: ShellContents, subscriptionId: string): string {
  return `${contents.id}:${subscriptionId}`;
}
