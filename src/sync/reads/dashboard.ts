import type { Db } from '../../services/sqlite';
import { parseRecord } from '../../shared/records';
import type { DashboardOverview } from '../../shared/workspace-records';

type ChatRole = 'owner' | 'admin' | 'member' | 'not_part';

/** The user's own standing in a chat, from the JSON text of Telegram's member status. */
function memberRoleFromChatStatus(text: string | null | undefined): ChatRole {
  const status = parseRecord(text);
  switch (status?._) {
    case 'chatMemberStatusCreator':
      return 'owner';
    case 'chatMemberStatusAdministrator':
      return 'admin';
    case 'chatMemberStatusMember':
      return 'member';
    case 'chatMemberStatusRestricted':
      return status.is_member === true ? 'member' : 'not_part';
    default:
      return 'not_part';
  }
}

type People = DashboardOverview['people'] & { withoutSubgroup: number };

/** The figures of a workspace's dashboard. */
export function createDashboardOverview(db: Db, membershipRevision: (orgId: string) => number) {
  /** Everybody counts once, by their highest role. */
  function countPeople(orgId: string): People {
    return db
      .prepare(
        `WITH places AS (
           SELECT telegramUserId AS userId, max(role = 'team_lead') AS leads FROM memberships
           WHERE organizationId = @orgId AND entityType = 'subgroup' AND status <> 'removed'
           GROUP BY telegramUserId)
         SELECT count(*) AS total,
           count(*) FILTER (WHERE role = 'owner') AS owners,
           count(*) FILTER (WHERE role = 'admin') AS admins,
           count(*) FILTER (WHERE role NOT IN ('owner', 'admin') AND leads) AS teamLeads,
           count(*) FILTER (WHERE role NOT IN ('owner', 'admin') AND leads IS NOT 1) AS members,
           count(*) FILTER (WHERE invitationStatus = 'pending') AS pending,
           count(*) FILTER (WHERE userId IS NULL) AS withoutSubgroup
         FROM memberships LEFT JOIN places ON userId = telegramUserId
         WHERE organizationId = @orgId AND entityType = 'organization' AND entityId = @orgId
           AND status <> 'removed'`,
      )
      .get({ orgId }) as People;
  }

  function listSubgroups(orgId: string): Array<{ id: string; hasLead: number }> {
    return db
      .prepare(
        `SELECT id, EXISTS (
           SELECT 1 FROM memberships
           WHERE organizationId = team.organizationId AND entityType = 'subgroup' AND entityId = team.id
             AND status <> 'removed' AND role = 'team_lead') AS hasLead
         FROM subgroups AS team WHERE organizationId = ? AND status <> 'removed' ORDER BY fold(name), id`,
      )
      .all(orgId) as Array<{ id: string; hasLead: number }>;
  }

  function listChats(orgId: string): Array<{ isCategorized: number; status: string | null }> {
    return db
      .prepare(
        `SELECT (team.id IS NOT NULL AND team.id <> 'uncategorized') AS isCategorized,
           coalesce(supergroup.status_raw, basic_group.status_raw) AS status
         FROM group_chats AS managed
         LEFT JOIN subgroups AS team
           ON team.id = managed.subgroupId AND team.organizationId = managed.organizationId
             AND team.status <> 'removed'
         LEFT JOIN td_chats AS chat ON chat.chat_id = managed.telegramChatId
         LEFT JOIN td_supergroups AS supergroup
           ON chat.type = 'chatTypeSupergroup' AND supergroup.supergroup_id = chat.supergroup_id
         LEFT JOIN td_basic_groups AS basic_group
           ON chat.type = 'chatTypeBasicGroup' AND basic_group.basic_group_id = chat.basic_group_id
         WHERE managed.organizationId = ? AND managed.status <> 'removed'`,
      )
      .all(orgId) as Array<{ isCategorized: number; status: string | null }>;
  }

  function getOverview(orgId: string): DashboardOverview {
    const { withoutSubgroup, ...people } = countPeople(orgId);
    const subgroups = listSubgroups(orgId);
    const chats = listChats(orgId);
    const byRole: Record<ChatRole, number> = { owner: 0, admin: 0, member: 0, not_part: 0 };
    for (const { status } of chats) byRole[memberRoleFromChatStatus(status)] += 1;
    const categorizedChats = chats.filter(({ isCategorized }) => isCategorized).length;
    return {
      people,
      chats: {
        total: chats.length,
        owners: byRole.owner,
        admins: byRole.admin,
        members: byRole.member,
        notPart: byRole.not_part,
      },
      subgrouping: {
        subgroups: subgroups.length,
        categorizedChats,
        uncategorizedChats: chats.length - categorizedChats,
      },
      health: {
        nonAdminChats: byRole.member + byRole.not_part,
        membersWithoutSubgroup: withoutSubgroup,
        subgroupIdsWithoutTeamLead: subgroups.filter(({ hasLead }) => !hasLead).map(({ id }) => id),
      },
      revision: membershipRevision(orgId),
    };
  }

  return { getOverview };
}
