import type { TelegramRole } from '../../telegram/pickers';

const roleLabels = new Map([
  ['owner', 'Owner'],
  ['admin', 'Admin'],
  ['team_lead', 'Team Lead'],
  ['member', 'Member'],
]);

/** An unknown role is shown with a capital first letter, a missing one as empty text. */
export function roleLabel(role: string | null | undefined): string {
  if (!role) return '';
  return roleLabels.get(role.toLowerCase()) ?? role.charAt(0).toUpperCase() + role.slice(1);
}

const telegramRoles = new Map<unknown, TelegramRole>([
  ['chatMemberStatusCreator', 'owner'],
  ['chatMemberStatusAdministrator', 'admin'],
  ['chatMemberStatusMember', 'member'],
]);

/** The role that the type of a Telegram member status stands for. */
export function telegramStatusToRole(status: string | null | undefined): TelegramRole | undefined {
  return telegramRoles.get(status);
}
