/*
 * Connects the contact IPC channels to one ContactsService, which the plain handlers, the detail
 * watch and the workflows share. The plain handlers look up the signed-in viewer on each call and
 * pass that id to the service. Workflows go through a runner instead: each run gets its own host,
 * which sends the mutations, rereads contacts, sorts errors into transient or final, and
 * broadcasts progress. Each registration yields an undo function, and these are combined so that
 * one call takes everything down.
 */
import { codedError, hasCode } from '../../shared/coded-error';
import type {
  ContactMutations,
  ContactQueryKey,
  ContactWorkflowRequest,
} from '../../shared/contact-requests';
import { undoAll } from '../../shared/undo';
import { isTransientFailure } from '../../sync';
import { contactMutationKeys } from './backend/documents';
import { type ContactChannelServices, whenAccountLeaves } from './channel-services';
import { ContactsService } from './service/contacts-service';
import { contactQueries } from './service/queries';
import { registerContactDetailWatch } from './watches/detail-channels';
import { ContactWorkflowRunner, type WorkflowHost } from './workflows/workflow-runner';

type SubgroupChoice = ContactMutations['setSubgroup']['input'];

/** Serves the queries, mutations, workflows and the detail watch; returns a function that unregisters them. */
export function registerContactsIpc(services: ContactChannelServices): () => void {
  const { registry, supervisor } = services;
  const service = new ContactsService(services);
  // Evaluated per call rather than once at registration, so a handler sees the account that is
  // current when the request arrives.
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
      registry.registerIpcHandler(`contacts:${key}`, async (_event, input) => {
        // Read before the await below, so the mutation stays tied to the account that asked even
        // if another becomes current during the refresh.
        const viewerId = viewer();
        // The test is for the key, so a seen that is present but undefined also triggers the
        // refresh. If the refresh throws, nothing is mutated.
        if ('seen' in input) await service.refresh(input.organizationId);
        return service.mutate(viewerId, key, input);
      }),
    ),
  ]);
}

/** The rights are being reloaded, so they can't be checked yet. */
const RIGHTS_UNSETTLED = 'CONTACT_PERMISSIONS_REFRESHING';
const MOVED_MEANWHILE = 'CONTACT_MOVED_MEANWHILE';

function registerWorkflows(services: ContactChannelServices, service: ContactsService): () => void {
  const { registry, broadcasts, repositories, supervisor, clock } = services;
  const { accountLifecycle } = services.account;
  const contacts = repositories.workspaceContactRepository;
  const runner = new ContactWorkflowRunner(clock);

  /** A large assignment takes long, so each contact is checked just before it is sent. */
  function assertAssignable(
    viewerId: string,
    { organizationId, contactId, subgroupId }: SubgroupChoice,
    seenIn: Record<string, string | null> | undefined,
  ) {
    const contact = contacts.get(viewerId, organizationId, contactId);
    // This coded error is the one isTransient below recognises, which sets rights still loading
    // apart from rights refused.
    if (contact?.capabilityFreshness === 'refreshing') throw codedError(RIGHTS_UNSETTLED);
    // A missing contact fails here too, because undefined is not 'fresh'. A null subgroupId needs
    // no entry in the assignable list.
    const isAllowed =
      contact?.capabilityFreshness === 'fresh' &&
      (subgroupId === null || contact.viewerCapabilities.assignableSubgroupIds.includes(subgroupId));
    if (!isAllowed) throw new Error('Contact assignment permissions changed');
    // With target B and seenIn giving A, a contact now in A, in B or in no subgroup passes, while
    // one in C throws.
    if (seenIn && contact.subgroupId && ![subgroupId, seenIn[contactId]].includes(contact.subgroupId))
      throw codedError(MOVED_MEANWHILE);
  }

  function hostFor(viewerId: string, request: ContactWorkflowRequest): WorkflowHost {
    // Live events can be late by most of a minute, and a save must undo nothing that a colleague has changed.
    let isCaughtUp = request.kind !== 'save' || !request.changes.seen;
    return {
      async mutate({ operation, args }, assertCurrent) {
        // Runs before the refresh and is also handed to service.mutate, since the run or the
        // account can change while the refresh is awaited.
        const check = () => {
          assertCurrent();
          accountLifecycle.assertActive();
        };
        check();
        if (!isCaughtUp) await service.refresh(request.organizationId);
        // Set only once the refresh has succeeded. After a failed one, errors still count as
        // transient and the next mutate refreshes again.
        isCaughtUp = true;
        if (request.kind === 'assign' && operation === 'setSubgroup')
          assertAssignable(viewerId, args, request.seenIn);
        return service.mutate(viewerId, operation, args, check);
      },
      // As long as nothing was sent, trying again does no harm.
      isTransient: (error) => !isCaughtUp || hasCode(error, RIGHTS_UNSETTLED) || isTransientFailure(error),
      async readAgain(contactId) {
        // Awaited first, so the repository is read only after reconciling has finished.
        await supervisor.reconcileOrganizationIfActive(request.organizationId);
        return contacts.get(viewerId, request.organizationId, contactId);
      },
      progress: (progress) => broadcasts.sendToAll('contacts:workflowProgress', progress),
    };
  }

  return undoAll([
    whenAccountLeaves(accountLifecycle, () => runner.reset()),
    () => runner.reset(),
    registry.registerIpcHandler('contacts:abandonWorkflow', (_event, requestId) => runner.abandon(requestId)),
    registry.registerIpcHandler('contacts:runWorkflow', (_event, request) =>
      runner.run(request, hostFor(accountLifecycle.getActiveTelegramUserId(), request)),
    ),
  ]);
}
