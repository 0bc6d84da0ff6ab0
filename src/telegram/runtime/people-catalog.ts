import { backoffMs, type Clock, mapBounded } from '../../shared/concurrency';
import type { PeopleReadiness } from '../../shared/people-directory';
import type { Td } from '../mirror';
import type { SendRequest } from '../requests';

const REQUESTS_AT_ONCE = 8;
const REFRESH_AFTER_MS = 300_000;
const FIRST_BACKOFF_MS = 2_000;
const MAX_BACKOFF_MS = 60_000;

export interface PeopleCatalogInputs {
  /** Raised whenever the projection is replaced. */
  generation: () => number;
  /** Whether people can be fetched and stored now. */
  available: () => boolean;
  /** Whether the main list and the archive are complete. */
  catalogReady: () => boolean;
  send: SendRequest;
  /** The users of listed private chats that are not stored. */
  missingPrivateUserIds: () => string[];
  project: (user: Td.user) => void;
  /** Resolves when no snapshot of a chat list holds the mirror; until then nothing can be stored. */
  whenProjecting: () => Promise<void>;
  /** Stores what was projected; false when that failed. */
  flush: () => boolean;
  /** Removes the contact flag from all other stored users. */
  complete: (contactIds: ReadonlySet<string>) => void;
  /** Called at the end of every load. */
  changed: () => void;
  clock: Clock;
}

interface CatalogState {
  generation: number;
  readiness: PeopleReadiness;
  isLoading: boolean;
  /** Milliseconds; null when no load counts. */
  finishedAt: number | null;
  /** Whether the chat lists were complete when the last load began. */
  catalogWasReady: boolean;
  /** A load has ended without a single failure. */
  completeOnce: boolean;
  /** Loads with failures since the last one without. */
  failures: number;
}

const newState = (generation: number): CatalogState => ({
  generation,
  readiness: 'loading',
  isLoading: false,
  finishedAt: null,
  catalogWasReady: false,
  completeOnce: false,
  failures: 0,
});

/**
 * Keeps the account's contacts, and the people it writes with, in the mirror. The returned function tells how
 * far they are loaded, and starts a load where one is due or forced.
 */
export function createPeopleCatalogLoader(inputs: PeopleCatalogInputs): (force?: boolean) => PeopleReadiness {
  const { clock } = inputs;
  let state = newState(inputs.generation());

  return (force = false) => {
    if (state.generation !== inputs.generation()) state = newState(inputs.generation());
    if (!inputs.available()) return 'loading';
    if (!state.isLoading && (force || isLoadDue(state, clock.now(), inputs.catalogReady()))) {
      void load(state);
    }
    return state.readiness === 'ready' && !inputs.catalogReady() ? 'loading' : state.readiness;
  };

  async function load(loaded: CatalogState): Promise<void> {
    const isSameGeneration = () => state === loaded && inputs.generation() === loaded.generation;
    const isCurrent = () => isSameGeneration() && inputs.available();
    loaded.isLoading = true;
    loaded.catalogWasReady = inputs.catalogReady();
    loaded.readiness = loaded.completeOnce ? 'ready' : 'loading';
    try {
      const isWhole = await loadPeople(isCurrent);
      if (isCurrent()) endLoad(loaded, isWhole);
    } catch {
      // The catalog is tried again when it is next asked for; until then its readiness tells what is missing.
      if (isCurrent()) endLoad(loaded, false);
    }
    if (!isSameGeneration()) return;
    loaded.finishedAt = inputs.available() ? clock.now() : null;
    loaded.isLoading = false;
    inputs.changed();
  }

  /** Returns whether everybody could be fetched; fails when the people could not be loaded or stored. */
  async function loadPeople(isCurrent: () => boolean): Promise<boolean> {
    const { user_ids } = await inputs.send('getContacts');
    if (!isCurrent()) return false;
    const contactIds = new Set(user_ids.map(String));
    let isWhole = true;
    await mapBounded(
      [...new Set([...contactIds, ...inputs.missingPrivateUserIds()])],
      REQUESTS_AT_ONCE,
      async (userId) => {
        if (!isCurrent()) return;
        const user = await inputs.send('getUser', { user_id: Number(userId) }).catch(() => null);
        if (!isCurrent()) return;
        if (user && String(user.id) === userId) {
          inputs.project({ ...user, is_contact: contactIds.has(userId) });
        } else {
          isWhole = false;
        }
      },
    );
    await inputs.whenProjecting();
    if (!isCurrent()) return false;
    if (!inputs.flush()) throw new Error('The people could not be stored');
    inputs.complete(contactIds);
    return isWhole;
  }
}

function endLoad(state: CatalogState, isWhole: boolean): void {
  state.completeOnce ||= isWhole;
  state.failures = isWhole ? 0 : state.failures + 1;
  state.readiness = state.completeOnce ? 'ready' : 'partial';
}

function isLoadDue(state: CatalogState, now: number, catalogReady: boolean): boolean {
  if (state.finishedAt === null) return true;
  const age = now - state.finishedAt;
  if (state.readiness === 'partial')
    return age >= backoffMs(state.failures, FIRST_BACKOFF_MS, MAX_BACKOFF_MS);
  return state.readiness === 'ready' && ((catalogReady && !state.catalogWasReady) || age > REFRESH_AFTER_MS);
}
