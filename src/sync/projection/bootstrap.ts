import { readMeta, writeMeta } from '../../core/account';
import type { Db } from '../../services/sqlite';
import { codedError } from '../../shared/coded-error';
import type { Clock } from '../../shared/concurrency';
import { normalizeInvitationStatus } from '../../shared/roles';
import type { Membership, Organization } from '../../shared/workspace-records';
import type { AccountDatabase } from '../account-database';
import type { AvatarCache } from '../caches/avatar-cache';
import type { BootstrapAnswer } from '../graphql/sync-api';
import {
  clearContactProjection,
  clearOrgStructure,
  recordTables,
  upsertSql,
  withStoredFields,
} from './tables';

const WORKSPACE_LIST_KEY = 'workspace_list';

type Place = Pick<Membership, 'id' | 'organizationId' | 'rev'>;

/** What was stored when the backend was asked: its response says nothing about later changes. */
export interface AskedState {
  askedAtMs: number;
  workspaceIds: ReadonlySet<string>;
  /** The user's own memberships. */
  places: readonly Place[];
}

/** Brings the list of the user's workspaces, and their own memberships, into the database. */
export class BootstrapApplier {
  constructor(
    private readonly database: AccountDatabase,
    private readonly avatarCache: AvatarCache,
    private readonly clock: Clock,
  ) {}

  /** Whether the account's list, if only an empty one, is known from before. */
  isListStored(): boolean {
    return this.database.read((db) => readMeta(db, WORKSPACE_LIST_KEY) !== null);
  }

  /** To be called before the backend is asked. */
  noteAskedState(telegramUserId: string | null): AskedState {
    return this.database.read((db) => ({
      askedAtMs: this.clock.now(),
      workspaceIds: new Set(listWorkspaceIds(db)),
      places: listPlaces(db, telegramUserId),
    }));
  }

  /** `isCurrent` turns false when the response is no longer wanted. */
  async applyBootstrap(
    { bootstrap }: BootstrapAnswer,
    telegramUserId: string | null,
    isCurrent: () => boolean,
    asked: AskedState,
  ): Promise<void> {
    // Only a real list may empty the workspaces; a response without one is broken.
    if (!Array.isArray(bootstrap?.organizations) || !Array.isArray(bootstrap.memberships)) {
      throw new Error('BOOTSTRAP_INVALID');
    }
    let { organizations, memberships } = bootstrap;
    if (!this.isListStored()) {
      // A workspace that the backend cannot give now must not keep a new user from the others.
      organizations = organizations.filter(isUsable.organization);
      memberships = memberships.filter(isUsable.membership);
    } else if (!organizations.every(isUsable.organization) || !memberships.every(isUsable.membership)) {
      throw new Error('BOOTSTRAP_INVALID');
    }
    organizations = await this.avatarCache.cacheAvatarEntities(organizations, isCurrent);
    if (!isCurrent()) throw codedError('ACCOUNT_IDENTITY_PENDING');
    this.database.commit((db) => {
      applyBootstrapProjection(db, {
        organizations,
        memberships,
        telegramUserId,
        asked,
        now: this.clock.now(),
      });
      writeMeta(db, WORKSPACE_LIST_KEY, 'stored');
    });
  }
}

const has =
  <R>(...fields: ReadonlyArray<keyof R>) =>
  (record: R | null) =>
    fields.every((field) => (record?.[field] ?? null) !== null);

/** Whether a record has the fields without which it cannot be used. */
const isUsable = {
  organization: has<Organization>('id', 'name'),
  membership: has<Membership>('id', 'organizationId', 'entityId', 'entityType', 'telegramUserId', 'role'),
};

export interface BootstrapProjection {
  organizations: readonly Organization[];
  memberships: readonly Membership[];
  /** The signed-in user; null when not known. */
  telegramUserId: string | null;
  /** Without it the response replaces everything that is stored. */
  asked?: AskedState;
  now: number;
}

/** Applies a bootstrap inside the caller's transaction: what it does not list is forgotten. */
export function applyBootstrapProjection(
  db: Db,
  { organizations, memberships, telegramUserId, asked, now }: BootstrapProjection,
): void {
  const askedAtMs = asked?.askedAtMs ?? Number.POSITIVE_INFINITY;
  const listed = new Set(organizations.map(({ id }) => id));
  const unlisted = listWorkspaceIds(db).filter(
    (id) => !listed.has(id) && (asked?.workspaceIds.has(id) ?? true),
  );

  const findStored = {
    organization: db.prepare('SELECT * FROM organizations WHERE id = ?'),
    membership: db.prepare('SELECT * FROM memberships WHERE id = ?'),
  };
  const complete = <R extends Organization | Membership>(kind: keyof typeof findStored, record: R): R =>
    withDefaults(withStoredFields(record, findStored[kind].get(record.id)));

  const upsertOrganization = db.prepare(upsertSql(recordTables.organization, staleRecord('organizations')));
  for (const organization of organizations) {
    const { quickLinks } = organization;
    const row = {
      ...complete('organization', organization),
      quickLinks: quickLinks ? JSON.stringify(quickLinks) : null,
    };
    upsertOrganization.run(...valuesOf('organization', row), now, askedAtMs);
  }

  const places = memberships
    .filter(
      (place) =>
        (telegramUserId === null || place.telegramUserId === telegramUserId) &&
        listed.has(place.organizationId),
    )
    .map((place) => complete('membership', place));
  // By revision, not by the time of writing: one bootstrap may follow another within the same millisecond.
  const forget = db.prepare('DELETE FROM memberships WHERE id = ? AND rev = ?');
  for (const { id, organizationId, rev } of asked?.places ?? listPlaces(db, telegramUserId)) {
    if (listed.has(organizationId)) forget.run(id, rev);
  }
  const upsertMembership = db.prepare(upsertSql(recordTables.membership, staleRecord('memberships')));
  for (const place of places) {
    const { entityType, invitationStatus } = place;
    const row = {
      ...place,
      invitationStatus:
        entityType === 'organization' ? normalizeInvitationStatus(invitationStatus) : 'accepted',
    };
    upsertMembership.run(...valuesOf('membership', row), now, askedAtMs);
  }

  for (const orgId of unlisted) forgetWorkspace(db, orgId);
}

/** A stored record gives way unless it is newer and was written after the backend had been asked. */
const staleRecord = (table: string) => `NOT (${table}.rev > excluded.rev AND ${table}.updated_at_ms >= ?)`;

const withDefaults = <R extends Organization | Membership>(record: R) => ({
  ...record,
  rev: record.rev ?? '',
  status: record.status ?? 'active',
});

const valuesOf = (kind: 'organization' | 'membership', row: object) =>
  recordTables[kind].columns.map((column) => (row as Record<string, unknown>)[column] ?? null);

function listWorkspaceIds(db: Db): string[] {
  return db.prepare('SELECT id FROM organizations').pluck().all() as string[];
}

/** None for a user who is not known. */
function listPlaces(db: Db, telegramUserId: string | null): Place[] {
  return db
    .prepare('SELECT id, organizationId, rev FROM memberships WHERE telegramUserId = ?')
    .all(telegramUserId) as Place[];
}

function forgetWorkspace(db: Db, orgId: string): void {
  clearContactProjection(db, orgId);
  clearOrgStructure(db, orgId);
  db.prepare('DELETE FROM org_sync_state WHERE org_id = ?').run(orgId);
  db.prepare('DELETE FROM organizations WHERE id = ?').run(orgId);
}
