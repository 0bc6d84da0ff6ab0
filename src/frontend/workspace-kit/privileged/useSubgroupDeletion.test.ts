/*
 * Runs the deletion hook through its real password and session steps, with only the edges
 * scripted: `fetch` answers for the password service and the bridge for the main process. Every
 * step succeeds by default, and each test replaces the answer it is about. The cases cover
 * success, the text for each kind of failure, closing before and after the request is sent, and
 * permissions that change midway.
 */
import { act, renderHook, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { SERVER_UNREACHABLE_TEXT } from '../../../shared/workspace-commands';
import { passwordAttemptsMessage } from '../../foundation/session';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ToastProvider } from '../../foundation/ui';
import { crew, enterWorkspace, WORKSPACE_ID } from '../testing';
import { PASSWORD_CONFIRMATION_EXPIRED_TEXT } from './reauthentication';
import { useSubgroupDeletion } from './useSubgroupDeletion';

vi.mock('aws-amplify/auth', () => ({ getCurrentUser: async () => ({ username: 'ada' }) }));

const bridge = scriptBridge();
const GENERAL_TEXT = 'Unable to delete subgroup. Please try again.';
const tokens = { IdToken: 'fresh-id', AccessToken: 'fresh-access', RefreshToken: 'fresh-refresh' };

/**
 * Gives every `fetch` the same answer, whatever its address, until it is stubbed again.
 */
const poolAnswers = (body: object, status = 200) =>
  vi.stubGlobal('fetch', async () => Response.json(body, { status }));

beforeEach(() => {
  enterWorkspace();
  poolAnswers({ AuthenticationResult: tokens });
  bridge.answer('account:establish', {});
  bridge.answer('org:startPrivilegedSession', { id: 'session' });
  bridge.answer('org:deleteSubgroup', {});
});
afterEach(() => void vi.unstubAllGlobals());

/** Returns the deletion once its submit has ended. */
async function deleteCrew(onDeleted?: () => void) {
  const { result } = renderHook(() => useSubgroupDeletion(WORKSPACE_ID, 'tab', onDeleted));
  // Needs an `act` of its own: `submit` does nothing unless the render it belongs to already has a
  // pending subgroup.
  act(() => result.current.request(crew));
  act(() => result.current.submit('secret'));
  await waitFor(() => expect(result.current.submitting).toBe(false));
  return result.current;
}

it('deletes with a fresh identity token, and hands on no other', async () => {
  const onDeleted = vi.fn();
  expect(await deleteCrew(onDeleted)).toMatchObject({ pending: null, error: '' });
  expect(onDeleted.mock.calls).toEqual([[crew]]);
  // Compares the whole argument, so passing on the access or refresh token as well would fail
  // here.
  expect(bridge.calls('account:establish')).toEqual([{ idToken: 'fresh-id' }]);
  expect(bridge.calls('org:deleteSubgroup')).toEqual([
    { organizationId: WORKSPACE_ID, subgroupId: 'crew', privSessionId: 'session' },
  ]);
});

// Each row breaks one step and leaves the others succeeding. A 400 with the refusal type blames
// the password, while a 500 from the same service gets the general text.
it.each([
  [
    'a refused sign-in',
    () => poolAnswers({ __type: 'NotAuthorizedException' }, 400),
    'Incorrect password. Please try again.',
  ],
  [
    'too many wrong passwords',
    () => poolAnswers({ __type: 'NotAuthorizedException', message: 'Password attempts exceeded' }, 400),
    passwordAttemptsMessage,
  ],
  [
    'a broken connection',
    () => vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch'))),
    SERVER_UNREACHABLE_TEXT,
  ],
  ['a failing pool', () => poolAnswers({ message: 'Password service down' }, 500), GENERAL_TEXT],
  ['a refused session', () => bridge.fail('org:startPrivilegedSession', 'Unauthorized'), GENERAL_TEXT],
  [
    'an old token',
    () => bridge.fail('org:deleteSubgroup', 'REAUTH_REQUIRED'),
    PASSWORD_CONFIRMATION_EXPIRED_TEXT,
  ],
])('stays open after %s, and names it', async (_failure, arrange, error) => {
  // Runs after `beforeEach`, so it replaces the successful answer. The subgroup stays pending
  // afterwards, which lets the user try again in the same prompt.
  arrange();
  expect(await deleteCrew()).toMatchObject({ pending: crew, error });
});

it('can be cancelled until it is sent, and tells the outcome also to somebody who no longer waits', async () => {
  // Two promises held open stop the deletion at chosen points: `session` before anything is sent,
  // `answer` while the request is on its way.
  const [session, answer] = [deferred<object>(), deferred<never>()];
  bridge.answer('org:startPrivilegedSession', () => session.promise);
  bridge.answer('org:deleteSubgroup', () => answer.promise);
  const { result } = renderHook(() => useSubgroupDeletion(WORKSPACE_ID, 'tab'), { wrapper: ToastProvider });
  const toast = () => screen.queryByRole('status')?.textContent;
  const submit = async () => {
    act(() => result.current.request(crew));
    act(() => result.current.submit('secret'));
    await waitFor(() => expect(bridge.calls('org:startPrivilegedSession')).not.toEqual([]));
  };
  await submit();
  act(() => result.current.close());
  expect(result.current.pending).toBeNull();
  // The session arrives after the prompt was closed. The check that follows this wait rejects the
  // run, so no deletion is sent and the cancellation is not reported.
  await act(async () => session.resolve({ id: 'session' }));
  expect(bridge.calls('org:deleteSubgroup')).toEqual([]);
  expect(toast()).toBeUndefined();

  // The session promise is already resolved this time, so the run goes on until it waits for the
  // answer to the deletion itself.
  await submit();
  await waitFor(() => expect(result.current.isSent).toBe(true));
  expect(bridge.calls('org:deleteSubgroup')).toHaveLength(1);
  // Too late to cancel: closing only hides the prompt, so the failure that follows has to appear
  // as a toast.
  act(() => result.current.close());
  await act(async () => answer.reject(new Error('Not allowed')));
  // The toast's title and description stand together without a space because `textContent` joins
  // the text of its elements.
  expect(toast()).toBe(`Couldn't delete the subgroup${GENERAL_TEXT}`);
});

// One change falls into the sign-in and the other into the opening of the session, so the check
// after each of these waits is exercised.
it.each([
  ['the right is lost', 'account:establish', () => enterWorkspace('member')],
  ['the subgroup goes', 'org:startPrivilegedSession', () => enterWorkspace('owner', [])],
] as const)('deletes nothing when %s during %s', async (_change, channel, change) => {
  // Makes the change while the call is being answered, when the check at the start has already
  // passed. The returned id matters only where the channel opens the session.
  bridge.answer(channel, () => {
    change();
    return { id: 'session' };
  });
  expect((await deleteCrew()).error).toBe('Workspace permissions changed. Please try again.');
  expect(bridge.calls('org:deleteSubgroup')).toEqual([]);
});
