import { isRecord } from '../../shared/records';
import { chatListKeyOf } from './chat-lists';
import { idText, type Loose, type Td, typeName } from './td';

/** Updates that write a chat's last message as an event: they keep their place, and nothing is merged across them. */
const messageEvents = new Set(['updateNewMessage', 'updateMessageSendSucceeded', 'updateMessageSendFailed']);

/** The updates of one batch as they are applied: in Telegram's order, without those that later ones make pointless. */
export function orderUpdatesForFlush(updates: readonly unknown[]): unknown[] {
  const stretches: unknown[][] = [];
  let run: unknown[] = [];
  for (const update of updates) {
    const kind = typeName(update);
    if (!kind || !messageEvents.has(kind)) {
      run.push(update);
      continue;
    }
    stretches.push(coalesceChatUpdates(run), [update]);
    run = [];
  }
  stretches.push(coalesceChatUpdates(run));
  return stretches.flat();
}

/**
 * Drops updates without a kind, and every update whose whole effect a later one of the run overwrites. What is left
 * keeps its order: moving updates past each other could let an older one win.
 */
function coalesceChatUpdates(run: readonly unknown[]): unknown[] {
  const kept: unknown[] = [];
  const overwritten = new Set<string>();
  for (let index = run.length - 1; index >= 0; index--) {
    const update = run[index];
    const kind = typeName(update);
    if (!kind) continue;
    const { writes = [], overwrites = writes } = (isRecord(update) && effects[kind]?.(update)) || {};
    if (writes.length > 0 && writes.every((value) => overwritten.has(value))) continue;
    for (const value of overwrites) overwritten.add(value);
    kept.push(update);
  }
  return kept.reverse();
}

/** The stored values that an update sets, by name, and those of them that it sets whatever they were before. */
interface Effect {
  writes: string[];
  overwrites?: string[];
}

/** The updates that come often enough to be worth merging; the others are all applied. */
const effects: Record<string, ((update: Record<string, unknown>) => Effect | null) | undefined> = {
  updateChatTitle: ({ chat_id }) => ofChat(chat_id, (chat) => [`${chat} title`]),
  updateChatLastMessage: (update) =>
    ofChat(update.chat_id, (chat) => [
      ...('last_message' in update ? [`${chat} last message`] : []),
      ...positionsOf(chat, update.positions),
    ]),
  updateChatPosition: ({ chat_id, position }) =>
    ofChat(chat_id, (chat) => positionsOf(chat, position ? [position] : [])),
  updateChatRemovedFromList: ({ chat_id, chat_list }) =>
    ofChat(chat_id, (chat) => positionsOf(chat, [{ list: chat_list }])),
  updateChatDraftMessage: ({ chat_id, positions }) => {
    const effect = ofChat(chat_id, (chat) => [`${chat} draft`, ...positionsOf(chat, positions)]);
    // Its positions leave the stored hydration generation as it was, so they do not stand in for earlier ones.
    return effect && { ...effect, overwrites: effect.writes.slice(0, 1) };
  },
  updateChatFolders: ({ chat_folders }) => (chat_folders ? { writes: ['folders'] } : null),
  updateUserStatus: ({ user_id }) => ({ writes: [`user ${user_id} status`] }),
};

function ofChat(chatId: unknown, writesOf: (chat: string) => string[]): Effect | null {
  const id = idText(chatId);
  return id ? { writes: writesOf(`chat ${id}`) } : null;
}

function positionsOf(chat: string, positions: unknown): string[] {
  if (!Array.isArray(positions)) return [];
  return positions.flatMap((position: Loose<Td.chatPosition>) => {
    const list = chatListKeyOf(position.list);
    return list ? [`${chat} in ${list}`] : [];
  });
}
