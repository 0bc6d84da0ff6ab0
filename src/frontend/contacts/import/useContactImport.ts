/*
 * Creates one ContactImport per mounted dialog, feeds it the newest availability snapshot and the
 * debounced search, and turns its store into the lists and flags that the dialog renders. The
 * effect calls follow again when the search or one of five snapshot fields changes, and unmounting
 * stops the flow. The lists and flags are derived during render, so they have no state of their
 * own to keep in step.
 */
import { useContext, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { ContactImportAvailability } from '../../../shared/people-directory';
import { useDebouncedValue, useLatest, usePageOnline } from '../../foundation/kit';
import { ToastContext } from '../../foundation/ui';
import { allowsImport, ContactImport, isSettled } from './contactImport';

const SEARCH_DELAY_MS = 250;

/** Connects an import to its dialog. The dialog must be keyed by workspace and user. */
export function useContactImport(organizationId: string, presentation: ContactImportAvailability | null) {
  const toasts = useContext(ToastContext);
  // The flow is kept for the whole mount, so a new organizationId or toast context would not reach
  // it.
  const [flow] = useState(
    () =>
      new ContactImport(organizationId, (reasons) =>
        toasts?.show({
          variant: 'error',
          title: 'Some contacts were not imported',
          body: reasons,
          duration: 0,
        }),
      ),
  );
  const state = useStore(flow.store);
  const online = usePageOnline();
  const [search, setSearch] = useState('');
  const debouncedSearch = useDebouncedValue(search.trim(), SEARCH_DELAY_MS);

  // The effect reads the snapshot through this, so a new object with the same five fields starts
  // no further load.
  const latest = useLatest(presentation);
  const { access, canImport, readiness, canSubmit, candidateRevision } = presentation ?? {};
  // biome-ignore lint/correctness/useExhaustiveDependencies: only these fields of a snapshot call for a new load
  useEffect(() => {
    void flow.follow(latest.current, debouncedSearch);
  }, [flow, latest, debouncedSearch, access, canImport, readiness, canSubmit, candidateRevision]);
  useEffect(() => () => flow.stop(), [flow]);

  const { candidates, selection } = state;
  // A selected person leaves the available list, but one with a disabledReason stays in
  // unavailable even when selected.
  const lists = useMemo(
    () => ({
      available: candidates.filter(
        (person) => !person.disabledReason && !selection.has(person.telegramUserId),
      ),
      unavailable: candidates.filter((person) => person.disabledReason),
      items: [...selection.values()],
    }),
    [candidates, selection],
  );

  // Also true for the one render between the debounce and its load, when a click would be lost.
  const awaitsSearch =
    search.trim() !== debouncedSearch || (state.loaded?.search !== debouncedSearch && !state.error);

  // Order matters here: the fields after the spreads replace those of the same name in state, such
  // as error.
  return {
    ...state,
    ...lists,
    flow,
    search,
    setSearch(text: string) {
      // An add-all under way was meant for the old search text, so it is called off before the
      // text changes.
      flow.cancelAddAll();
      setSearch(text);
    },
    online,
    accessDenied: access === 'denied',
    canSubmit: online && allowsImport(presentation) && isSettled(state),
    countIncomplete: state.reading !== null || awaitsSearch || state.readiness !== 'ready',
    error: presentation?.error ?? state.error ?? state.importError,
  };
}
