/** How far a viewer's copy of a workspace's contacts, or of its labels, is in step with the backend. */
import { type Db, prepared } from '../../../services/sqlite';
import type { ContactProjectionStatus } from '../../../shared/contact-records';
import type { ProjectionSummary } from '../../../shared/contact-requests';
import { ofWorkspace } from './rows';

/** A row of `contact_attribute_projection_state`. */
export interface ContactAttributeProjectionState {
  status: ContactProjectionStatus;
  initialized: number;
  cursor: string | null;
  /** Of the last audit that matched. */
  integrity_cursor: string | null;
  integrity_root_hash: string | null;
  last_ok_ms: number | null;
  last_error_code: string | null;
}

/** A row of `contact_projection_state`. */
export interface ContactProjectionState extends ContactAttributeProjectionState {
  policy_revision: string | null;
  /** Increased when a baseline starts: answers to requests of an earlier epoch belong to a replaced copy. */
  projection_epoch: number;
}

/** The transitions that contacts and labels have in common. */
export interface ProjectionStates<State = ContactAttributeProjectionState> {
  /** Creates the row as UNINITIALIZED unless there is one. */
  ensureState(viewerId: string, organizationId: string): void;
  getState(viewerId: string, organizationId: string): State | undefined;
  /** Records a failure; a baseline that was due or under way stays due. */
  markDegraded(viewerId: string, organizationId: string, errorCode: string): void;
  /** Makes the next run take a new baseline. */
  requestRepair(viewerId: string, organizationId: string, errorCode: string): void;
  recordIntegrity(viewerId: string, organizationId: string, cursor: string | null, rootHash: string): void;
}

/** The assignments that end a baseline; they take `@cursor` and `@now`. */
export const afterBaseline = `status = 'SYNCED', last_error_code = NULL, initialized = 1, cursor = @cursor,
  last_ok_ms = @now`;

/** The same for a catch-up page, which must not erase a repair that was requested while it was in flight. */
export const afterCatchUpPage = `status = IIF(status = 'REPAIRING', status, 'SYNCED'),
  last_error_code = IIF(status = 'REPAIRING', last_error_code, NULL), initialized = 1, cursor = @cursor,
  last_ok_ms = @now`;

export const atBaselineStart = "status = 'BASELINE_LOADING', last_error_code = NULL";

/** One of the two state tables. */
export class StateTable<State extends ContactAttributeProjectionState> {
  constructor(private readonly table: string) {}

  read(db: Db, viewerId: string, organizationId: string): State | undefined {
    return prepared<State>(db, `SELECT * FROM ${this.table} WHERE ${ofWorkspace}`).get(
      viewerId,
      organizationId,
    );
  }

  ensure(db: Db, viewerId: string, organizationId: string): void {
    prepared(
      db,
      `INSERT OR IGNORE INTO ${this.table} (viewer_id, organization_id, updated_at_ms) VALUES (?, ?, ?)`,
    ).run(viewerId, organizationId, Date.now());
  }

  /** Applies SQL assignments to an existing row. */
  update(db: Db, viewerId: string, organizationId: string, assignments: string, values: object = {}): void {
    prepared(db, `UPDATE ${this.table} SET ${assignments}, updated_at_ms = @now WHERE ${ofWorkspace}`).run(
      viewerId,
      organizationId,
      { ...values, now: Date.now() },
    );
  }

  requestRepair(db: Db, viewerId: string, organizationId: string, errorCode: string): void {
    this.recordFailure(db, viewerId, organizationId, "'REPAIRING'", errorCode);
  }

  /** The operations that a repository offers on its state. */
  over(getDb: () => Db): ProjectionStates<State> {
    return {
      ensureState: (viewerId, organizationId) => this.ensure(getDb(), viewerId, organizationId),
      getState: (viewerId, organizationId) => this.read(getDb(), viewerId, organizationId),
      requestRepair: (viewerId, organizationId, errorCode) =>
        this.requestRepair(getDb(), viewerId, organizationId, errorCode),
      markDegraded: (viewerId, organizationId, errorCode) => {
        const status = "IIF(status IN ('BASELINE_LOADING', 'REPAIRING'), 'REPAIRING', 'DEGRADED')";
        this.recordFailure(getDb(), viewerId, organizationId, status, errorCode);
      },
      recordIntegrity: (viewerId, organizationId, cursor, rootHash) => {
        const assignments = 'integrity_cursor = @cursor, integrity_root_hash = @rootHash';
        this.update(getDb(), viewerId, organizationId, assignments, { cursor, rootHash });
      },
    };
  }

  private recordFailure(
    db: Db,
    viewerId: string,
    organizationId: string,
    status: string,
    code: string,
  ): void {
    this.ensure(db, viewerId, organizationId);
    this.update(db, viewerId, organizationId, `status = ${status}, last_error_code = @code`, { code });
  }
}

export const contactStates = new StateTable<ContactProjectionState>('contact_projection_state');
export const attributeStates = new StateTable<ContactAttributeProjectionState>(
  'contact_attribute_projection_state',
);

/** True while what was fetched under this policy revision may be shown. */
export function isContactProjectionSynced(
  db: Db,
  viewerId: string,
  organizationId: string,
  policyRevision: string,
): boolean {
  const state = contactStates.read(db, viewerId, organizationId);
  return state?.status === 'SYNCED' && state.policy_revision === policyRevision;
}

export function summarizeState(state: ContactAttributeProjectionState | undefined): ProjectionSummary {
  return {
    projectionRevision: state?.cursor ?? null,
    initialized: Boolean(state?.initialized),
    status: state?.status ?? 'UNINITIALIZED',
    errorCode: state?.last_error_code ?? null,
  };
}
