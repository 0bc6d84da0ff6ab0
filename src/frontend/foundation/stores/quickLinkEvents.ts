/*
 * Keeps a short history of the user's quick-link changes for each workspace, in memory and in
 * local storage. Stored events are checked once, when the store is created; after that
 * `recordEvent` adds to the copy in memory and writes the whole history back. An account reset
 * clears both copies.
 */
import { create } from 'zustand';
import { isRecord, parseRecord } from '../../../shared/records';
import { logFailure } from '../observability';
import { newQuickLinkId } from './quickLinks';
import { registerReset } from './resets';

/** Per workspace. */
const QUICK_LINK_EVENTS_KEPT = 20;

const STORAGE_KEY = 'zulvo.overview.quickLinkEvents';
const UNKNOWN_ACTOR = 'Someone';
const ops = ['added', 'edited', 'deleted'] as const;

/** A change that the user made to a workspace's quick links; the backend's activity does not list these. */
export interface QuickLinkEvent {
  id: string;
  op: (typeof ops)[number];
  /** The link's label at the time. */
  displayText: string;
  actorName: string;
  tsMs: number;
}

interface QuickLinksState {
  /** Newest first. */
  eventsByOrg: Record<string, QuickLinkEvent[]>;
  recordEvent(orgId: string, op: QuickLinkEvent['op'], displayText: string, actorName: string): void;
}

/** The valid events of a stored value. */
export function normalizeQuickLinkEvents(stored: unknown): QuickLinkEvent[] {
  const entries = Array.isArray(stored) ? stored.filter(isRecord) : [];
  const events = entries.flatMap(({ id, op: storedOp, displayText, actorName, tsMs }) => {
    const op = ops.find((known) => known === storedOp);
    if (!op || typeof tsMs !== 'number') return [];
    // Loading does not write a new id back, so it can differ at the next start until an event is
    // recorded.
    return {
      id: typeof id === 'string' && id ? id : newQuickLinkId(),
      op,
      displayText: typeof displayText === 'string' ? displayText : '',
      actorName: typeof actorName === 'string' ? actorName : UNKNOWN_ACTOR,
      tsMs,
    };
  });
  // The cut comes after the filtering, so that damaged entries use up no places; the order stays
  // as stored.
  return events.slice(0, QUICK_LINK_EVENTS_KEPT);
}

function loadEvents(): QuickLinksState['eventsByOrg'] {
  const stored = Object.entries(parseRecord(localStorage.getItem(STORAGE_KEY)) ?? {});
  return Object.fromEntries(stored.map(([orgId, events]) => [orgId, normalizeQuickLinkEvents(events)]));
}

export const useQuickLinksStore = create<QuickLinksState>((set, get) => ({
  eventsByOrg: loadEvents(),
  recordEvent(orgId, op, displayText, actorName) {
    const held = get().eventsByOrg;
    const event = {
      id: newQuickLinkId(),
      op,
      displayText,
      actorName: actorName || UNKNOWN_ACTOR,
      tsMs: Date.now(),
    };
    const eventsByOrg = {
      ...held,
      [orgId]: [event, ...(held[orgId] ?? [])].slice(0, QUICK_LINK_EVENTS_KEPT),
    };
    // A failed write, for example with full storage, is logged, and the event still reaches the
    // store below.
    try {
      localStorage.setItem(STORAGE_KEY, JSON.stringify(eventsByOrg));
    } catch (error) {
      logFailure('useQuickLinksStore: persist failed', error);
    }
    set({ eventsByOrg });
  },
}));

/**
 * Both copies have to go: the stored one would be loaded at the next start, and the one in memory
 * would be written back by the next `recordEvent`.
 */
function clearQuickLinkEvents(): void {
  useQuickLinksStore.setState({ eventsByOrg: {} });
  localStorage.removeItem(STORAGE_KEY);
}
registerReset('account', clearQuickLinkEvents);
