/*
 * Exercises the channel registry, the broadcasts and the watches through a test core, whose page
 * sends requests and records what its window receives. Each test starts with a new core and an
 * empty log array. The event logger is shared by the whole process, so the setup points it at that
 * array and the teardown unsets it again. In the request tests the order of registration matters:
 * a handler given to the registry is guarded at once, one given to the shell only after
 * `installIpcAutoLogging` has run.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createStructuredLogger, setEventLogger } from '../../shared/log-record';
import { createTestCore, type TestCore } from '../testing';
import { WatchRegistry } from './watches';

let core: TestCore;
/**
 * Each line that the logger emits, parsed back from JSON; `details[0]` holds the fields of a
 * record.
 */
let log: Array<{ level: string; message: string; details: Array<Record<string, unknown>> }>;

beforeEach(async () => {
  core = await createTestCore();
  log = [];
  // Lines of every level land in the same array, so a test can tell a quiet record from a missing
  // one.
  const sink = (_level: string, line: string) => log.push(JSON.parse(line));
  setEventLogger(createStructuredLogger({ appVersion: '1', buildId: 'b', process: 'main', sink }));
});
afterEach(() => {
  setEventLogger(undefined);
  core.dispose();
});

describe('a request of the page', () => {
  it('is served only from the top-level frame of the program’s own page', async () => {
    const handler = vi.fn(() => 'answer' as never);
    core.registry.registerIpcHandler('account:getState', handler);
    const own = { url: core.page.url(), parent: null };
    // Each frame breaks one condition of `isTrustedSender`: there is no frame, the right address
    // sits inside a parent, or a top-level frame shows a foreign address.
    for (const frame of [
      null,
      { ...own, parent: own },
      { url: 'https://elsewhere.example/', parent: null },
    ]) {
      const asked = core.page.from(frame).invoke('account:getState');
      await expect(asked).rejects.toThrow('IPC_SENDER_NOT_TRUSTED: account:getState');
    }
    expect(handler).not.toHaveBeenCalled();
    // This channel is not account-scoped, so the request succeeds although no account was
    // activated.
    expect(await core.page.invoke('account:getState')).toBe('answer');
  });

  it('for account data needs an active account, and is waited for by drains', async () => {
    // Does nothing until a handler runs and puts the resolver of its own promise here; that keeps
    // a request open for as long as the test needs.
    let finish = (_answer: never) => {};
    core.registry.registerIpcHandler(
      'td:getUser',
      () => new Promise((resolve) => (finish = resolve as never)),
    );
    // The refusal comes from `assertActive`, before the handler is called, so `finish` is still
    // the empty function here.
    await expect(core.page.invoke('td:getUser')).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    core.account.accountLifecycle.blockMismatch();
    await expect(core.page.invoke('td:getUser')).rejects.toThrow('ACCOUNT_SWITCH_REQUIRES_LOGOUT');

    // The first core now refuses account data because of the mismatch, so the drain is tested on a
    // second one, which the shared teardown does not know and the test disposes of itself.
    const other = await createTestCore();
    other.activate();
    other.registry.registerIpcHandler(
      'td:getUser',
      () => new Promise((resolve) => (finish = resolve as never)),
    );
    const asked = other.page.invoke('td:getUser');
    const drained = vi.fn();
    // The guard handed the handler's promise to `taskDrain.track`, which is why this drain has to
    // wait for the open request.
    const drain = other.account.taskDrain.stopAndDrain({ requireFullDrain: true }).then(drained);
    // Gives a drain that does not wait the chance to finish; without this step the next assertion
    // would hold for any drain.
    await other.clock.advance(0);
    expect(drained).not.toHaveBeenCalled();
    finish('user' as never);
    await Promise.all([asked, drain]);
    other.dispose();
  });

  it('is logged by the names of its fields, or by what the handler names, never by its values', async () => {
    // Both channels below are account-scoped and would be refused without an active account.
    core.activate();
    core.registry.registerIpcHandler('sync:setActiveOrg', () => ({ ok: true }) as never, {
      summarizeArgs: () => ({ org_selected: true }),
    });
    core.registry.installIpcAutoLogging();
    // Registered with the shell after the installation, so the fields come from
    // `summarizeIpcArgs`: `{ name: 'secret-name' }` becomes `arg_keys: ['name']`.
    core.shell.messages.handle('org:createSubgroup', () => {
      throw new Error('refused');
    });
    await core.page.invoke('sync:setActiveOrg', { orgId: 'secret-id' });
    await expect(core.page.invoke('org:createSubgroup', { name: 'secret-name' })).rejects.toThrow('refused');
    expect(log.map(({ message }) => message)).toEqual(['ipc.start', 'ipc.success', 'ipc.start', 'ipc.error']);
    // Every call leaves a start and an outcome, so index 1 is the success of the first call and
    // index 3 the error of the second.
    expect(log[1]?.details[0]).toMatchObject({ name: 'sync:setActiveOrg', org_selected: true });
    expect(log[3]?.details[0]).toMatchObject({ arg_keys: ['name'], error_message: 'refused' });
    expect(JSON.stringify(log)).not.toMatch(/secret-(id|name)/);
  });

  it('that is refused leaves a record only on channels registered with the shell directly', async () => {
    // `registerIpcHandler` puts the guard outside the logging, so a refused request never reaches
    // the logger. The handler registered with the shell below has the logging outside, so the
    // refusal is recorded as an error.
    core.registry.registerIpcHandler('org:createOrganization', () => ({}) as never);
    core.registry.installIpcAutoLogging();
    core.shell.messages.handle('org:createSubgroup', () => ({}));
    await expect(core.page.invoke('org:createOrganization')).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    expect(log).toEqual([]);
    await expect(core.page.invoke('org:createSubgroup')).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
    expect(log.map(({ message }) => message)).toEqual(['ipc.start', 'ipc.error']);
  });
});

describe('announcing changes', () => {
  it('counts changes of memberships and tells the windows even when a listener fails', () => {
    // The failing listener is registered first, so the second one is reached only if the failure
    // is contained.
    core.broadcasts.onDbChanged(() => {
      throw new Error('broken listener');
    });
    const listener = vi.fn();
    core.broadcasts.onDbChanged(listener);
    // One counter serves all workspaces and rises only for `memberships`: `a` gets 1, the change
    // of `subgroups` carries no revision, and `b` then gets 2.
    core.broadcasts.broadcastDbChanged({ orgId: 'a', tables: ['memberships'] });
    core.broadcasts.broadcastDbChanged({ orgId: 'b', tables: ['subgroups'] });
    core.broadcasts.broadcastDbChanged({ orgId: 'b', tables: ['memberships'] });
    expect(core.page.received('db:changed')).toEqual([
      { orgId: 'a', tables: ['memberships'], revision: 1 },
      { orgId: 'b', tables: ['subgroups'] },
      { orgId: 'b', tables: ['memberships'], revision: 2 },
    ]);
    expect(listener).toHaveBeenCalledTimes(3);
    expect(core.broadcasts.membershipRevision()).toBe(2);
  });

  it('tells a sync state to everybody, whoever fails before them', () => {
    const fail = () => {
      throw new Error('broken listener');
    };
    const listener = vi.fn();
    // The hook and the first listener both throw, yet the second listener and the window must
    // still get the state.
    core.broadcasts.setSyncStateHook(fail);
    core.broadcasts.onSyncState(fail);
    core.broadcasts.onSyncState(listener);
    const state = { orgId: 'a', status: 'SYNCED' } as const;
    core.broadcasts.broadcastSyncState(state);
    expect(listener).toHaveBeenCalledExactlyOnceWith(state);
    expect(core.page.received('sync:state')).toEqual([state]);
  });

  it('logs each transition of a workspace once, quietly between healthy states', () => {
    // The first SYNCED is a transition from nothing and the second is none, so four broadcasts
    // leave three records. The window still receives all four.
    for (const status of ['SYNCED', 'SYNCED', 'CATCHING_UP', 'DEGRADED'] as const) {
      core.broadcasts.broadcastSyncState({ orgId: 'a', status });
    }
    expect(log.map(({ level, details }) => [level, details[0]?.next_status])).toEqual([
      ['info', 'SYNCED'],
      ['debug', 'CATCHING_UP'],
      ['info', 'DEGRADED'],
    ]);
    expect(core.page.received('sync:state')).toHaveLength(4);
  });
});

describe('watches', () => {
  it('push only what changed, with a rising revision, and end with their window', () => {
    const released = vi.fn();
    const watches = new WatchRegistry<string>(released);
    const key = watches.watch(core.page, 'list', 'interest');
    // Snapshots are compared as text with the last one pushed: the repeated `{ n: 1 }` is not sent
    // and uses up no revision, so `{ n: 2 }` gets revision 2.
    expect(watches.push(key, 'media:snapshot', { n: 1 })).toBe(true);
    expect(watches.push(key, 'media:snapshot', { n: 1 })).toBe(false);
    expect(watches.push(key, 'media:snapshot', { n: 2 })).toBe(true);
    expect(core.page.received('media:snapshot')).toEqual([
      { subscriptionId: 'list', snapshot: { n: 1, revision: 1 } },
      { subscriptionId: 'list', snapshot: { n: 2, revision: 2 } },
    ]);
    // Closing the window ends its watches without any call of `unwatch`, and the interest is
    // handed back exactly once.
    core.window.close();
    expect(watches.size).toBe(0);
    expect(released).toHaveBeenCalledExactlyOnceWith('interest');
  });
});
