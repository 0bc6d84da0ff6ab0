/*
 * Tests the deletion overlay by itself and the deletion hook against a scripted backend. The
 * overlay tests use fake timers to step across its time limits. The hook tests start a deletion as
 * the owner, then make it fail or change the user's role halfway. They check the stage and error
 * the user would see, and which backend calls were made.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { Organization } from '../../../shared/workspace-records';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { DeletionAnimation } from './DeletionAnimation';
import { useWorkspaceDeletion } from './useWorkspaceDeletion';

// Vitest hoists this above the imports, so the hook already gets these replacements when it loads.
// The rest of the module stays real; only the steps that would need a real sign-in resolve at
// once.
vi.mock('../../foundation/session', async (original) => ({
  ...(await original<object>()),
  requestIdTokenWithPassword: async () => 'token',
  replaceIdToken: async () => {},
  establishAccountSession: async () => {},
}));

const bridge = scriptBridge();
const workspace = { id: 'w1', name: 'Harbour' } as Organization;

/**
 * Sets the user, selection and owner role first, because the hook checks them before deleting. The
 * two act calls must stay separate: submit uses the request from the last render, so in a single
 * act it would still find none and return.
 */
function beginDeletion() {
  useUserStore.setState({ user_id: '1' });
  useSelectedWorkspaceStore.setState({ organization: workspace, myRole: 'owner' });
  const { result } = renderHook(useWorkspaceDeletion);
  act(() => result.current.request(workspace));
  act(() => result.current.submit('secret'));
  return result;
}

it('claims success only once the deletion has succeeded and the animation has played', () => {
  vi.useFakeTimers();
  // Registered right away, so that real timers come back even if an assertion below fails; the
  // waitFor tests further down depend on them.
  onTestFinished(() => void vi.useRealTimers());
  const onComplete = vi.fn();
  const overlay = (isDeleted: boolean) => (
    <DeletionAnimation itemName="Harbour" isDeleted={isDeleted} onAnimationComplete={onComplete} />
  );
  const { rerender } = render(overlay(true));
  // One millisecond short of the 2500 ms animation: the deletion is already reported, yet success
  // must not show.
  act(() => void vi.advanceTimersByTime(2499));
  expect(screen.queryByText('Deleted Successfully!')).toBeNull();

  // Now the opposite case: the animation ends long before the answer, and time alone must not
  // produce success.
  rerender(overlay(false));
  act(() => void vi.advanceTimersByTime(60_000));
  expect(screen.queryByText('Deleted Successfully!')).toBeNull();

  // The animation has already played, so success appears with this render and only the final 1000
  // ms remain.
  rerender(overlay(true));
  expect(screen.queryByText('Deleted Successfully!')).not.toBeNull();
  expect(onComplete).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(1000));
  expect(onComplete).toHaveBeenCalledOnce();
});

it('lets somebody go on who has waited a while for the answer', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const onLeave = vi.fn();
  render(<DeletionAnimation itemName="Harbour" isDeleted={false} onAnimationComplete={onLeave} />);
  // The focused element is looked up at each press, as the key event has to start inside the
  // dialog to reach it.
  const pressEscape = () => fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  pressEscape();
  expect(onLeave).not.toHaveBeenCalled();
  // The same key now leaves, because the wait has outlasted the hold while isDeleted is still
  // false.
  act(() => void vi.advanceTimersByTime(4000));
  pressEscape();
  expect(onLeave).toHaveBeenCalledOnce();
});

it('asks again, without blaming the password, when the deletion fails late', async () => {
  // Kept pending so that the test can observe 'deleting' before it causes the failure.
  const answer = deferred<never>();
  bridge.answer('org:startPrivilegedSession', { id: 's1' } as never);
  bridge.answer('org:deleteOrganization', () => answer.promise);
  const deletion = beginDeletion();
  await waitFor(() => expect(deletion.current.stage).toBe('deleting'));
  answer.reject(new Error('The author is unknown'));
  await waitFor(() =>
    expect(deletion.current).toMatchObject({
      stage: 'asking',
      error: 'Something went wrong. Please try again.',
    }),
  );
});

it('deletes nothing for somebody who stopped being the owner meanwhile', async () => {
  // The role changes while the session is being opened, after the password was submitted. A check
  // made only at submit time would miss it.
  bridge.answer('org:startPrivilegedSession', () => {
    useSelectedWorkspaceStore.setState({ myRole: 'admin' });
    return { id: 's1' } as never;
  });
  const deletion = beginDeletion();
  await waitFor(() =>
    expect(deletion.current.error).toBe('Workspace permissions changed. Please try again.'),
  );
  // The error text alone wouldn't prove that the deletion was held back, so the calls are checked
  // too.
  expect(bridge.calls('org:deleteOrganization')).toEqual([]);
});
