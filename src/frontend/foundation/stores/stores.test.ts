/*
 * Checks the stores through their public exports: what a reset clears, when a role or a late
 * answer is dropped, and which limits and order the kept data follows. The stores are module-level
 * objects that outlive a single test, so several tests first put them into a known state. A
 * scripted bridge answers the backend calls, and fake timers drive the age limits.
 */
import { renderHook } from '@testing-library/react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { BulkProgressEvent, LegacyChatRepairReport } from '../../../shared/events';
import type { Organization, WorkspacePresentationSnapshot } from '../../../shared/workspace-records';
import { deferred, scriptBridge } from '../testing';
import * as stores from '.';

const { useUserStore, useSelectedWorkspaceStore, useComposerDraftsStore, useOperationProgressStore } = stores;
const bridge = scriptBridge();
afterEach(() => vi.useRealTimers());

const workspace = (id: string) => ({ id }) as Organization;
describe('signing out', () => {
  const MARK = 'of-the-account';
  // Collected from the exports, so that a newly exported store takes part without being listed
  // here; if nothing resets it, the test below fails.
  const allStores = Object.entries(stores).flatMap(([name, value]) =>
    typeof value === 'function' && 'getState' in value && name !== 'useAccountSwitchBlockStore'
      ? [{ name, store: value as unknown as { getState(): object; setState(state: object): void } }]
      : [],
  );
  const marked = () =>
    allStores.filter(({ store }) => JSON.stringify(store.getState()).includes(MARK)).map(({ name }) => name);

  it('leaves nothing in any store or in web storage; leaving only the Zulvo account keeps what is Telegram’s', () => {
    stores.useQuickLinksStore.getState().recordEvent('w', 'added', MARK, '');
    for (const { store } of allStores) {
      const fields = Object.entries(store.getState()).filter(
        ([name, value]) => typeof value !== 'function' && name !== 'generation',
      );
      store.setState(Object.fromEntries(fields.map(([name]) => [name, { MARK }])));
    }
    // Makes sure that the mark reached each store; one without it would seem to have been cleared.
    expect(marked()).toHaveLength(allStores.length);

    stores.runResets('account');
    expect(marked().sort()).toEqual([
      'useAccentColorsStore',
      'useChatFoldersStore',
      'useComposerDraftsStore',
      'useUserStore',
    ]);

    stores.runResets('telegram');
    expect(marked()).toEqual([]);
    expect(JSON.stringify({ ...localStorage })).not.toContain(MARK);
  });

  it('goes on after a reset that fails', () => {
    const later = vi.fn();
    const undo = [
      stores.registerReset('cache', () => {
        throw new Error('broken');
      }),
      stores.registerReset('cache', later),
    ];
    stores.runResets('cache');
    // Unregistered again so that the throwing reset does not run with later resets of this scope.
    for (const unregister of undo) unregister();
    expect(later).toHaveBeenCalledOnce();
  });
});

it("forgets the role with another workspace or user, and shows no other viewer's snapshot", () => {
  const { setOrganization } = useSelectedWorkspaceStore.getState();
  const { setUserId } = useUserStore.getState();
  const roleAfter = (change: () => void) => {
    useSelectedWorkspaceStore.setState({
      organization: workspace('a'),
      myRole: 'owner',
      roleChecking: false,
    });
    change();
    const { myRole, roleChecking } = useSelectedWorkspaceStore.getState();
    return [myRole, roleChecking];
  };
  expect(roleAfter(() => setUserId('7'))).toEqual([null, true]);
  // The id is `7` already, so `setUserId` leaves the state as it is and the role survives.
  expect(roleAfter(() => setUserId('7'))).toEqual(['owner', false]);
  expect(roleAfter(() => setOrganization(workspace('a')))).toEqual(['owner', false]);
  expect(roleAfter(() => setOrganization(workspace('b')))).toEqual([null, true]);
  expect(roleAfter(() => setOrganization(null))).toEqual([null, false]);

  const shown = (viewerId: string, orgId: string) => {
    const snapshot = { viewerId, organizationId: 'a' } as WorkspacePresentationSnapshot;
    stores.useWorkspaceSnapshotStore.setState({ snapshot });
    const { result, unmount } = renderHook(() => stores.useWorkspaceSnapshot(orgId));
    unmount();
    return result.current === snapshot;
  };
  // The user is still `7` from above. Workspace and viewer must both match.
  expect([shown('7', 'a'), shown('7', 'b'), shown('8', 'a')]).toEqual([true, false, false]);
});

it('shows a role until it is confirmed or 30 seconds old', () => {
  vi.useFakeTimers();
  const state = stores.useRoleOverlayStore.getState;
  state().setOverlay('confirmed', 'admin');
  state().setOverlay('ignored', 'admin');
  const confirmed = new Map(Object.entries({ confirmed: 'admin', ignored: 'member' }));
  // At age zero, a match is what removes an entry: `admin` is confirmed for one key, while the
  // other is confirmed as `member` and stays.
  state().reconcile(confirmed);
  const before = state();
  vi.advanceTimersByTime(30_000);
  state().reconcile(confirmed);
  // The age is exactly 30,000 ms and the limit has to be exceeded, so nothing is dropped and the
  // state object is not even replaced.
  expect(state()).toBe(before);
  expect([...state().overlay.keys()]).toEqual(['ignored']);
  vi.advanceTimersByTime(1);
  state().reconcile(confirmed);
  expect(state().overlay.size).toBe(0);
});

it('follows membership jobs while anybody holds them, and drops an answer that outlives the session', async () => {
  const state = stores.useBulkMembershipJobsStore.getState;
  bridge.answer('td:bulkMembershipJobs:list', [{ jobId: 'j' }]);
  // Two holders share the first read: the two calls counted below are this one and the one caused
  // by the change event.
  const [first, second] = [state().initialize(), state().initialize()];
  await vi.waitFor(() => expect(state()).toMatchObject({ initialized: true, jobs: [{ jobId: 'j' }] }));
  first();
  // Releasing twice counts once; otherwise the second holder would lose its updates.
  first();
  bridge.emit('td:bulkMembershipJobsChanged', { jobId: 'j' });
  expect(bridge.calls('td:bulkMembershipJobs:list')).toHaveLength(2);
  second();
  expect(bridge.isListening('td:bulkMembershipJobsChanged')).toBe(false);

  const late = deferred<{ jobId: string }[]>();
  bridge.answer('td:bulkMembershipJobs:list', late.promise);
  const refreshing = state().refresh();
  // The reset falls between the request and its answer, so the answer belongs to the ended
  // session.
  stores.runResets('account');
  late.resolve([{ jobId: 'late' }]);
  await refreshing;
  expect(state()).toMatchObject({ initialized: false, jobs: [] });
});

describe('operation progress', () => {
  const state = useOperationProgressStore.getState;

  it('holds the running operations and names the newest', () => {
    const apply = (operationId: string, status: string, tsMs: number) =>
      state().applyProgress({ operationId, status, tsMs } as BulkProgressEvent);
    apply('a', 'progress', 1);
    apply('b', 'started', 2);
    expect(state().active?.operationId).toBe('b');
    // This is the newest event, but a failed operation is no longer running, so `active` falls
    // back to `a`.
    apply('b', 'failed', 3);
    expect([Object.keys(state().progressById), state().active?.operationId]).toEqual([['a'], 'a']);
  });

  // Each change is laid over a completed report with time 5 and 2 processed. The time decides
  // first, so 4 loses despite 9 processed and 6 wins with none. At equal times, fewer processed or
  // a return to `running` loses, while an identical copy replaces the held one.
  it.each([
    [{ updatedAtMs: 4, processed: 9 }, false],
    [{ processed: 1 }, false],
    [{ status: 'running' }, false],
    [{}, true],
    [{ updatedAtMs: 6, processed: 0 }, true],
  ])('a repair report that differs by %j replaces the held one: %s', (change, replaces) => {
    const held = {
      operationId: 'a',
      status: 'completed',
      updatedAtMs: 5,
      processed: 2,
    } as LegacyChatRepairReport;
    // The report for `b` goes in between, so a replacement shows as a move from second to first
    // place.
    const [other, next] = [{ ...held, operationId: 'b' }, { ...held, ...change } as LegacyChatRepairReport];
    for (const report of [held, other, next]) state().applyRepairReport(report);
    expect(state().repairReports).toEqual(replaces ? [next, other] : [other, held]);
  });
});

describe('composer drafts', () => {
  const state = useComposerDraftsStore.getState;

  it('keeps the 200 newest and removes an emptied one', () => {
    vi.useFakeTimers();
    // Chat 0 is written again before chat 200 arrives. That makes 201 drafts with chat 1 the
    // oldest, so 1 is dropped and 0 stays.
    for (const chatId of [...Array(200).keys(), 0, 200]) {
      vi.advanceTimersByTime(1);
      state().setText(stores.composerDraftKey(chatId, 0), `at ${Date.now()}`);
    }
    expect(Object.keys(state().drafts)).toHaveLength(200);
    state().setText('200', '');
    expect(['0', '1', '200'].map((key) => key in state().drafts)).toEqual([true, false, false]);
  });

  it('come back after a restart, without damaged entries', async () => {
    state().setText(stores.composerDraftKey(5, 12), 'Hello');
    const stored = JSON.parse(localStorage.getItem('zulvo.composer.drafts')!);
    expect(stored).toMatchObject({ version: 1, state: { drafts: { '5:12': { text: 'Hello' } } } });
    // Empties the memory, so that the draft found afterwards must come from the text put into
    // storage below.
    state().reset();
    stored.state.drafts.damaged = null;
    localStorage.setItem('zulvo.composer.drafts', JSON.stringify(stored));
    await useComposerDraftsStore.persist.rehydrate();
    expect(Object.keys(state().drafts)).toEqual(['5:12']);
  });

  it('can be typed on when the storage is full', () => {
    const write = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
      throw new Error('quota');
    });
    state().setText('5', 'Hello');
    write.mockRestore();
    expect(state().drafts[5]?.text).toBe('Hello');
  });
});

describe('quick links', () => {
  // `localhost:3000` fails because `localhost:` reads as a scheme, so none is put before it;
  // `intranet` fails for want of a dot in the host name.
  it.each<[string, string | null]>([
    [' example.org ', 'https://example.org/'],
    ['http://localhost:3000', 'http://localhost:3000/'],
    ...['localhost:3000', 'intranet', 'ftp://example.org', 'javascript:alert(1)', 'example.org/a b', ''].map(
      (text): [string, null] => [text, null],
    ),
  ])('reads %j as %j', (text, url) => expect(stores.normalizeQuickLinkUrl(text)).toBe(url));

  it('keeps 20 well-formed events', () => {
    // The first three are dropped: not a record, an unknown operation and a missing time. The 30
    // valid ones are cut to 20, and each gets an id of its own because none is stored.
    const stored = [
      null,
      { op: 'renamed', tsMs: 1 },
      { op: 'added' },
      ...Array(30).fill({ op: 'edited', tsMs: 2 }),
    ];
    const events = stores.normalizeQuickLinkEvents(stored);
    expect(new Set(events.map(({ id }) => id)).size).toBe(20);
    expect(events[0]).toMatchObject({ op: 'edited', displayText: '', actorName: 'Someone' });

    stores.useQuickLinksStore.setState({ eventsByOrg: { w: events } });
    // The 21st event pushes out the oldest, and the empty name becomes `Someone`.
    stores.useQuickLinksStore.getState().recordEvent('w', 'added', 'Handbook', '');
    const { w } = JSON.parse(localStorage.getItem('zulvo.overview.quickLinkEvents')!);
    expect([w.length, w[0].displayText, w[0].actorName]).toEqual([20, 'Handbook', 'Someone']);
  });
});
