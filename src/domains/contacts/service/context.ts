import type { Broadcasts } from '../../../core/ipc';
import type { ContactProjectionEvent } from '../../../shared/contact-records';
import { errorName } from '../../../shared/error-text';
import { logEvent } from '../../../shared/log-record';
import type { ContactPart, SyncSupervisor } from '../../../sync';
import { type ContactsClient, ContactsGraphqlGateway } from '../backend/gateway';
import type { ContactRepositories } from '../persistence';
import type { ContactAttributeRepository } from '../persistence/attribute-repository';
import type { WorkspaceContactRepository } from '../persistence/contact-repository';

export type Reconciliation = Pick<
  SyncSupervisor,
  'reconcileOrganizationIfActive' | 'refreshContacts' | 'repairOrganizationProjectionIfActive'
>;

export interface ContactsServiceOptions {
  gql: ContactsClient;
  supervisor: Reconciliation;
  repositories: ContactRepositories;
  broadcasts: Pick<Broadcasts, 'broadcastDbChanged'>;
}

/** What the parts of the contacts service work with. */
export class ServiceContext {
  readonly api: ContactsGraphqlGateway;
  readonly contacts: WorkspaceContactRepository;
  readonly labels: ContactAttributeRepository;
  readonly reconciliation: Reconciliation;

  constructor(private readonly options: ContactsServiceOptions) {
    this.api = new ContactsGraphqlGateway(options.gql);
    this.contacts = options.repositories.workspaceContactRepository;
    this.labels = options.repositories.contactAttributeRepository;
    this.reconciliation = options.supervisor;
  }

  announce(organizationId: string, ...tables: string[]): void {
    this.options.broadcasts.broadcastDbChanged({ orgId: organizationId, tables });
  }

  /**
   * Applies all that the backend knows now of the contacts, or of their labels. Fails if that is not possible, so that
   * nobody judges by an old copy.
   */
  refresh(organizationId: string, part?: ContactPart): Promise<void> {
    return this.reconciliation.refreshContacts(organizationId, part);
  }

  /** Brings the workspace up to date without waiting for it. */
  startReconcile(organizationId: string): void {
    this.reconciliation.reconcileOrganizationIfActive(organizationId).catch((error) => {
      // It rejects only when the account is no longer active; failures of the sync are recorded in its state.
      logEvent('debug', 'contacts.reconcile_refused', { errorName: errorName(error) });
    });
  }

  /**
   * Applies the answer to a mutation. Returns false when the copy has been rebuilt since the request, or was
   * built under older rights: it then has to catch up before it shows the change.
   */
  applyAnswer(
    viewerId: string,
    organizationId: string,
    epoch: number | null,
    events: readonly ContactProjectionEvent[],
  ): boolean {
    const isCurrent =
      !this.isOvertaken(viewerId, organizationId, epoch) &&
      (events.length === 0 || this.contacts.applyLiveBatch(viewerId, organizationId, events).size > 0);
    if (!isCurrent) {
      this.announce(organizationId, 'contact_projection_state');
      this.startReconcile(organizationId);
    }
    return isCurrent;
  }

  /** Read before a request; null while the viewer has no projection of the workspace. */
  epochOf(viewerId: string, organizationId: string): number | null {
    return this.contacts.getState(viewerId, organizationId)?.projection_epoch ?? null;
  }

  /** True when the projection that a request was made against has been rebuilt or removed since. */
  isOvertaken(viewerId: string, organizationId: string, epoch: number | null): boolean {
    return epoch !== null && this.epochOf(viewerId, organizationId) !== epoch;
  }
}
