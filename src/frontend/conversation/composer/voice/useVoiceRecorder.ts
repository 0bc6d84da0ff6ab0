import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { systemClock } from '../../../../shared/concurrency';
import { useLatest } from '../../../foundation/kit';
import { guardSession } from '../../../foundation/stores';
import { usePersistentViewActive } from '../../../foundation/ui';
import { storePastedFile } from '../../../telegram/data';
import { openMicrophone, readWaveform } from './microphone';
import { type RecordedVoiceNote, VoiceRecorder } from './voiceRecorder';

interface VoiceRecorderHandlers {
  /** Receives a sentence for the user. */
  onError(message: string): void;
  /** Receives what had been recorded when the user left. */
  onInterrupted(note: RecordedVoiceNote): void;
}

/** A recorder that stops, releasing the microphone, when the component is unmounted or hidden. */
export function useVoiceRecorder(handlers: VoiceRecorderHandlers) {
  const latest = useLatest(handlers);
  const [recorder] = useState(() => {
    const onError = (message: string) => latest.current.onError(message);
    return new VoiceRecorder({ clock: systemClock, openMicrophone, store: storeVoiceNote, onError });
  });
  const isOnScreen = usePersistentViewActive();
  useEffect(() => {
    if (!isOnScreen) return;
    return () => {
      const inSession = guardSession();
      void recorder.stopRecording().then((note) => note && inSession() && latest.current.onInterrupted(note));
    };
  }, [recorder, isOnScreen, latest]);
  return {
    recorder,
    isRecording: useStore(recorder.state, (state) => state.isRecording),
    duration: useStore(recorder.state, (state) => state.duration),
  };
}

async function storeVoiceNote(recording: Blob) {
  const { repackAsOgg } = await import('./repack');
  const [bytes, waveform] = await Promise.all([repackAsOgg(recording), readWaveform(recording)]);
  const filePath = await storePastedFile(new Uint8Array(bytes), `voice_${Date.now()}.ogg`);
  if (!filePath) throw new Error('The voice note could not be written');
  return { filePath, waveform };
}
