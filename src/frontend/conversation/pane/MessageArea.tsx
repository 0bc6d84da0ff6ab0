/*
 * Shows the messages of the open chat or topic, with a placeholder instead of the list while there
 * is nothing to list. The history supplies messages, loading state and error, and the forum
 * decides which incoming messages belong to this view. New messages are passed on to be spoken,
 * and one the user has just sent brings the newest row into view. The list reports whether it is
 * at the bottom and fills a ref with its scroll function, which the scroll button uses.
 */
import { useMemo, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { ArrowDown, Message, Warning } from '../../foundation/icons';
import { Button, classNames, EmptyState, IconButton, Spinner } from '../../foundation/ui';
import type { ChatMessagesState } from '../../messages/history';
import { MessageList, useSpokenMessages } from '../../messages/list';
import { messageForumTopicId, useTelegramUpdate } from '../../telegram/data';
import type { ReplyMarkupController } from '../bots';
import { type Forum, topicName } from '../topics';
import styles from './pane.module.css';
import { useScopedState } from './useScopedState';

interface MessageAreaProps {
  history: ChatMessagesState;
  forum: Forum;
  /** Identifies the chat and topic. */
  resetKey: string;
  inlineKeyboard: ReplyMarkupController['inlineKeyboard'];
  /** Absent where the user may not write. */
  onReply?(message: Td.message): void;
  onJumpToMessage(message: Td.message): void;
  onAvatarClick(user: Td.user): void;
  onMentionClick(userId: number): void;
}

/** The messages, or the reason why there are none yet, and the button that scrolls to the newest. */
export function MessageArea({ history, forum, resetKey, inlineKeyboard, ...clicks }: MessageAreaProps) {
  const { chat, messages, isMessageHistoryLoading: isLoading, messageHistoryError: error } = history;
  // Counts as true again as soon as the key changes, so a topic left while scrolled up does not
  // bring its scroll button into the next one.
  const [isAtBottom, setIsAtBottom] = useScopedState(resetKey, true);
  const scrollToBottomRef = useRef<(() => void) | null>(null);
  const retry = () => void history.retry();
  const showNewest = () => {
    void history.goToLatest();
    // Read from the ref rather than from the rendered isJumped, because this also runs from an
    // animation frame, when the rendered value may be old.
    if (!history.isJumpedRef.current) scrollToBottomRef.current?.();
  };

  const speak = useSpokenMessages();
  useTelegramUpdate('updateNewMessage', { chatId: forum.chatId }, ({ message }) => {
    // Only an outgoing message that is still pending moves the view; incoming messages leave the
    // reader's place alone.
    const isJustSent = message.is_outgoing && message.sending_state?._ === 'messageSendingStatePending';
    const isListed =
      forum.selectedThreadId === null || messageForumTopicId(message) === forum.selectedThreadId;
    if (!isListed) return;
    speak(message);
    // The list contains the new row in the next frame.
    if (isJustSent) requestAnimationFrame(showNewest);
  });

  // Topic names and the click that selects a topic are passed on only here, where messages of
  // several topics are mixed.
  const isAllView = forum.isForum && forum.selectedThreadId === null;
  const topicNames = useMemo(
    () => new Map(forum.topics.map((topic) => [Number(topic.messageThreadId), topicName(topic)])),
    [forum.topics],
  );

  // Tested before the loading case, so a failure that left no chat shows the error and not an
  // endless spinner. With messages present, the same error appears as a pill over the list.
  if (messages.length === 0 && error) {
    return (
      <div className={styles.placeholder}>
        <EmptyState tone="error" icon={<Warning />} title="Couldn't load this topic" description={error}>
          <Button variant="secondary" onClick={retry}>
            Retry
          </Button>
        </EmptyState>
      </div>
    );
  }
  // A missing chat counts as loading even if no request is running, since the list below needs the
  // chat.
  if (!chat || (messages.length === 0 && isLoading)) {
    return (
      <div className={styles.placeholder}>
        <p className={styles.loading}>
          <Spinner size={16} />
          Loading messages...
        </p>
      </div>
    );
  }

  return (
    <div className={styles.messages}>
      <MessageList
        {...clicks}
        history={history}
        chat={chat}
        inlineKeyboardState={inlineKeyboard}
        onAtBottomChange={setIsAtBottom}
        scrollToBottomRef={scrollToBottomRef}
        forumTopicMap={isAllView ? topicNames : undefined}
        onSelectTopic={isAllView ? forum.selectTopic : undefined}
      />
      {messages.length === 0 && (
        <EmptyState className={styles.empty} icon={<Message />} title="No messages yet" />
      )}
      {error && (
        <p className={styles.pill} role="alert">
          Couldn't load remaining messages.
          <button type="button" onClick={retry}>
            Retry
          </button>
        </p>
      )}
      {isLoading && !error && (
        <p className={classNames(styles.pill, styles.loading)} role="status">
          Loading messages…
        </p>
      )}
      {(!isAtBottom || history.isJumped) && (
        <IconButton size="sm" className={styles.toBottom} aria-label="Scroll to bottom" onClick={showNewest}>
          <ArrowDown />
        </IconButton>
      )}
    </div>
  );
}
