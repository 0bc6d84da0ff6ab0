import { classNames } from '../../foundation/ui';
import styles from './ReplyPreviewStrip.module.css';

interface ReplyPreviewStripProps {
  senderName: string;
  messagePreview: string;
  /** Read out instead of the two lines, which say only by their layout that they are a quotation. */
  spokenAs?: string;
  imageUrl?: string | null;
  /** Reserves the thumbnail's space before its URL is known. */
  hasImageSlot?: boolean;
  /** The colour of the accent bar and of the name. */
  senderColor?: string;
  /** Makes the strip a button. */
  onClick?: () => void;
  fullWidth?: boolean;
}

const DEFAULT_SENDER_COLOR = '#6ab7ff';

/** A two-line preview of another message. */
export function ReplyPreviewStrip(props: ReplyPreviewStripProps) {
  const {
    senderName,
    messagePreview,
    spokenAs,
    imageUrl,
    hasImageSlot,
    senderColor = DEFAULT_SENDER_COLOR,
    onClick,
  } = props;
  const Frame = onClick ? 'button' : 'div';
  return (
    <Frame
      {...(onClick ? { type: 'button' } : spokenAs && { role: 'group' })}
      aria-label={spokenAs}
      data-testid="reply-message-preview"
      className={classNames(styles.strip, props.fullWidth && styles.fullWidth)}
      style={{ color: senderColor }}
      onClick={onClick}
    >
      <span className={styles.lines}>
        <span className={styles.name}>{senderName}</span>
        <span className={styles.preview} dir="auto">
          {messagePreview}
        </span>
      </span>
      {(imageUrl || hasImageSlot) && (
        <span data-testid="reply-thumbnail-slot" className={styles.slot}>
          {imageUrl && <img src={imageUrl} alt="Reply thumbnail" draggable={false} />}
        </span>
      )}
    </Frame>
  );
}
