import { codedError } from '../../shared/coded-error';
import type { ContactQueryKey, ContactWorkflowRequest } from '../../shared/contact-requests';
import { undoAll } from '../../shared/undo';
import { contactMutationKeys } from './backend/documents';
import { type ContactChannelServices, whenAccountLeaves } from './channel-services';
import { ContactsService } from './service/contacts-service';
import { contactQueries } from './service/queries';
import { registerContactDetailWatch } from './watches/detail-channels';
import { ContactWorkflowRunner, type MutateStep } from './workflows/workflow-runner';

/** Serves the queries, mutations, workflows and the detail watch; returns a function that unregisters them. */
export function registerContactsIpc(services: ContactChannelServices): () => void {
  const { registry, supervisor } = services;
  const service = new ContactsService(services);
  const viewer = () => {
    const viewerId = supervisor.getCurrentTelegramUserId();
    if (!viewerId) throw codedError('NO_AUTH_TOKEN');
    return viewerId;
  };

  return undoAll([
    registerContactDetailWatch(services, service),
    registerWorkflows(services, service),
    registry.registerIpcHandler('contacts:notesCached', (_event, scope) =>
      service.notesCached(viewer(), scope),
    ),
    registry.registerIpcHandler('contacts:refreshNotes', (_event, scope) =>
      service.refreshNotes(viewer(), scope),
    ),
    registry.registerIpcHandler('contacts:includedPeople', (_event, scope) =>
      service.includedPeople(viewer(), scope),
    ),
    ...(Object.keys(contactQueries) as ContactQueryKey[]).map((key) =>
      registry.registerIpcHandler(`contacts:${key}`, (_event, args) => service.query(viewer(), key, args)),
    ),
    ...contactMutationKeys.map((key) =>
      registry.registerIpcHandler(`contacts:${key}`, (_event, input) => service.mutate(viewer(), key, input)),
    ),
  ]);
}

function registerWorkflows(services: ContactChannelServices, service: ContactsService): () => void {
  const { registry, broadcasts, repositories } = services;
  const { accountLifecycle } = services.account;
  const runner = new ContactWorkflowRunner();

  /** An assignment of many takes long: each contact is checked against the rights that hold when its turn comes. */
  function assertAssignable(
    viewerId: string,
    organizationId: string,
    contactId: string,
    subgroupId: string | null,
  ) {
    const contact = repositories.workspaceContactRepository.get(viewerId, organizationId, contactId);
    const isAllowed =
      contact?.capabilityFreshness === 'fresh' &&
      (subgroupId === null || contact.viewerCapabilities.assignableSubgroupIds.includes(subgroupId));
    if (!isAllowed) throw new Error('Contact assignment permissions changed');
  }

  function mutateAs(viewerId: string, request: ContactWorkflowRequest): MutateStep {
    return ({ operation, args }, assertCurrent) => {
      const check = () => {
        assertCurrent();
        accountLifecycle.assertActive();
      };
      check();
      if (request.kind === 'assign' && operation === 'setSubgroup') {
        assertAssignable(viewerId, args.organizationId, args.contactId, args.subgroupId);
      }
      return service.mutate(viewerId, operation, args, check);
    };
  }

  return undoAll([
    whenAccountLeaves(accountLifecycle, () => runner.reset()),
    () => runner.reset(),
    registry.registerIpcHandler('contacts:runWorkflow', (_event, request) =>
      runner.run(request, mutateAs(accountLifecycle.getActiveTelegramUserId(), request), (progress) =>
        broadcasts.sendToAll('contacts:workflowProgress', progress),
      ),
    ),
  ]);
}
