import { createStore, type StoreApi } from 'zustand';
import { type Clock, delay } from '../../../../shared/concurrency';
import type { ComposerDraft } from '../../../foundation/stores';
import {
  type DraftEvent,
  type DraftState,
  isBlank,
  needsSaving,
  type OutgoingMessage,
  reduceDraft,
  shownContent,
  shownEdit,
  shownTextId,
} from './draftMachine';
import { type DraftRecord, recordOfDraft, restoreDraft } from './draftRecord';

/** How one draft is stored. */
export interface DraftStorage {
  /** Changes whenever the program starts, but not when the page reloads. */
  runId: string;
  readLocal(): ComposerDraft | undefined;
  /** Writes to this device synchronously; null removes the entry. */
  writeLocal(record: DraftRecord | null): void;
  /** Saves to Telegram and resolves to whether that succeeded. Undefined for drafts kept on this device. */
  saveRemote?(draft: Pick<DraftState, 'content' | 'reply'>): Promise<boolean>;
}

/** What brings the words or files that the user is busy with into the composer. */
const WRITING_EVENTS: ReadonlySet<DraftEvent['type']> = new Set([
  'typed',
  'appended',
  'filesAdded',
  'editStarted',
  'refused',
  'returned',
]);

const SAVE_DELAY_MS = 1000;
/** Whoever types on after Enter begins within this time. */
const TYPING_ON_MS = 500;

/**
 * Holds the state of one draft and stores it. It outlives the composer that shows it, so that late responses
 * still reach the right draft. Everything that Telegram has not confirmed is stored on this device.
 */
export class Draft {
  readonly state: StoreApi<DraftState>;
  /** Whether a composer shows the draft. */
  isOnScreen = false;
  private interrupted: readonly OutgoingMessage[];
  private holds = 0;
  private isSaving = false;
  private cancelSave: (() => void) | null = null;
  /** How often the present words were saved. */
  private attempts = 0;
  private isDisposed = false;
  private lastSent = { at: 0, version: 0 };
  private typedAt = 0;
  /** The texts that the user has been writing since a composer shows the draft. */
  private readonly writtenTextIds = new Set<string>();

  constructor(
    private readonly storage: DraftStorage,
    private readonly clock: Clock,
  ) {
    const { state, interrupted } = restoreDraft(storage.readLocal(), storage.runId);
    this.state = createStore(() => state);
    this.interrupted = interrupted;
    this.scheduleSave();
  }

  /** Whether text and files can be added: a composer shows the draft, and no sent message is being edited. */
  get isWritable(): boolean {
    return this.isOnScreen && !shownEdit(this.state.getState());
  }

  /** Whether the user is in the middle of the message that a composer shows: it has not only been waiting there. */
  get isBeingWritten(): boolean {
    const state = this.state.getState();
    const hasContent = !isBlank(shownContent(state)) || state.files.length > 0;
    return hasContent && this.writtenTextIds.has(shownTextId(state));
  }

  /** Marks the draft as shown. The returned function ends this, and saves at once. */
  show(): () => void {
    this.isOnScreen = true;
    this.scheduleSave();
    return () => {
      this.isOnScreen = false;
      this.writtenTextIds.clear();
      this.flush();
    };
  }

  dispatch(event: DraftEvent): void {
    if (this.isDisposed) return;
    if (event.type === 'typed') this.typedAt = this.clock.now();
    const before = this.state.getState();
    const after = reduceDraft(before, event, this.clock.now());
    if (after === before) return;
    this.state.setState(after, true);
    if (WRITING_EVENTS.has(event.type)) this.writtenTextIds.add(shownTextId(after));
    const isSent = event.type === 'taken' || event.type === 'editSent';
    if (isSent) this.lastSent = { at: this.clock.now(), version: after.changedAt };
    const { runId, saveRemote } = this.storage;
    this.storage.writeLocal(recordOfDraft(after, saveRemote !== undefined, runId));
    if (after.changedAt === before.changedAt) return;
    // Telegram may store other words than these, and repeat them after each save.
    if (after.content !== before.content || after.reply !== before.reply) this.attempts = 0;
    this.scheduleSave();
  }

  /**
   * Resolves once the user has typed on after sending something, or has paused. Until then, a refused text must not come
   * back into the editor: the next words would join it.
   */
  async awaitTypingOn(): Promise<void> {
    const { at, version } = this.lastSent;
    const restMs = at + TYPING_ON_MS - this.clock.now();
    if (restMs > 0 && this.state.getState().changedAt === version) await delay(this.clock, restMs);
  }

  /** Resolves once nobody is in the middle of a word, so that its end does not go into another text. */
  async awaitPause(): Promise<void> {
    while (Math.abs(this.clock.now() - this.typedAt) < TYPING_ON_MS) await delay(this.clock, TYPING_ON_MS);
  }

  /** Returns, only once, the sends whose responses were lost in a page reload. */
  takeInterrupted(): readonly OutgoingMessage[] {
    const { interrupted } = this;
    this.interrupted = [];
    return interrupted;
  }

  /** Runs a request that makes Telegram delete the chat's draft, and then saves the text again. */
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

  /** Saves pending changes now. */
  flush(): void {
    void this.save();
  }

  /** Called when the account is closed: nothing may be written any more. */
  dispose(): void {
    this.isDisposed = true;
    this.unschedule();
  }

  private scheduleSave(): void {
    this.unschedule();
    if (!this.storage.saveRemote || !needsSaving(this.state.getState())) return;
    this.cancelSave = this.clock.after(SAVE_DELAY_MS * 2 ** this.attempts, () => this.flush());
  }

  private unschedule(): void {
    this.cancelSave?.();
    this.cancelSave = null;
  }

  /** Only one save at a time, so that Telegram's draft updates arrive in the order of the saves. */
  private async save(): Promise<void> {
    this.unschedule();
    const state = this.state.getState();
    const { saveRemote } = this.storage;
    if (!saveRemote || this.isDisposed || this.isSaving || this.holds > 0 || !needsSaving(state)) return;

    const { content, reply, changedAt: version } = state;
    const draft = { content, reply, version };
    const isNews = !isBlank(content) || !isBlank(state.telegram.content);
    if (isNews) this.dispatch({ type: 'saving', draft });
    this.isSaving = true;
    this.attempts += 1;
    const isSaved = !isNews || (await saveRemote(draft));
    this.isSaving = false;
    if (isSaved) this.dispatch({ type: 'saved', draft });
    if (this.cancelSave) return;
    if (isSaved) return this.flush();
    // Until then, Telegram and the user's other devices have an older text, which may have been sent since.
    this.scheduleSave();
  }
}
