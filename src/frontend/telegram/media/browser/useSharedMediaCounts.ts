import { useEffect } from 'react';
import { create } from 'zustand';
import { useScopeGuard } from '../../../foundation/kit';
import { registerReset } from '../../../foundation/stores';
import { SHARED_MEDIA_KINDS, SHARED_MEDIA_TABS, type SharedMediaKind } from './tabs';

export type SharedMediaCounts = Readonly<Record<SharedMediaKind, number>>;

const NO_COUNTS: SharedMediaCounts = {
  photos: 0,
  videos: 0,
  files: 0,
  links: 0,
  voice: 0,
  gifs: 0,
  music: 0,
};

interface KnownCounts {
  counts: SharedMediaCounts;
  /** Whether every kind has been answered, if only with a failure. */
  isComplete: boolean;
}

const NOTHING_KNOWN: KnownCounts = { counts: NO_COUNTS, isComplete: false };

/** What is known by chat id. */
const sharedMediaCountsCache = create<Readonly<Record<number, KnownCounts>>>(() => ({}));
const clearSharedMediaCountsCache = () => sharedMediaCountsCache.setState({}, true);
registerReset('cache', clearSharedMediaCountsCache);

async function readCount(
  chatId: number,
  kind: SharedMediaKind,
  returnLocal: boolean,
): Promise<number | undefined> {
  try {
    const filters = { [kind]: SHARED_MEDIA_TABS[kind].filter };
    return (await window.zulvo.chats.lookup.getMediaCounts({ chatId, filters, returnLocal }))[kind];
  } catch {
    return undefined; // the previous count stays
  }
}

/** Requests each kind separately, to show each count as it arrives. */
function refreshCounts(chatId: number, isWanted: () => boolean): void {
  const isCached = chatId in sharedMediaCountsCache.getState();
  const answeredByServer = new Set<SharedMediaKind>();
  const unanswered = new Set(SHARED_MEDIA_KINDS);

  const ask = async (kind: SharedMediaKind, returnLocal: boolean) => {
    const count = await readCount(chatId, kind, returnLocal);
    // TDLib returns -1 for a count that is not available locally.
    const isKnown = count !== undefined && count >= 0;
    if (!isWanted() || (returnLocal && (!isKnown || answeredByServer.has(kind)))) return;
    if (isKnown && !returnLocal) answeredByServer.add(kind);
    unanswered.delete(kind);
    sharedMediaCountsCache.setState((cache) => {
      const { counts, isComplete } = cache[chatId] ?? NOTHING_KNOWN;
      return {
        [chatId]: {
          counts: isKnown ? { ...counts, [kind]: count } : counts,
          isComplete: isComplete || unanswered.size === 0,
        },
      };
    });
  };
  for (const kind of SHARED_MEDIA_KINDS) {
    if (!isCached) void ask(kind, true);
    void ask(kind, false);
  }
}

/** The number of shared media of each kind in a chat: first the last known counts, then the current ones. */
export function useSharedMediaCounts(chatId: number | null | undefined): SharedMediaCounts {
  const guard = useScopeGuard(chatId);
  useEffect(() => {
    if (chatId) refreshCounts(chatId, guard.begin());
  }, [chatId, guard]);
  return sharedMediaCountsCache((cache) => (chatId ? cache[chatId] : undefined) ?? NOTHING_KNOWN).counts;
}

/** Whether the counts of a chat are all there, so that no kind will be added to those that have any. */
export const useIsSharedMediaCounted = (chatId: number) =>
  sharedMediaCountsCache((cache) => cache[chatId]?.isComplete ?? false);
