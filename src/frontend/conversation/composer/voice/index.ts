/** Voice notes: from the microphone to a file of mono Opus in OGG. */
export { useVoiceRecorder } from './useVoiceRecorder';
export type { RecordedVoiceNote } from './voiceRecorder';
