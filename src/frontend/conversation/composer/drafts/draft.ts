import { createStore, type StoreApi } from 'zustand';
import type { Clock } from '../../../../shared/concurrency';
import type { ComposerDraft } from '../../../foundation/stores';
import {
  type DraftEvent,
  type DraftState,
  isBlank,
  needsSaving,
  type OutgoingMessage,
  reduceDraft,
  shownEdit,
} from './draftMachine';
import { type DraftRecord, recordOfDraft, restoreDraft } from './draftRecord';

/** Where one draft is kept. */
export interface DraftStorage {
  /** Changes with each start of the program, but not when the page is loaded anew. */
  runId: string;
  readLocal(): ComposerDraft | undefined;
  /** Writes to this device at once; null removes the entry. */
  writeLocal(record: DraftRecord | null): void;
  /** Saves on Telegram and resolves to whether that worked. Absent for a draft that stays on this device. */
  saveRemote?(draft: Pick<DraftState, 'content' | 'reply'>): Promise<boolean>;
}

const SAVE_DELAY_MS = 1000;

/**
 * Runs the machine of one draft and keeps it stored. It outlives the composer that shows it, so that an answer that
 * comes late still finds the draft it belongs to. What Telegram has not confirmed lies on this device.
 */
export class Draft {
  readonly state: StoreApi<DraftState>;
  /** A composer shows the draft. */
  isOnScreen = false;
  private interrupted: readonly OutgoingMessage[];
  private holds = 0;
  private cancelSave: (() => void) | null = null;
  private isDisposed = false;

  constructor(
    private readonly storage: DraftStorage,
    private readonly clock: Clock,
  ) {
    const { state, interrupted } = restoreDraft(storage.readLocal(), storage.runId);
    this.state = createStore(() => state);
    this.interrupted = interrupted;
    this.scheduleSave();
  }

  /** Texts and files can be added: a composer shows the draft, and no edit in its place. */
  get isWritable(): boolean {
    return this.isOnScreen && !shownEdit(this.state.getState());
  }

  /** A composer begins to show the draft. Returns the function that ends this, which saves at once. */
  show(): () => void {
    this.isOnScreen = true;
    this.scheduleSave();
    return () => {
      this.isOnScreen = false;
      this.flush();
    };
  }

  dispatch(event: DraftEvent): void {
    if (this.isDisposed) return;
    const before = this.state.getState();
    const after = reduceDraft(before, event, this.clock.now());
    if (after === before) return;
    this.state.setState(after, true);
    const { runId, saveRemote } = this.storage;
    this.storage.writeLocal(recordOfDraft(after, saveRemote !== undefined, runId));
    if (after.changedAt !== before.changedAt) this.scheduleSave();
  }

  /** The messages whose answers the page has missed, to be asked for once. */
  takeInterrupted(): readonly OutgoingMessage[] {
    const { interrupted } = this;
    this.interrupted = [];
    return interrupted;
  }

  /** Runs a request with which Telegram drops the chat's draft, and saves the text again behind it. */
  async keepThrough(request: () => Promise<void>): Promise<void> {
    this.dispatch({ type: 'outdated' });
    this.holds++;
    try {
      await request();
    } finally {
      this.holds--;
      this.flush();
    }
  }

  /** Saves now what waits to be saved. */
  flush(): void {
    void this.save();
  }

  /** The account has gone: nothing of it may be written any more. */
  dispose(): void {
    this.isDisposed = true;
    this.unschedule();
  }

  private scheduleSave(): void {
    this.unschedule();
    if (!this.storage.saveRemote || !needsSaving(this.state.getState())) return;
    this.cancelSave = this.clock.after(SAVE_DELAY_MS, () => this.flush());
  }

  private unschedule(): void {
    this.cancelSave?.();
    this.cancelSave = null;
  }

  /** One save at a time, so that Telegram's drafts arrive here in the order in which they were written. */
  private async save(): Promise<void> {
    this.unschedule();
    const state = this.state.getState();
    const { saveRemote } = this.storage;
    if (!saveRemote || this.isDisposed || state.saving || this.holds > 0 || !needsSaving(state)) return;

    this.dispatch({ type: 'saving' });
    const isNews = !isBlank(state.content) || !isBlank(state.telegram.content);
    const isSaved = !isNews || (await saveRemote(state));
    this.dispatch({ type: isSaved ? 'saved' : 'notSaved' });
    if (isSaved && !this.cancelSave) this.flush();
  }
}
