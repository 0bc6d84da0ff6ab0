import type { Db } from '../../services/sqlite';
import { compareNatural } from '../../shared/compare-natural';
import type { GroupChat, Organization, QuickLink, Subgroup } from '../../shared/workspace-records';
import { recordTables } from '../projection/tables';

export const subgroupColumns = recordTables.subgroup.columns.join(', ');
export const groupChatColumns = recordTables.group_chat.columns.join(', ');
/** Quick links have a table of their own; the column in the record's row is only what it last said of them. */
export const organizationColumns = recordTables.organization.columns
  .map((column) => (column === 'quickLinks' ? 'links.links_json AS quickLinks' : `org.${column}`))
  .join(', ');
export const organizationsWithLinks = `organizations AS org
  LEFT JOIN organization_quick_links AS links ON links.organization_id = org.id`;

/** The row with its quick links as a list; null when there is none that can be read. */
export function parseQuickLinksColumn<Row extends { quickLinks: unknown }>(
  row: Row,
): Row & { quickLinks: QuickLink[] | null } {
  const { quickLinks } = row;
  return { ...row, quickLinks: typeof quickLinks === 'string' ? parseOrNull(quickLinks) : null };
}

function parseOrNull(text: string): QuickLink[] | null {
  try {
    return JSON.parse(text);
  } catch {
    return null; // damaged
  }
}

export function listOrganizations(db: Db): Organization[] {
  const rows = db
    .prepare(
      `SELECT ${organizationColumns} FROM ${organizationsWithLinks} WHERE org.status <> 'removed'
       ORDER BY fold(org.name), org.id`,
    )
    .all() as Organization[];
  return rows.map((row) => parseQuickLinksColumn(row));
}

export function getOrganization(db: Db, orgId: string): Organization | undefined {
  const row = db
    .prepare(
      `SELECT ${organizationColumns} FROM ${organizationsWithLinks} WHERE org.id = ? AND org.status <> 'removed'`,
    )
    .get(orgId) as Organization | undefined;
  return row && parseQuickLinksColumn(row);
}

export function listSubgroups(db: Db, orgId: string): Subgroup[] {
  const rows = db
    .prepare(`SELECT ${subgroupColumns} FROM subgroups WHERE organizationId = ? AND status <> 'removed'`)
    .all(orgId) as Subgroup[];
  return rows.sort(compareUnits);
}

export function getSubgroup(db: Db, subgroupId: string): Subgroup | undefined {
  const row = db
    .prepare(`SELECT ${subgroupColumns} FROM subgroups WHERE id = ? AND status <> 'removed'`)
    .get(subgroupId);
  return row as Subgroup | undefined;
}

/** The workspace's chats, or those of one subgroup. */
export function listGroupChats(db: Db, orgId: string, subgroupId?: string | null): GroupChat[] {
  const inSubgroup = subgroupId ? 'AND subgroupId = ?' : '';
  return db
    .prepare(
      `SELECT ${groupChatColumns} FROM group_chats
       WHERE organizationId = ? AND status <> 'removed' ${inSubgroup} ORDER BY telegramChatId`,
    )
    .all(orgId, ...(subgroupId ? [subgroupId] : [])) as GroupChat[];
}

/** By name as people expect it, then by id. */
export function compareUnits(a: { id: string; name: string }, b: { id: string; name: string }): number {
  return compareNatural(a.name, b.name) || (a.id < b.id ? -1 : Number(a.id > b.id));
}
