import { useEffect, useMemo } from 'react';
import { useStore } from 'zustand';
import { systemClock } from '../../../../shared/concurrency';
import { usePersistentViewActive } from '../../../foundation/ui';
import { storePastedFile } from '../../../telegram/data';
import { openMicrophone, readWaveform } from './microphone';
import { VoiceRecorder } from './voiceRecorder';

/** A recorder that is cancelled, releasing the microphone, when the component is unmounted or hidden. */
export function useVoiceRecorder(onError: (message: string) => void) {
  const recorder = useMemo(
    () => new VoiceRecorder({ clock: systemClock, openMicrophone, store: storeVoiceNote, onError }),
    [onError],
  );
  const isOnScreen = usePersistentViewActive();
  useEffect(() => (isOnScreen ? () => recorder.cancelRecording() : undefined), [recorder, isOnScreen]);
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
