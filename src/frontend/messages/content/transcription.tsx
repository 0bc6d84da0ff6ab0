/*
 * Lets a Premium user turn a voice message into text. The hook merges the recognition result,
 * which its caller passes in, with two local flags, one for a request sent and one for an open
 * panel. The button and the panel both take the hook's whole return value as props, so they agree
 * on state and visibility. A click sends the request, and the text comes back later through a new
 * result.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Transcribe } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { IconButton, Spinner } from '../../foundation/ui';
import { invokeOrThrow, messageKey } from '../../telegram/data';
import { useIsTelegramPremium } from '../../telegram/preferences';
import styles from './content.module.css';

interface Recognition {
  state: 'idle' | 'pending' | 'done' | 'error';
  transcript: string;
}

interface VoiceTranscription extends Recognition {
  /** Whether the user may have this message transcribed. */
  visible: boolean;
  expanded: boolean;
  onButtonClick(): void;
}

/**
 * A result takes precedence over the local flag, which matters only until the first result
 * arrives.
 */
function speechRecognitionState(
  result: Td.SpeechRecognitionResult | undefined,
  requested: boolean,
): Recognition {
  switch (result?._) {
    case 'speechRecognitionResultText':
      return { state: 'done', transcript: result.text };
    case 'speechRecognitionResultPending':
      // The text recognized so far is passed on, so the panel can show it under the pending
      // notice.
      return { state: 'pending', transcript: result.partial_text };
    case 'speechRecognitionResultError':
      return { state: 'error', transcript: '' };
    default:
      return { state: requested ? 'pending' : 'idle', transcript: '' };
  }
}

/** The response does not contain the transcript; it arrives as a change of the message's `result`. */
export function useVoiceTranscription(
  message: Td.message,
  result: Td.SpeechRecognitionResult | undefined,
): VoiceTranscription {
  const subject = { chat_id: message.chat_id, message_id: message.id };
  const isPremium = useIsTelegramPremium();
  // The properties are needed only to learn whether recognition is possible. A message that has a
  // result is visible without them, so the key is then null.
  const { value: properties } = useFollow(isPremium && !result ? messageKey(message) : null, {
    read: () => invokeOrThrow('getMessageProperties', subject),
  });
  const [requested, setRequested] = useState(false);
  const [expanded, setExpanded] = useState(false);
  const recognition = speechRecognitionState(result, requested);

  return {
    ...recognition,
    visible: isPremium && Boolean(result ?? properties?.can_recognize_speech),
    expanded,
    onButtonClick() {
      // Only an idle message sends a request. In the other states a click folds or unfolds the
      // panel, so a pending recognition isn't requested twice, and an error result isn't retried.
      if (recognition.state !== 'idle') return setExpanded(!expanded);
      setRequested(true);
      setExpanded(true);
      invokeOrThrow('recognizeSpeech', subject).catch((error: unknown) => {
        logFailure('Failed to transcribe a voice message:', error);
        // Makes the message idle again if no result has come, so that the next click repeats the
        // request.
        setRequested(false);
      });
    },
  };
}

export function TranscribeButton({ visible, state, expanded, onButtonClick }: VoiceTranscription) {
  if (!visible) return null;
  return (
    <IconButton
      size="sm"
      className={styles.transcribe}
      aria-label="Transcribe voice message"
      aria-expanded={expanded}
      active={expanded}
      onClick={onButtonClick}
    >
      {state === 'pending' ? <Spinner size={16} /> : <Transcribe size={18} />}
    </IconButton>
  );
}

export function TranscriptionPanel({ visible, expanded, state, transcript }: VoiceTranscription) {
  // The idle check is needed besides the expanded one, because expanded stays true after a failed
  // request.
  if (!visible || !expanded || state === 'idle') return null;
  return (
    <div className={styles.transcript} aria-live="polite">
      {state === 'error' && <div className={styles.secondary}>Couldn't transcribe this message.</div>}
      {state === 'pending' && <div className={styles.secondary}>Recognizing…</div>}
      {transcript}
    </div>
  );
}
