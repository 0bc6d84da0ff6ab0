/*
 * Supplies the contact half of the projection to the base runner: snapshot, changes, repair codes
 * and audit. The policy revision goes along with the data, from the start of a snapshot through
 * staging to the finished baseline, and with each page of changes. A refusal that names another
 * revision becomes a repair code, and the audit compares revisions before hashes. Long local work
 * is cut into slices, between which a pass may end.
 */
import type { ContactProjectionBundle, ContactProjectionEvent } from '../../../shared/contact-records';
import { TimeSlicer } from '../../../sync';
import type { CatchUpPage, UnderPolicy } from '../backend/gateway';
import { POLICY_CHANGED } from '../persistence/contact-repository';
import { contactIntegrityHashVersion, localContactRootHash } from './integrity';
import {
  cursorExpired,
  type Pass,
  ProjectionRunner,
  type RunnerServices,
  type Snapshot,
} from './projection-runner';

const contactSnapshotPageSize = 200;
const CONTACT_SYNC_PAGE_SIZE = 500;

/**
 * Matches a revision that changed as well as revisions that were mixed; repairCodeOf gives both
 * the same code.
 */
const otherPolicy = /CONTACT_POLICY_REVISION_(CHANGED|MIXED)/i;

type Page = CatchUpPage<ContactProjectionEvent> & UnderPolicy;

/** Keeps the contacts current. They depend on rights: a new policy revision means a new baseline. */
export class ContactProjectionRunner extends ProjectionRunner<ContactProjectionBundle, Page> {
  constructor(services: RunnerServices) {
    super(services, {
      code: 'CONTACT',
      table: 'workspace_contacts',
      stateTable: 'contact_projection_state',
      repository: services.workspaceContactRepository,
    });
  }

  protected async openSnapshot(pass: Pass): Promise<Snapshot<ContactProjectionBundle>> {
    const { viewerId, organizationId } = pass;
    const { api, workspaceContactRepository: contacts } = this.services;
    const { snapshotId, baselineCursor, policyRevision } = await api.require('snapshotStart', {
      organizationId,
    });
    return {
      fetchPage: (nextToken) =>
        api.require('snapshotPage', {
          organizationId,
          snapshotId,
          nextToken,
          limit: contactSnapshotPageSize,
        }),
      stage(bundles) {
        // A bundle without a shared core holds no contact to store, so it is left out of staging.
        const known = bundles.filter(({ sharedCore }) => sharedCore);
        contacts.stagePage(snapshotId, viewerId, organizationId, policyRevision, known);
      },
      async finish() {
        const slicer = new TimeSlicer();
        // The order counts: merging begins only when dropping has nothing left to do. Both
        // functions are called without their object, so they must not depend on this.
        const steps = [contacts.dropUnstaged, contacts.mergeStaged];
        for (const step of steps) {
          // Each call does a part of the work and returns true while more remains, which gives the
          // loop a place to pause.
          while (step(snapshotId, viewerId, organizationId)) {
            if (slicer.isDue) await slicer.pause();
            // Viewer or workspace may have changed during the pause. Returning here leaves the
            // baseline unfinished, so its cursor is not stored.
            if (!pass.isLive()) return;
          }
        }
        contacts.finishBaseline(viewerId, organizationId, baselineCursor, policyRevision);
      },
    };
  }

  protected fetchChanges({ organizationId }: Pass, cursor: string | null): Promise<Page> {
    return this.services.api.require('sync', { organizationId, cursor, limit: CONTACT_SYNC_PAGE_SIZE });
  }

  /** The contact may have come live, though not what the viewer may do with it. */
  protected override hasChange({ viewerId, organizationId }: Pass, event: ContactProjectionEvent | null) {
    // True only if the stored contact has reached the event's revision: a stored 7 covers an event
    // of 7, but not one of 8. Without an event or a stored contact the answer is false.
    const { workspaceContactRepository: contacts } = this.services;
    const contact = event && contacts.get(viewerId, organizationId, event.contactId);
    return contact ? contact.rev >= event.rev : false;
  }

  protected applyChanges({ viewerId, organizationId }: Pass, page: Page, cursor: string | null): void {
    const contacts = this.services.workspaceContactRepository;
    contacts.applyChanges(viewerId, organizationId, page.events, cursor, page.policyRevision);
  }

  protected repairCodeOf(failure: string): string | null {
    // Failures of neither kind return null and ask for no repair. Of the rest,
    // CONTACT_POLICY_REVISION_MIXED gives POLICY_CHANGED, and an expired cursor gives the cursor
    // code.
    if (!cursorExpired.test(failure) && !otherPolicy.test(failure)) return null;
    return failure.includes('POLICY_REVISION') ? POLICY_CHANGED : 'CONTACT_CURSOR_EXPIRED';
  }

  protected async audit(pass: Pass): Promise<void> {
    const { api, workspaceContactRepository: contacts } = this.services;
    const { viewerId, organizationId } = pass;
    const needsRepair = await this.verifyIntegrity(pass, {
      ask: () => api.require('integrityStart', { organizationId }),
      // Hashes are comparable only under the same rules and the same rights. The version is looked
      // at first, then the revision; a state that is absent counts as a different revision.
      objectionTo({ hashVersion, policyRevision }) {
        if (hashVersion !== contactIntegrityHashVersion) return 'CONTACT_INTEGRITY_HASH_VERSION_MISMATCH';
        return contacts.getState(viewerId, organizationId)?.policy_revision === policyRevision
          ? null
          : POLICY_CHANGED;
      },
      digest: () => localContactRootHash(contacts, viewerId, organizationId),
    });
    // Unlike the audit of the labels, this one carries on in the same pass when a repair is
    // needed, and announces the rows once the tip is reached.
    if (!needsRepair) return;
    await this.reachTip(pass);
    if (pass.isLive()) this.announceRows(pass);
  }
}
