import { useRef } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../shared/error-text';
import { Send } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { composerDraftKey, guardSession, useComposerDraftsStore } from '../../foundation/stores';
import { Alert, FieldInput, IconButton } from '../../foundation/ui';
import { describeSendError } from '../../telegram/content';
import { sendThreadReply, useTelegramUpdate } from '../../telegram/data';
import { useMessageField } from '../composer';
import { isInThread } from './comments';
import styles from './DiscussionView.module.css';
import type { ChannelPost } from './useDiscussion';

const SEND_FAILURE = 'Your comment could not be sent.';

interface CommentFieldProps {
  post: ChannelPost;
  /** Undefined while loading; until then, nothing can be sent. */
  thread: Td.messageThreadInfo | undefined;
}

/** The text is stored with the drafts, under the post. It leaves the field at once, and returns if it is refused. */
export function CommentField({ post, thread }: CommentFieldProps) {
  const draftKey = composerDraftKey(post.chatId, `post-${post.messageId}`);
  const text = useComposerDraftsStore(({ drafts }) => drafts[draftKey]?.text ?? '');
  const setText = useComposerDraftsStore((state) => state.setText);

  const sending = useAsyncAction(
    async ({ chat_id, message_thread_id, messages }: Td.messageThreadInfo) => {
      const isSameSession = guardSession();
      const comment = text.trim();
      setText(draftKey, '');
      try {
        // An album is represented by its first picture.
        await sendThreadReply(chat_id, message_thread_id, comment, messages.at(-1)?.id ?? message_thread_id);
      } catch (error) {
        const writtenSince = useComposerDraftsStore.getState().drafts[draftKey]?.text;
        if (isSameSession()) setText(draftKey, [comment, writtenSince].filter(Boolean).join(' '));
        throw error;
      }
    },
    {
      describeError(error) {
        logFailure('Failed to send comment:', error);
        return describeSendError({ message: errorMessageOr(error, SEND_FAILURE) });
      },
    },
  );
  useTelegramUpdate('updateMessageSendFailed', thread ? { chatId: thread.chat_id } : null, ({ message }) => {
    if (thread && isInThread(message, thread)) sending.setError(SEND_FAILURE);
  });

  const field = useRef<HTMLInputElement>(null);
  useMessageField(field, () => field.current?.focus());

  const canSend = thread !== undefined && text.trim() !== '' && !sending.busy;
  const send = () => canSend && sending.run(thread);

  return (
    <div className={styles.footer}>
      {sending.error && <Alert severity="error">{sending.error}</Alert>}
      <div className={styles.inputRow}>
        <FieldInput
          ref={field}
          autoFocus
          fullWidth
          aria-label="Comment"
          data-text-id={`post ${post.messageId}`}
          placeholder="Comment..."
          value={text}
          onChange={(event) => setText(draftKey, event.target.value)}
          onKeyDown={({ key, shiftKey, nativeEvent }) => {
            if (key === 'Enter' && !shiftKey && !nativeEvent.isComposing) send();
          }}
        />
        <IconButton size="md" variant="gradient" aria-label="Send comment" disabled={!canSend} onClick={send}>
          <Send />
        </IconButton>
      </div>
    </div>
  );
}
