import { contactTables } from '../../../core/account';
import { type Db, prepared, transaction } from '../../../services/sqlite';
import { codedError } from '../../../shared/coded-error';
import type { ContactChangeKind, ContactProjectionEvent } from '../../../shared/contact-records';
import { type ContactAccessStore, createContactAccessStore } from './access-store';
import { applyEvent, knowsAccessOf } from './apply-event';
import { type ContactBaseline, createContactBaseline } from './baseline';
import { type ContactListReads, createContactListReads } from './list-reads';
import { type ContactNotesStore, createContactNotesStore } from './notes-store';
import {
  afterCatchUpPage,
  type ContactProjectionState,
  contactStates,
  type ProjectionStates,
} from './projection-state';

/** The local copy of the contacts. Every method is synchronous, and none announces its changes. */
export interface WorkspaceContactRepository
  extends ProjectionStates<ContactProjectionState>,
    ContactBaseline,
    ContactListReads,
    ContactNotesStore,
    ContactAccessStore {
  /** Records whose contacts are stored; returns true when another viewer's were purged, labels included. */
  activateViewer(viewerId: string): boolean;
  /** Applies a catch-up page and moves the cursor; fails, applying nothing, when the policy has changed. */
  applyChanges(
    viewerId: string,
    organizationId: string,
    events: readonly ContactProjectionEvent[],
    cursor: string | null,
    policyRevision: string,
  ): void;
  /**
   * Applies events ahead of the cursor and returns their kinds; under a newer policy it requests a repair
   * instead. With `knownOnly`, events are skipped unless the stored revisions can tell whether they are late.
   */
  applyLiveBatch(
    viewerId: string,
    organizationId: string,
    events: readonly ContactProjectionEvent[],
    options?: { knownOnly?: boolean },
  ): Set<ContactChangeKind>;
  /** Increases with every live batch, so that an audit can tell that the rows changed while it ran. */
  liveWriteCount(): number;
}

const VIEWER_KEY = 'contact_viewer_id';
export const POLICY_CHANGED = 'CONTACT_POLICY_REVISION_CHANGED';

function policiesOf(events: readonly ContactProjectionEvent[]): string[] {
  return events.flatMap(({ bundle }) => bundle?.policyRevision ?? []);
}

export function createWorkspaceContactRepository(getDb: () => Db): WorkspaceContactRepository {
  let liveWrites = 0;

  function purgeAll(): void {
    const db = getDb();
    transaction(db, () => {
      for (const table of contactTables) db.exec(`DELETE FROM ${table}`);
    });
  }

  return {
    ...contactStates.over(getDb),
    ...createContactBaseline(getDb),
    ...createContactListReads(getDb),
    ...createContactNotesStore(getDb),
    ...createContactAccessStore(getDb),
    liveWriteCount: () => liveWrites,

    activateViewer(viewerId) {
      const db = getDb();
      const stored = prepared<{ v: string }>(db, 'SELECT v FROM app_meta WHERE k = ?').get(VIEWER_KEY)?.v;
      const isOther = Boolean(stored) && stored !== viewerId;
      if (isOther) purgeAll();
      prepared(db, 'INSERT OR REPLACE INTO app_meta (k, v) VALUES (?, ?)').run(VIEWER_KEY, viewerId);
      return isOther;
    },

    applyChanges(viewerId, organizationId, events, cursor, policyRevision) {
      const db = getDb();
      const state = contactStates.read(db, viewerId, organizationId);
      if (state?.initialized && state.policy_revision !== policyRevision) throw codedError(POLICY_CHANGED);
      if (policiesOf(events).some((revision) => revision !== policyRevision))
        throw codedError('CONTACT_POLICY_REVISION_MIXED_SYNC');
      transaction(db, () => {
        for (const event of events) applyEvent(db, viewerId, organizationId, event);
        const assignments = `${afterCatchUpPage}, policy_revision = @policyRevision, retry_at_ms = NULL`;
        contactStates.update(db, viewerId, organizationId, assignments, { cursor, policyRevision });
      });
    },

    applyLiveBatch(viewerId, organizationId, events, { knownOnly = false } = {}) {
      const db = getDb();
      const policyRevision = contactStates.read(db, viewerId, organizationId)?.policy_revision;
      // An event under an older policy is only late: it changes no rights.
      if (policyRevision && policiesOf(events).some((revision) => revision > policyRevision)) {
        contactStates.requestRepair(db, viewerId, organizationId, POLICY_CHANGED);
        return new Set();
      }
      const contactEvents = events.filter(({ changeKind }) => changeKind !== 'attributes');
      liveWrites += 1;
      transaction(db, () => {
        for (const event of contactEvents) {
          if (knownOnly && !knowsAccessOf(db, [viewerId, organizationId, event.contactId])) continue;
          applyEvent(db, viewerId, organizationId, event, true);
        }
      });
      return new Set(contactEvents.map(({ changeKind }) => changeKind));
    },
  };
}
