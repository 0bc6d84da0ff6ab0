import type { TelegramRole } from '../../telegram/pickers';

const roleLabels = new Map([
  ['owner', 'Owner'],
  ['admin', 'Admin'],
  ['team_lead', 'Team Lead'],
  ['member', 'Member'],
]);

/** Capitalizes an unknown role; returns empty text for a missing one. */
export function roleLabel(role: string | null | undefined): string {
  if (!role) return '';
  return roleLabels.get(role.toLowerCase()) ?? role.charAt(0).toUpperCase() + role.slice(1);
}

const telegramRoles = new Map<unknown, TelegramRole>([
  ['chatMemberStatusCreator', 'owner'],
  ['chatMemberStatusAdministrator', 'admin'],
  ['chatMemberStatusMember', 'member'],
]);

/** The role that corresponds to a Telegram member status. */
export function telegramStatusToRole(status: string | null | undefined): TelegramRole | undefined {
  return telegramRoles.get(status);
}
