import { createStore, type StoreApi } from 'zustand';
import type { Clock } from '../../../../shared/concurrency';
import { type DraftEvent, type DraftState, initialDraft, isBlank, reduceDraft } from './draftMachine';

/** Where one draft is kept. */
export interface DraftStorage {
  readLocal(): string;
  /** Writes to this device at once; an empty text removes the entry. */
  writeLocal(text: string): void;
  /** Saves on Telegram and resolves to whether that worked. Absent for a draft that stays on this device. */
  saveRemote?(text: string, replyToMessageId: number | null): Promise<boolean>;
}

const SAVE_DELAY_MS = 1000;

/**
 * Runs the machine of one draft and keeps its text stored. It outlives the composer that shows it, so that an
 * answer that comes late still finds the draft it belongs to.
 *
 * A text on its way to Telegram also lies on this device until Telegram has it: a reload or a refusal loses nothing.
 */
export class Draft {
  readonly state: StoreApi<DraftState>;
  private openings = 0;
  private replyToMessageId: number | null = null;
  private cancelSave: (() => void) | null = null;
  private isDisposed = false;

  constructor(
    private readonly storage: DraftStorage,
    private readonly clock: Clock,
    remoteText = '',
  ) {
    const localText = storage.readLocal();
    const isUnsaved = Boolean(storage.saveRemote && localText);
    this.state = createStore(() => initialDraft(localText || remoteText, isUnsaved));
  }

  /** A composer shows the draft and no edit has taken its place, so it takes texts and files. */
  get isWritable(): boolean {
    return this.openings > 0 && !this.state.getState().edit;
  }

  /** A composer begins to show the draft. Returns the function that ends this, which saves at once. */
  open(): () => void {
    this.openings++;
    this.dispatch({ type: 'opened' });
    if (this.state.getState().isUnsaved) this.scheduleSave();
    return () => {
      this.openings--;
      this.flush();
    };
  }

  dispatch(event: DraftEvent): void {
    if (this.isDisposed) return;
    const before = this.state.getState();
    const after = reduceDraft(before, event);
    this.state.setState(after, true);
    if (after.isUnsaved && after.unsent !== before.unsent) this.scheduleSave();
  }

  /** Telegram's draft also names the message that it answers. */
  setReply(messageId: number | null): void {
    if (messageId === this.replyToMessageId) return;
    this.replyToMessageId = messageId;
    if (this.state.getState().isTouched) this.scheduleSave();
  }

  /** Runs a request with which Telegram clears the chat's draft, and saves the text again behind it. */
  async keepThrough(request: () => Promise<void>): Promise<void> {
    this.dispatch({ type: 'remoteDropped' });
    try {
      await request();
    } finally {
      // Once more: a save that ended meanwhile has gone the same way.
      this.dispatch({ type: 'remoteDropped' });
      if (!this.isDisposed && this.state.getState().isUnsaved) void this.save();
    }
  }

  /** Runs a scheduled save now. */
  flush(): void {
    if (this.cancelSave) void this.save();
  }

  /** The account has gone: nothing of it may be written any more. */
  dispose(): void {
    this.isDisposed = true;
    this.unschedule();
  }

  private scheduleSave(): void {
    this.unschedule();
    if (this.isDisposed) return;
    if (this.storage.saveRemote && this.openings > 0) {
      this.cancelSave = this.clock.after(SAVE_DELAY_MS, () => this.flush());
    } else {
      void this.save();
    }
  }

  private unschedule(): void {
    this.cancelSave?.();
    this.cancelSave = null;
  }

  private async save(): Promise<void> {
    this.unschedule();
    const { unsent } = this.state.getState();
    const { text } = unsent.content;
    this.storage.writeLocal(text);

    if (this.storage.saveRemote) {
      const isSaved = await (isBlank(text)
        ? this.storage.saveRemote('', null)
        : this.storage.saveRemote(text, this.replyToMessageId));
      // A newer text has a save of its own, which may have replaced the local copy already.
      if (!isSaved || this.isDisposed || this.state.getState().unsent !== unsent) return;
      this.storage.writeLocal('');
    }
    this.dispatch({ type: 'saved', text: unsent });
  }
}
