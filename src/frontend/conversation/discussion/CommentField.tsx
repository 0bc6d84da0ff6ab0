/*
 * Lets the user write and send comments on one channel post. The words live in a draft found by
 * chat and post, and the input only mirrors that store: a change dispatches `typed`, a send
 * dispatches `taken`, and the answer leads to `confirmed` or `refused` with the same id. A failure
 * reaches the alert either from the rejected request or from a later update about the message.
 */
import { useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { errorMessageOr } from '../../../shared/error-text';
import { Send } from '../../foundation/icons';
import { logFailure } from '../../foundation/observability';
import { guardSession } from '../../foundation/stores';
import { Alert, FieldInput, IconButton } from '../../foundation/ui';
import { describeSendError, plainFormattedText } from '../../telegram/content';
import { sendThreadReply, useTelegramUpdate } from '../../telegram/data';
import { draftOf, NotSentBar, useMessageField, useShownDraft } from '../composer';
import { isInThread } from './comments';
import styles from './DiscussionView.module.css';
import type { ChannelPost } from './useDiscussion';

const SEND_FAILURE = 'Your comment could not be sent.';

interface CommentFieldProps {
  post: ChannelPost;
  /** Undefined while loading; until then, nothing can be sent. */
  thread: Td.messageThreadInfo | undefined;
}

/** The text is a draft of its own. A comment leaves the field at once, and returns if it is refused. */
export function CommentField({ post, thread }: CommentFieldProps) {
  const draft = draftOf({ id: post.chatId }, `post-${post.messageId}`);
  useShownDraft(draft);
  // The field has one line, and would drop the line feed before words that were put back.
  const text = useStore(draft.state, ({ content }) => content.text.replaceAll('\n', ' '));
  const [error, setError] = useState<string | null>(null);
  // Covers a message that fails after `sendThreadReply` has resolved, when the catch block in
  // `send` can no longer see it. The chat filter also lets through other threads of the same
  // group, so the thread is checked as well.
  useTelegramUpdate('updateMessageSendFailed', thread ? { chatId: thread.chat_id } : null, ({ message }) => {
    if (thread && isInThread(message, thread)) setError(SEND_FAILURE);
  });

  const field = useRef<HTMLInputElement>(null);
  useMessageField(field, () => field.current?.focus(), draft);

  // Enter does not pass through the disabled button, so `send` tests this again. Text of spaces
  // alone counts as empty.
  const canSend = thread !== undefined && text.trim() !== '';
  // Nothing blocks a second call while the first one waits, so each comment has its own id to
  // settle. `text` is the value of the render that called this, and clearing the field does not
  // change it.
  async function send() {
    if (!canSend) return;
    const { chat_id, message_thread_id, messages } = thread;
    // Taken before the first await, so that the catch block can tell whether the session changed
    // in the meantime.
    const isSameSession = guardSession();
    const id = crypto.randomUUID();
    setError(null);
    draft.dispatch({ type: 'taken', id, files: [] });
    try {
      // An album is represented by its first picture.
      const repliedId = messages.at(-1)?.id ?? message_thread_id;
      await sendThreadReply(chat_id, message_thread_id, text.trim(), repliedId);
      draft.dispatch({ type: 'confirmed', id });
    } catch (refusal) {
      logFailure('Failed to send comment:', refusal);
      await draft.awaitTypingOn();
      // Checked after the wait above, because the session can change during that too. A refusal
      // from an earlier session must neither alter the draft nor show an error.
      if (!isSameSession()) return;
      draft.dispatch({ type: 'refused', id });
      setError(describeSendError({ message: errorMessageOr(refusal, SEND_FAILURE) }));
    }
  }

  return (
    <div className={styles.footer}>
      <NotSentBar draft={draft} />
      {error && <Alert severity="error">{error}</Alert>}
      <div className={styles.inputRow}>
        <FieldInput
          ref={field}
          autoFocus
          fullWidth
          aria-label="Comment"
          data-text-id={`post ${post.messageId}`}
          placeholder="Comment..."
          value={text}
          onChange={({ target }) =>
            draft.dispatch({ type: 'typed', content: plainFormattedText(target.value) })
          }
          onKeyDown={({ key, shiftKey, nativeEvent }) => {
            // An Enter that confirms an input method's composition must not send the unfinished
            // text.
            if (key === 'Enter' && !shiftKey && !nativeEvent.isComposing) void send();
          }}
        />
        <IconButton
          size="md"
          variant="gradient"
          aria-label="Send comment"
          disabled={!canSend}
          onClick={() => void send()}
        >
          <Send />
        </IconButton>
      </div>
    </div>
  );
}
