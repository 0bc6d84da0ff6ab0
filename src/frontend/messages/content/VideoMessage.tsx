/*
 * Shows a video with the browser's own controls, and its caption below. useVideoFile supplies the
 * address and the element's props; until the video can be played, VideoStatus covers the frame
 * with a download button, a loading sign or an error. Sound is shared with other players by turns:
 * a video takes its turn when it is heard and gives it up when it is muted or ends.
 */
import type { SyntheticEvent } from 'react';
import type * as Td from 'tdlib-types';
import { classNames } from '../../foundation/ui';
import { endTurn, takeTurn } from '../../telegram/media';
import { useDataStoragePrefs } from '../../telegram/preferences';
import { MessageBubble } from '../bubble';
import type { ContentProps } from './contentProps';
import styles from './media.module.css';
import { captionBubbleWidth, fitMediaBox, useDecodedMediaSize, VIDEO_FALLBACK_SIZE } from './mediaFrame';
import { ManualDownloadOverlay, MediaLoadingStatus, Placeholder, UnplayableVideo } from './mediaParts';
import { BodyText } from './textParts';
import { useVideoFile, type VideoFile } from './useVideoFile';

export function VideoMessage(props: ContentProps<'messageVideo'>) {
  const { video, caption } = props.content;
  // Autoplay and muted go together, because browsers tend to block a video that starts by itself
  // with sound. Without autoplay, only the metadata is preloaded.
  const { autoplayVideos } = useDataStoragePrefs();
  // The element's src is set to undefined below and given to a source child instead, which can
  // declare a type; with a src of its own, the video would ignore that child. The key makes a new
  // element when the address changes, since a changed source child does not make a video load
  // again.
  const media = useVideoFile(video.video, 'video');
  const { decodedSize, onVideoMetadata } = useDecodedMediaSize(media.url);
  // The announced size serves until the browser has read the real one from the metadata.
  const layout = fitMediaBox(decodedSize ?? video, VIDEO_FALLBACK_SIZE);
  const isBare = !caption?.text;

  return (
    <MessageBubble {...props} isBare={isBare} width={isBare ? undefined : captionBubbleWidth(layout)}>
      <div
        className={styles.frame}
        style={layout.style}
        data-video-width={layout.width}
        data-video-height={layout.height}
      >
        {!decodedSize && <Placeholder of={video.minithumbnail} />}
        {media.element && (
          <video
            key={media.url}
            {...media.element}
            src={undefined}
            className={classNames(styles.fill, !media.isLoaded && styles.hidden)}
            aria-label="Video"
            controls
            controlsList="nodownload"
            autoPlay={autoplayVideos}
            muted={autoplayVideos}
            preload={autoplayVideos ? 'auto' : 'metadata'}
            onLoadedMetadata={onVideoMetadata}
            onPlay={noteSound}
            onVolumeChange={noteSound}
            onEnded={({ currentTarget }) => endTurn(currentTarget)}
          >
            <source src={media.element.src} type={declaredType(video.mime_type)} />
          </video>
        )}
        <VideoStatus
          media={media}
          file={video.video}
          downloadLabel="Download video"
          loadingLabel="Loading Video..."
        />
      </div>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}

/** A video that is heard pauses other sounds, and goes on when its row is scrolled away. */
function noteSound({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>): void {
  // Runs on play and on volume changes, so muting during playback gives up the turn and unmuting
  // takes it again. Unmuting a paused video does neither.
  if (video.muted) endTurn(video);
  else if (!video.paused) takeTurn(video);
}

/** The browser refuses sources with an unknown type, although it can play many of them, such as QuickTime. */
function declaredType(mimeType: string): string {
  // canPlayType answers with an empty string for a type it rejects. Such a type, like a missing
  // one, is declared as 'video/mp4', and the browser then tries the source.
  return mimeType && document.createElement('video').canPlayType(mimeType) ? mimeType : 'video/mp4';
}

interface VideoStatusProps {
  media: VideoFile;
  file: Td.file;
  downloadLabel: string;
  loadingLabel: string;
}

/** Covers a video's frame while it cannot be played. */
export function VideoStatus({ media, file, downloadLabel, loadingLabel }: VideoStatusProps) {
  const progress = media.downloadProgress;
  // Checked first, so that an error is shown in place of the download button or the loading sign.
  if (media.hasError) return <UnplayableVideo file={file} />;
  if (!media.url && media.canDownload) {
    return (
      <ManualDownloadOverlay
        label={downloadLabel}
        size={file.size}
        progress={progress}
        onDownload={media.download}
      />
    );
  }
  // An address alone does not end the loading sign: the element must also have loaded.
  // VideoMessage keeps its video hidden for just as long.
  return media.url && media.isLoaded ? null : <MediaLoadingStatus label={loadingLabel} progress={progress} />;
}
