import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { formatCount } from '../../foundation/format';
import { ChevronRight, Message, Settings } from '../../foundation/icons';
import {
  Badge,
  type BasicMenuItem,
  classNames,
  Dialog,
  IconButton,
  Separator,
  Skeleton,
  Tooltip,
} from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import { roleLabel } from '../../workspace-kit/permissions';
import { Card, CardMenu } from '../common';
import styles from './members.module.css';
import {
  DEFAULT_ROLE,
  memberDisplayName,
  memberHandle,
  ROLE_DESCRIPTIONS,
  roleIcon,
  sortRoles,
  UNDISCOVERED_NAME,
} from './roles';

export interface RoleChoices {
  assignable: readonly string[];
  /** Whether Team Lead is always listed, and leads on to a choice of subgroups. */
  leadsToSubgroups?: boolean;
  /** Why a listed role cannot be chosen. */
  disabledReasons?: Record<string, string | null | undefined>;
  isLoading: boolean;
  onChoose(role: string): void;
}

interface MemberCardProps {
  userId: string;
  user: Td.user | null;
  role: string;
  roleTooltip?: string;
  /** Absent when the viewer may not edit this person's role. */
  roleChoices?: RoleChoices;
  menuItems: readonly BasicMenuItem[];
  /** The person has not answered the invitation yet. */
  isPending?: boolean;
  onOpenProfile(user: Td.user): void;
  onMessage(userId: number): void;
}

export function MemberCard({
  userId,
  user,
  role,
  roleTooltip,
  roleChoices,
  menuItems,
  isPending,
  onOpenProfile,
  onMessage,
}: MemberCardProps) {
  const [isChoosing, setChoosing] = useState(false);
  const name = memberDisplayName(user);
  const icon = roleIcon(role);
  const mark = {
    className: styles.role,
    title: roleTooltip ?? roleLabel(role),
    'aria-label': roleLabel(role),
  };
  const manageRoles = roleChoices
    ? [{ label: 'Manage roles', icon: <Settings />, onClick: () => setChoosing(true) }]
    : [];

  return (
    <>
      <Card label={name} dimmed={isPending} onClick={user ? () => onOpenProfile(user) : undefined}>
        {user ? <AvatarTelegram user={user} size={64} /> : <span className={styles.unknown} />}
        <div className={styles.person}>
          <div className={styles.nameRow}>
            <h3 className={styles.name} dir="auto" title={name}>
              {name}
            </h3>
            <PremiumBadge user={user} size={20} />
          </div>
          <div className={styles.nameRow}>
            <p className={styles.handle}>{memberHandle(user, userId)}</p>
            {isPending && (
              <Badge variant="warning" size="sm">
                Pending
              </Badge>
            )}
          </div>
        </div>
        <div className={styles.controls}>
          {icon &&
            (roleChoices ? (
              <button
                type="button"
                {...mark}
                disabled={roleChoices.isLoading}
                onClick={() => setChoosing(true)}
              >
                {icon}
              </button>
            ) : (
              <span role="img" {...mark}>
                {icon}
              </span>
            ))}
          {user?.first_name && (
            <IconButton size="sm" aria-label={`Message ${name}`} onClick={() => onMessage(user.id)}>
              <Message size={18} />
            </IconButton>
          )}
          <CardMenu menuItems={[...manageRoles, ...menuItems]} />
        </div>
      </Card>
      {isChoosing && roleChoices && (
        <RoleDialog
          userId={userId}
          user={user}
          shownRole={role}
          choices={roleChoices}
          onClose={() => setChoosing(false)}
        />
      )}
    </>
  );
}

interface RoleDialogProps {
  userId: string;
  user: Td.user | null;
  shownRole: string;
  choices: RoleChoices;
  onClose(): void;
}

function RoleDialog({ userId, user, shownRole, choices, onClose }: RoleDialogProps) {
  const { assignable, leadsToSubgroups, disabledReasons, isLoading, onChoose } = choices;
  const roles = sortRoles(new Set(leadsToSubgroups ? [...assignable, 'team_lead'] : assignable));
  return (
    <Dialog
      isOpen
      title="Manage Roles"
      description={<span className={styles.unseen}>Change the role for this user</span>}
      onClose={onClose}
    >
      <PersonLine user={user} size={48} name={memberDisplayName(user)} handle={memberHandle(user, userId)} />
      <Separator />
      <div className={styles.options}>
        {roles.map((role) => {
          const reason = disabledReasons?.[role];
          const isDisabled = isLoading || Boolean(reason) || !assignable.includes(role);
          const choose = () => {
            onClose();
            onChoose(role);
          };
          return (
            <Tooltip key={role} content={reason}>
              {/* Not `disabled`: the reason must be within reach of the keyboard. */}
              <button
                type="button"
                className={styles.option}
                aria-pressed={role === shownRole}
                aria-disabled={isDisabled}
                onClick={isDisabled ? undefined : choose}
              >
                <span className={styles.role}>{roleIcon(role)}</span>
                <span className={styles.person}>
                  <span className={styles.nameRow}>
                    <span className={styles.name}>{roleLabel(role)}</span>
                    {role === DEFAULT_ROLE && (
                      <Badge variant="neutral" size="sm">
                        default
                      </Badge>
                    )}
                  </span>
                  <span className={styles.note}>{ROLE_DESCRIPTIONS[role]}</span>
                </span>
                {role === shownRole && <span aria-hidden="true">✓</span>}
                {leadsToSubgroups && role === 'team_lead' && <ChevronRight size={18} />}
              </button>
            </Tooltip>
          );
        })}
      </div>
    </Dialog>
  );
}

/** Says in a dialog whom it is about. */
export function PersonLine({
  user,
  size,
  name,
  handle,
}: {
  user: Td.user | null;
  size: number;
  name: string;
  handle?: string;
}) {
  return (
    <div className={styles.personLine}>
      {user && <AvatarTelegram user={user} size={size} />}
      <div className={styles.person}>
        <p className={styles.name}>{name}</p>
        {handle && <p className={styles.handle}>{handle}</p>}
      </div>
    </div>
  );
}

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

/** Stands for the members whose Telegram accounts are not known on this device. */
export function UndiscoveredUsersCard({
  count,
  menuItems,
}: {
  count: number;
  menuItems: readonly BasicMenuItem[];
}) {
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
