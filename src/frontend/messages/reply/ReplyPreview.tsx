import type * as Td from 'tdlib-types';
import { cachedSenderName, getCachedSenderUser, resolveSenderName } from '../../foundation/avatars';
import { useAnnouncement, useFollow } from '../../foundation/kit';
import { contentWording } from '../../telegram/content';
import { onProjectionChange } from '../../telegram/data';
import { mediaFileRef, useCompleteFileUrl } from '../../telegram/media';
import { useSenderColor } from '../bubble';
import { ReplyPreviewStrip } from './ReplyPreviewStrip';

interface ReplyPreviewProps {
  /** Null or undefined while it loads. */
  replyMessage: Td.message | null | undefined;
  /** The message can't be loaded. */
  isMissing?: boolean;
  onJumpToMessage?: (message: Td.message) => void;
  fullWidth?: boolean;
  /** Has a screen reader say what is quoted, once it is known. */
  isAnnounced?: boolean;
}

/** Whoever listens wants the answer, and does not see the quotation cut to one line. */
const LONG_QUOTE = /^(.{80}).+$/su;

/** The message that another one replies to. */
export function ReplyPreview(props: ReplyPreviewProps) {
  const { replyMessage, isMissing, onJumpToMessage, fullWidth, isAnnounced } = props;
  const sender = replyMessage?.sender_id;
  const senderName = useLiveSenderName(sender);
  const user = sender?._ === 'messageSenderUser' ? getCachedSenderUser(sender.user_id) : undefined;
  const senderColor = useSenderColor(user, sender);
  const content = replyMessage?.content;
  const smallest = content?._ === 'messagePhoto' ? content.photo.sizes[0] : undefined;
  const imageUrl = useCompleteFileUrl(mediaFileRef(smallest?.photo));

  const preview = contentWording(content, 'reply');
  const spoken = senderName && `In reply to ${senderName}: “${preview.replace(LONG_QUOTE, '$1…')}”`;
  useAnnouncement(isAnnounced ? spoken : null);

  if (!replyMessage) {
    const text = isMissing ? 'Message unavailable' : 'Loading reply...';
    return <ReplyPreviewStrip senderName="Reply" messagePreview={text} fullWidth={fullWidth} />;
  }
  return (
    <ReplyPreviewStrip
      senderName={senderName ?? 'Unknown sender'}
      messagePreview={preview}
      spokenAs={spoken}
      imageUrl={imageUrl}
      hasImageSlot={smallest !== undefined}
      senderColor={senderColor}
      fullWidth={fullWidth}
      onClick={onJumpToMessage && (() => onJumpToMessage(replyMessage))}
    />
  );
}

/** First the cached name, then the current one, which is updated when the sender is renamed. */
function useLiveSenderName(sender: Td.MessageSender | undefined): string | undefined {
  const interest =
    sender?._ === 'messageSenderUser' ? { usersChanged: sender.user_id } : { chatsChanged: sender?.chat_id };
  const { value } = useFollow(sender && JSON.stringify(sender), {
    subscribe: ({ refresh }) => onProjectionChange(interest, refresh),
    read: () => resolveSenderName(sender),
  });
  return value ?? cachedSenderName(sender);
}
