/*
 * Presents one workspace invitation with its inviter, note and two answers. The card keeps no
 * answer state: the parent performs the action and passes back which one is running. The inviter's
 * name is looked up separately, so the card is usable before it arrives or if it never does.
 */
import type { WorkspaceInvitation } from '../../../shared/workspace-records';
import { formatCount, fullName } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { Button } from '../../foundation/ui';
import { invokeOrThrow } from '../../telegram/data';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import type { InvitationAction } from './useInvitationAnswers';
import styles from './WorkspaceSwitcherMenu.module.css';

interface WorkspaceInvitationCardProps {
  invitation: WorkspaceInvitation;
  /**
   * Null leaves both buttons enabled. With 'accept', both are disabled and only the first changes
   * its text, to "Accepting...".
   */
  busyAction: InvitationAction | null;
  onAccept(): void;
  onIgnore(): void;
}

/** Undefined if the inviter is unknown, for whatever reason. */
function useInviterName(inviterId: string | null): string | undefined {
  // An empty id is turned into null too, so both mean that there is nobody to look up. The read
  // relies on having a real id, because Number(null) and Number('') are both 0.
  const { value: user } = useFollow(inviterId || null, {
    read: () => invokeOrThrow('getUser', { user_id: Number(inviterId) }),
  });
  // Without a user this is undefined, and the card then says "a workspace admin". An empty full
  // name ends the same way, as the card tests with ||.
  return user && fullName(user);
}

export function WorkspaceInvitationCard({
  invitation: { organization, membership },
  busyAction,
  onAccept,
  onIgnore,
}: WorkspaceInvitationCardProps) {
  const inviter = useInviterName(membership.invitedByTelegramId);
  return (
    <article className={styles.invitation} aria-label={organization.name}>
      <div className={styles.row}>
        <OrganizationAvatar organization={organization} size={48} />
        <div className={styles.about}>
          <h3 className={styles.name} dir="auto">
            {organization.name}
          </h3>
          <p>{formatCount(organization.usersCount ?? 0, 'member')}</p>
        </div>
      </div>
      <p>Invited by {inviter || 'a workspace admin'}</p>
      {membership.invitationNote && <p dir="auto">{membership.invitationNote}</p>}
      <div className={styles.answers}>
        <Button size="sm" variant="primary" fullWidth disabled={busyAction !== null} onClick={onAccept}>
          {busyAction === 'accept' ? 'Accepting...' : 'Accept'}
        </Button>
        <Button size="sm" variant="secondary" fullWidth disabled={busyAction !== null} onClick={onIgnore}>
          {busyAction === 'ignore' ? 'Ignoring...' : 'Ignore'}
        </Button>
      </div>
    </article>
  );
}
