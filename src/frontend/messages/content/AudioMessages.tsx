import type * as Td from 'tdlib-types';
import { AudioPlayer } from '../../telegram/media';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';
import { useMessageFile } from './mediaFrame';
import { BodyText } from './textParts';
import { TranscribeButton, TranscriptionPanel, useVoiceTranscription } from './transcription';

/** The player keeps its room while the file comes, so that nothing jumps. */
const LOADING_LABEL = 'Loading Audio...';

/** What the player needs of a file, which it can begin to play before all of it has come. */
function useAudioSource(file: Td.file) {
  const { url, partUrl } = useMessageFile(file);
  const src = url ?? partUrl;
  return { src, isPartial: !url, loading: !src, timeSuffix: src ? undefined : LOADING_LABEL };
}

export function AudioMessage(props: ContentProps<'messageAudio'>) {
  const { audio, caption } = props.content;
  const source = useAudioSource(audio.audio);
  return (
    <MessageBubble {...props}>
      <div className={styles.player}>
        <AudioPlayer
          {...source}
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
  const source = useAudioSource(note.voice);
  const transcription = useVoiceTranscription(props.message, note.speech_recognition_result);
  return (
    <MessageBubble {...props}>
      <div className={styles.player}>
        <AudioPlayer {...source} duration={note.duration} waveformData={note.waveform} />
        <TranscribeButton {...transcription} />
      </div>
      <TranscriptionPanel {...transcription} />
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}
