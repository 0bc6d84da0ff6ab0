import type * as Td from 'tdlib-types';
import { create } from 'zustand';
import { createJSONStorage, type PersistOptions, persist } from 'zustand/middleware';
import type { AttachmentKind } from '../../../shared/attachment-kinds';
import type { ContactNoteVisibility } from '../../../shared/contact-records';
import { isRecord } from '../../../shared/records';
import { logFailure } from '../observability';
import { registerReset } from './resets';

/** A local file attached in the composer. */
export interface ComposerAttachment {
  path: string;
  fileName: string;
  fileType: AttachmentKind;
  /** As typed; empty for a new attachment. */
  caption: string;
  /** Valid only while its text equals `caption`. */
  formattedCaption?: Td.formattedText;
  /** Set for a recorded voice note: its length in seconds, and its waveform as Telegram encodes it. */
  voice?: { duration: number; waveform: string };
  /** Set for a video whose dimensions are known: pixels and whole seconds. */
  video?: { width: number; height: number; duration: number };
}

export interface ComposerDraft {
  text?: string;
  attachments: ComposerAttachment[];
  /** Milliseconds since the epoch. */
  updatedAt: number;
  /** Further draft data in a format that only the composer reads. */
  details?: object;
}

/** By `composerDraftKey`. */
type ComposerDrafts = Record<string, ComposerDraft>;

const maxComposerDrafts = 200;

/** Shared, so that selectors of chats without a draft always return the same list. */
const noAttachments: ComposerAttachment[] = [];

export function composerDraftKey(chatId: number | string, threadId?: number | string | null): string {
  return threadId ? `${chatId}:${threadId}` : String(chatId);
}

/** Replaces one draft. Empty drafts are removed, and so are the oldest beyond the limit. */
function upsertComposerDraft(
  drafts: ComposerDrafts,
  key: string,
  patch: Partial<Omit<ComposerDraft, 'updatedAt'>>,
): ComposerDrafts {
  const { [key]: held, ...others } = drafts;
  const draft = { attachments: noAttachments, ...held, ...patch };
  if (!draft.text && draft.attachments.length === 0 && !draft.details) return others;

  const newestFirst = Object.entries(others).sort(([, a], [, b]) => b.updatedAt - a.updatedAt);
  return {
    ...Object.fromEntries(newestFirst.slice(0, maxComposerDrafts - 1)),
    [key]: { ...draft, updatedAt: Date.now() },
  };
}

/** Persists a store's `drafts` in web storage. Full storage must not stop the user from typing. */
function storedDrafts<State extends { drafts: object }>(
  name: string,
  failureText: string,
  isDraft: (value: unknown) => boolean,
): PersistOptions<State, Pick<State, 'drafts'>> {
  return {
    name,
    version: 1,
    partialize: ({ drafts }) => ({ drafts }),
    merge(stored, state) {
      const entries = isRecord(stored) && isRecord(stored.drafts) ? Object.entries(stored.drafts) : [];
      return { ...state, drafts: Object.fromEntries(entries.filter(([, draft]) => isDraft(draft))) };
    },
    storage: createJSONStorage(() => ({
      getItem: (key) => localStorage.getItem(key),
      removeItem: (key) => localStorage.removeItem(key),
      setItem(key, value) {
        try {
          localStorage.setItem(key, value);
        } catch (error) {
          logFailure(failureText, error);
        }
      },
    })),
  };
}

interface ComposerDraftsState {
  drafts: ComposerDrafts;
  setText(key: string, text: string): void;
  /** Replaces the whole draft; null removes it. */
  setDraft(key: string, draft: Omit<ComposerDraft, 'updatedAt'> | null): void;
  /** Does nothing when `change` returns the list that it was given. */
  updateAttachments(key: string, change: (held: ComposerAttachment[]) => ComposerAttachment[]): void;
  reset(): void;
}

export const useComposerDraftsStore = create<ComposerDraftsState>()(
  persist(
    (set, get): ComposerDraftsState => ({
      drafts: {},
      setText(key, text) {
        const { drafts } = get();
        if ((drafts[key]?.text ?? '') !== text) set({ drafts: upsertComposerDraft(drafts, key, { text }) });
      },
      setDraft(key, draft) {
        const { drafts } = get();
        const empty = { text: undefined, attachments: noAttachments, details: undefined };
        if (draft || drafts[key]) set({ drafts: upsertComposerDraft(drafts, key, { ...empty, ...draft }) });
      },
      updateAttachments(key, change) {
        const held = selectDraftAttachments(key)(get());
        const attachments = change(held);
        if (attachments !== held) set({ drafts: upsertComposerDraft(get().drafts, key, { attachments }) });
      },
      reset: () => set({ drafts: {} }),
    }),
    storedDrafts<ComposerDraftsState>(
      'zulvo.composer.drafts',
      'Could not save composer draft:',
      (draft) => isRecord(draft) && Array.isArray(draft.attachments),
    ),
  ),
);

function selectDraftAttachments(key: string): (state: ComposerDraftsState) => ComposerAttachment[] {
  return (state) => state.drafts[key]?.attachments ?? noAttachments;
}

export function useDraftAttachments(
  chatId: number | string,
  threadId?: number | string | null,
): ComposerAttachment[] {
  return useComposerDraftsStore(selectDraftAttachments(composerDraftKey(chatId, threadId)));
}

function resetComposerDrafts(): void {
  useComposerDraftsStore.getState().reset();
}
registerReset('telegram', resetComposerDrafts);

export interface NoteDraft {
  body: string;
  visibility: ContactNoteVisibility;
}

/** What is being written in the notes of one contact. */
export interface NoteDrafts {
  composed: NoteDraft;
  /** `seen` is the note's text as it was when the editing began. */
  edited: (NoteDraft & { noteId: string; seen: string }) | null;
  /** Posted, but not yet confirmed by the backend. */
  posting?: NoteDraft | null;
}

/** By workspace and contact. */
export const useNoteDraftsStore = create<{ drafts: Record<string, NoteDrafts> }>()(
  persist(
    () => ({ drafts: {} }),
    storedDrafts<{ drafts: Record<string, NoteDrafts> }>(
      'zulvo.contact.notes',
      'Could not save the draft of a note:',
      (draft) => isRecord(draft) && isRecord(draft.composed),
    ),
  ),
);
registerReset('account', () => useNoteDraftsStore.setState({ drafts: {} }));

interface CampaignDraftsState {
  /** Increased by every reset. */
  generation: number;
  drafts: Record<string, unknown>;
  reset(): void;
}

const useCampaignDraftsStore = create<CampaignDraftsState>()(
  persist(
    (set): CampaignDraftsState => ({
      generation: 0,
      drafts: {},
      reset: () => set(({ generation }) => ({ drafts: {}, generation: generation + 1 })),
    }),
    storedDrafts<CampaignDraftsState>('zulvo.campaign.drafts', 'Could not save campaign draft:', isRecord),
  ),
);

function resetCampaignDrafts(): void {
  useCampaignDraftsStore.getState().reset();
}
registerReset('account', resetCampaignDrafts);
