/*
 * Identifies reactions by a key and changes one user's reaction on a message. `react` first takes
 * the user's old reaction out of the counts, then adds the new one, if any, and passes the
 * complete new list to `mail.interact`. The message's own reactions are not modified here.
 */
import type { Td } from '../td';
import type { Account } from '.';
import type { Chat } from './chats';

/** The emoji, or the id of the custom emoji, which identifies a reaction. */
export function reactionKey(type: Td.ReactionType | Td.ReactionType$Input | undefined): string | undefined {
  if (type?._ === 'reactionTypeEmoji') return type.emoji;
  // Converted to a string so that ids from requests and stored ones compare equal. Other kinds of
  // reaction have no key.
  return type?._ === 'reactionTypeCustomEmoji' ? String(type.custom_emoji_id) : undefined;
}

/** Replaces somebody's reaction, or removes it when no type is given. */
export function react(
  { mail, viewerId }: Account,
  chat: Chat,
  message: Td.message,
  { userId, type }: { userId: number; type: Td.ReactionType | null },
): void {
  const isMine = userId === viewerId;
  const sender: Td.MessageSender = { _: 'messageSenderUser', user_id: userId };
  const isSender = (other: Td.MessageSender) => other._ === 'messageSenderUser' && other.user_id === userId;
  const others = (message.interaction_info?.reactions?.reactions ?? [])
    .map((it): Td.messageReaction => {
      // The viewer's reaction is recognised by its flag, as their id may have dropped out of the
      // short list of recent senders.
      if (!(isMine ? it.is_chosen : it.recent_sender_ids.some(isSender))) return it;
      return {
        ...it,
        is_chosen: it.is_chosen && !isMine,
        used_sender_id: isMine ? undefined : it.used_sender_id,
        total_count: it.total_count - 1,
        recent_sender_ids: it.recent_sender_ids.filter((other) => !isSender(other)),
      };
    })
    .filter((it) => it.total_count > 0);
  const isSame = (it: Td.messageReaction) => reactionKey(it.type) === reactionKey(type ?? undefined);
  const known = others.find(isSame);
  // `known` no longer counts the user, so repeating a reaction keeps its total: 3 becomes 2 and
  // then 3 again.
  const added: Td.messageReaction | null = type && {
    _: 'messageReaction',
    type,
    total_count: (known?.total_count ?? 0) + 1,
    is_chosen: isMine || (known?.is_chosen ?? false),
    used_sender_id: isMine ? sender : known?.used_sender_id,
    recent_sender_ids: [sender, ...(known?.recent_sender_ids ?? [])].slice(0, 3),
  };
  // A known reaction keeps its place and a new one goes to the end. With null as type, just the
  // removal remains.
  mail.interact(chat, message, {
    reactions: {
      _: 'messageReactions',
      reactions: added
        ? known
          ? others.map((it) => (it === known ? added : it))
          : [...others, added]
        : others,
      are_tags: false,
      paid_reactors: [],
      can_get_added_reactions: chat.group?.kind !== 'channel',
    },
  });
}
