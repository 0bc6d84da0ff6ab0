/*
 * Lists the roles that a person can be given and reports the one picked, without storing or
 * sending anything itself. The caller prepares the choices, so the same dialog serves a workspace
 * and a subgroup. Picking a role closes the dialog and then hands the role to the caller, who
 * carries out the change and shows its progress.
 */
import type * as Td from 'tdlib-types';
import { Check, ChevronRight } from '../../foundation/icons';
import { Badge, Dialog, Separator, SpokenText, Tooltip } from '../../foundation/ui';
import { roleLabel } from '../../workspace-kit/permissions';
import styles from './members.module.css';
import { PersonLine } from './PersonLine';
import {
  DEFAULT_ROLE,
  memberDisplayName,
  memberHandle,
  ROLE_DESCRIPTIONS,
  roleIcon,
  sortRoles,
} from './roles';

/**
 * The notice of both role dialogs when the viewer's right ends while they are open.
 */
export const CANNOT_MANAGE_ROLES = 'You can no longer change roles here.';

export interface RoleChoices {
  /**
   * Only these roles can be picked. One that is listed without being in here, as Team Lead may be,
   * appears disabled.
   */
  assignable: readonly string[];
  /** Whether Team Lead is always listed, and opens a choice of subgroups. */
  leadsToSubgroups?: boolean;
  /** Why a listed role cannot be chosen. */
  disabledReasons?: Record<string, string | null | undefined>;
  isLoading: boolean;
  onChoose(role: string): void;
}

interface RoleDialogProps {
  userId: string;
  user: Td.user | null;
  /**
   * Need not be among the listed roles; if it is not, no option is checked or marked for focus.
   */
  shownRole: string;
  choices: RoleChoices;
  onClose(): void;
}

export function RoleDialog({ userId, user, shownRole, choices, onClose }: RoleDialogProps) {
  const { assignable, leadsToSubgroups, disabledReasons, isLoading, onChoose } = choices;
  // The set drops the duplicate when Team Lead is assignable already: member and team_lead, with
  // team_lead added again, still give two options.
  const roles = sortRoles(new Set(leadsToSubgroups ? [...assignable, 'team_lead'] : assignable));
  return (
    <Dialog
      isOpen
      aboveTitle={
        <PersonLine
          user={user}
          size={48}
          name={memberDisplayName(user)}
          handle={memberHandle(user, userId)}
        />
      }
      title={<SpokenText>Manage Roles</SpokenText>}
      description={<SpokenText>Change the role for this user</SpokenText>}
      className={styles.underPerson}
      onClose={onClose}
    >
      <Separator />
      <div className={styles.options}>
        {roles.map((role) => {
          const reason = disabledReasons?.[role];
          // Any one of the three is enough. A role can be assignable and still have a reason
          // against it, as owner can in a workspace, and the reason then wins.
          const isDisabled = isLoading || Boolean(reason) || !assignable.includes(role);
          // The order matters where the caller keeps a single value for its open dialog: closing
          // last would wipe out a dialog that onChoose had just opened.
          const choose = () => {
            onClose();
            onChoose(role);
          };
          // The fallback to undefined omits the focus attribute from the other options, since
          // React would write a false data attribute out as text.
          return (
            <Tooltip key={role} content={reason}>
              {/* Not `disabled`: the reason must be within reach of the keyboard. */}
              <button
                type="button"
                className={styles.option}
                aria-pressed={role === shownRole}
                data-autofocus={role === shownRole || undefined}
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
                {role === shownRole && <Check size={18} />}
                {leadsToSubgroups && role === 'team_lead' && <ChevronRight size={18} />}
              </button>
            </Tooltip>
          );
        })}
      </div>
    </Dialog>
  );
}
