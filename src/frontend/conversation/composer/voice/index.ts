/** Voice notes: recording from the microphone to an OGG file with mono Opus. */
export { useVoiceRecorder } from './useVoiceRecorder';
export type { RecordedVoiceNote } from './voiceRecorder';
