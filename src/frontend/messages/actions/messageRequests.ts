// Requests about several messages at once. An upgraded group's history combines two chats: each gets its own.
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { sliceInto } from '../../../shared/slices';
import type { ForwardDestination, MessagingForwardResult } from '../../../shared/telegram-conversations';
import { logFailure } from '../../foundation/observability';
import { sortMessagesById } from '../../telegram/content';
import {
  invokeDeleteMessages,
  invokeGetMessageAvailableReactions,
  invokeOrThrow,
  type MessageRef,
} from '../../telegram/data';
import { mayDelete } from './messageActionList';

const MAX_QUICK_REACTIONS = 48;
/** The most messages that Telegram forwards in one request. */
const MAX_FORWARDED_MESSAGES = 100;

/** Undefined on a failure, which disables nothing: Telegram checks again when the action is requested. */
export function readProperties({ chat_id, id }: MessageRef): Promise<Td.messageProperties | undefined> {
  return invokeOrThrow('getMessageProperties', { chat_id, message_id: id }).catch(() => undefined);
}

/** The emoji allowed as reactions to the message, the likeliest first; undefined on a failure. */
export async function readQuickReactions({ chat_id, id }: MessageRef): Promise<string[] | undefined> {
  const available = await invokeGetMessageAvailableReactions(chat_id, id).catch(() => undefined);
  if (!available) return undefined;
  const emoji = [available.top_reactions, available.recent_reactions, available.popular_reactions]
    .flatMap((list) => list ?? [])
    .flatMap(({ type }) => (type._ === 'reactionTypeEmoji' ? [type.emoji] : []));
  return [...new Set(emoji)].slice(0, MAX_QUICK_REACTIONS);
}

function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => unknown): [Item, ...Item[]][] {
  const groups = new Map<unknown, [Item, ...Item[]]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups.values()];
}

export interface Deletion extends MessageRef {
  /** Deletes the message for everybody. */
  revoke: boolean;
}

/** The messages that may be deleted, each with whether that is for everybody. */
export async function planDeletion(messages: readonly Td.message[]): Promise<Deletion[]> {
  const plans = messages.map(async (message) => {
    const properties = message.sending_state ? undefined : await readProperties(message);
    if (properties && !mayDelete(properties)) return [];
    const revoke = properties?.can_be_deleted_for_all_users ?? message.is_outgoing;
    return [{ chat_id: message.chat_id, id: message.id, revoke }];
  });
  return (await Promise.all(plans)).flat();
}

export async function deleteMessages(deletions: readonly Deletion[]): Promise<void> {
  for (const group of groupBy(deletions, ({ chat_id, revoke }) => `${chat_id}:${revoke}`)) {
    const ids = group.map(({ id }) => id);
    await invokeDeleteMessages(group[0].chat_id, ids, group[0].revoke);
  }
}

export interface Forwarding {
  /** The destinations that did not receive all of the messages. */
  failed: ForwardDestination[];
  /** The number of messages that arrived anywhere. */
  arrivedCount: number;
  /** The messages that a destination lacks although it has received the ones before them. */
  rest: Td.message[];
}

/** Forwards the messages in order; a destination that refuses some of them gets no later ones. */
export async function forwardMessages(
  messages: readonly Td.message[],
  destinations: ForwardDestination[],
): Promise<Forwarding> {
  const chats = groupBy(sortMessagesById(messages), ({ chat_id }) => chat_id);
  const batches = chats.flatMap((chat) => sliceInto(chat, MAX_FORWARDED_MESSAGES));
  const failed = new Set<ForwardDestination>();
  let open = destinations;
  let arrivedCount = 0;
  let rest: Td.message[] = [];
  for (const [index, batch] of batches.entries()) {
    const outcomes = await forwardBatch(batch, open);
    const arrived = outcomes.map((outcome) =>
      outcome.error === null ? batch.length : (outcome.arrivedCount ?? 0),
    );
    for (const [place, count] of arrived.entries()) if (count < batch.length) failed.add(open[place]!);
    arrivedCount += Math.max(...arrived);
    const hasRefusal = arrived.includes(0);
    if (hasRefusal && index > 0 && rest.length === 0) rest = batches.slice(index).flat();
    open = open.filter((_, place) => arrived[place] !== 0);
    if (open.length === 0) break;
  }
  return { failed: [...failed], arrivedCount, rest };
}

async function forwardBatch(
  batch: readonly Td.message[],
  destinations: ForwardDestination[],
): Promise<MessagingForwardResult['outcomes']> {
  try {
    const { outcomes } = await window.zulvo.messaging.forward({
      requestId: crypto.randomUUID(),
      destinations,
      fromChatId: batch[0]!.chat_id,
      messageIds: batch.map(({ id }) => id),
    });
    return outcomes;
  } catch (error) {
    logFailure('Failed to forward message', error);
    return destinations.map((destination) => ({ ...destination, error: errorMessage(error) }));
  }
}
