/*
 * Lets the user mark subgroups and sends one request that makes the person Team Lead in all of
 * those marked. The request also states the workspace role the user was shown, and confirms a
 * demotion when that role is admin. Stored memberships decide which subgroups can still be chosen,
 * and without them nothing can be submitted. After a failure the dialog stays open with its marks,
 * and the Refresh button reads the memberships, the role and the badges again before the next
 * attempt.
 */
import { useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { errorMessage } from '../../../shared/error-text';
import { localDbClient, setActiveSyncOrganization } from '../../foundation/clients';
import { fullName } from '../../foundation/format';
import { useAsyncAction } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import {
  activeSubgroupsOf,
  roleOverlayKey,
  useGridMembership,
  useGridUser,
  useOrganizationsStore,
  useRoleOverlayStore,
} from '../../foundation/stores';
import { Alert, Button, classNames, Dialog, EmptyState, SpokenText } from '../../foundation/ui';
import { workspaceClient } from '../../workspace-kit/client';
import { useWorkspaceRead } from '../common';
import { useMarks } from './memberCommands';
import styles from './members.module.css';
import { PersonLine } from './PersonLine';
import { useShownRole } from './roles';
import { refreshTeamLeadBadges } from './teamLeadBadges';
import { useDialogMember } from './useDialogMember';

const REREAD_DELAY_MS = 100;

interface TeamLeadDialogProps {
  orgId: string;
  /** The member list that has the person's row. */
  contextKey: string;
  userId: string;
  onClose(): void;
}

/** Makes a person Team Lead of the chosen subgroups. */
export function TeamLeadDialog({ orgId, contextKey, userId, onClose }: TeamLeadDialogProps) {
  const user = useGridUser(userId);
  // A role overlay, when there is one, can take precedence over the role in the list row; with
  // neither, the person counts as a member.
  const shownRole = useShownRole(orgId, userId, useGridMembership(contextKey, userId)?.role);
  // The role that the viewer has seen: the backend refuses the request when a colleague has changed it since.
  const [seenRole, setSeenRole] = useState(shownRole);
  // Anything but admin is sent as member: a seen role of team_lead gives expectedWorkspaceRole
  // 'member' and confirmAdminDemotion false.
  const expectedRole = seenRole === 'admin' ? 'admin' : 'member';
  const subgroups = useOrganizationsStore(useShallow((state) => activeSubgroupsOf(state, orgId)));
  const [selected, select] = useMarks();
  useDialogMember({ orgId, userId, onClose });
  // Kept in a ref so that the id outlives a failed attempt and changing it causes no render.
  const lastRequest = useRef({ signature: '', requestId: '' });
  const pairs = useWorkspaceRead({
    orgId,
    key: userId,
    tables: ['memberships', 'subgroups'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error loading active subgroup membership pairs:',
    read: () => localDbClient.memberships.subgroupPairsForUsers(orgId, [userId]),
  });
  // Starts from the active subgroups, not from the marks, so a marked subgroup that is no longer
  // active drops out. Sorting makes the request independent of the order of clicks: marking b and
  // then a gives ['a', 'b'], the same signature as a and then b.
  const subgroupIds = subgroups
    .map(({ id }) => id)
    .filter((id) => selected.has(id))
    .sort();

  const assignTeamLead = useAsyncAction(
    async () => {
      const request = {
        organizationId: orgId,
        targetUserTelegramId: userId,
        subgroupIds,
        expectedWorkspaceRole: expectedRole,
        confirmAdminDemotion: expectedRole === 'admin',
      };
      // Repeating the same choice reuses the request id, so that the main process carries it out only once.
      const signature = JSON.stringify(request);
      // A different set of subgroups or a different expected role gives a new signature and so a
      // new id. After a refusal, a refresh that turns the seen role from member to admin therefore
      // leads to a separate request.
      if (lastRequest.current.signature !== signature)
        lastRequest.current = { signature, requestId: crypto.randomUUID() };
      await workspaceClient.assignSubgroupTeamLead({ ...request, requestId: lastRequest.current.requestId });
      // Reached only when the assignment has succeeded, so a refused request leaves the overlay in
      // place. If the badge refresh below rejects, the action counts as failed, and a retry of the
      // unchanged choice sends the same request id.
      useRoleOverlayStore.getState().clearOverlay(roleOverlayKey('organization', orgId, userId));
      await refreshTeamLeadBadges(orgId, [userId]);
    },
    {
      done: 'Role changed',
      // Using || also replaces an empty message, so the alert has text to show.
      describeError: (error) => errorMessage(error) || 'Could not assign Team Lead. Please try again.',
      onSuccess: onClose,
    },
  );
  const { busy, error, setError } = assignTeamLead;

  // The active organization is set before the memberships are read, and if that fails the read is
  // skipped. The list may hold subgroup memberships too, so the organization entry is picked out.
  // When there is none, the seen role stays as it was.
  const readRoleAgain = async () => {
    await setActiveSyncOrganization(orgId);
    const memberships = await localDbClient.memberships.listByUser(userId, orgId);
    const own = memberships.find(({ entityType }) => entityType === 'organization');
    if (own) setSeenRole(own.role);
  };
  // Clears the old error first, so that it cannot wipe out a message from the reads started below.
  // The three reads run side by side: a failed role read is only logged, while a failed badge
  // refresh appears in the notice.
  const readAgain = () => {
    setError(null);
    void pairs.refresh();
    readRoleAgain().catch(logFailureAs('Workspace refresh failed:'));
    refreshTeamLeadBadges(orgId, [userId]).catch(() =>
      setError('Could not refresh the Team Lead badge. Please retry.'),
    );
  };
  const readAgainButton = (label: string) => (
    <Button size="sm" variant="secondary" disabled={busy} onClick={readAgain}>
      {label}
    </Button>
  );
  // A failed read counts as having no rows, which hides the options and keeps the submit button
  // disabled until a later read succeeds.
  const rows = pairs.error ? undefined : pairs.value;

  return (
    <Dialog
      isOpen
      holdWhileBusy
      title="Subgroups"
      description={
        <SpokenText>
          Choose subgroups in which to assign Team Lead. People will be added where needed.
        </SpokenText>
      }
      submitLabel="Assign Team Lead"
      busyLabel="Assigning..."
      busy={busy}
      submitDisabled={!rows || subgroupIds.length === 0}
      onSubmit={assignTeamLead.run}
      onClose={onClose}
      notice={
        error ? (
          <Alert severity="error" action={readAgainButton('Refresh')}>
            {error}
          </Alert>
        ) : (
          expectedRole === 'admin' && (
            <Alert severity="warning">This admin will become a member of the workspace.</Alert>
          )
        )
      }
    >
      <PersonLine user={user} size={40} name={fullName(user) || userId} />
      {Boolean(pairs.error) && (
        <Alert severity="error" action={readAgainButton('Retry')}>
          Could not load subgroup memberships.
        </Alert>
      )}
      {pairs.loading && <EmptyState compact tone="loading" title="Loading subgroup memberships..." />}
      {rows && subgroups.length === 0 && (
        <p className={styles.note}>Create a subgroup before assigning a Team Lead.</p>
      )}
      <div className={styles.options}>
        {rows &&
          subgroups.map(({ id, name }) => {
            // A subgroup without a matching pair leaves the role undefined: the person is not in
            // it yet and would be added by the assignment.
            const role = rows.find(({ entityId }) => entityId === id)?.role;
            const leads = role === 'team_lead';
            return (
              <button
                key={id}
                type="button"
                className={styles.option}
                aria-pressed={leads || selected.has(id)}
                disabled={leads || busy}
                onClick={() => select(id, !selected.has(id))}
              >
                <span className={classNames(styles.person, styles.name)}>{name}</span>
                <span className={styles.note}>{standingNote(role, selected.has(id))}</span>
              </button>
            );
          })}
      </div>
    </Dialog>
  );
}

/**
 * The order of the checks matters: an existing Team Lead is named as such even when marked, and a
 * mark hides whether the person is already a member.
 */
function standingNote(role: string | undefined, isSelected: boolean): string {
  if (role === 'team_lead') return 'Already Team Lead';
  if (isSelected) return 'Selected';
  return role ? 'Member' : 'Add and assign Team Lead';
}
