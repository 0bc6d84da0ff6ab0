import { identityPendingError } from '../../core/account';
import { type Db, durably, prepared } from '../../services/sqlite';
import type { Clock } from '../../shared/concurrency';
import type { MembershipWorkflow, MembershipWorkflowInput } from '../../shared/membership-workflows';

/** The fields that records of earlier versions lack. */
type Addition = 'subgroupName' | 'people' | 'startedAt' | 'dismissedAt';
type StoredWorkflow = Omit<MembershipWorkflow, Addition> & Partial<Pick<MembershipWorkflow, Addition>>;

const withDefaults = (stored: StoredWorkflow): MembershipWorkflow => ({
  subgroupName: null,
  people: { names: [], total: stored.input.userIds.length },
  startedAt: stored.updatedAt,
  dismissedAt: null,
  ...stored,
});

export interface WorkflowStoreOptions {
  getDb: () => Db;
  /** The active Telegram user; fails while the account is not active. */
  viewer(): string;
  /** Receives a copy of every record that was saved. */
  emit(workflow: MembershipWorkflow): void;
  clock: Clock;
}

/** The viewer's workflows, newest first. */
export class WorkflowStore {
  constructor(private readonly options: WorkflowStoreOptions) {}

  /** Excludes those that the user has dismissed. */
  list(): MembershipWorkflow[] {
    return this.select("payload_json ->> 'dismissedAt' IS NULL");
  }

  /** Those that continue without the user. */
  listUnfinished(): MembershipWorkflow[] {
    return this.select("payload_json ->> 'stage' IN ('queued', 'membership', 'repair')");
  }

  /** The workflow's people for whom a newer workflow has decided the opposite. */
  findOverruled({ id, input }: MembershipWorkflow): Set<string> {
    const newer = this.select(
      `rowid > (SELECT rowid FROM membership_workflows WHERE id = ?)
       AND payload_json ->> '$.input.organizationId' = ? AND payload_json ->> '$.input.action' <> ?`,
      id,
      input.organizationId,
      input.action,
    ).map((workflow) => workflow.input);
    // Removing from the workspace includes every subgroup; adding to a subgroup includes the workspace.
    const isSamePlace = ({ subgroupId }: MembershipWorkflowInput) =>
      !subgroupId || !input.subgroupId || subgroupId === input.subgroupId;
    const decided = new Set(newer.filter(isSamePlace).flatMap(({ userIds }) => userIds));
    return new Set(input.userIds.filter((userId) => decided.has(userId)));
  }

  get(id: string): MembershipWorkflow | null {
    return this.select('id = ?', String(id))[0] ?? null;
  }

  findByRequestId(requestId: string): MembershipWorkflow | null {
    return this.select('request_id = ?', requestId)[0] ?? null;
  }

  /** Applies the changes to the record and writes it to disk before returning. */
  save(workflow: MembershipWorkflow, changes: Partial<MembershipWorkflow> = {}): void {
    const { getDb, viewer, emit, clock } = this.options;
    if (viewer() !== workflow.viewerId) throw identityPendingError();
    Object.assign(workflow, changes, { updatedAt: clock.now(), revision: workflow.revision + 1 });
    const db = getDb();
    durably(db, () =>
      prepared(
        db,
        `INSERT INTO membership_workflows (id, viewer_id, request_id, payload_json) VALUES (?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET payload_json = excluded.payload_json`,
      ).run(workflow.id, workflow.viewerId, workflow.input.requestId, JSON.stringify(workflow)),
    );
    emit(structuredClone(workflow));
  }

  private select(condition: string, ...values: string[]): MembershipWorkflow[] {
    const viewerId = this.options.viewer();
    return prepared<{ payload: string }>(
      this.options.getDb(),
      `SELECT payload_json AS payload FROM membership_workflows WHERE viewer_id = ? AND ${condition}
       ORDER BY rowid DESC`,
    )
      .all(viewerId, ...values)
      .map(({ payload }) => withDefaults(JSON.parse(payload)));
  }
}
