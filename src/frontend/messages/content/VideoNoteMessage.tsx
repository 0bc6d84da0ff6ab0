/*
 * Plays a round video message with its own play button, slider and transcription. The video
 * element holds the real state: the controls act on it through a ref, and its events write
 * isPlaying and progress back for drawing. VideoStatus covers the circle while the video cannot be
 * played, and the controls are disabled until there is an element.
 */
import { useRef, useState } from 'react';
import { formatMediaDuration } from '../../foundation/format';
import { Pause, Play } from '../../foundation/icons';
import { classNames, IconButton, Slider } from '../../foundation/ui';
import { endTurn, playVideo, takeTurn } from '../../telegram/media';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';
import mediaStyles from './media.module.css';
import { PlayerGroup } from './mediaParts';
import { TranscribeButton, TranscriptionPanel, useVoiceTranscription } from './transcription';
import { useVideoFile } from './useVideoFile';
import { VideoStatus } from './VideoMessage';

export function VideoNoteMessage(props: ContentProps<'messageVideoNote'>) {
  const { message, content } = props;
  const note = content.video_note;
  const media = useVideoFile(note.video, 'video');
  const transcription = useVoiceTranscription(message, note.speech_recognition_result);
  // Null while there is no element, which is why togglePlay and seek check it.
  const video = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  // A share from 0 to 1, not seconds: 15 seconds into a minute is 0.25. The slider's spoken value
  // multiplies it by the duration given in the message, while seek uses the element's own.
  const [progress, setProgress] = useState(0);

  // Leaves isPlaying alone, as onPlay and onPause set it. A pause that comes from elsewhere, such
  // as another sound taking its turn, therefore changes the button too. Without an element neither
  // branch does anything.
  function togglePlay() {
    if (video.current?.paused) playVideo(video.current);
    else video.current?.pause();
  }

  function seek(share: number) {
    // The duration is NaN until the metadata has been read, and assigning a time that is not
    // finite would throw.
    if (!video.current || !Number.isFinite(video.current.duration)) return;
    video.current.currentTime = share * video.current.duration;
    // Moves the slider at once, without waiting for the next time update. A share of 0.25 in a
    // video of 40 seconds jumps to second 10.
    setProgress(share);
  }

  return (
    <MessageBubble {...props} isBare>
      <div className={styles.videoNote}>
        <div className={mediaStyles.circle}>
          {media.element && (
            <video
              {...media.element}
              ref={video}
              className={classNames(mediaStyles.fill, mediaStyles.crop)}
              onClick={togglePlay}
              onPlay={({ currentTarget }) => {
                // Taken on the play event and not in togglePlay, so that it holds for any way in
                // which playback starts.
                takeTurn(currentTarget);
                setPlaying(true);
              }}
              onEnded={({ currentTarget }) => endTurn(currentTarget)}
              onPause={() => setPlaying(false)}
              onTimeUpdate={({ currentTarget: { currentTime, duration } }) =>
                duration > 0 && setProgress(currentTime / duration)
              }
            />
          )}
          <VideoStatus
            media={media}
            file={note.video}
            downloadLabel="Download video message"
            loadingLabel="Loading…"
          />
        </div>
        <PlayerGroup kind="Video message" duration={note.duration} className={styles.noteControls}>
          <IconButton
            size="sm"
            aria-label={isPlaying ? 'Pause' : 'Play'}
            disabled={!media.element}
            onClick={togglePlay}
          >
            {isPlaying ? <Pause size={16} /> : <Play size={16} />}
          </IconButton>
          <Slider
            aria-label="Position"
            min={0}
            max={1}
            step={0.001}
            value={progress}
            aria-valuetext={formatMediaDuration(progress * note.duration)}
            disabled={!media.element}
            onChange={seek}
          />
          {formatMediaDuration(note.duration)}
          <TranscribeButton {...transcription} />
        </PlayerGroup>
        <TranscriptionPanel {...transcription} />
      </div>
    </MessageBubble>
  );
}
