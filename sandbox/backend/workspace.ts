import type { CursorSource } from './cursors';
import { refusals } from './errors';
import {
  type EntityType,
  entityTypeOf,
  type GroupChat,
  type Membership,
  membershipId,
  noSubgroup,
  type Organization,
  type OrgPatchEvent,
  type RecordKinds,
  type WorkspaceRecord,
} from './records';

/** What somebody did, as shown in the activity feed. */
export interface ActivityEvent {
  category: 'organization' | 'subgroup' | 'chat' | 'member' | 'contact';
  action: string;
  /** A Telegram user id, or the name of the backend's own process for the origin `system`. */
  actorId: string;
  origin: 'user' | 'system';
  targetId: string;
  targetName?: string;
  subgroupId?: string;
  subgroupName?: string;
  role?: string;
}

export interface ActivityEntry {
  /** Position in the feed, counted from 1. */
  position: number;
  tsMs: number;
  event: ActivityEvent;
  /** Whether a person may read an entry about a contact. Entries without it are for every member. */
  isFor?(telegramUserId: string): boolean;
}

/** One finished change: its events, and the previous versions of the changed records. */
export interface WorkspaceChange {
  workspace: Workspace;
  events: OrgPatchEvent[];
  /** The record before the event, by the event's cursor; missing for a new record. */
  previous: Map<string, WorkspaceRecord>;
}

type Tables = { [Kind in EntityType]: Map<string, RecordKinds[Kind]> };
/** A record as a caller writes it; its revision is set at the end of the change. */
export type Unversioned<T> = T extends unknown ? Omit<T, 'rev'> : never;

const emptyTables = (): Tables => ({
  organization: new Map(),
  subgroup: new Map(),
  group_chat: new Map(),
  membership: new Map(),
});

/** One workspace: its records, the log of their changes and the activity feed. Only `change` writes. */
export class Workspace {
  /** Every change since the workspace began, oldest first. */
  readonly log: OrgPatchEvent[] = [];
  readonly feed: ActivityEntry[] = [];
  /** Catch-up from a cursor before this one is refused. */
  oldestUsableCursor = '';
  private readonly tables = emptyTables();
  private readonly chatIdByTelegramId = new Map<string, string>();

  constructor(
    readonly id: string,
    private readonly cursors: CursorSource,
  ) {}

  get organization(): Organization {
    return this.tables.organization.get(this.id)!;
  }

  /** The cursor of the latest change. */
  get tipCursor(): string {
    return this.log.at(-1)!.cursor;
  }

  find<Kind extends EntityType>(kind: Kind, id: string): RecordKinds[Kind] | undefined {
    return this.tables[kind].get(id);
  }

  /** The records that are not removed, in the order in which they first appeared. */
  active<Kind extends EntityType>(kind: Kind): RecordKinds[Kind][] {
    const records = [...this.tables[kind].values()] as RecordKinds[Kind][];
    return records.filter((record) => record.status === 'active');
  }

  /** Every record that is not removed, the workspace's own first. */
  activeRecords(): WorkspaceRecord[] {
    return [
      ...this.active('organization'),
      ...this.active('subgroup'),
      ...this.active('group_chat'),
      ...this.active('membership'),
    ];
  }

  /** The user's membership of the workspace itself, if it is active. */
  memberOf(telegramUserId: string): Membership | undefined {
    return activeOnly(this.find('membership', membershipId(this.id, telegramUserId)));
  }

  /** The user's membership of a subgroup, if it is active. */
  subgroupMemberOf(subgroupId: string, telegramUserId: string): Membership | undefined {
    return activeOnly(this.find('membership', membershipId(subgroupId, telegramUserId)));
  }

  chatByTelegramId(telegramChatId: string): GroupChat | undefined {
    const id = this.chatIdByTelegramId.get(telegramChatId);
    return id === undefined ? undefined : this.find('group_chat', id);
  }

  /** Makes earlier cursors too old to continue from, as if time had passed. */
  forgetChangesBefore(cursor: string): void {
    this.oldestUsableCursor = cursor;
  }

  /** Runs one change. If it throws, nothing is changed. */
  change(atMs: number, work: (draft: Draft) => void): WorkspaceChange {
    const draft = new Draft(this);
    work(draft);
    draft.adjustCounts();
    const change: WorkspaceChange = { workspace: this, events: [], previous: new Map() };
    for (const unversioned of draft.written()) {
      const cursor = this.cursors.next(atMs);
      const payload = { ...unversioned, rev: cursor } as WorkspaceRecord;
      const entityType = entityTypeOf[payload.__typename];
      const before = this.find(entityType, payload.id);
      if (before) change.previous.set(cursor, before);
      this.store(payload);
      change.events.push({ op: 'UPSERT', entityType, entityId: payload.id, cursor, tsMs: atMs, payload });
    }
    this.log.push(...change.events);
    for (const event of draft.activities) {
      this.feed.push({ position: this.feed.length + 1, tsMs: atMs, event });
    }
    return change;
  }

  private store(record: WorkspaceRecord): void {
    const table = this.tables[entityTypeOf[record.__typename]] as Map<string, WorkspaceRecord>;
    table.set(record.id, record);
    if (record.__typename === 'GroupChat') this.chatIdByTelegramId.set(record.telegramChatId, record.id);
  }
}

/** The records during a change: reads include what was already written in it. */
export class Draft {
  readonly activities: ActivityEvent[] = [];
  private readonly changed = new Map<string, Unversioned<WorkspaceRecord>>();

  constructor(private readonly workspace: Workspace) {}

  get<Kind extends EntityType>(kind: Kind, id: string): Unversioned<RecordKinds[Kind]> | undefined {
    const written = this.changed.get(`${kind}/${id}`) as Unversioned<RecordKinds[Kind]> | undefined;
    return written ?? (this.workspace.find(kind, id) as Unversioned<RecordKinds[Kind]> | undefined);
  }

  put(record: Unversioned<WorkspaceRecord>): void {
    this.changed.set(`${entityTypeOf[record.__typename]}/${record.id}`, record);
  }

  /** Changes some fields of an existing record. */
  patch<Kind extends EntityType>(
    kind: Kind,
    id: string,
    fields: Partial<Unversioned<RecordKinds[Kind]>>,
  ): void {
    const record = this.get(kind, id);
    if (!record) throw refusals.invalid(`There is no ${kind} ${id}`);
    this.put({ ...record, ...fields } as Unversioned<WorkspaceRecord>);
  }

  tell(event: ActivityEvent): void {
    this.activities.push(event);
  }

  written(): Iterable<Unversioned<WorkspaceRecord>> {
    return this.changed.values();
  }

  /** Updates the counters of the workspace and its subgroups to match the written records. */
  adjustCounts(): void {
    const differences = new Map<string, number>();
    const add = (record: Unversioned<WorkspaceRecord> | undefined, step: number) => {
      for (const counter of countersOf(record)) {
        differences.set(counter, (differences.get(counter) ?? 0) + step);
      }
    };
    for (const record of [...this.changed.values()]) {
      add(this.workspace.find(entityTypeOf[record.__typename], record.id), -1);
      add(record, 1);
    }
    for (const [counter, difference] of differences) {
      if (difference === 0) continue;
      const [kind, id, field] = counter.split('/') as ['organization' | 'subgroup', string, CountField];
      const holder = this.get(kind, id) as Record<CountField, number> | undefined;
      if (holder) this.patch(kind, id, { [field]: holder[field] + difference });
    }
  }
}

type CountField = 'usersCount' | 'chatsCount' | 'subgroupsCount';

/** The counters that an active record adds one to, each as "kind/id/field". */
function countersOf(record: Unversioned<WorkspaceRecord> | undefined): string[] {
  if (record?.status !== 'active') return [];
  switch (record.__typename) {
    case 'Organization':
      return [];
    case 'Subgroup':
      return [`organization/${record.organizationId}/subgroupsCount`];
    case 'GroupChat': {
      const inSubgroup = record.subgroupId !== null && record.subgroupId !== noSubgroup;
      return [
        `organization/${record.organizationId}/chatsCount`,
        ...(inSubgroup ? [`subgroup/${record.subgroupId}/chatsCount`] : []),
      ];
    }
    case 'Membership':
      return [`${record.entityType}/${record.entityId}/usersCount`];
  }
}

function activeOnly(record: Membership | undefined): Membership | undefined {
  return record?.status === 'active' ? record : undefined;
}
