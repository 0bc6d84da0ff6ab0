import type { ContactProjectionEvent } from '../../../shared/contact-records';
import type { ContactLiveBatch, ContactPart, ContactSync } from '../../../sync';
import { contactOperationDocuments } from '../backend/documents';
import { optionAfter } from '../persistence/attribute-repository';
import { ContactAttributeProjectionRunner } from './attribute-runner';
import { ContactProjectionRunner } from './contact-runner';
import type { RunnerServices } from './projection-runner';

/** The contact half of a workspace as the sync supervisor drives it. */
export class ContactSyncCoordinator implements ContactSync {
  readonly subscriptions = {
    workspace: contactOperationDocuments.onWorkspaceChanged.document,
    viewer: contactOperationDocuments.onViewerChanged.document,
  };
  private readonly projectionRunner: ContactProjectionRunner;
  private readonly attributeProjectionRunner: ContactAttributeProjectionRunner;

  constructor(private readonly services: RunnerServices) {
    this.projectionRunner = new ContactProjectionRunner(services);
    this.attributeProjectionRunner = new ContactAttributeProjectionRunner(services);
  }

  activateViewer(viewerId: string): void {
    const { workspaceContactRepository, emitter } = this.services;
    if (!workspaceContactRepository.activateViewer(viewerId)) return;
    emitter.emitDbChanged({
      tables: [
        'workspace_contacts',
        'contact_projection_state',
        'contact_attribute_options',
        'contact_attribute_projection_state',
      ],
    });
  }

  applyLiveBatch(viewerId: string, orgId: string, batch: ContactLiveBatch): void {
    const { workspaceContactRepository, contactAttributeRepository, emitter } = this.services;
    const events = batch.events as ContactProjectionEvent[];
    const tables = ['workspace_contacts'];
    // Labels first: the contacts of the same batch may carry them.
    const options = events.flatMap(({ changeKind, op, option }) =>
      changeKind === 'attributes' && option ? optionAfter({ op, option }) : [],
    );
    if (options.length > 0) {
      contactAttributeRepository.applyLiveBatch(viewerId, orgId, options);
      tables.push('contact_attribute_options');
    }
    // A baseline stores nothing about hidden contacts, so an event older than the baseline can't be
    // recognised as late. Unknown contacts are therefore left to the catch-up that follows every batch.
    const kinds = workspaceContactRepository.applyLiveBatch(viewerId, orgId, events, { knownOnly: true });
    if (kinds.has('notes')) tables.push('workspace_contact_notes');
    if (kinds.size > 0) tables.push('workspace_contact_timeline');
    emitter.emitDbChanged({ orgId, tables });
  }

  runAttributes(...args: Parameters<ContactSync['runAttributes']>): Promise<void> {
    return this.attributeProjectionRunner.run(...args);
  }

  runContacts(...args: Parameters<ContactSync['runContacts']>): Promise<void> {
    return this.projectionRunner.run(...args);
  }

  async refresh(part: ContactPart, ...scope: Parameters<ContactSync['runContacts']>): Promise<void> {
    const labels = this.attributeProjectionRunner.refresh(...scope);
    // Contacts may carry new labels, but do not wait for them. The next tick records why they could not be had.
    await (part === 'attributes' ? labels : labels.catch(() => {}));
    if (part === 'contacts') await this.projectionRunner.refresh(...scope);
  }

  markAttributeFailure(...args: Parameters<ContactSync['markAttributeFailure']>): void {
    this.attributeProjectionRunner.recordFailure(...args);
  }

  markContactFailure(...args: Parameters<ContactSync['markContactFailure']>): void {
    this.projectionRunner.recordFailure(...args);
  }
}
