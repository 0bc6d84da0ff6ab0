// Runs in the browser: rows that subscribe like those of the chat list, over the real bridge.
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { exposeBridge } from '../../src/core/bridge/bridge';
import {
  useOnlineStatus,
  useProjectionChange,
  useTelegramFile,
  useTelegramUpdate,
  useTypingIndicator,
} from '../../src/frontend/telegram/data';

export interface UpdateCost {
  /** The time to deliver 20,000 updates, each with its change set, to their listeners, in milliseconds. */
  deliveryMs: number;
  /** The time of one update with the render of its row, in milliseconds. */
  redrawMs: number;
  /** How often the rows of other chats were notified or rendered. */
  othersDisturbed: number;
}

declare global {
  interface Window {
    measureUpdateCost(rowCount: number): UpdateCost;
  }
}

const DELIVERIES = 20_000;
const REDRAWS = 2000;
const CHAT_ID = 1;

const channels = new Map<string, (event: unknown, payload: unknown) => void>();
exposeBridge({
  invoke: async () => null,
  send: () => {},
  on: (channel, listener) => void channels.set(channel, listener),
  removeListener: (channel) => void channels.delete(channel),
  pathForFile: async () => '',
  privateMemoryKb: async () => 0,
});

/** How often each chat's row was notified or rendered. */
let activity: number[] = [];

function Row({ chatId }: { chatId: number }) {
  const [unreadCount, setUnreadCount] = useState(0);
  const count = () => {
    activity[chatId] = (activity[chatId] ?? 0) + 1;
  };
  count();
  useTelegramUpdate('updateChatReadInbox', { chatId }, (update) => setUnreadCount(update.unread_count));
  useTelegramUpdate('updateNewMessage', { chatId }, count);
  useProjectionChange({ chatsChanged: chatId }, count);
  const typing = useTypingIndicator(chatId);
  const { statusText } = useOnlineStatus({ type: { _: 'chatTypePrivate', user_id: chatId } });
  const { url } = useTelegramFile(chatId);
  return <li title={url ?? statusText}>{typing ?? unreadCount}</li>;
}

function timeRounds(rounds: number, work: (round: number) => void): number {
  const begin = performance.now();
  for (let round = 1; round <= rounds; round += 1) work(round);
  return performance.now() - begin;
}

window.measureUpdateCost = (rowCount) => {
  const list = document.body.appendChild(document.createElement('ul'));
  const root = createRoot(list);
  const chatIds = Array.from({ length: rowCount }, (_, index) => CHAT_ID + index);
  flushSync(() => root.render(chatIds.map((chatId) => <Row key={chatId} chatId={chatId} />)));
  activity = [];

  const emit = (channel: string, payload: object) => channels.get(channel)?.({}, payload);
  const deliveryMs = timeRounds(DELIVERIES, (id) => {
    emit('tdlib-update', { _: 'updateNewMessage', message: { id, chat_id: CHAT_ID } });
    emit('td:changed', { chatsChanged: [String(CHAT_ID)], listsChanged: ['main'], usersChanged: [] });
  });
  const redrawsMs = timeRounds(REDRAWS, (count) =>
    flushSync(() =>
      emit('tdlib-update', { _: 'updateChatReadInbox', chat_id: CHAT_ID, unread_count: count }),
    ),
  );
  if (activity[CHAT_ID] !== 2 * DELIVERIES + REDRAWS) throw new Error('The row missed some of its updates');

  root.unmount();
  list.remove();
  const othersDisturbed = activity.slice(CHAT_ID + 1).reduce((sum, count) => sum + count, 0);
  return { deliveryMs, redrawMs: redrawsMs / REDRAWS, othersDisturbed };
};
