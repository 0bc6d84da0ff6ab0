import { WatchRegistry } from '../../../core/ipc';
import type { ShellContents } from '../../../platform/shell';
import type { DbChangedEvent } from '../../../shared/events';

/** Ends each watch when its window is closed or its page is reloaded. */
export class WindowWatches {
  private readonly registry: WatchRegistry<string>;

  constructor(unwatch: (key: string) => void) {
    this.registry = new WatchRegistry(unwatch);
  }

  keyOf(page: ShellContents, subscriptionId: string): string {
    return `${page.id}:${subscriptionId}`;
  }

  /** Returns the key of the new watch, and the function that pushes a snapshot to its page. */
  open(page: ShellContents, subscriptionId: string, channel: string) {
    const key = this.keyOf(page, subscriptionId);
    this.registry.watch(page, subscriptionId, key);
    const send = (snapshot: object) => {
      if (!page.isDestroyed()) page.send(channel, { subscriptionId, snapshot });
    };
    return { key, send };
  }

  close(page: ShellContents, subscriptionId: string): void {
    this.registry.unwatch(page, subscriptionId);
  }

  clear(): void {
    this.registry.clear();
  }
}

/** An event that names no table may have changed any. */
export function touchesAny({ tables }: DbChangedEvent, watched: ReadonlySet<string>): boolean {
  return tables.length === 0 || tables.some((table) => watched.has(table));
}
