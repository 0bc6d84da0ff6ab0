/*
 * Lets a user delete the account, provided that no owned workspace stands in the way. The section
 * follows the eligibility check and either lists the blocking workspaces or enables the button
 * that opens the dialog. The dialog works in two stages: the server accepts the deletion, then
 * this device is signed out and cleaned. A failure in the second stage can be retried without
 * asking for the deletion again. A late refusal by the server flows back into the section's
 * eligibility.
 */
import { useState } from 'react';
import type { BlockingWorkspace } from '../../../../shared/workspace-commands';
import { Delete } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { always, navigate, paths } from '../../../foundation/routes';
import { useAuth } from '../../../foundation/session';
import {
  useDashboardTabsStore,
  useOrganizationsStore,
  useSelectedWorkspaceStore,
} from '../../../foundation/stores';
import {
  Alert,
  Awaited,
  Button,
  Checkbox,
  classNames,
  Dialog,
  PasswordInput,
  SettingsCard,
  SettingsRow,
  SpokenText,
} from '../../../foundation/ui';
import { reauthenticateWithPassword } from '../../../workspace-kit/privileged';
import styles from '../common/sections.module.css';
import { deleteAccountErrorText } from './errorTexts';
import { useDeletionEligibility } from './useDeletionEligibility';

/**
 * Sets the selected workspace and the "users" tab before navigating, so that the workspace page
 * opens with both in place. It runs from a click and not during render, hence `getState` in place
 * of the store hooks.
 */
function manageOwnership(workspaceId: string): void {
  const workspace = useOrganizationsStore.getState().organizations.find(({ id }) => id === workspaceId);
  if (workspace) useSelectedWorkspaceStore.getState().setOrganization(workspace);
  useDashboardTabsStore.getState().navigateToTab('users');
  navigate(paths.workspace, always);
}

/**
 * The order matters: the password is checked first, then a session limited to account deletion is
 * opened, and its id accompanies the request. A rejection at any step keeps the later ones from
 * running, so a wrong password never leads to a deletion request.
 */
async function requestDeletion(password: string) {
  await reauthenticateWithPassword(password);
  const session = await window.zulvo.orgs.startPrivilegedSession({ scope: 'ACCOUNT_DELETE' });
  const answer = await window.zulvo.orgs.deleteMyAccount({ privSessionId: session.id });
  // The caller takes whatever is not BLOCKED as accepted and goes on to sign the device out. An
  // unknown status must therefore throw here.
  if (answer.status !== 'BLOCKED' && answer.status !== 'REQUESTED')
    throw new Error('Unexpected deletion response');
  return answer;
}

export function DeleteAccountSection() {
  const { eligibility, checking, error, setEligibility } = useDeletionEligibility();
  const [isOpen, setIsOpen] = useState(false);
  // Empty until the first answer has come, so the list of workspaces does not appear during the
  // check.
  const blocking = eligibility?.blockingOwnedWorkspaces ?? [];
  // False before the first answer and again during any later check, even if the last known answer
  // was favourable.
  const mayDelete = Boolean(eligibility?.eligible) && !checking;
  return (
    <>
      <SettingsCard
        title="Delete account"
        action={<span className={styles.note}>Permanently delete your Zulvo account</span>}
      >
        <SettingsRow
          destructive
          icon={<Delete />}
          label="Delete your Zulvo account"
          description="Zulvo account info will be removed. Workspace membership and Telegram data will remain on the server. This device will be signed out and Zulvo will close."
        />
      </SettingsCard>
      <Awaited isLoading={!eligibility} />
      {blocking.length > 0 && (
        <SettingsCard>
          <SettingsRow label="In order to delete your account, you must first transfer ownership of all workspaces that you own." />
          {blocking.map(({ id, name }) => (
            <SettingsRow key={id} label={name} value="Manage ownership" onClick={() => manageOwnership(id)} />
          ))}
        </SettingsCard>
      )}
      {error && <Alert severity="error">{error}</Alert>}
      <div className={classNames(styles.line, styles.wrapping)}>
        <Button variant="danger" disabled={!mayDelete} onClick={() => setIsOpen(true)}>
          Delete account
        </Button>
        {checking && !error && (
          <span role="status" className={styles.note}>
            Checking account eligibility…
          </span>
        )}
      </div>
      {isOpen && (
        <DeleteAccountDialog
          mayDelete={mayDelete}
          onBlocked={(blockingOwnedWorkspaces) =>
            setEligibility({ eligible: false, blockingOwnedWorkspaces })
          }
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

interface DeleteAccountDialogProps {
  /**
   * Follows the section's check while the dialog is open, so submitting can become disabled after
   * the dialog has been opened.
   */
  mayDelete: boolean;
  /**
   * Receives the workspaces named in a refusal. The section stores them as its new eligibility,
   * which lists them and disables its delete button.
   */
  onBlocked(workspaces: BlockingWorkspace[]): void;
  onClose(): void;
}

/**
 * Confirms with password and checkbox, then runs the deletion. `isRequested` separates the two
 * stages and changes the labels, the closing rule and what submitting does.
 */
function DeleteAccountDialog({ mayDelete, onBlocked, onClose }: DeleteAccountDialogProps) {
  const { signOutDeletedAccount } = useAuth();
  const [password, setPassword] = useState('');
  const [isUnderstood, setIsUnderstood] = useState(false);
  // Goes from false to true once the server has accepted, and stays so for the life of the dialog.
  const [isRequested, setIsRequested] = useState(false);
  const deletion = useAsyncAction(
    async () => {
      // On a retry this block is skipped, so that the server gets no second deletion request and
      // no password is needed.
      if (!isRequested) {
        const answer = await requestDeletion(password);
        if (answer.status === 'BLOCKED') {
          onBlocked(answer.blockingOwnedWorkspaces);
          // Returns before the sign-out: a refused deletion leaves the device signed in.
          return 'blocked';
        }
        // Set before the clean-up starts, so that a failure there already finds the dialog in its
        // retry stage. The password has done its work by now and is dropped.
        setIsRequested(true);
        setPassword('');
      }
      // The failure is caught here and not thrown, so the action still ends as "requested" and
      // shows this text in place of a general deletion error, which would suggest that the account
      // still exists.
      await signOutDeletedAccount().catch(() =>
        setError('Account deletion requested; device cleanup needs retry'),
      );
      return 'requested';
    },
    {
      failed: 'Delete account',
      describeError: deleteAccountErrorText,
      // Only a refusal closes the dialog, uncovering the list of workspaces. After "requested" it
      // stays open, as the clean-up may need another attempt.
      onSuccess: (outcome) => outcome === 'blocked' && onClose(),
    },
  );
  // The type is written out because `deletion` itself is initialised with a function that uses
  // `setError`.
  const setError: (text: string | null) => void = deletion.setError;
  const isLocked = deletion.busy || isRequested;

  // Once the deletion is accepted, `onClose` does nothing and the cancel button is gone, so Escape
  // cannot abandon an unfinished clean-up. Submitting then needs neither password nor checkbox;
  // before that it needs both, and `mayDelete` too.
  return (
    <Dialog
      isOpen
      holdWhileBusy
      title="Delete Zulvo account?"
      description={<SpokenText>Confirm permanent account deletion</SpokenText>}
      onClose={() => isRequested || onClose()}
      onSubmit={deletion.run}
      submitVariant="danger"
      submitLabel={isRequested ? 'Retry cleanup' : 'Delete account'}
      busyLabel={isRequested ? 'Finishing cleanup…' : 'Deleting…'}
      cancelLabel={isRequested ? null : 'Cancel'}
      submitDisabled={!isRequested && !(password && isUnderstood && mayDelete)}
      busy={deletion.busy}
    >
      <Alert severity="warning">
        <strong>This action cannot be undone.</strong>
        <ul className={styles.points}>
          <li>Your Zulvo account info will be removed.</li>
          <li>Your workspace membership and Telegram cloud data will remain untouched.</li>
          <li>
            This device will be signed out of Telegram, local data will be cleared, and Zulvo will close.
          </li>
          <li>Relinking the same Telegram account later restores its existing workspace access.</li>
        </ul>
      </Alert>
      <PasswordInput
        fullWidth
        label="Password"
        autoComplete="current-password"
        value={password}
        error={deletion.error}
        disabled={isLocked}
        onChange={({ target }) => {
          // Typing removes the last error, which spoke of the previous password.
          setPassword(target.value);
          setError(null);
        }}
      />
      <Checkbox
        label="I understand that deleting my Zulvo account is irreversible."
        checked={isUnderstood}
        disabled={isLocked}
        onChange={setIsUnderstood}
      />
    </Dialog>
  );
}
