/*
 * Supplies the label half of the projection: how to load a baseline, fetch and apply changes, and
 * compare the result with the backend. The base runner calls these hooks. A baseline is staged
 * page by page under its snapshot id and takes effect in finish. A unique violation between labels
 * is treated as a broken copy that calls for a new baseline, beside the cases that the base class
 * knows.
 */
import { codedError } from '../../../shared/coded-error';
import type { ContactAttributeOption } from '../../../shared/contact-records';
import type { CatchUpPage } from '../backend/gateway';
import {
  type AttributeOptionEvent,
  isAttributeOptionUniqueViolation,
} from '../persistence/attribute-repository';
import type { ContactAttributeProjectionState } from '../persistence/projection-state';
import { attributeOptionsHash } from './integrity';
import {
  cursorExpired,
  type Pass,
  ProjectionRunner,
  type RunnerServices,
  type Snapshot,
} from './projection-runner';

const attributeSyncPageSize = 500;
/**
 * Bounds one snapshot in total, not one page.
 */
const MAX_OPTIONS = 10_000;

type Page = CatchUpPage<AttributeOptionEvent>;

/** Keeps the company and position labels current. */
export class ContactAttributeProjectionRunner extends ProjectionRunner<ContactAttributeOption, Page> {
  constructor(services: RunnerServices) {
    super(services, {
      code: 'CONTACT_ATTRIBUTE',
      table: 'contact_attribute_options',
      stateTable: 'contact_attribute_projection_state',
      repository: services.contactAttributeRepository,
    });
  }

  protected override needsBaseline(state: ContactAttributeProjectionState | undefined): boolean {
    // The error code stored with the degraded state is what carries the conflict over to a later
    // run.
    const hasConflict =
      state?.status === 'DEGRADED' && isAttributeOptionUniqueViolation(state.last_error_code);
    return hasConflict || super.needsBaseline(state);
  }

  protected override isCopyBroken(failure: string): boolean {
    return isAttributeOptionUniqueViolation(failure) || super.isCopyBroken(failure);
  }

  protected async openSnapshot(pass: Pass): Promise<Snapshot<ContactAttributeOption>> {
    const { api, contactAttributeRepository: labels } = this.services;
    const { viewerId, organizationId } = pass;
    // The cursor is issued before the first page is fetched and stored only in finish. Catch-up
    // then continues from the start of the snapshot, which covers changes made while the pages
    // were loading.
    const { snapshotId, baselineCursor } = await api.require('attributeSnapshotStart', { organizationId });
    // Lives as long as this snapshot, so a new attempt counts from zero.
    let received = 0;
    return {
      fetchPage: (nextToken) =>
        api.require('attributeSnapshotPage', {
          organizationId,
          snapshotId,
          nextToken,
          limit: attributeSyncPageSize,
        }),
      stage(options) {
        received += options.length;
        // Tested before staging, so the page that crosses the limit is not written. Twenty full
        // pages of 500 make 10,000 and pass; one more option makes 10,001 and throws.
        if (received > MAX_OPTIONS) throw codedError('CONTACT_ATTRIBUTE_WORKSPACE_LIMIT_EXCEEDED');
        labels.stagePage(snapshotId, viewerId, organizationId, options);
      },
      finish: () => {
        labels.finishBaseline(snapshotId, viewerId, organizationId, baselineCursor);
        // Announced after the baseline is finished, so that listeners who read again find the new
        // rows.
        this.announceRows(pass);
      },
    };
  }

  protected fetchChanges({ organizationId }: Pass, cursor: string | null): Promise<Page> {
    return this.services.api.require('attributeSync', {
      organizationId,
      cursor,
      limit: attributeSyncPageSize,
    });
  }

  /**
   * Events and cursor go to the repository in one call, as a cursor stored without its events
   * would skip them.
   */
  protected applyChanges({ viewerId, organizationId }: Pass, page: Page, cursor: string | null): void {
    this.services.contactAttributeRepository.applyChanges(viewerId, organizationId, page.events, cursor);
  }

  protected repairCodeOf(failure: string): string | null {
    // The conflict is tested first and gets its own code. Null means that the failure calls for no
    // repair.
    if (isAttributeOptionUniqueViolation(failure)) return 'CONTACT_ATTRIBUTE_LOCAL_CONFLICT';
    return cursorExpired.test(failure) ? 'CONTACT_ATTRIBUTE_CURSOR_EXPIRED' : null;
  }

  /** If it requests a repair, the next run does it. */
  protected async audit(pass: Pass): Promise<void> {
    const { api, contactAttributeRepository: labels } = this.services;
    await this.verifyIntegrity(pass, {
      ask: () => api.require('attributeIntegrityStart', { organizationId: pass.organizationId }),
      digest() {
        // The hash depends on the order of the rows, which is taken over from integrityRows
        // unchanged.
        const rows = labels.integrityRows(pass.viewerId, pass.organizationId);
        return { count: rows.length, rootHash: attributeOptionsHash(rows) };
      },
    });
  }
}
