import { AudioPlayer } from '../../telegram/media';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';
import { useMessageFile } from './mediaFrame';
import { BodyText } from './textParts';
import { TranscribeButton, TranscriptionPanel, useVoiceTranscription } from './transcription';

/** The player keeps its room while the file comes, so that nothing jumps. */
const LOADING_LABEL = 'Loading Audio...';

export function AudioMessage(props: ContentProps<'messageAudio'>) {
  const { audio, caption } = props.content;
  const { url } = useMessageFile(audio.audio);
  return (
    <MessageBubble {...props}>
      <div className={styles.player}>
        <AudioPlayer
          src={url}
          loading={!url}
          timeSuffix={url ? undefined : LOADING_LABEL}
          duration={audio.duration}
          title={audio.title || undefined}
          performer={audio.performer || undefined}
        />
      </div>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}

export function VoiceNoteMessage(props: ContentProps<'messageVoiceNote'>) {
  const { voice_note: note, caption } = props.content;
  const { url } = useMessageFile(note.voice);
  const transcription = useVoiceTranscription(props.message, note.speech_recognition_result);
  return (
    <MessageBubble {...props}>
      <div className={styles.player}>
        <AudioPlayer
          src={url}
          loading={!url}
          timeSuffix={url ? undefined : LOADING_LABEL}
          duration={note.duration}
          waveformData={note.waveform}
        />
        <TranscribeButton {...transcription} />
      </div>
      <TranscriptionPanel {...transcription} />
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}
