/*
 * Offers a form for creating the first workspace, or tells an invited user where to accept instead
 * of the introductory text. The name is controlled by the parent: each keystroke is clamped,
 * passed up and comes back as a prop, from which the validation error is worked out again.
 * Creation runs through an async action that supplies the busy state and error, while a refresh
 * goes to the recovery process and its progress is read from the store.
 */
import { useRef } from 'react';
import { Refresh } from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { Alert, Button, FieldInput, returnFocus, useFocusWhen } from '../../foundation/ui';
import { clampEntityName, validateWorkspaceName } from '../../workspace-kit/entity-details';
import { ParticleBackground } from './ParticleBackground';
import styles from './page.module.css';

/**
 * Only the counter uses this number. The text is cut by `clampEntityName`, so the two limits have
 * to agree.
 */
const NAME_MAX_LENGTH = 80;

/** Shown to a user who has no workspace. */
export function OrganizationStarter({
  name,
  onNameChange,
  onCreateOrganization,
}: {
  /** Kept by the page, since a refresh replaces this view for a moment. */
  name: string;
  /**
   * Receives the text after clamping, not the raw input.
   */
  onNameChange(name: string): void;
  onCreateOrganization(name: string): Promise<unknown>;
}) {
  const field = useRef<HTMLInputElement>(null);
  // When this view is mounted again with a name already typed, the user was interrupted by a
  // refresh, so focus goes back to the field. The callback needs the input to be mounted, since it
  // asserts that the ref is set.
  useFocusWhen(name !== '', () => returnFocus([field.current!]));
  const isRefreshing = useSelectedWorkspaceStore((state) => state.recoveryState === 'loading');
  const invitations = useOrganizationsStore((state) => state.workspaceInvitations);
  const creation = useAsyncAction(onCreateOrganization);
  // Any error disables the submit button, but the field shows it only when `name` is not empty, so
  // an untouched form does not open with a complaint.
  const nameError = validateWorkspaceName(name);
  const refresh = () => {
    // A failure here is only logged; what the user sees depends on `recoveryState` in the store.
    window.zulvo.workspace.retryRecovery().catch(logFailureAs('Failed to refresh organizations:'));
  };

  return (
    <ParticleBackground>
      <form
        className={styles.starter}
        onSubmit={(event) => {
          // Stops the browser from submitting the form itself, which would reload the page.
          event.preventDefault();
          // Repeats the button's condition, so an invalid name is not sent however the submit
          // event came about.
          if (!nameError) creation.run(name);
        }}
      >
        <h1>Let's Start Building</h1>
        {invitations.map(({ organization }) => (
          <Alert key={organization.id}>
            You are invited to <strong dir="auto">{organization.name}</strong>. To join, open “Select
            Workspace” at the top of the window, and accept under “Invitations”.
          </Alert>
        ))}
        {invitations.length === 0 && (
          <>
            <p>
              Please create a workspace to continue. Workspaces help you manage and collaborate with your team
              effectively.
            </p>
            <p>To get started, create a new workspace.</p>
          </>
        )}
        <FieldInput
          ref={field}
          fullWidth
          label="Workspace Name"
          placeholder="Enter your workspace name..."
          value={name}
          error={name && nameError}
          counter={`${name.length}/${NAME_MAX_LENGTH}`}
          onChange={({ target }) => onNameChange(clampEntityName(target.value))}
        />
        {creation.error && <Alert severity="error">{creation.error}</Alert>}
        <Button fullWidth type="submit" busy={creation.busy} disabled={Boolean(nameError)}>
          Create Workspace
        </Button>
        <Button
          fullWidth
          type="button"
          variant="tertiary"
          icon={<Refresh />}
          busy={isRefreshing}
          onClick={refresh}
        >
          {isRefreshing ? 'Refreshing...' : 'Already invited? Refresh to check'}
        </Button>
      </form>
    </ParticleBackground>
  );
}
