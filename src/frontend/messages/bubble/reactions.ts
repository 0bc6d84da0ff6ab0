/*
 * Reads the reactions stored in a message and sends the user's changes to them. Nothing in the
 * message is altered here.
 */
import type * as Td from 'tdlib-types';
import { logFailureAs } from '../../foundation/observability';
import { invokeAddMessageReaction, invokeRemoveMessageReaction } from '../../telegram/data';

export const reactionsOf = (message: Td.message) => message.interaction_info?.reactions?.reactions ?? [];

export const hasReactions = (message: Td.message) => reactionsOf(message).length > 0;

/**
 * The prefix keeps the kinds apart, so the keys suit a React list: a custom emoji with id 12 gives
 * "custom:12". All paid reactions share one key.
 */
export function reactionTypeKey(type: Td.ReactionType): string {
  if (type._ === 'reactionTypeEmoji') return `emoji:${type.emoji}`;
  return type._ === 'reactionTypeCustomEmoji' ? `custom:${type.custom_emoji_id}` : 'paid';
}

export function chosenEmojiReactions(message: Td.message): Set<string> {
  return new Set(
    reactionsOf(message).flatMap(({ type, is_chosen }) =>
      is_chosen && type._ === 'reactionTypeEmoji' ? [type.emoji] : [],
    ),
  );
}

/** The display changes only with Telegram's update. */
export function toggleReaction(message: Td.message, type: Td.ReactionType, isChosen: boolean): void {
  // isChosen is the state before the click, so true means remove.
  const send = isChosen ? invokeRemoveMessageReaction : invokeAddMessageReaction;
  send(message.chat_id, message.id, type).catch(logFailureAs('Failed to toggle reaction:'));
}
