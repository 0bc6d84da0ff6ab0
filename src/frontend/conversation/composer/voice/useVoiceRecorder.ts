import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { systemClock } from '../../../../shared/concurrency';
import { useLatest } from '../../../foundation/kit';
import { usePersistentViewActive } from '../../../foundation/ui';
import { storePastedFile } from '../../../telegram/data';
import { openMicrophone, readWaveform } from './microphone';
import { type RecordedVoiceNote, VoiceRecorder } from './voiceRecorder';

interface VoiceRecorderHandlers {
  /** Receives a sentence for the user. */
  onError(message: string): void;
  /** Receives what had been recorded when the user left or the microphone was gone. */
  onInterrupted(finishing: Promise<RecordedVoiceNote | null>): void;
}

/** A recorder that stops, releasing the microphone, when the component is unmounted or hidden. */
export function useVoiceRecorder(handlers: VoiceRecorderHandlers) {
  const latest = useLatest(handlers);
  const [recorder] = useState(() => {
    const onError = (message: string) => latest.current.onError(message);
    const created: VoiceRecorder = new VoiceRecorder({
      clock: systemClock,
      openMicrophone() {
        void import('./repack'); // so that a recording is stored right after its end
        return openMicrophone();
      },
      store: storeVoiceNote,
      onError,
      onDisconnected() {
        onError('The microphone is disconnected, so the recording has ended.');
        latest.current.onInterrupted(created.stopRecording());
      },
    });
    return created;
  });
  const isOnScreen = usePersistentViewActive();
  useEffect(() => {
    if (!isOnScreen) return;
    return () => {
      if (recorder.state.getState().isRecording) latest.current.onInterrupted(recorder.stopRecording());
      else recorder.cancelRecording();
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
  const bytes = new Uint8Array(await repackAsOgg(recording));
  const filePath = await storePastedFile(bytes, `voice_${Date.now()}.ogg`);
  if (!filePath) throw new Error('The voice note could not be written');
  return { filePath, waveform: readWaveform(recording) };
}
