// Tells the main process which messages are on screen, so that Telegram marks them as viewed.
import type { MessageInterest } from '../../../../shared/telegram-conversations';

type Source = MessageInterest['source'];

interface Watch extends Omit<MessageInterest, 'messageIds'> {
  /** How many rows show each message, in the order in which the messages appeared. */
  ids: Map<number, number>;
}

/** The main process rejects a watch of more messages. */
const MAX_IDS_PER_WATCH = 1000;
/** Used instead of the next frame while the page is not being painted. */
const FLUSH_DELAY_MS = 50;

const visibleMessageWatches = new Map<string, Watch>();
const dirtyKeys = new Set<string>();
let cancelScheduledFlush: (() => void) | null = null;

const countReferences =
  (delta: 1 | -1) =>
  (chatId: number, source: Source, messageIds: readonly number[], forumTopicId?: number): void => {
    const key = `${chatId}:${source?._ ?? 'default'}:${forumTopicId ?? 'none'}`;
    let watch = visibleMessageWatches.get(key);
    if (!watch) {
      if (delta < 0) return;
      watch = { subscriptionId: crypto.randomUUID(), chatId, source, forumTopicId, ids: new Map() };
      visibleMessageWatches.set(key, watch);
    }
    for (const id of messageIds) {
      const count = (watch.ids.get(id) ?? 0) + delta;
      if (count > 0) watch.ids.set(id, count);
      else watch.ids.delete(id);
    }
    dirtyKeys.add(key);
    scheduleMessageWatchFlush();
  };

/** Adds a reference to each message; the main process is told in the next frame. */
export const watchVisibleMessages = countReferences(1);
/** Removes the references added by `watchVisibleMessages` with the same arguments. */
export const unwatchVisibleMessages = countReferences(-1);

function scheduleMessageWatchFlush(): void {
  if (cancelScheduledFlush) return;
  const frame = document.hidden ? null : requestAnimationFrame(flushMessageWatches);
  const timer = setTimeout(flushMessageWatches, FLUSH_DELAY_MS);
  cancelScheduledFlush = () => {
    if (frame !== null) cancelAnimationFrame(frame);
    clearTimeout(timer);
  };
}

/** Sends the complete current set of each changed watch. */
export function flushMessageWatches(): void {
  cancelScheduledFlush?.();
  cancelScheduledFlush = null;
  for (const key of dirtyKeys) {
    const watch = visibleMessageWatches.get(key);
    if (!watch) continue;
    if (watch.ids.size === 0) visibleMessageWatches.delete(key);
    send(watch).catch(() => {}); // the next change sends the whole set again
  }
  dirtyKeys.clear();
}

function send({ ids, ...interest }: Watch): Promise<void> {
  const view = window.zulvo.window;
  if (ids.size === 0) return view.unwatchMessages(interest.subscriptionId);
  return view.watchMessages({ ...interest, messageIds: [...ids.keys()].slice(-MAX_IDS_PER_WATCH) });
}
