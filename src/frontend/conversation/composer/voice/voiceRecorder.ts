import { createStore } from 'zustand';
import type { Clock } from '../../../../shared/concurrency';
import { logFailure } from '../../../foundation/observability';
import type { Recording } from './microphone';

export interface RecordedVoiceNote {
  filePath: string;
  /** In whole seconds. */
  duration: number;
  /** In Telegram's encoding; empty if it could not be computed. It takes longer than storing the file. */
  waveform: Promise<string>;
}

interface VoiceRecorderParts {
  clock: Clock;
  openMicrophone(): Promise<Recording>;
  /** Turns a recording into a file that can be sent. */
  store(recording: Blob): Promise<Omit<RecordedVoiceNote, 'duration'>>;
  /** Receives a sentence for the user. */
  onError(message: string): void;
  /** Called when the microphone is gone; the recording is to be stopped like any other. */
  onDisconnected(): void;
}

const DURATION_REFRESH_MS = 200;
const IDLE = { isRecording: false, duration: 0 };

/** Records one voice note at a time. Whenever it returns to idle, the microphone is released. */
export class VoiceRecorder {
  readonly state = createStore(() => IDLE);
  /** Identifies the pending request for the microphone; null once it is no longer wanted. */
  private opening: object | null = null;
  private running: { recording: Recording; startedAt: number } | null = null;
  private stopTicking = () => {};

  constructor(private readonly parts: VoiceRecorderParts) {}

  /** Resolves to whether the recording has started. */
  async startRecording(): Promise<boolean> {
    if (this.opening || this.running) return false;
    const attempt = {};
    this.opening = attempt;
    let recording: Recording;
    try {
      recording = await this.parts.openMicrophone();
    } catch (error) {
      if (this.opening !== attempt) return false;
      this.opening = null;
      const isMissing = (error as DOMException).name === 'NotFoundError';
      this.parts.onError(isMissing ? 'No microphone found' : 'Microphone access denied');
      return false;
    }
    if (this.opening !== attempt) {
      recording.discard();
      return false;
    }
    this.opening = null;
    this.running = { recording, startedAt: this.parts.clock.now() };
    this.tick();
    void recording.ended.then(() => {
      if (this.running?.recording === recording) this.parts.onDisconnected();
    });
    return true;
  }

  /** Resolves to null if there is nothing to send: less than a second, no sound, or no file. */
  async stopRecording(): Promise<RecordedVoiceNote | null> {
    const duration = this.elapsedSeconds();
    const sound = await this.takeRecording()?.finish();
    if (!sound?.size || duration < 1) return null;
    try {
      return { ...(await this.parts.store(sound)), duration };
    } catch (error) {
      logFailure('Failed to store a voice note', error);
      this.parts.onError("Couldn't save the voice message.");
      return null;
    }
  }

  cancelRecording(): void {
    this.takeRecording()?.discard();
  }

  private takeRecording(): Recording | undefined {
    const recording = this.running?.recording;
    this.opening = null;
    this.running = null;
    this.stopTicking();
    this.state.setState(IDLE);
    return recording;
  }

  private tick(): void {
    this.state.setState({ isRecording: true, duration: this.elapsedSeconds() });
    this.stopTicking = this.parts.clock.after(DURATION_REFRESH_MS, () => this.tick());
  }

  private elapsedSeconds(): number {
    return this.running ? Math.floor((this.parts.clock.now() - this.running.startedAt) / 1000) : 0;
  }
}
