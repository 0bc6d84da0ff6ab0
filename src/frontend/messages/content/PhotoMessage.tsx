/*
 * Shows a photo in a frame that has its size before the file arrives, with the caption below. The
 * picture builds up in layers: a placeholder, the part loaded so far, then the full file. A click
 * enlarges the best source at hand. Without a caption the bubble is bare and the time lies over
 * the picture.
 */
import { useState } from 'react';
import { MessageBubble, TimeLine } from '../bubble';
import type { ContentProps } from './contentProps';
import styles from './media.module.css';
import {
  captionBubbleWidth,
  fitMediaBox,
  largestPhotoSize,
  minithumbnailUrl,
  PHOTO_FALLBACK_SIZE,
  useDecodedMediaSize,
  useMessageFile,
} from './mediaFrame';
import { FullSizeMediaDialog, ManualDownloadOverlay, MediaLoadingStatus, Placeholder } from './mediaParts';
import { BodyText } from './textParts';

export function PhotoMessage(props: ContentProps<'messagePhoto'>) {
  const { photo, caption } = props.content;
  const size = largestPhotoSize(photo.sizes);
  const { url, partUrl, canDownload, download, downloadProgress } = useMessageFile(size?.photo, 'photo');
  const { decodedSize, onImageLoad } = useDecodedMediaSize(url);
  const [isEnlarged, setEnlarged] = useState(false);

  // The size of the decoded file replaces the announced one as soon as it is known. A photo of
  // 4000 × 3000 gets a frame of 420 × 315; a size without area, such as 0 × 100, gets the fallback
  // of 320 × 240.
  const layout = fitMediaBox(decodedSize ?? size, PHOTO_FALLBACK_SIZE);
  // Can be missing if there is neither a file nor a miniature; a click then leaves the dialog
  // closed. It is worked out on each render, so a dialog opened on the miniature changes to the
  // file when that arrives.
  const source = url ?? minithumbnailUrl(photo.minithumbnail);
  // An empty caption counts as none. The bubble's own time and the overlay both depend on this
  // value, in opposite ways, so the time is not drawn twice.
  const isBare = !caption?.text;

  return (
    <MessageBubble
      {...props}
      quote={isBare ? undefined : props.quote}
      isBare={isBare}
      hideTimestamp={isBare}
      width={isBare ? undefined : captionBubbleWidth(layout)}
    >
      <div
        className={styles.frame}
        style={layout.style}
        data-photo-width={layout.width}
        data-photo-height={layout.height}
      >
        <button
          type="button"
          className={styles.fill}
          aria-label="View photo"
          onClick={() => setEnlarged(Boolean(source))}
        >
          {!decodedSize && <Placeholder of={photo.minithumbnail} />}
          {/* Without a text of its own, a part that cannot be read yet shows as nothing. */}
          {partUrl && <img className={styles.fill} src={partUrl} alt="" decoding="async" />}
          {url && (
            <img className={styles.fill} src={url} alt="Shared media" decoding="async" onLoad={onImageLoad} />
          )}
        </button>
        {!url &&
          !partUrl &&
          (canDownload ? (
            <ManualDownloadOverlay
              label="Download photo"
              size={size?.photo.size}
              progress={downloadProgress}
              onDownload={download}
            />
          ) : (
            <MediaLoadingStatus />
          ))}
        {isBare && <TimeLine {...props} place="overlay" />}
      </div>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
      {isEnlarged && source && <FullSizeMediaDialog src={source} onClose={() => setEnlarged(false)} />}
    </MessageBubble>
  );
}
