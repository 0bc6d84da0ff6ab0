import { memo, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { usePersistentViewActive } from '../../foundation/ui';
import { useChatMessages } from '../../messages/history';
import { messageForumTopicId } from '../../telegram/data';
import { useForum } from '../topics';
import { ChatAreaUI } from './ChatAreaUI';
import styles from './pane.module.css';
import { useActiveChatReporter } from './useActiveChatReporter';
import { useTopicMessageJump } from './useTopicMessageJump';

interface ChatConversationPaneProps {
  chatId: number;
  /** The chat as the chat list has it; shown until the history has loaded it. */
  initialChat?: Td.chat | null;
  /** Shows a back button, for layouts in which the pane covers the list. */
  onBack?: () => void;
}

/** Loads the open chat, its topics and its history. Fills a flex container. */
export const ChatConversationPane = memo(function ChatConversationPane({
  chatId,
  initialChat = null,
  onBack,
}: ChatConversationPaneProps) {
  const containerRef = useRef<HTMLDivElement>(null);
  useActiveChatReporter(chatId, containerRef);

  const forum = useForum(chatId);
  const history = useChatMessages(chatId, forum.selectedThreadId, initialChat, usePersistentViewActive());
  const viewInTopic = useTopicMessageJump(forum, history.jumpToMessage);

  function jumpToMessage(message: Td.message) {
    const isInOtherTopic =
      forum.selectedThreadId !== null &&
      message.chat_id === chatId &&
      messageForumTopicId(message) !== forum.selectedThreadId;
    if (isInOtherTopic) viewInTopic(message);
    else void history.jumpToMessage(message);
  }

  return (
    <div ref={containerRef} className={styles.container}>
      <ChatAreaUI
        history={history}
        forum={forum}
        onViewInTopic={viewInTopic}
        onJumpToMessage={jumpToMessage}
        onBack={onBack}
      />
    </div>
  );
});
