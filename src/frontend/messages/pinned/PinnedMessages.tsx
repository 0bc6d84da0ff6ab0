import type * as Td from 'tdlib-types';
import { Close, Pin } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { EmptyState, IconButton, SkeletonRows } from '../../foundation/ui';
import { fetchPinnedMessages, messageForumTopicId, onTelegramUpdate } from '../../telegram/data';
import { MessageContextMenuManager } from '../actions';
import { applyUpdate } from '../history';
import { MessageRow } from '../row';
import styles from './PinnedMessages.module.css';

export interface PinnedMessagesProps {
  chat: Td.chat;
  /** Shows only the pins of this forum topic. */
  messageThreadId?: number | null;
  onClose?: () => void;
  onReply: (message: Td.message) => void;
  onEdit: (message: Td.message) => void;
  isBotChat?: boolean;
}

async function loadPinnedMessages(chatId: number): Promise<readonly Td.message[]> {
  try {
    return await fetchPinnedMessages(chatId);
  } catch (error) {
    logFailure('PinnedMessages: loadPinnedMessages failed', error);
    return [];
  }
}

export function PinnedMessages({
  chat,
  messageThreadId,
  onClose,
  onReply,
  onEdit,
  isBotChat,
}: PinnedMessagesProps) {
  // Edits and reactions are followed by the rows themselves.
  const { value: pinned = [], loading } = useFollow<readonly Td.message[]>(chat.id, {
    subscribe: ({ refresh, patch }) =>
      onTelegramUpdate(['updateMessageIsPinned', 'updateDeleteMessages'], { chatId: chat.id }, (update) =>
        update._ === 'updateMessageIsPinned' ? refresh() : patch((held) => applyUpdate(held, update, false)),
      ),
    read: () => loadPinnedMessages(chat.id),
  });
  const shown = messageThreadId
    ? pinned.filter((message) => messageForumTopicId(message) === messageThreadId)
    : pinned;

  return (
    <section className={styles.panel}>
      <header className={styles.header}>
        <h2>Pinned Messages</h2>
        {onClose && (
          <IconButton size="sm" aria-label="Close" onClick={onClose}>
            <Close size={20} />
          </IconButton>
        )}
      </header>
      <MessageContextMenuManager
        setSelectedReplyMessage={onReply}
        setEditingMessage={onEdit}
        isBotChat={isBotChat}
      >
        <div className={styles.body}>
          {loading && <SkeletonRows />}
          {!loading && shown.length === 0 && (
            <EmptyState
              icon={<Pin size={28} />}
              title="No Pinned Messages"
              description="Messages pinned in this chat will appear here"
            />
          )}
          {shown.map((message) => (
            <div key={message.id} className={styles.card}>
              <MessageRow
                initialMessage={message}
                isMyMessage={false}
                isRead
                chat={chat}
                setSelectedReplyMessage={onReply}
              />
            </div>
          ))}
        </div>
      </MessageContextMenuManager>
    </section>
  );
}
