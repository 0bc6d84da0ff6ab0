/*
 * Shows music files and voice messages in the same player, each with its caption. useAudioSource
 * turns the state of the file into the player's props, so both kinds load and start alike. Voice
 * messages add a transcription, whose button and panel are fed from one hook call.
 */
import type * as Td from 'tdlib-types';
import type { TelegramFileOptions } from '../../foundation/avatars';
import { logFailureAs } from '../../foundation/observability';
import { AudioPlayer } from '../../telegram/media';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';
import { useMessageFile } from './mediaFrame';
import { PlayerGroup } from './mediaParts';
import { BodyText } from './textParts';
import { TranscribeButton, TranscriptionPanel, useVoiceTranscription } from './transcription';

/** The player keeps its size while the file loads, so that nothing moves. */
const LOADING_LABEL = 'Loading Audio...';

/** The player's props for a file, which can start playing before it is complete. */
function useAudioSource(file: Td.file, mode: TelegramFileOptions['mode']) {
  // The complete file is preferred, and the part loaded so far serves until it is there. isPartial
  // follows from the missing complete URL, so it is also true when there is no source at all.
  const { url, partUrl, canDownload, download } = useMessageFile(file, mode);
  const src = url ?? partUrl;
  // A file that still waits to be downloaded does not count as loading: the player stays usable
  // and asks for the file through onRequestSource.
  const isLoading = !src && !canDownload;
  return {
    src,
    isPartial: !url,
    loading: isLoading,
    timeSuffix: isLoading ? LOADING_LABEL : undefined,
    // A failed download is logged here, as the player gets no promise to wait for.
    onRequestSource: () => void download().catch(logFailureAs('Failed to download media:')),
  };
}

/**
 * Empty titles and performers are filtered out, so the group's label has no stray comma; the
 * player gets undefined in their place.
 */
export function AudioMessage(props: ContentProps<'messageAudio'>) {
  const { audio, caption } = props.content;
  const source = useAudioSource(audio.audio, 'other');
  return (
    <MessageBubble {...props}>
      <PlayerGroup
        kind="Audio"
        title={[audio.title, audio.performer].filter(Boolean).join(', ')}
        duration={audio.duration}
        className={styles.player}
      >
        <AudioPlayer
          {...source}
          duration={audio.duration}
          title={audio.title || undefined}
          performer={audio.performer || undefined}
        />
      </PlayerGroup>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}

export function VoiceNoteMessage(props: ContentProps<'messageVoiceNote'>) {
  const { voice_note: note, caption } = props.content;
  const source = useAudioSource(note.voice, 'auto');
  // Called once and spread into both the button and the panel, so that they share one state.
  const transcription = useVoiceTranscription(props.message, note.speech_recognition_result);
  return (
    <MessageBubble {...props}>
      <PlayerGroup kind="Voice message" duration={note.duration} className={styles.player}>
        <AudioPlayer {...source} duration={note.duration} waveformData={note.waveform} />
        <TranscribeButton {...transcription} />
      </PlayerGroup>
      <TranscriptionPanel {...transcription} />
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}
