/*
 * Draws a message's reactions as a row of toggle buttons. The list is read from the message on
 * every render and no choice is held here: a click hands the message, the type and the current
 * state to toggleReaction, and a chip looks different only once a changed message is passed in.
 */
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { CustomEmoji } from '../../telegram/media';
import styles from './ReactionChips.module.css';
import { reactionsOf, reactionTypeKey, toggleReaction } from './reactions';
import { senderKey } from './senders';

const GLYPH_PX = 16;
const UNKNOWN_GLYPH = '❔';

/** The reactions to a message; renders nothing if there are none. */
export function ReactionChips({ message }: { message: Td.message }) {
  const reactions = reactionsOf(message);
  if (reactions.length === 0) return null;
  return (
    <div className={styles.reactions}>
      {reactions.map((reaction) => (
        <ReactionChip key={reactionTypeKey(reaction.type)} message={message} reaction={reaction} />
      ))}
    </div>
  );
}

/**
 * A paid reaction is shown but a click on it does nothing. It is marked with aria-disabled and not
 * with disabled, so the button can still take the keyboard focus. A count of 0 is left out, and so
 * is an empty list of senders.
 */
function ReactionChip({ message, reaction }: { message: Td.message; reaction: Td.messageReaction }) {
  const { type, is_chosen: isChosen, total_count: count, recent_sender_ids: senders = [] } = reaction;
  const isPaid = type._ === 'reactionTypePaid';
  return (
    <button
      type="button"
      className={styles.chip}
      aria-pressed={isChosen}
      aria-disabled={isPaid || undefined}
      onClick={() => !isPaid && toggleReaction(message, type, isChosen)}
    >
      <span className={styles.glyph}>{glyphOf(type)}</span>
      {count > 0 && <span>{count}</span>}
      {senders.length > 0 && (
        <span className={styles.senders} aria-hidden="true">
          {senders.map((sender) => (
            <AvatarTelegram
              key={senderKey(sender)}
              size={GLYPH_PX}
              {...(sender._ === 'messageSenderUser'
                ? { user_id: sender.user_id }
                : { chat_id: sender.chat_id })}
            />
          ))}
        </span>
      )}
    </button>
  );
}

function glyphOf(type: Td.ReactionType) {
  if (type._ === 'reactionTypeCustomEmoji') {
    return (
      <CustomEmoji customEmojiId={String(type.custom_emoji_id)} size={GLYPH_PX} fallback={UNKNOWN_GLYPH} />
    );
  }
  // Custom emoji have returned above, so what is left is paid or plain; an empty plain emoji also
  // gets the unknown glyph.
  return type._ === 'reactionTypePaid' ? '⭐' : type.emoji || UNKNOWN_GLYPH;
}
