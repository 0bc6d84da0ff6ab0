/*
 * Checks how workspace records of upgraded basic groups move to their supergroups, and when the
 * sweeps that do this run. The repair works on a test database holding both mirror and workspace,
 * while Telegram, commands and permissions are mocks that setUp returns, so that a test can make
 * them fail. The coordinator is tested without a real repair, through a log of sweeps and their
 * start times. Both use a manual clock, renewed for each test, on which timers fire only when the
 * test advances it.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { Db } from '../../services/sqlite';
import { openTestDatabase } from '../../services/sqlite/testing';
import { ManualClock } from '../../shared/concurrency';
import { createChatRepairCoordinator } from './coordinator';
import { createLegacyChatRepair, type SweepOptions } from './legacy-chat-repair';
import { createLegacyChatRepairRepository } from './repository';

const MINUTE_MS = 60_000;
let clock: ManualClock;
beforeEach(() => {
  clock = new ManualClock();
});

describe('the repair', () => {
  const [basic, canonical] = ['-5', '-100777'];
  let db: Db;
  beforeEach(() => {
    db = openTestDatabase();
  });
  afterEach(() => db.close());

  const manage = (chatId: string, subgroupId: string | null) =>
    db
      .prepare(
        `INSERT INTO group_chats (id, organizationId, telegramChatId, subgroupId, type, status)
         VALUES (?, 'w', ?, ?, 'internal', 'active')`,
      )
      .run(`record${chatId}`, chatId, subgroupId);

  /** A workspace with one basic group, and the supergroup that the mirror says it became; 0 for none. */
  function setUp(upgradedTo: number, subgroupId = 'S') {
    // The mirror holds both chats even when upgradedTo is 0; only the link between them is missing
    // then.
    const addChat = db.prepare('INSERT INTO td_chats (chat_id, type, raw_json) VALUES (?, ?, ?)');
    for (const [id, type] of [
      [basic, { _: 'chatTypeBasicGroup', basic_group_id: 5 }],
      [canonical, { _: 'chatTypeSupergroup', supergroup_id: 777, is_channel: false }],
    ] as const) {
      addChat.run(id, type._, JSON.stringify({ type }));
    }
    db.prepare("INSERT INTO td_basic_groups (basic_group_id, raw_json) VALUES ('5', ?)").run(
      JSON.stringify({ upgraded_to_supergroup_id: upgradedTo }),
    );
    manage(basic, subgroupId);
    // By default the commands succeed. Onboarding writes an active record without a subgroup, so
    // attaching it remains a step of its own.
    const commands = {
      onboardChats: vi.fn().mockImplementation(async () => manage(canonical, null)),
      addChatToSubgroup: vi.fn().mockResolvedValue({}),
      offboardChat: vi.fn().mockResolvedValue({}),
    };
    // Telegram's default answers: a group that the mirror knows is still basic, another chat is
    // not found, and the reverse search finds nothing, so a failed candidate stays failed.
    const resolver = {
      resolveKnownBasicGroup: vi.fn().mockResolvedValue({ canonicalChatId: basic, chatType: 'basic' }),
      resolveExistingUpgrade: vi.fn().mockRejectedValue(new Error('Chat not found')),
      resolveKnownUpgradeAlias: vi.fn(),
      reverseResolve: vi.fn().mockResolvedValue(new Map()),
    };
    const repository = createLegacyChatRepairRepository(() => db);
    const [isReady, emitReport] = [vi.fn(() => true), vi.fn()];
    const mayReplace = vi.fn(() => true);
    const refresh = vi.fn(async () => {});
    const services = { repository, resolver, commands, clock, isReady, refresh, mayReplace, emitReport };
    const repair = createLegacyChatRepair(services);
    // Needed where a sweep asks Telegram about a known basic group, because it then waits for a
    // delay of 0 ms on the manual clock. Awaiting the work without advancing the clock would hang.
    async function settled<T>(work: Promise<T>): Promise<T> {
      await clock.advance(0);
      return work;
    }
    return { repair, services, repository, commands, resolver, isReady, mayReplace, emitReport, settled };
  }

  // Only a failed onboarding keeps the old chat as the target. Even when both later steps fail,
  // members go to the supergroup in bulk, since the plan follows the outcome's canonical chat
  // unless the status is retained.
  it.each([
    [[], 'repaired', canonical],
    [['onboardChats'], 'retained', basic],
    [['addChatToSubgroup'], 'uncategorized', canonical],
    [['addChatToSubgroup', 'offboardChat'], 'failed_to_offboard', canonical],
  ] as const)('with %j failing ends as %s, and members go to %s', async (failing, status, chatId) => {
    const { repair, commands, resolver } = setUp(777);
    for (const name of failing) commands[name].mockRejectedValue(new Error('No'));
    const executionMode = chatId === basic ? 'single' : 'bulk';
    expect((await repair.prepareMembershipChats('w', [basic])).chatTargets).toEqual([
      { chatId, executionMode },
    ]);
    expect(repair.listReports('w')).toMatchObject([{ outcomes: [{ status, canonicalChatId: canonical }] }]);
    expect(commands.offboardChat).toHaveBeenCalledTimes(status === 'retained' ? 0 : 1);
    // The mirror already names supergroup 777, so Telegram is not asked. The preflight's forced
    // refresh concerns only records that say a group was not upgraded.
    expect(resolver.resolveKnownUpgradeAlias).not.toHaveBeenCalled();
  });

  it.each([
    ['uncategorized', null],
    ['S', 'T'],
  ])('leaves the subgroup alone when the old record is in %s and the new one in %s', async (old, own) => {
    const { repair, commands } = setUp(777, old);
    // The supergroup has a record already, so there is nothing to onboard, and its own subgroup T
    // takes precedence over the old S.
    manage(canonical, own);
    expect(await repair.runSweep('w')).toMatchObject([{ status: 'repaired' }]);
    expect([commands.onboardChats.mock.calls, commands.addChatToSubgroup.mock.calls]).toEqual([[], []]);
  });

  it('reports a failure that repeats once, and its end again', async () => {
    const { repair, commands, emitReport } = setUp(777);
    commands.onboardChats.mockRejectedValueOnce(new Error('No')).mockRejectedValueOnce(new Error('No'));
    // The first two sweeps fail alike and give one report; the third meets the default mock,
    // succeeds and gives the second.
    for (let sweep = 0; sweep < 3; sweep++) await repair.runSweep('w');
    expect(emitReport.mock.calls.map(([{ status }]) => status)).toEqual([
      'completed_with_failures',
      'completed',
    ]);
  });

  it('tells nothing of chats that the user is not in, and asks for them once a start', async () => {
    const { repair, resolver } = setUp(0);
    manage('-9', null);
    manage('-1001500000009', null);
    resolver.resolveExistingUpgrade.mockRejectedValueOnce(new Error('Request timeout'));
    // The first sweep times out on -9, which says nothing about membership, so the second asks
    // again. "Chat not found" then marks the group as foreign, and the third skips it. The other
    // chat is never put to the resolver.
    for (const forceNegativeRefresh of [true, false, false]) {
      await repair.runSweep('w', { forceNegativeRefresh, candidateChatIds: ['-9', '-1001500000009'] });
    }
    expect(resolver.resolveExistingUpgrade.mock.calls).toEqual([['-9'], ['-9']]); // once more after the failure that says nothing
    expect(repair.listReports()).toEqual([]);
  });

  it('leaves groups alone that the user has no right to replace', async () => {
    const { repair, commands, mayReplace } = setUp(777);
    mayReplace.mockReturnValue(false);
    expect(await repair.runSweep('w')).toEqual([]);
    expect(commands.onboardChats).not.toHaveBeenCalled();
  });

  it.each([
    ['a colleague has taken it out of the workspace', "UPDATE group_chats SET status = 'removed'", 0, 0],
    ['a colleague has taken it out of its subgroup', 'UPDATE group_chats SET subgroupId = NULL', 1, 0],
  ])('repairs a group as it is when %s meanwhile', async (_case, change, onboarded, attached) => {
    const { repair, services, commands } = setUp(777);
    // Makes the colleague's change after the chats were classified and just before the record is
    // read again. A removed record ends the repair; one without a subgroup is still onboarded, but
    // attached nowhere.
    services.refresh.mockImplementation(async () => void db.exec(change));
    await repair.runSweep('w');
    expect(commands.onboardChats).toHaveBeenCalledTimes(onboarded);
    expect(commands.addChatToSubgroup).toHaveBeenCalledTimes(attached);
  });

  it('does not report again after a restart what was dismissed, unless it has changed', async () => {
    const { repair, services, commands, emitReport } = setUp(777);
    commands.onboardChats.mockRejectedValue(new Error('No'));
    await repair.runSweep('w');
    expect(repair.dismissReport(repair.listReports()[0]!.operationId)).toBe(true);
    emitReport.mockClear();
    // A second repair over the same database plays the restart: its memory is empty, so only what
    // was stored can keep the dismissed report quiet.
    const next = createLegacyChatRepair(services);
    await next.runSweep('w');
    expect(emitReport).not.toHaveBeenCalled();
    commands.onboardChats.mockRejectedValue(Object.assign(new Error('No'), { code: 'other' }));
    await next.runSweep('w');
    expect(emitReport).toHaveBeenCalledOnce();
  });

  it('finds the supergroup of a group that was repaired in an earlier run', async () => {
    const { repair, resolver } = setUp(0);
    resolver.resolveExistingUpgrade.mockResolvedValue({ canonicalChatId: canonical, chatType: 'supergroup' });
    // Chat -8 is in neither workspace nor mirror, so the sweep has no candidate for it and the
    // plan asks Telegram directly.
    expect(await repair.prepareMembershipChats('w', ['-8'])).toMatchObject({
      chatTargets: [{ chatId: canonical, executionMode: 'bulk' }],
      failures: [],
    });
  });

  // The record of a group that was not upgraded holds for five minutes: at four the mirror
  // answers, at six Telegram is asked, and a forced refresh asks even at zero.
  it.each<[SweepOptions, number]>([
    [{ nowMs: 4 * MINUTE_MS }, 0],
    [{ nowMs: 6 * MINUTE_MS }, 1],
    [{ nowMs: 0, forceNegativeRefresh: true }, 1],
  ])(
    'with %j asks Telegram %i times about a group that the mirror saw not upgraded',
    async (options, times) => {
      const { repair, resolver, settled } = setUp(0);
      expect(await settled(repair.runSweep('w', options))).toEqual([]);
      expect(resolver.resolveKnownBasicGroup).toHaveBeenCalledTimes(times);
    },
  );

  it('does not read all supergroups to look after groups that it knows', async () => {
    const { repair, repository } = setUp(0);
    const listing = vi.spyOn(repository, 'listSupergroupCandidates');
    await repair.runSweep('w', { nowMs: 0 });
    expect(listing).not.toHaveBeenCalled();
  });

  it('shares a running sweep, but gives a preflight its own, and an empty plan none', async () => {
    const { repair, repository, settled } = setUp(0);
    const sweeps = vi.spyOn(repository, 'listRepairCandidates');
    // The order matters: the preflight starts first, both plain sweeps join it, and the empty plan
    // adds none, which makes one. In the second round a plain sweep is already running, so the
    // preflight waits and then starts its own: 1 + 2 = 3.
    const plans = [[], [basic]].map((chatIds) => repair.prepareMembershipChats('w', chatIds));
    await settled(Promise.all([repair.runSweep('w'), repair.runSweep('w'), ...plans]));
    expect(sweeps).toHaveBeenCalledTimes(1);
    await settled(Promise.all([repair.runSweep('w'), repair.prepareMembershipChats('w', [basic])]));
    expect(sweeps).toHaveBeenCalledTimes(3);
  });

  it.each([
    [true, 'upgrade_mapping_unresolved'],
    [false, 'legacy_repair_deferred'],
  ])('plans a failure for a chat that nobody knows (ready: %s)', async (ready, errorCode) => {
    const { repair, isReady } = setUp(0);
    isReady.mockReturnValue(ready);
    // The record makes -9 a candidate. When ready, Telegram is asked and finds nothing; when not,
    // the sweep gives null and the failure is marked as deferred.
    manage('-9', null);
    expect(await repair.prepareMembershipChats('w', ['-9'])).toMatchObject({
      chatIds: [],
      failures: [{ chatId: '-9', errorCode }],
      deferred: !ready,
    });
  });

  it('finds a supergroup by the basic group that it came from', () => {
    const { repository } = setUp(0);
    db.exec(`INSERT INTO td_supergroup_full_info (supergroup_id, raw_json)
      VALUES ('777', '{"upgraded_from_basic_group_id":5}')`);
    expect(['5', '6'].map(repository.findCanonicalSupergroupChatIdForBasicGroup)).toEqual([canonical, null]);
  });
});

describe('the coordinator', () => {
  /** Every sweep takes a second. */
  function startCoordinator() {
    // Tests change this object while the coordinator runs. With isRepairReady false, a sweep ends
    // with null, as a postponed one does.
    const state = { workspace: 'w', isAuthorized: true, isRepairReady: true };
    const sweeps: string[] = [];
    const coordinator = createChatRepairCoordinator({
      repair: {
        runSweep(workspace, options) {
          sweeps.push(
            `${workspace} ${options?.trigger}${options?.forceNegativeRefresh ? '!' : ''} ${clock.now()}`,
          );
          return new Promise((resolve) => clock.after(1_000, () => resolve(state.isRepairReady ? [] : null)));
        },
      },
      getActiveOrganizationId: () => state.workspace,
      hasAuthenticatedSession: () => true,
      isTdAuthorized: () => state.isAuthorized,
      clock,
    });
    coordinator.syncLifecycle();
    return { coordinator, state, sweeps };
  }

  it('sweeps at the start, once for a burst, by priority after a running sweep, and every five minutes', async () => {
    const { coordinator, sweeps } = startCoordinator();
    await clock.advance(500);
    // Both notices arrive during the startup sweep, which lasts from 0 to 1000, so they wait for
    // its end. The subgroup_bulk request has priority 2 against 1 and runs at 1000 on behalf of
    // both.
    coordinator.notifySubgroupBulkCompleted();
    coordinator.notifyTdUpdate();
    await clock.advance(2_500);
    coordinator.syncLifecycle();
    // Notices at 3000, 3100 and 3200 each restart the 300 ms debounce, so one sweep starts at
    // 3500. It ends at 4500, and the periodic one follows 300000 ms later, at 304500.
    for (let notice = 0; notice < 3; notice++) {
      coordinator.notifyTdUpdate();
      await clock.advance(100);
    }
    await clock.advance(6 * MINUTE_MS);
    expect(sweeps).toEqual(['w startup! 0', 'w subgroup_bulk 1000', 'w td_update 3500', 'w periodic 304500']);
    coordinator.stop();
    coordinator.notifyTdUpdate();
    expect(clock.pending).toBe(0);
  });

  it('starts over for another workspace, after a sweep that was put off, and after a sign-out', async () => {
    const { coordinator, state, sweeps } = startCoordinator();
    async function change(changes: Partial<typeof state>, ms: number) {
      Object.assign(state, changes);
      coordinator.syncLifecycle();
      await clock.advance(ms);
    }
    await clock.advance(500);
    // The sweep of w runs until 1000, so the startup sweep of v waits for it. That one ends with
    // null at 2000 and sets no periodic timer, so nothing is pending until the next syncLifecycle.
    await change({ workspace: 'v', isRepairReady: false }, 2_500);
    expect(clock.pending).toBe(0);
    await change({ isRepairReady: true }, 2_000);
    // Losing authorization also forgets that v was swept, so its return at 6000 brings another
    // startup sweep.
    await change({ isAuthorized: false }, 1_000);
    await change({ isAuthorized: true }, 2_000);
    expect(sweeps).toEqual(['w startup! 0', 'v startup! 1000', 'v startup! 3000', 'v startup! 6000']);
  });
});
