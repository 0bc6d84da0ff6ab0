import { type Db, prepared, transaction } from '../../services/sqlite';
import { isWorkspaceManagerRole } from '../../shared/roles';
import type {
  GroupChat,
  Membership,
  Organization,
  RecoveryState,
  Subgroup,
  WorkspacePresentationSnapshot,
} from '../../shared/workspace-records';
import { buildWorkspacePresentation, mayNotDeleteSubgroup, type PresentationRows } from './presentation';
import {
  compareUnits,
  groupChatColumns,
  organizationColumns,
  organizationsWithLinks,
  parseQuickLinksColumn,
  subgroupColumns,
} from './workspace-records';

interface CachedSnapshot {
  snapshot: WorkspacePresentationSnapshot;
  text: string;
}

/** The current snapshots of what the viewer sees, each with a revision that grows with every change. */
export class WorkspacePresentationService {
  private generation = 0;
  private revision = 0;
  private recoveryState: RecoveryState = 'idle';
  private readonly cache = new Map<string, CachedSnapshot>();

  constructor(
    private readonly getDb: () => Db,
    /** Fails while the account is not active. */
    private readonly getViewerId: () => string,
    /** The state of the first list of workspaces; until it is loaded, no user can be said to have none. */
    private readonly getFirstListState: () => RecoveryState = () => 'idle',
  ) {}

  /** The snapshot for the selected workspace; the very same one as long as nothing has changed. */
  read(organizationId: string | null): WorkspacePresentationSnapshot {
    const viewerId = this.getViewerId();
    const key = `${viewerId}:${organizationId ?? ''}`;
    const cached = this.cache.get(key);
    const rows = readRows(this.getDb(), viewerId, organizationId);
    const built = buildWorkspacePresentation(rows, viewerId, organizationId, cached?.snapshot ?? null);
    built.subgroups.sort(compareUnits);
    const snapshot: WorkspacePresentationSnapshot = {
      ...built,
      recoveryState: this.recoveryState === 'idle' ? this.getFirstListState() : this.recoveryState,
      accountGeneration: this.generation,
      revision: cached?.snapshot.revision ?? 0,
    };
    const text = JSON.stringify(snapshot);
    if (cached?.text === text) return cached.snapshot;
    snapshot.revision = ++this.revision;
    this.cache.set(key, { snapshot, text: JSON.stringify(snapshot) });
    return snapshot;
  }

  /** Starts over, as for another account; nothing is carried over. */
  reset(): void {
    this.generation += 1;
    this.cache.clear();
    this.recoveryState = 'idle';
  }

  setRecoveryState(state: RecoveryState): void {
    this.recoveryState = state;
  }

  /** Fails with a sentence for the user unless the viewer may delete the subgroup now. */
  assertCanDeleteSubgroup(organizationId: string, subgroupId: string): void {
    const { deletion, viewerId } = this.read(organizationId);
    if (!deletion.ready) throw new Error(deletion.message);
    const db = this.getDb();
    const role = db
      .prepare(
        `SELECT role FROM memberships
         WHERE telegramUserId = ? AND organizationId = ? AND entityType = 'organization'
           AND entityId = organizationId AND status = 'active' AND invitationStatus = 'accepted'`,
      )
      .pluck()
      .get(viewerId, organizationId);
    if (!isWorkspaceManagerRole(role)) throw new Error(mayNotDeleteSubgroup);
    const subgroup = db
      .prepare("SELECT 1 FROM subgroups WHERE id = ? AND organizationId = ? AND status = 'active'")
      .get(subgroupId, organizationId);
    if (!subgroup) throw new Error('Subgroup no longer exists.');
  }
}

/**
 * Reads everything in one transaction, so that the rows agree with each other. Without the times of writing, which
 * every new list of workspaces moves: the same records must make the same snapshot.
 */
function readRows(db: Db, viewerId: string, organizationId: string | null): PresentationRows {
  return transaction(db, () => ({
    organizations: (
      prepared(db, `SELECT ${organizationColumns} FROM ${organizationsWithLinks}`).all() as Organization[]
    ).map((row) => parseQuickLinksColumn(row)),
    memberships: prepared(db, 'SELECT * FROM memberships WHERE telegramUserId = ? ORDER BY id').all(
      viewerId,
    ) as Membership[],
    syncStates: prepared(
      db,
      'SELECT org_id, status, cursor FROM org_sync_state',
    ).all() as PresentationRows['syncStates'],
    subgroups: prepared(
      db,
      `SELECT ${subgroupColumns} FROM subgroups WHERE organizationId = ? ORDER BY id`,
    ).all(organizationId) as Subgroup[],
    groupChats: prepared(
      db,
      `SELECT ${groupChatColumns} FROM group_chats WHERE organizationId = ? ORDER BY telegramChatId, id`,
    ).all(organizationId) as GroupChat[],
    contactState: (prepared(
      db,
      'SELECT status, initialized FROM contact_projection_state WHERE viewer_id = ? AND organization_id = ?',
    ).get(viewerId, organizationId) ?? null) as PresentationRows['contactState'],
  }));
}
