/*
 * Checks how the parts of the supervisor behave when calls overlap, fail or come late, each part
 * on its own with stubs in place of the backend, the database and the host. Promises that a test
 * settles by hand hold a piece of work open while further requests arrive, and a clock that moves
 * when told makes pauses exact to the millisecond. Between such steps the tests let pending
 * promise callbacks run, since a count taken too early would prove nothing. The last two groups
 * share their mocks and set them up again before each test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { BootstrapQueue } from './bootstrap-queue';
import { SyncCancelToken } from './cancel-token';
import { CatchUpRunner } from './catch-up-runner';
import { isContactLiveBatch } from './contact-sync';
import { DatabaseRebuild, type DatabaseRebuildServices } from './database-rebuild';
import { Reconnection } from './reconnection';
import { silentReporter } from './reporter';
import { type RunnerServices, SnapshotRunner } from './snapshot-runner';
import { combineSubscriptionStates } from './subscription-states';
import { TickSlot } from './tick-slot';
import { WorkspaceAudit, type WorkspaceAuditServices } from './workspace-audit';

/**
 * A real timer fires after the promise callbacks already queued, and those they queue in turn, so
 * chains of awaits that need no timer have run through by then. It does not move a ManualClock.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 0));

/** A promise that the test settles. */
function gate() {
  let [open, fail] = [() => {}, (_error: Error) => {}];
  const promise = new Promise<void>((resolve, reject) => {
    // The executor runs inside the Promise constructor, so the placeholders are already replaced
    // when the functions are returned.
    [open, fail] = [resolve, reject];
  });
  return { promise, open, fail };
}

it('runs one more bootstrap for everything that came up during one', async () => {
  // One gate for each expected run; a third run would find no gate and throw.
  const gates = [gate(), gate()];
  const runs: string[] = [];
  const queue = new BootstrapQueue((reasons) => {
    runs.push(reasons);
    return (gates[runs.length - 1] as ReturnType<typeof gate>).promise;
  });
  const first = queue.request('session-start');
  // Both requests arrive while the first run is held open, so they have to share the next one. The
  // expected text lists their reasons in another order than they were asked for.
  const later = ['workspace-focus', 'user-org-event'].map((reason) => queue.request(reason));
  gates[0]?.open();
  await settle();
  // The second run has started here but is still held by its own gate, so both entries show at the
  // same time.
  expect(runs).toEqual(['session-start', 'user-org-event,workspace-focus']);
  gates[1]?.open();
  await Promise.all([first, ...later]);
  expect(queue.inFlight).toBeNull();
});

it('runs a bootstrap that is asked for just as the last one ends', async () => {
  // Each round lets 0 to 4 promise callbacks pass before the second request, so that it lands at
  // different moments around the end of the first run. Wherever it lands, it must neither be lost
  // nor be merged into the first.
  for (let turns = 0; turns < 5; turns++) {
    const run = vi.fn(async () => {});
    const queue = new BootstrapQueue(run);
    void queue.request('first');
    for (let turn = 0; turn < turns; turn++) await Promise.resolve();
    await queue.request('second');
    expect(run.mock.calls).toEqual([['first'], ['second']]);
  }
});

it('lets only the newest tick wait, and the callers of replaced ones wait for it', async () => {
  const gates: Record<string, ReturnType<typeof gate>> = {};
  const ran: string[] = [];
  const slot = new TickSlot<string>(
    (name) => {
      ran.push(name);
      // The gate exists only once its tick has started. The first one must therefore start within
      // the call to run: otherwise opening its gate would do nothing and the await on it would
      // never end.
      gates[name] = gate();
      return gates[name].promise;
    },
    (name) => name !== 'unwanted',
  );
  const first = slot.run('first');
  const onReplacedEnd = vi.fn();
  const replaced = slot.run('second').then(onReplacedEnd);
  const last = slot.run('third');
  gates.first?.open();
  await first;
  await settle();
  expect(ran).toEqual(['first', 'third']);
  // The second tick was replaced and never ran, yet its caller is still waiting, because the third
  // tick that took its place is held by its gate.
  expect(onReplacedEnd).not.toHaveBeenCalled();
  // This one waits behind the third tick and is turned down by the predicate when its turn comes.
  // Its promise must still resolve, or the await below would hang.
  const unwanted = slot.run('unwanted');
  gates.third?.open();
  await Promise.all([replaced, last, unwanted]);
  expect(ran).toHaveLength(2);
});

// A single stream that is not connected decides the result, and an error is looked for before a
// connecting stream. For connected and disconnected neither is found, which leaves the fallback,
// disconnected. The empty list needs its own answer, since a check that all are connected would
// hold for it.
it.each([
  [[], 'disconnected'],
  [['connected', 'connected'], 'connected'],
  [['connected', 'connecting'], 'connecting'],
  [['error', 'connected'], 'error'],
  [['connected', 'disconnected'], 'disconnected'],
] as const)('takes streams that are %j together as %s', (states, expected) => {
  expect(combineSubscriptionStates(states)).toBe(expected);
});

it('refuses a batch of contact changes as a whole', () => {
  const event = { id: '1', op: 'UPSERT', changeKind: 'notes', eventKind: 'x', rev: '1' };
  const batch = (events: unknown) => ({ organizationId: 'org', events });
  expect(isContactLiveBatch(batch([event]))).toBe(true);
  expect(isContactLiveBatch(batch([event, { ...event, op: 'DROP' }]))).toBe(false);
  expect(isContactLiveBatch(batch([event, null]))).toBe(false);
  // Each entry is the event accepted above, so no single entry accounts for the refusal.
  expect(isContactLiveBatch(batch(Array(101).fill(event)))).toBe(false);
});

it('does not ask on and on for changes that the backend announces and never sends', async () => {
  // The stub reads this variable at each call, so changing it later acts as progress of the stored
  // state.
  let cursor = '1';
  const scheduleTick = vi.fn();
  const services = {
    accountLifecycle: { isAccountActive: () => true },
    active: { isLive: () => true },
    lock: { run: (work: () => unknown) => work() },
    syncStateRepo: { get: () => ({ status: 'SYNCED', cursor }) },
    integrityRunner: { verify: async () => ({ syncRequired: true }) },
  } as unknown as WorkspaceAuditServices;
  const audit = new WorkspaceAudit(services, scheduleTick);
  const run = () => audit.run({ orgId: 'org', token: new SyncCancelToken() });
  await run();
  await run();
  // The check asks for a sync both times, but the cursor stayed at 1 after the first request, so
  // asking again would bring nothing new. Once it moves to 2, one more request is allowed.
  expect(scheduleTick).toHaveBeenCalledTimes(1);
  cursor = '2';
  await run();
  expect(scheduleTick).toHaveBeenCalledTimes(2);
});

it('replaces a damaged database even when the damage cannot be noted in it', async () => {
  const clock = new ManualClock();
  const restartHost = {
    requestDatabaseRebuild: vi.fn(),
    markQuitTrigger() {},
    writeCleanExitMarker() {},
    relaunch: vi.fn(),
    exit: vi.fn(),
  };
  // Noting the damage writes to the very database that is damaged, so this failure must not keep
  // the rebuild from going ahead.
  const markDegraded = () => {
    throw new Error('database disk image is malformed');
  };
  const rebuild = new DatabaseRebuild({
    syncStateRepo: { markDegraded },
    stateMachine: {},
    restartHost,
    clock,
  } as unknown as DatabaseRebuildServices);
  rebuild.schedule('org', 'damaged');
  // A second request while one is scheduled changes nothing: the rebuild happens once, with the
  // reason given first.
  rebuild.schedule('other', 'damaged too');
  await clock.advance(1_000);
  expect(restartHost.requestDatabaseRebuild.mock.calls).toEqual([['damaged']]);
  expect(restartHost.exit.mock.calls).toEqual([[0]]);
});

describe('reconnection', () => {
  // This clock is shared by the whole group and not renewed, so a test must not leave a retry
  // pending for the next one.
  const clock = new ManualClock();
  const restore = vi.fn<(isCurrent: () => boolean) => Promise<void>>();
  const captureMessage = vi.fn();
  const captureException = vi.fn();
  let providerReady: boolean;
  let reconnection: Reconnection;

  beforeEach(() => {
    vi.clearAllMocks();
    // Takes chance out of the pauses, which are checked to the millisecond below.
    vi.spyOn(Math, 'random').mockReturnValue(0);
    // Clearing the mocks forgets their calls but keeps their behaviour, so a failure set by an
    // earlier test has to be reset here.
    restore.mockReset().mockResolvedValue();
    providerReady = false;
    reconnection = new Reconnection({
      restore,
      canConnect: () => true,
      isProviderReady: () => providerReady,
      reporter: { ...silentReporter, captureMessage, captureException },
      clock,
    });
  });
  // The given fields are laid over a plain error and may replace its message. The rejection holds
  // for all later attempts until a test sets another result.
  const failWith = (error: object) => restore.mockRejectedValue(Object.assign(new Error('failed'), error));

  it.each([
    ['the network', { message: 'NetworkError: away' }, 0],
    ['a firewall', { message: 'GraphQL error (403)', status: 403 }, 0],
    ['anything unexpected', {}, 1],
  ])(
    'tries again with growing pauses after a failure of %s, and reports it once',
    async (_, error, captured) => {
      failWith(error);
      reconnection.request();
      await settle();
      // The pauses double from 2 seconds up to a limit: after 32 seconds, 64 would follow, but 60
      // is used and then stays. Each round checks that nothing happens one millisecond early and
      // that the attempt comes on time, which makes eight attempts after seven pauses.
      for (const [index, pauseMs] of [2_000, 4_000, 8_000, 16_000, 32_000, 60_000, 60_000].entries()) {
        reconnection.request(); // a retry is pending already
        await clock.advance(pauseMs - 1);
        expect(restore).toHaveBeenCalledTimes(index + 1);
        await clock.advance(1);
        expect(restore).toHaveBeenCalledTimes(index + 2);
      }
      // Eight failures in a row lead to a single message. The exception itself is captured only
      // for the unexpected kind, as the last column of the table says.
      expect(captureMessage).toHaveBeenCalledTimes(1);
      expect(captureMessage.mock.calls[0]?.[0]).toBe('Sustained reconnect failure');
      expect(captureException).toHaveBeenCalledTimes(captured);
      reconnection.invalidate();
      expect(clock.pending).toBe(0);
    },
  );

  // The callbacks look up the reconnection when they are called, because the table is built before
  // the first setup has created one.
  it.each([
    ['a token provider', { code: 'TOKEN_PROVIDER_UNAVAILABLE' }, () => reconnection.onProviderReady()],
    [
      'a new session that finds the provider ready',
      { code: 'TOKEN_PROVIDER_UNAVAILABLE' },
      () => {
        providerReady = true;
        reconnection.onSessionRenewed();
      },
    ],
  ])('waits for %s without asking again and again', async (_, error, comesBack) => {
    failWith(error);
    reconnection.request();
    // Ten times the longest retry pause, so a retry on a timer would have shown by now. The
    // explicit request that follows must not start an attempt either.
    await clock.advance(600_000);
    reconnection.request();
    expect(restore).toHaveBeenCalledTimes(1);
    restore.mockResolvedValue();
    comesBack();
    await settle();
    expect(restore).toHaveBeenCalledTimes(2);
  });

  it('does not sit out a pause once the session has a new token', async () => {
    failWith({ message: 'NO_AUTH_TOKEN' });
    reconnection.request();
    await settle();
    reconnection.onSessionRenewed();
    // Neither the clock nor a promise has moved since the call, so the attempt must start within
    // it.
    expect(restore).toHaveBeenCalledTimes(2);
    // The second attempt fails too. Invalidating before that failure is handled keeps it from
    // leaving a retry on the shared clock.
    reconnection.invalidate();
  });

  it('notices a provider that came back while it was failing', async () => {
    const attempt = gate();
    restore.mockReturnValueOnce(attempt.promise);
    reconnection.request();
    providerReady = true;
    // The signal comes while the attempt is still running, before its failure is known. If it were
    // forgotten, the failure would start a wait for a signal that has already passed.
    reconnection.onProviderReady();
    attempt.fail(Object.assign(new Error('gone'), { code: 'TOKEN_PROVIDER_UNAVAILABLE' }));
    await settle();
    expect(restore).toHaveBeenCalledTimes(2);
  });

  it('tells an attempt that its time is over', async () => {
    const attempt = gate();
    restore.mockReturnValueOnce(attempt.promise);
    reconnection.request();
    const isCurrent = restore.mock.calls[0]?.[0] as () => boolean;
    reconnection.invalidate();
    expect(isCurrent()).toBe(false);
    // An attempt that fails after its time is over must not schedule a retry.
    attempt.fail(new Error('late'));
    await settle();
    expect(clock.pending).toBe(0);
  });
});

describe('the runners', () => {
  let clock: ManualClock;
  // Holds the arguments of each write. The stub returns the new length of this list, which counts
  // as true, so a write passes for one that changed something unless a test says otherwise.
  const applied: unknown[][] = [];
  const api = {
    syncOrganizationPage: vi.fn(),
    snapshotStart: vi.fn(),
    organizationQuickLinks: vi.fn(),
    snapshotSubgroups: vi.fn(),
    snapshotChatsPage: vi.fn(),
    snapshotMembershipsPage: vi.fn(),
  };
  const completeBaseline = vi.fn();
  const markSynced = vi.fn();
  const emitDbChanged = vi.fn();
  let services: RunnerServices;

  beforeEach(() => {
    vi.resetAllMocks();
    applied.length = 0;
    clock = new ManualClock();
    services = {
      api,
      clock,
      syncStateRepo: { get: () => ({ cursor: '1' }), heartbeat() {}, completeBaseline, markSynced },
      writer: { applyOrgEvents: (...args: unknown[]) => applied.push(args), storeQuickLinks() {} },
      emitter: { emitDbChanged },
      avatarCache: { cacheOrgEvents: async (events: unknown) => events },
    } as unknown as RunnerServices;
  });
  const run = (runner: 'catch-up' | 'snapshot', token = new SyncCancelToken()) =>
    (runner === 'catch-up' ? new CatchUpRunner(services) : new SnapshotRunner(services)).run(
      'org',
      token,
      () => true,
    );
  const page = (syncOrganization: object) => ({ syncOrganization });
  const event = { op: 'UPSERT' };

  it('catches up page by page, and announces at most twice a second', async () => {
    for (const cursor of ['2', '3', '4']) {
      api.syncOrganizationPage.mockResolvedValueOnce(
        page({ events: [event], nextCursor: cursor, tipCursor: '5' }),
      );
    }
    // The last page has no events but still moves the cursor to the tip. It is written like the
    // others, so that the stored cursor ends at 5 and not at 4.
    api.syncOrganizationPage.mockResolvedValueOnce(page({ events: [], nextCursor: '5', tipCursor: '5' }));
    await run('catch-up');
    expect(markSynced).toHaveBeenCalledOnce();
    expect(applied.map(([, , options]) => options)).toEqual(
      ['2', '3', '4', '5'].map((advanceCursorTo) => ({ advanceCursorTo })),
    );
    expect(emitDbChanged).toHaveBeenCalledTimes(2); // at once, and at the end
  });

  it('does not announce again the changes that came live', async () => {
    // False stands for a write that changed nothing, so there is nothing to announce although the
    // page had an event.
    vi.spyOn(services.writer, 'applyOrgEvents').mockReturnValue(false);
    api.syncOrganizationPage.mockResolvedValueOnce(
      page({ events: [event], nextCursor: '2', tipCursor: '2' }),
    );
    await run('catch-up');
    expect(emitDbChanged).not.toHaveBeenCalled();
  });

  it('asks again with growing pauses for changes that are promised and do not come', async () => {
    api.syncOrganizationPage.mockResolvedValue(page({ tipCursor: '9' }));
    // The handler is attached before the clock moves, so the rejection that comes during the
    // advance is not reported as unhandled.
    const failure = (run('catch-up') as Promise<unknown>).catch((error: Error) => error.message);
    await clock.advance(1_749);
    expect(api.syncOrganizationPage).toHaveBeenCalledTimes(3);
    await clock.advance(60_000);
    // A whole minute adds only four requests to the first three; after the seventh the runner
    // gives up with an error.
    expect(api.syncOrganizationPage).toHaveBeenCalledTimes(7);
    expect(await failure).toBe('SYNC_TOO_MANY_ITERATIONS');
  });

  it('does not sit out a pause for a workspace that was closed', async () => {
    api.syncOrganizationPage.mockResolvedValue(page({ tipCursor: '9' }));
    const token = new SyncCancelToken();
    const running = run('catch-up', token);
    // Lets the first answer arrive so that the runner is in its pause. The clock is never
    // advanced, so only the cancellation can end the run.
    await settle();
    token.cancel();
    await running;
    expect(markSynced).not.toHaveBeenCalled();
  });

  it('refuses changes that lead nowhere', async () => {
    // The stored cursor is 1 as well, so following this page would fetch the same changes without
    // end.
    api.syncOrganizationPage.mockResolvedValue(page({ events: [event], nextCursor: '1' }));
    await expect(run('catch-up')).rejects.toThrow('SYNC_CURSOR_NOT_ADVANCING');
  });

  it.each([
    ['no cursor', { snapshotStart: { snapshotId: 's' } }, {}, 'SNAPSHOT_START_INVALID'],
    [
      'a page that repeats',
      null,
      { items: [], pageInfo: { nextToken: { at: 1 } } },
      'SNAPSHOT_CHATS_TOKEN_STUCK',
    ],
  ])('fails a snapshot with %s', async (_, start, chats, message) => {
    // A null in the table stands for a valid start, so that the snapshot gets as far as the chats.
    api.snapshotStart.mockResolvedValue(start ?? { snapshotStart: { snapshotId: 's', baselineCursor: '5' } });
    api.organizationQuickLinks.mockResolvedValue({ organizationQuickLinks: {} });
    api.snapshotSubgroups.mockResolvedValue({ snapshotSubgroups: [] });
    api.snapshotChatsPage.mockResolvedValue({ snapshotChats: chats });
    api.snapshotMembershipsPage.mockResolvedValue({ snapshotMemberships: {} });
    await expect(run('snapshot')).rejects.toThrow(message);
    // A repeated token can be noticed on the second page at the earliest, and no third one may be
    // asked for.
    expect(api.snapshotChatsPage.mock.calls.length).toBeLessThanOrEqual(2);
    expect(completeBaseline).not.toHaveBeenCalled();
  });

  it('writes nothing more once one of a snapshot’s streams has failed', async () => {
    const chats = gate();
    api.snapshotStart.mockResolvedValue({ snapshotStart: { snapshotId: 's', baselineCursor: '5' } });
    api.organizationQuickLinks.mockResolvedValue({ organizationQuickLinks: {} });
    api.snapshotSubgroups.mockRejectedValue(new Error('subgroups'));
    api.snapshotChatsPage.mockImplementation(async () => {
      await chats.promise;
      return { snapshotChats: { items: [{ id: 'c', telegramChatId: '-1' }] } };
    });
    api.snapshotMembershipsPage.mockRejectedValue(new Error('memberships'));
    // The expectation is attached before the streams fail, so the rejection is handled from the
    // start.
    const failure = expect(run('snapshot')).rejects.toThrow('subgroups');
    await settle();
    // The chats arrive only now, after the two other streams have failed. Their item must not
    // reach the writer.
    chats.open();
    await failure;
    expect(applied).toEqual([]);
  });
});
