/*
 * Shows one pinned message of a chat or topic at a time, with buttons that step through the list
 * and a counter. The list comes from a hook and can shrink at any time, so the chosen place is
 * limited to its length on every render. With no pins, nothing is rendered.
 */
import { memo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { ChevronLeft, ChevronRight, Pin } from '../../foundation/icons';
import { IconButton } from '../../foundation/ui';
import { usePinnedList } from '../../messages/pinned';
import { contentWording, messageTextOrCaption, pollPreviewText } from '../../telegram/content';
import { useResolvedSenderName } from '../../telegram/media';
import styles from './PinBar.module.css';

interface PinBarProps {
  chatId: number;
  /** Shows only the pins of this forum topic. */
  messageThreadId: number | null;
  onClick(): void;
}

export const PinBar = memo(function PinBar({ chatId, messageThreadId, onClick }: PinBarProps) {
  const { pinned: pins } = usePinnedList(chatId, messageThreadId);
  // Counted from 1, as displayed; the array index is one less.
  const [chosenPosition, setPosition] = useState(1);
  // With place 3 chosen and only 2 pins left, this gives 2. An empty list gives 0, so the lookup
  // at index -1 finds nothing and the bar disappears.
  const position = Math.min(chosenPosition, pins.length);
  const current = pins[position - 1];
  // Called before the early return, because hooks must run in the same order on every render.
  // Messages sent by a chat pass null.
  const senderName = useResolvedSenderName(
    current?.sender_id._ === 'messageSenderUser' ? current.sender_id : null,
  );
  if (!current) return null;

  return (
    <div className={styles.bar}>
      <button type="button" className={styles.message} title="Pinned messages" onClick={onClick}>
        <Pin size={16} className={styles.pin} />
        {senderName && <bdi className={styles.sender}>{senderName}</bdi>}
        <span aria-hidden="true">🔥</span>
        <bdi className={styles.preview}>{pinPreview(current)}</bdi>
        <span className={styles.counter}>
          {position} out of {pins.length}
        </span>
      </button>
      <IconButton
        size="sm"
        aria-label="Previous pinned message"
        disabled={position <= 1}
        onClick={() => setPosition(position - 1)}
      >
        <ChevronLeft />
      </IconButton>
      <IconButton
        size="sm"
        aria-label="Next pinned message"
        disabled={position >= pins.length}
        onClick={() => setPosition(position + 1)}
      >
        <ChevronRight />
      </IconButton>
    </div>
  );
});

/**
 * Polls have their own wording. A message with neither text nor caption falls back to a
 * description of its content.
 */
function pinPreview(message: Td.message): string {
  if (message.content._ === 'messagePoll') return pollPreviewText(message.content.poll);
  return messageTextOrCaption(message) || contentWording(message.content, 'reply');
}
