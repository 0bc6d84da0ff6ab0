/*
 * Draws one person as a card, and also a loading skeleton and a summary card for people who cannot
 * be shown one by one. The member card keeps no state: its caller passes the role, the handlers
 * and the menu, and a missing handler or account removes the matching control. The lists of a
 * workspace and of a subgroup both render it, and decide beforehand what the viewer may do.
 */
import type * as Td from 'tdlib-types';
import type { InvitationStatus } from '../../../shared/roles';
import { AvatarTelegram } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { Message, Settings } from '../../foundation/icons';
import { Badge, type BasicMenuItem, classNames, IconButton, Skeleton } from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import { roleLabel } from '../../workspace-kit/permissions';
import { Card, CardMenu } from '../common';
import styles from './members.module.css';
import { memberDisplayName, memberHandle, roleIcon, UNDISCOVERED_NAME } from './roles';

interface MemberCardProps {
  userId: string;
  user: Td.user | null;
  role: string;
  /**
   * Replaces the role's label as the hover text only; the label for screen readers stays that of
   * the role.
   */
  roleTooltip?: string;
  isChangingRole: boolean;
  /** Absent when the viewer may not edit this person's role. */
  onManageRoles?(): void;
  menuItems: readonly BasicMenuItem[];
  /** The status of the workspace invitation; undefined counts as accepted. */
  invitationStatus?: InvitationStatus;
  onOpenProfile(user: Td.user): void;
  /**
   * Receives the numeric id of the Telegram account, whereas userId above is a string.
   */
  onMessage(userId: number): void;
}

export function MemberCard({
  userId,
  user,
  role,
  roleTooltip,
  isChangingRole,
  onManageRoles,
  menuItems,
  invitationStatus = 'accepted',
  onOpenProfile,
  onMessage,
}: MemberCardProps) {
  const name = memberDisplayName(user);
  const icon = roleIcon(role);
  // Shared by the button and the plain image below, so the role looks and is announced alike
  // whether or not it can be changed. A role without an icon gets neither of them.
  const mark = {
    className: styles.role,
    title: roleTooltip ?? roleLabel(role),
    'aria-label': roleLabel(role),
  };
  // The handler behind the role button is also the first entry of the menu, so roles can be
  // managed even when the role has no icon.
  const manageRoles = onManageRoles
    ? [{ label: 'Manage roles', icon: <Settings />, onClick: onManageRoles }]
    : [];

  // Without an account the card cannot be clicked and has a blank mark for an avatar. The message
  // button also needs a first name. Every status but accepted dims the card, and every one but
  // accepted and pending is labelled Declined, so an ignored invitation reads as declined too.
  return (
    <Card
      label={name}
      dimmed={invitationStatus !== 'accepted'}
      onClick={user ? () => onOpenProfile(user) : undefined}
    >
      {user ? <AvatarTelegram user={user} size={64} /> : <span className={styles.unknown} />}
      <div className={styles.person}>
        <div className={styles.headline}>
          <div className={styles.nameRow}>
            <h3 className={styles.name} dir="auto" title={name}>
              {name}
            </h3>
            <PremiumBadge user={user} size={20} />
          </div>
          {invitationStatus !== 'accepted' && (
            <Badge variant="warning" size="sm">
              {invitationStatus === 'pending' ? 'Pending' : 'Declined'}
            </Badge>
          )}
        </div>
        <p className={styles.handle}>{memberHandle(user, userId)}</p>
      </div>
      <div className={styles.controls}>
        {icon &&
          (onManageRoles ? (
            <button type="button" {...mark} disabled={isChangingRole} onClick={onManageRoles}>
              {icon}
            </button>
          ) : (
            <span role="img" {...mark}>
              {icon}
            </span>
          ))}
        {user?.first_name && (
          <IconButton size="sm" aria-label={`Message ${name}`} onClick={() => onMessage(user.id)}>
            <Message />
          </IconButton>
        )}
        <CardMenu menuItems={[...manageRoles, ...menuItems]} />
      </div>
    </Card>
  );
}

/**
 * The 64 by 64 block has the size of a real card's avatar, so little moves when the person
 * replaces it.
 */
export function MemberCardSkeleton() {
  return (
    <Card label="Loading">
      <Skeleton width={64} height={64} />
      <div className={classNames(styles.person, styles.options)}>
        <Skeleton width="60%" />
        <Skeleton width="40%" />
      </div>
    </Card>
  );
}

/** Represents the members whose Telegram accounts are not known on this device. */
export function UndiscoveredUsersCard({
  count,
  menuItems,
}: {
  count: number;
  menuItems: readonly BasicMenuItem[];
}) {
  // A count of zero or less draws nothing. A count of 1 uses the singular name, while 3 gives the
  // label "3 Undiscovered Users" and the mark "?x3".
  if (count <= 0) return null;
  const name = count === 1 ? UNDISCOVERED_NAME : 'Undiscovered Users';
  return (
    <Card
      label={`${count} ${name}`}
      testId="undiscovered-users-card"
      title={`${formatCount(count, 'member')} you have not discovered yet. They will appear here once you share a chat with them.`}
    >
      <span className={styles.unknown}>?x{count}</span>
      <div className={styles.person}>
        <h3 className={styles.name}>{name}</h3>
        <p className={styles.handle}>Undiscovered</p>
      </div>
      <CardMenu menuItems={menuItems} />
    </Card>
  );
}
