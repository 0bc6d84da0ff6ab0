/*
 * Counts the people, subgroups and chats of one workspace straight from the database and puts them
 * together as its dashboard. The getOverview function runs the queries for people, subgroups and
 * chats in turn and then folds the grouped chat rows into totals by the user's own role. The
 * counts are kept nowhere between calls: the closure holds only the connection and the function
 * that tells the membership revision. Rows with the status 'removed' are left out throughout, and
 * so are those whose status is null, because in SQL that comparison then yields null.
 */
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
      // A restricted user may have left the chat or still be in it, and only the is_member flag
      // tells which.
      return status.is_member === true ? 'member' : 'not_part';
    // This also takes in a chat without any stored status, whose text is null.
    default:
      return 'not_part';
  }
}

/** How many chats have this status, in subgroups or outside. */
interface ChatCount {
  /**
   * SQLite has no booleans, so this is 1 or 0.
   */
  isCategorized: number;
  /** JSON text. */
  status: string | null;
  count: number;
}

type People = DashboardOverview['people'] & { withoutSubgroup: number };

/** The figures of a workspace's dashboard. */
export function createDashboardOverview(db: Db, membershipRevision: (orgId: string) => number) {
  /** Everybody counts once, by their highest role. */
  function countPeople(orgId: string): People {
    // Both queries below share this condition. Its column names carry no table name, which works
    // in the second query only because `places` exposes userId and leads, names that memberships
    // is not asked for here.
    const members = `organizationId = @orgId AND entityType = 'organization' AND entityId = @orgId
      AND status <> 'removed'`;
    const isManager = "role IN ('owner', 'admin')";
    const { others, ...all } = db
      .prepare(
        `SELECT count(*) AS total,
           count(*) FILTER (WHERE role = 'owner') AS owners,
           count(*) FILTER (WHERE role = 'admin') AS admins,
           count(*) FILTER (WHERE NOT ${isManager}) AS others,
           count(*) FILTER (WHERE invitationStatus = 'pending') AS pending
         FROM memberships WHERE ${members}`,
      )
      .get({ orgId }) as Pick<People, 'total' | 'owners' | 'admins' | 'pending'> & { others: number };
    // Few have a place in a subgroup, so the walk begins with these.
    const { placed, teamLeads } = db
      .prepare(
        `WITH places AS (
           SELECT telegramUserId AS userId, max(role = 'team_lead') AS leads FROM memberships
           WHERE organizationId = @orgId AND entityType = 'subgroup' AND status <> 'removed'
           GROUP BY telegramUserId)
         SELECT count(*) AS placed, count(*) FILTER (WHERE leads AND NOT ${isManager}) AS teamLeads
         FROM places CROSS JOIN memberships ON telegramUserId = userId WHERE ${members}`,
      )
      .get({ orgId }) as { placed: number; teamLeads: number };
    // Of 10 people with 1 owner, 2 admins and 7 others, 2 of whom lead a team, 5 remain as
    // members. An admin who leads a team counts as an admin alone. The join drops those who have a
    // place in a subgroup but no row in the workspace itself, so they do not lower
    // withoutSubgroup.
    return { ...all, teamLeads, members: others - teamLeads, withoutSubgroup: all.total - placed };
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

  // The left joins keep a chat that Telegram's tables do not know, with a null status. The check
  // for a removed subgroup stands in the join, not in WHERE, so such a chat stays in the count as
  // uncategorized.
  function countChats(orgId: string): ChatCount[] {
    return db
      .prepare(
        `SELECT (team.id IS NOT NULL AND team.id <> 'uncategorized') AS isCategorized,
           coalesce(supergroup.status_raw, basic_group.status_raw) AS status, count(*) AS count
         FROM group_chats AS managed
         LEFT JOIN subgroups AS team
           ON team.id = managed.subgroupId AND team.organizationId = managed.organizationId
             AND team.status <> 'removed'
         LEFT JOIN td_chats AS chat ON chat.chat_id = managed.telegramChatId
         LEFT JOIN td_supergroups AS supergroup
           ON chat.type = 'chatTypeSupergroup' AND supergroup.supergroup_id = chat.supergroup_id
         LEFT JOIN td_basic_groups AS basic_group
           ON chat.type = 'chatTypeBasicGroup' AND basic_group.basic_group_id = chat.basic_group_id
         WHERE managed.organizationId = ? AND managed.status <> 'removed'
         GROUP BY 1, 2`,
      )
      .all(orgId) as ChatCount[];
  }

  function getOverview(orgId: string): DashboardOverview {
    const { withoutSubgroup, ...people } = countPeople(orgId);
    const subgroups = listSubgroups(orgId);
    const byRole: Record<ChatRole, number> = { owner: 0, admin: 0, member: 0, not_part: 0 };
    const chats = { total: 0, categorized: 0 };
    for (const { isCategorized, status, count } of countChats(orgId)) {
      // Rows are grouped by the whole status text, so several of them can lead to the same role
      // and have to be added up. For example, 3 categorized chats as creator and 2 others without
      // a status give a total of 5, with 3 owned, 2 not_part and 2 uncategorized.
      byRole[memberRoleFromChatStatus(status)] += count;
      chats.total += count;
      if (isCategorized) chats.categorized += count;
    }
    return {
      people,
      chats: {
        total: chats.total,
        owners: byRole.owner,
        admins: byRole.admin,
        members: byRole.member,
        notPart: byRole.not_part,
      },
      subgrouping: {
        subgroups: subgroups.length,
        categorizedChats: chats.categorized,
        uncategorizedChats: chats.total - chats.categorized,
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
