import type { Db } from '../../services/sqlite';
import { firstWhere } from '../../shared/bisect';
import { foldText } from '../../shared/fold';
import { LruMap } from '../../shared/lru-map';
import type { MembershipPageRequest } from '../../shared/workspace-records';
import { sortInSlices, TimeSlicer } from '../time-slicer';

// The member lists of workspaces and subgroups in the order in which people see them: by role, the reader first, then
// by name. That order spans three tables, which no index can; so the lists that are being looked at are kept sorted in
// memory, and the database itself says, through triggers on this connection, whose entry has changed.

/** Lists kept sorted; a member takes about a quarter of a kilobyte. */
const MAX_LISTS = 8;
/** With more changes than this, a whole list is read again. */
const MAX_TOUCHED = 1_000;
/** Members read at a time while a list is prepared. */
const SLICE = 500;

const roleRanks = new Map([
  ['owner', 0],
  ['admin', 1],
  ['team_lead', 2],
  ['member', 3],
]);
const UNKNOWN_ROLE_RANK = 99;

/** What a list must know of a member to sort and search; the rest is read for the page alone. */
export interface Member {
  rowid: number;
  telegramUserId: string;
  /** The stored role. */
  role: string;
  roleRank: number;
  elevatedRole: 'owner' | 'admin' | null;
  isInSubgroup: boolean;
  /** The Telegram client has seen the person. */
  isKnown: boolean;
  sortName: string;
  username: string;
}

export type ListScope = Pick<MembershipPageRequest, 'orgId' | 'entityType' | 'entityId'>;

const directories = new WeakMap<Db, MemberDirectory>();

/** The lists of one database connection; its triggers can report to one directory only. */
export function directoryOf(db: Db): MemberDirectory {
  const known = directories.get(db);
  if (known) return known;
  const directory = new MemberDirectory(db);
  directories.set(db, directory);
  return directory;
}

class MemberDirectory {
  private readonly lists = new LruMap<string, Member[]>(MAX_LISTS);
  /** The people whose entries may have changed since the lists were last read. */
  private readonly touched = new Set<string>();
  /** The same for the list that is being prepared; null when there is none. */
  private touchedMeanwhile: Set<string> | null = null;

  constructor(private readonly db: Db) {
    db.function('touch_member', { directOnly: false }, (userId) => {
      for (const touched of [this.lists.size > 0 ? this.touched : null, this.touchedMeanwhile]) {
        if (touched && touched.size <= MAX_TOUCHED) touched.add(String(userId));
      }
      return null;
    });
    for (const [table, column, events] of touchingEvents) {
      for (const [event, row, condition = 'TRUE'] of events) {
        const name = `${table}_${event.replaceAll(/\W+/g, '_')}_touch`;
        db.exec(`CREATE TEMP TRIGGER IF NOT EXISTS ${name} AFTER ${event} ON main.${table}
          WHEN ${condition} BEGIN SELECT touch_member(${row}.${column}); END`);
      }
    }
  }

  /** The members of a list in their order. */
  list(scope: ListScope): readonly Member[] {
    this.applyTouched();
    const key = keyOf(scope);
    const known = this.lists.get(key);
    if (known) return known;
    const members = readMembers(this.db, scope).sort(compareMembers);
    if (!this.db.inTransaction) this.lists.set(key, members); // else it may hold what is never committed
    return members;
  }

  /** Sorts a list ahead of its first use, without keeping anybody waiting. */
  async prepare(scope: ListScope): Promise<void> {
    const key = keyOf(scope);
    if (this.lists.has(key) || this.touchedMeanwhile) return;
    const touched = new Set<string>();
    this.touchedMeanwhile = touched;
    try {
      const slicer = new TimeSlicer();
      const members: Member[] = [];
      for (let slice = SLICE; slice === SLICE; ) {
        const after = members.at(-1)?.telegramUserId ?? '';
        const rows = readMembers(
          this.db,
          scope,
          'm.telegramUserId > ? ORDER BY m.telegramUserId LIMIT ?',
          after,
          SLICE,
        );
        members.push(...rows);
        slice = rows.length;
        if (slicer.isDue) await slicer.pause();
        if (!this.db.open) return;
      }
      const sorted = await sortInSlices(members, compareMembers, slicer);
      // When too much has changed, the list is read as it is asked for.
      if (this.db.open && touched.size <= MAX_TOUCHED)
        this.lists.set(key, this.refresh(sorted, scope, touched));
    } finally {
      this.touchedMeanwhile = null;
    }
  }

  find(scope: ListScope, userId: string): Member | undefined {
    return readMembers(this.db, scope, 'm.telegramUserId = ?', userId)[0];
  }

  private applyTouched(): void {
    if (this.touched.size === 0) return;
    if (this.touched.size > MAX_TOUCHED || this.db.inTransaction) {
      this.lists.clear();
    } else {
      for (const [key, members] of [...this.lists]) {
        const [orgId, entityType, entityId] = JSON.parse(key);
        this.lists.set(key, this.refresh(members, { orgId, entityType, entityId }, this.touched));
      }
    }
    this.touched.clear();
  }

  /** A sorted list in which the entries of some people were read again. */
  private refresh(members: readonly Member[], scope: ListScope, userIds: ReadonlySet<string>): Member[] {
    const current = members.filter(({ telegramUserId }) => !userIds.has(telegramUserId));
    for (const userId of userIds) {
      const member = this.find(scope, userId);
      if (member) current.splice(indexAfter(current, member), 0, member);
    }
    return current;
  }
}

const keyOf = ({ orgId, entityType, entityId }: ListScope) => JSON.stringify([orgId, entityType, entityId]);

/** Telegram describes everybody anew at each start, mostly with the same names. */
const isRenamed =
  '(NEW.first_name, NEW.last_name, NEW.username) IS NOT (OLD.first_name, OLD.last_name, OLD.username)';

/** What can move a member within a list, or into it and out of it. */
const touchingEvents: ReadonlyArray<
  [
    table: string,
    column: string,
    events: ReadonlyArray<[event: string, row: 'NEW' | 'OLD', condition?: string]>,
  ]
> = [
  [
    'memberships',
    'telegramUserId',
    [
      ['INSERT', 'NEW'],
      ['UPDATE', 'NEW'],
      ['DELETE', 'OLD'],
    ],
  ],
  [
    'td_users',
    'user_id',
    [
      ['INSERT', 'NEW'],
      ['UPDATE OF first_name, last_name, username', 'NEW', isRenamed],
      ['DELETE', 'OLD'],
    ],
  ],
];

/** In the order of the query's columns: as plain lists, tens of thousands of rows are read in half the time. */
type MemberRow = [
  rowid: number,
  telegramUserId: string,
  role: string,
  elevatedRole: 'owner' | 'admin' | null,
  /** Null for somebody who is in no subgroup. */
  leadsTeam: number | null,
  isKnown: number,
  firstName: string | null,
  lastName: string | null,
  username: string | null,
];

/** The list's members, or those that the condition leaves. */
function readMembers(
  db: Db,
  { orgId, entityType, entityId }: ListScope,
  condition = 'TRUE',
  ...values: Array<string | number>
): Member[] {
  const rows = db
    .prepare(
      `SELECT m.rowid, m.telegramUserId, m.role,
         (SELECT role FROM memberships
          WHERE telegramUserId = m.telegramUserId AND organizationId = m.organizationId
            AND entityType = 'organization' AND status <> 'removed' AND role IN ('owner', 'admin')
          ORDER BY role DESC LIMIT 1),
         (SELECT max(role = 'team_lead') FROM memberships
          WHERE telegramUserId = m.telegramUserId AND organizationId = m.organizationId
            AND entityType = 'subgroup' AND status = 'active'),
         u.user_id IS NOT NULL, u.first_name, u.last_name, u.username
       FROM memberships AS m LEFT JOIN td_users AS u ON u.user_id = m.telegramUserId
       WHERE m.organizationId = ? AND m.entityType = ? AND m.entityId = ? AND m.status <> 'removed'
         AND ${condition}`,
    )
    .raw()
    .all(orgId, entityType, entityId, ...values) as MemberRow[];
  return rows.map((row) => {
    const [rowid, telegramUserId, role, elevatedRole, leadsTeam, isKnown, firstName, lastName, username] =
      row;
    return {
      rowid,
      telegramUserId,
      role,
      elevatedRole,
      roleRank: roleRanks.get(listRole(entityType, role, elevatedRole, leadsTeam)) ?? UNKNOWN_ROLE_RANK,
      isInSubgroup: leadsTeam !== null,
      isKnown: isKnown === 1,
      sortName: foldText(`${firstName ?? ''} ${lastName ?? ''}`.trim()),
      username: foldText(username ?? ''),
    };
  });
}

/** The role that somebody is listed by: team leads stand out in a workspace, its managers in a subgroup. */
function listRole(
  entityType: string,
  role: string,
  elevatedRole: string | null,
  leadsTeam: number | null,
): string {
  if (entityType === 'organization') return role === 'member' && leadsTeam ? 'team_lead' : role;
  return (entityType === 'subgroup' && elevatedRole) || role;
}

/** Where a member stands in a list: by role, then by name. */
type Place = Pick<Member, 'roleRank' | 'sortName' | 'telegramUserId'>;

/** Telegram user ids stay far below the largest exact number. */
function compareMembers(a: Place, b: Place): number {
  if (a.roleRank !== b.roleRank) return a.roleRank - b.roleRank;
  if (a.sortName !== b.sortName) return a.sortName < b.sortName ? -1 : 1;
  return Number(a.telegramUserId) - Number(b.telegramUserId);
}

/** The index of the first member of a sorted list that comes after the place. */
export function indexAfter(members: readonly Member[], place: Place): number {
  return firstWhere(members, (member) => compareMembers(member, place) > 0);
}

/** The index of the first member of a sorted list with that role or a lower one. */
export function indexOfRank(members: readonly Member[], roleRank: number): number {
  return firstWhere(members, (member) => member.roleRank >= roleRank);
}
