/*
 * Shows an animation with its caption and decides how it plays. The file's state comes from
 * useVideoFile and is shared by the player and the status display. Player then picks one of three
 * forms: an image, a looping video, or, with automatic playing turned off, a video that plays once
 * and then waits for a click. A set shared by all bubbles remembers which files have had that one
 * run.
 */
import { useEffect, useRef, useState } from 'react';
import { Play } from '../../foundation/icons';
import { registerReset } from '../../foundation/stores';
import { playWhileInView } from '../../telegram/media';
import { useDataStoragePrefs } from '../../telegram/preferences';
import { MessageBubble } from '../bubble';
import type { ContentProps } from './contentProps';
import styles from './media.module.css';
import { captionBubbleWidth, fitMediaBox, VIDEO_FALLBACK_SIZE } from './mediaFrame';
import { Placeholder } from './mediaParts';
import { BodyText } from './textParts';
import { useVideoFile, type VideoFile } from './useVideoFile';
import { VideoStatus } from './VideoMessage';

const NO_VIDEO_SUPPORT = 'Your browser does not support the video tag.';

/** The files that have already played automatically. */
const seenAnimations = new Set<number>();
// Once the cache is reset, each file may play by itself one more time.
registerReset('cache', () => seenAnimations.clear());

export function AnimationMessage(props: ContentProps<'messageAnimation'>) {
  const { animation, caption } = props.content;
  const file = animation.animation;
  // The element can exist before isLoaded is set; until then the placeholder is rendered along
  // with the player.
  const media = useVideoFile(file, 'animation');
  const layout = fitMediaBox(animation, VIDEO_FALLBACK_SIZE);

  return (
    <MessageBubble {...props} width={captionBubbleWidth(layout)}>
      <div className={styles.frame} style={layout.style}>
        {!media.isLoaded && <Placeholder of={animation.minithumbnail} />}
        {media.element && <Player media={media} fileId={file.id} mimeType={animation.mime_type} />}
        <VideoStatus
          media={media}
          file={file}
          downloadLabel="Download GIF"
          loadingLabel="Loading Animation..."
        />
      </div>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}

interface PlayerProps {
  media: VideoFile;
  fileId: number;
  mimeType: string;
}

function Player({ media, fileId, mimeType }: PlayerProps) {
  const { autoplayGifs } = useDataStoragePrefs();
  // Telegram's animations are videos, but the user's own may still be a GIF file.
  if (mimeType?.startsWith('image/')) {
    // Only the source is taken from the element's props, which are meant for a video, so the load
    // and error handlers are attached by hand. They report to the same media state. A missing MIME
    // type counts as video.
    return (
      <img
        src={media.element?.src}
        className={styles.fill}
        alt="GIF"
        onLoad={media.handleLoadedData}
        onError={media.handleError}
      />
    );
  }
  // The key remounts the player when the file changes; without it, the new file would inherit the
  // wasSeen and isResting of the old one.
  if (!autoplayGifs) return <PlayedOnce key={fileId} fileId={fileId} media={media} />;
  return (
    <video
      {...media.element}
      ref={playWhileInView}
      className={styles.fill}
      aria-label="GIF"
      autoPlay
      loop
      muted
    >
      {NO_VIDEO_SUPPORT}
    </video>
  );
}

/** Plays automatically the first time it is shown, and afterwards only on request. */
function PlayedOnce({ fileId, media }: { fileId: number; media: VideoFile }) {
  const video = useRef<HTMLVideoElement>(null);
  // Read once, before the effect below adds the file. If it were read on each render, the first
  // re-render would find the file in the set and take autoPlay away from the running video.
  const [wasSeen] = useState(() => seenAnimations.has(fileId));
  // A file seen earlier starts at rest, with the play button over it.
  const [isResting, setResting] = useState(wasSeen);
  // The void matters: Set.add returns the set, and React expects an effect to return a cleanup
  // function or nothing.
  useEffect(() => void seenAnimations.add(fileId), [fileId]);

  function replay() {
    if (!video.current) return;
    setResting(false);
    video.current.currentTime = 0;
    // The browser may refuse to play; the button then comes back so that the user can try again.
    video.current.play().catch(() => setResting(true));
  }

  return (
    <>
      <video
        {...media.element}
        ref={video}
        className={styles.fill}
        aria-label="GIF"
        autoPlay={!wasSeen}
        muted
        preload="auto"
        onEnded={() => setResting(true)}
      >
        {NO_VIDEO_SUPPORT}
      </video>
      {isResting && media.isLoaded && (
        <button type="button" className={styles.cover} aria-label="Play GIF" onClick={replay}>
          <span className={styles.playBadge}>
            <Play size={22} />
          </span>
        </button>
      )}
    </>
  );
}
