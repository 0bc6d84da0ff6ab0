/*
 * Draws the pins that `usePinnedList` supplies as separate cards in a dialog, with placeholders
 * while they load and a notice if there are none. One menu manager surrounds all the cards, and
 * the reply callback goes both to it and to each row.
 */
import type * as Td from 'tdlib-types';
import { Pin } from '../../foundation/icons';
import { Dialog, EmptyState, SkeletonRows } from '../../foundation/ui';
import { MessageContextMenuManager } from '../actions';
import { type InlineKeyboardState, MessageRow } from '../row';
import styles from './PinnedMessages.module.css';
import { usePinnedList } from './usePinnedList';

interface PinnedMessagesProps {
  chat: Td.chat;
  /** Shows only the pinned messages of this forum topic. */
  messageThreadId?: number | null;
  onClose: () => void;
  /** Omit it where replying is not possible. */
  onReply?: (message: Td.message) => void;
  /**
   * Reaches only the menu manager, unlike `onReply`.
   */
  onEdit: (message: Td.message) => void;
  isBotChat?: boolean;
  inlineKeyboardState?: InlineKeyboardState;
}

/** The dialog of a chat's pinned messages. */
export function PinnedMessages({
  chat,
  messageThreadId,
  onClose,
  onReply,
  onEdit,
  isBotChat,
  inlineKeyboardState,
}: PinnedMessagesProps) {
  // Takes the id alone, so a chat object that merely has a newer last message causes no reload.
  // The topic filters what was loaded for the whole chat; null or 0 shows everything. A failed
  // load gives an empty list.
  const { pinned, loading } = usePinnedList(chat.id, messageThreadId);

  // The empty notice waits until loading ends, and also appears for a topic without pins in a chat
  // that has others.
  return (
    <Dialog isOpen flush tall size="lg" title="Pinned Messages" onClose={onClose}>
      <MessageContextMenuManager
        setSelectedReplyMessage={onReply}
        setEditingMessage={onEdit}
        isBotChat={isBotChat}
      >
        <div className={styles.body}>
          {loading && <SkeletonRows />}
          {!loading && pinned.length === 0 && (
            <EmptyState
              icon={<Pin size={28} />}
              title="No Pinned Messages"
              description="Messages pinned in this chat will appear here"
            />
          )}
          {pinned.map((message) => (
            <div key={message.id} className={styles.card}>
              <MessageRow
                initialMessage={message}
                isMyMessage={false}
                isRead
                chat={chat}
                place="alone"
                setSelectedReplyMessage={onReply}
                inlineKeyboardState={inlineKeyboardState}
              />
            </div>
          ))}
        </div>
      </MessageContextMenuManager>
    </Dialog>
  );
}
