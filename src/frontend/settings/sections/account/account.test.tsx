/*
 * Tests the recovery address and the deletion of the account through their rendered sections. The
 * address tests run the real session store over a mocked Amplify user pool, so they cover how a
 * pending address and the pool's answers combine. The deletion tests script the bridge:
 * eligibility arrives as numbered snapshots through `tell`, and `confirm` walks through the dialog
 * up to its submission.
 */
import { act, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { AccountDeletionEligibility } from '../../../../shared/workspace-commands';
import { useRecoveryEmailStore } from '../../../foundation/session';
import { runResets } from '../../../foundation/stores';
import { currentPath, renderInPage, scriptBridge } from '../../../foundation/testing';
import { DeleteAccountSection } from './DeleteAccountSection';
import { RecoveryEmailSection } from './RecoveryEmailSection';

/**
 * Vitest moves `vi.mock` calls above the imports, so the mocks their factories use have to be
 * created in `vi.hoisted`.
 */
const { pool, signOutDeletedAccount, reauthenticateWithPassword } = vi.hoisted(() => ({
  pool: {
    fetchUserAttributes: vi.fn(),
    updateUserAttributes: vi.fn(),
    confirmUserAttribute: vi.fn(),
    deleteUserAttributes: vi.fn(),
  },
  signOutDeletedAccount: vi.fn(),
  reauthenticateWithPassword: vi.fn(),
}));
vi.mock('aws-amplify/auth', () => pool);
vi.mock('../../../workspace-kit/privileged', () => ({ reauthenticateWithPassword }));
// Only `useAuth` is replaced. The rest of the module, with the recovery email store, stays real.
vi.mock('../../../foundation/session', async (original) => ({
  ...(await original<object>()),
  useAuth: () => ({ signOutDeletedAccount }),
}));

const bridge = scriptBridge();
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>('button', { name });
const press = (name: string | RegExp) => userEvent.click(button(name));

// Also drops answers and rejections set by the previous test, so each test has to script what it
// needs.
beforeEach(() => void vi.resetAllMocks());

describe('the recovery address', () => {
  it('is verified by its code even when the attributes cannot be read again', async () => {
    // Only the first read succeeds, with no address. All later ones fail, so the verified state
    // can come only from the confirmation itself.
    pool.fetchUserAttributes.mockResolvedValueOnce({}).mockRejectedValue(new Error('Network error'));
    // Rejects one code only; the second attempt gets the mock's plain answer and succeeds.
    pool.confirmUserAttribute.mockRejectedValueOnce(
      Object.assign(new Error('No'), { name: 'CodeMismatchException' }),
    );
    renderInPage(<RecoveryEmailSection />);
    await screen.findByText('Not set');
    await userEvent.type(screen.getByLabelText('Recovery email'), 'Ann@Example.com{Enter}');
    await userEvent.type(await screen.findByLabelText('Verification code'), '123456{Enter}');
    await screen.findByText('That verification code is incorrect. Please try again.');
    expect(useRecoveryEmailStore.getState().isVerified).toBe(false);

    // Nothing is typed again: a failed step leaves the code in its field.
    await press('Verify');
    await screen.findByText('Recovery email verified.');
    expect(useRecoveryEmailStore.getState()).toMatchObject({ email: 'ann@example.com', isVerified: true });
    expect(button('Saved').disabled).toBe(true);
  });

  it('still awaits its code after a restart, and given up leaves the verified one alone', async () => {
    // The pool goes on reporting the old verified address, even while the new one awaits its code.
    pool.fetchUserAttributes.mockResolvedValue({ email: 'old@example.com', email_verified: 'true' });
    const { unmount } = renderInPage(<RecoveryEmailSection />);
    await screen.findByText('Verified');
    const field = screen.getByLabelText('Recovery email');
    await userEvent.clear(field);
    await userEvent.type(field, 'new@example.com');
    await press('Save');
    await screen.findByLabelText('Verification code');
    unmount();
    // Unmounting and resetting the account's stores plays the restart. The pending address has to
    // outlive both.
    runResets('account');

    renderInPage(<RecoveryEmailSection />);
    await screen.findByLabelText('Verification code');
    expect(screen.getByLabelText<HTMLInputElement>('Recovery email').value).toBe('new@example.com');
    // The first removal only gives up the pending address, so the old one returns and nothing is
    // deleted from the pool. The second removes the verified address itself.
    await press('Remove email');
    await screen.findByText('Verified');
    expect(screen.getByLabelText<HTMLInputElement>('Recovery email').value).toBe('old@example.com');
    expect(pool.deleteUserAttributes).not.toHaveBeenCalled();
    await press('Remove email');
    await screen.findByText('Not set');
    expect(pool.deleteUserAttributes).toHaveBeenCalledOnce();
  });

  it('is no longer awaited once another device has set a newer one', async () => {
    pool.fetchUserAttributes.mockResolvedValue({ email: 'old@example.com', email_verified: 'true' });
    renderInPage(<RecoveryEmailSection />);
    await screen.findByText('Verified');
    const field = screen.getByLabelText<HTMLInputElement>('Recovery email');
    await userEvent.clear(field);
    await userEvent.type(field, 'mistyped@example.com');
    await press('Save');
    await screen.findByLabelText('Verification code');
    await press('Resend code');
    const { refresh } = useRecoveryEmailStore.getState();
    // The pool still reports the address that was verified before the change, which is no news, so
    // the pending one stays.
    await act(refresh);
    expect(field.value).toBe('mistyped@example.com');
    // This address is neither the old nor the pending one, so it was set elsewhere and takes
    // precedence.
    pool.fetchUserAttributes.mockResolvedValue({ email: 'right@example.com', email_verified: 'true' });
    await act(refresh);
    await screen.findByText('Verified');
    expect(field.value).toBe('right@example.com');
  });

  it('is read again at each opening, for another device may have changed it', async () => {
    // Fills the store beforehand, to show that mounting reads again even when an address is
    // already known.
    useRecoveryEmailStore.getState().setRecoveryEmail({ email: 'old@example.com', isVerified: true });
    pool.fetchUserAttributes.mockResolvedValue({ email: 'new@example.com', email_verified: 'false' });
    renderInPage(<RecoveryEmailSection />);
    await screen.findByText('Not verified');
    expect(screen.getByLabelText<HTMLInputElement>('Recovery email').value).toBe('new@example.com');
  });

  it('is neither missing nor still loading when it could not be read', async () => {
    pool.fetchUserAttributes.mockRejectedValue(new Error('Broken'));
    renderInPage(<RecoveryEmailSection />);
    await screen.findByText('Could not load recovery email.');
    // The pattern is anchored at both ends, so the error text, which mentions the recovery email
    // too, cannot match it.
    expect(screen.queryByText(/^(Not set|Loading|Add a recovery email)$/)).toBeNull();
  });
});

describe('deleting the account', () => {
  const FREE = { eligible: true, blockingOwnedWorkspaces: [] };
  const OWNER = { eligible: false, blockingOwnedWorkspaces: [{ id: 'w', name: 'Choir' }] };

  // Sends an eligibility snapshot to the section's own subscription, whose id is the argument of
  // its first watch call. `revision` lets a test deliver snapshots out of order.
  function tell(revision: number, value: AccountDeletionEligibility): void {
    const [subscriptionId] = bridge.calls('account:watchDeletionEligibility');
    const snapshot = { revision, value, refreshing: false };
    bridge.emit('account:deletionEligibility', { subscriptionId, snapshot });
  }
  // Takes the dialog from a favourable check to its submission. On the way it checks that the
  // password alone does not enable the button; the checkbox is needed too.
  async function confirm(): Promise<void> {
    tell(0, FREE);
    await press('Delete account');
    await userEvent.type(screen.getByLabelText('Password'), 'secret');
    expect(button('Delete account').disabled).toBe(true);
    await userEvent.click(screen.getByRole('checkbox'));
    await press('Delete account');
  }

  // The watch is answered but no snapshot sent, so every test starts with the eligibility still
  // being checked.
  beforeEach(() => {
    bridge.answer('account:watchDeletionEligibility', undefined);
    bridge.answer('org:startPrivilegedSession', { id: 'session' });
    renderInPage(<DeleteAccountSection />);
  });

  it('waits for the check, ignores an older one, and leads an owner to the workspace', async () => {
    expect(button('Delete account').disabled).toBe(true);
    // Revision 2 arrives before revision 1. If the later arrival won, the button would become
    // enabled for an owner.
    tell(2, OWNER);
    tell(1, FREE);
    expect(button('Delete account').disabled).toBe(true);
    await press(/^Choir/);
    expect(currentPath()).toBe('/organizations');
  });

  it('asks for nothing after a wrong password', async () => {
    reauthenticateWithPassword.mockRejectedValue(new Error('Incorrect username or password.'));
    await confirm();
    await screen.findByText('Incorrect password. Please try again.');
    // The rejected password check must end the sequence before the deletion request.
    expect(bridge.calls('account:deleteMyAccount')).toEqual([]);
  });

  it('says that it pauses after too many wrong passwords, in place of blaming the right one', async () => {
    reauthenticateWithPassword.mockRejectedValue(new Error('Password attempts exceeded'));
    await confirm();
    await screen.findByText(/^After 5 failed password attempts/);
  });

  it('stays signed in when the backend finds a workspace at the last moment', async () => {
    // The snapshot in `confirm` allowed the deletion, so only this answer reveals the workspace.
    // It must appear in the list, with the device still signed in.
    bridge.answer('account:deleteMyAccount', { status: 'BLOCKED', ...OWNER });
    await confirm();
    await screen.findByRole('button', { name: /^Choir/ });
    expect(signOutDeletedAccount).not.toHaveBeenCalled();
  });

  it('repeats only the clean-up when that has failed', async () => {
    bridge.answer('account:deleteMyAccount', { status: 'REQUESTED' });
    signOutDeletedAccount.mockRejectedValue(new Error('Busy'));
    await confirm();
    await screen.findByText('Account deletion requested; device cleanup needs retry');
    // Escape must not close the dialog once the deletion is accepted; the retry button found next
    // shows that it is still open.
    await userEvent.keyboard('{Escape}');
    await userEvent.click(await screen.findByRole('button', { name: 'Retry cleanup' }));
    await waitFor(() => expect(signOutDeletedAccount).toHaveBeenCalledTimes(2));
    // Two sign-out attempts but a single deletion request, carrying the id of the privileged
    // session.
    expect(bridge.calls('account:deleteMyAccount')).toEqual([{ privSessionId: 'session' }]);
  });
});
