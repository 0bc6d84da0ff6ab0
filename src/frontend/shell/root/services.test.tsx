/*
 * Tests the background services of the page against a scripted bridge, which answers calls, emits
 * events and records what was requested. The tests often hold an answer back with a deferred
 * promise, so that an event can overtake it, and then check that the older answer does not win.
 * Results are read from the shared stores, the page or the recorded calls. The last group drives
 * the workspace watch through pushed snapshots.
 */
import { act, render, renderHook, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { StrictMode } from 'react';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { announce } from '../../foundation/kit';
import { SignedIn } from '../../foundation/session/testing';
import {
  useOrganizationsStore,
  useSelectedWorkspaceStore,
  useUserStore,
  useWorkspaceSnapshotStore,
} from '../../foundation/stores';
import { currentPath, deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { useTelegramReadyStore } from '../../telegram/data';
import { removeOrgMember } from '../../workspace-kit/client';
import { ActiveAppServices } from './ActiveAppServices';
import { NotificationClickRouter } from './NotificationClickRouter';
import { ServiceNotifications } from './ServiceNotifications';
import { useRestoreSelectedWorkspace } from './selectedWorkspace';
import { useActiveWorkspaceSync, useOwnUser, useStartupState } from './startupHooks';
import { watchWorkspacePresentation } from './workspacePresentation';

const bridge = scriptBridge();
const harbour = { id: 'harbour', name: 'Harbour' };
const north = { id: 'north', name: 'North' };

const selected = () => useSelectedWorkspaceStore.getState().organization?.id;

/** Starts the page as if the workspace had been selected in the last run. */
function restore(workspace: object): void {
  // Storage must be filled first, because the hook reads it in a layout effect when it mounts.
  localStorage.setItem('selectedOrganization', JSON.stringify(workspace));
  renderHook(useRestoreSelectedWorkspace);
}

it('follows the highest revision of the start-up state, and keeps the user when Telegram is not ready', async () => {
  const answer = deferred<{ revision: number; ready: boolean }>();
  bridge.answer('account:getStartup', answer.promise);
  renderHook(useStartupState);
  bridge.emit('account:startupChanged', { revision: 3, ready: true, profile: { id: 7 } });
  // The answer with revision 2 arrives after the event with revision 3, so it must be ignored and
  // Telegram stays ready.
  await act(async () => answer.resolve({ revision: 2, ready: false }));
  expect(useTelegramReadyStore.getState().telegramReady).toBe(true);
  // A null profile with a higher revision changes the readiness but does not clear the user, whose
  // numeric id 7 is held as the string '7'.
  bridge.emit('account:startupChanged', { revision: 4, ready: false, profile: null });
  expect([useTelegramReadyStore.getState().telegramReady, useUserStore.getState().user_id]).toEqual([
    false,
    '7',
  ]);
});

it('follows what the user changes about themselves on another device', async () => {
  const older = deferred<{ id: number; first_name: string }>();
  bridge.answerTelegram('getMe', older.promise);
  bridge.answer('account:getStartup', { revision: 1, ready: true, profile: { id: 7, first_name: 'Ada' } });
  renderHook(() => [useStartupState(), useOwnUser()]);
  const name = () => useUserStore.getState().user?.first_name;
  await expect.poll(name).toBe('Ada');
  bridge.emitUpdate({ _: 'updateUser', user: { id: 7, first_name: 'Augusta' } });
  bridge.emitUpdate({ _: 'updateUser', user: { id: 8, first_name: 'Bo' } });
  // Two outdated sources still say Ada: the getMe answer requested before the update, and a
  // start-up state with a newer revision. Neither may undo the name from the update, and the
  // update about user 8 must not count either.
  await act(async () => older.resolve({ id: 7, first_name: 'Ada' }));
  bridge.emit('account:startupChanged', { revision: 2, ready: true, profile: { id: 7, first_name: 'Ada' } });
  expect(name()).toBe('Augusta');
});

it('activates the selected workspace again when that has failed', async () => {
  const logged = vi.spyOn(console, 'error');
  bridge.fail('sync:setActiveOrg', 'backend away');
  restore(north);
  renderHook(useActiveWorkspaceSync, { wrapper: SignedIn });
  await expect.poll(() => logged.mock.calls[0]?.[0]).toBe('Workspace activation failed:');
  // Coming back online is what triggers the second attempt, found at index 1 of the calls.
  window.dispatchEvent(new Event('online'));
  await expect.poll(() => bridge.calls('sync:setActiveOrg')[1]).toEqual({ orgId: 'north' });
});

it('opens a notification that was clicked during the start, although its effect runs twice', async () => {
  bridge.answer('notifications:consumePendingOpenChat', { chatId: -100123 });
  renderInPage(
    <StrictMode>
      <NotificationClickRouter />
    </StrictMode>,
  );
  await expect.poll(currentPath).toMatch(/^\/\?chatId=-100123&notificationAt=\d+$/);
  // Reading the click removes it, so a second read would find nothing. Strict mode runs the
  // effect, its cleanup and the effect again, which is why one call is expected and the last ready
  // signal must be true.
  expect(bridge.calls('notifications:consumePendingOpenChat')).toHaveLength(1);
  expect(bridge.sent('notifications:setRouterReady').at(-1)).toBe(true);
});

it('shows each notice of Telegram until it is closed, and signs out where Telegram offers it', async () => {
  const notify = (type: string, text: string) =>
    act(() =>
      bridge.emitUpdate({
        _: 'updateServiceNotification',
        type,
        content: { _: 'messageText', text: { text } },
      }),
    );
  render(<ServiceNotifications />);
  notify('FROZEN', 'Your account is frozen.');
  // This type starts with the prefix that offers a sign-out. It waits behind the first notice, so
  // the dialog still shows the frozen account until OK is clicked.
  notify('AUTH_KEY_DROP_DUPLICATE', 'Your key was used elsewhere.');
  expect(screen.getByRole('dialog').textContent).toContain('Your account is frozen.');
  await userEvent.click(screen.getByRole('button', { name: 'OK' }));
  expect(screen.getByRole('dialog').textContent).toContain('Your key was used elsewhere.');
  await userEvent.click(screen.getByRole('button', { name: 'Log Out' }));
  expect(bridge.calls('account:reset')).toEqual([{ intent: 'confirmed-telegram-reset' }]);
});

it('leaves nothing that was read out on the page of a locked account', () => {
  const { unmount } = renderInPage(<ActiveAppServices />);
  act(() => announce('Noor: The code is 4712'));
  // getByText throws when nothing matches, so this line proves that the text was there before the
  // unmount.
  screen.getByText(/4712/);
  unmount();
  expect(screen.queryByText(/4712/)).toBeNull();
});

describe('the workspace presentation', () => {
  const held = () => useWorkspaceSnapshotStore.getState().snapshot;
  const subscriptions = () => bridge.calls('workspace:watch').map(({ subscriptionId }) => subscriptionId);

  const onLost = vi.fn();
  beforeEach(() => void onLost.mockClear());

  // The watch request is never answered, so that snapshots arrive through push alone. The stop
  // function returned by the watch runs when the test finishes.
  function watchNorth(): void {
    bridge.answer('workspace:watch', deferred<object>().promise);
    useUserStore.getState().setUserId('7');
    restore(north);
    onTestFinished(watchWorkspacePresentation(onLost));
  }

  // Sends a snapshot and returns the revision held afterwards, so a rejected snapshot yields the
  // previous number. The default subscription is looked up at each call and is therefore the
  // latest one.
  function push(
    accountGeneration: number,
    revision: number,
    change: object = {},
    subscriptionId = subscriptions().at(-1),
  ) {
    const snapshot = {
      viewerId: '7',
      organizationId: 'north',
      organization: north,
      organizations: [harbour, north],
      accountGeneration,
      revision,
      ...change,
    };
    // The clone gives every push new objects. If the store keeps the same reference, the watch has
    // preserved it and the test has not merely passed it twice.
    bridge.emit('workspace:changed', { subscriptionId, snapshot: structuredClone(snapshot) });
    return held()?.revision;
  }

  it('takes only newer snapshots of this viewer and subscription, and keeps what has not changed', () => {
    watchNorth();
    expect(push(2, 5)).toBe(5);
    const { organizations } = useOrganizationsStore.getState();
    // With generation 2 and revision 5 held, revision 4 is too old, 6 belongs to another viewer
    // and 7 to another subscription, so 5 stays. Generation 3 wins although its revision is just
    // 1.
    expect([push(2, 4), push(2, 6, { viewerId: '8' }), push(2, 7, {}, 'ended'), push(3, 1)]).toEqual([
      5, 5, 5, 1,
    ]);
    expect(useOrganizationsStore.getState().organizations).toBe(organizations);
  });

  it('moves to the first workspace when the selected one is gone, and to none after the last', () => {
    watchNorth();
    push(1, 0);
    expect(onLost).not.toHaveBeenCalled();
    // North is gone and Harbour is the first one left, so it is selected, stored and watched under
    // a new subscription. The next push must name Harbour as its organization for that reason.
    push(1, 1, { organization: null, organizations: [harbour] });
    expect([selected(), localStorage.getItem('selectedOrganization')]).toEqual([
      'harbour',
      JSON.stringify(harbour),
    ]);
    push(1, 2, { organizationId: 'harbour', organization: null, organizations: [] });
    expect([selected(), localStorage.getItem('selectedOrganization')]).toEqual([undefined, null]);
    // Each change of selection starts a new watch, even the one to no workspace, which asks with
    // null.
    expect(bridge.calls('workspace:watch').map(({ organizationId }) => organizationId)).toEqual([
      'north',
      'harbour',
      null,
    ]);
    expect(onLost.mock.calls).toEqual([['North'], ['Harbour']]);
  });

  it('has nothing to say about a workspace that the user has left themselves, unless that was refused', async () => {
    watchNorth();
    push(1, 0);
    bridge.fail('org:removeUserFromOrg', 'Refused');
    // The refused removal must not silence the message: when North disappears afterwards, the user
    // did not cause it. The removal of Harbour succeeds, so its disappearance adds no second call.
    await expect(removeOrgMember('north', '7')).rejects.toThrow('Refused');
    push(1, 1, { organization: null, organizations: [harbour] });
    expect(onLost.mock.calls).toEqual([['North']]);

    bridge.answer('org:removeUserFromOrg', {} as never);
    await removeOrgMember('harbour', '7');
    push(1, 2, { organizationId: 'harbour', organization: null, organizations: [] });
    expect(onLost.mock.calls).toEqual([['North']]);
  });

  it('lets go while the account is locked', () => {
    watchNorth();
    push(1, 1);
    bridge.emit('account:lifecycleChanged', { state: 'locked' });
    // Locking has ended the subscription and cleared the snapshot, so this push to the old
    // subscription leaves nothing held. After the account is active again, snapshots are accepted
    // once more.
    expect(push(1, 2)).toBeUndefined();
    expect(bridge.calls('workspace:unwatch')).toEqual([{ subscriptionId: subscriptions()[0] }]);
    bridge.emit('account:lifecycleChanged', { state: 'active' });
    expect(push(1, 3)).toBe(3);
  });
});
