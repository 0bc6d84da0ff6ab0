/*
 * Connects the services of the signed-in account to the channels that change workspaces, chats and
 * members. Registration first builds the commands on one shared backend, then the repair of
 * upgraded groups on top of the chat commands, then the membership workflows on top of both, and
 * finally binds them to channel names. Channels and multi-step workflows use the same command
 * functions, so a change to one affects the other. Hooks are placed in the jobs, the broadcasts
 * and the Telegram runtime, and the returned function takes them out again. Remembered request
 * results are dropped as soon as the account is no longer active.
 */
import type { AccountContext } from '../core/account';
import { type Broadcasts, type ChannelRegistry, IdempotentCommandRegistry } from '../core/ipc';
import type { DesktopShell, Undo } from '../platform/shell';
import type { Db } from '../services/sqlite';
import type { Clock } from '../shared/concurrency';
import { undoAll } from '../shared/undo';
import type { AddChatsToSubgroupRequest, OnboardChatsRequest } from '../shared/workspace-commands';
import type { SyncEngine, WorkspaceWatch } from '../sync';
import { checked } from '../telegram/requests';
import type { TelegramRuntime } from '../telegram/runtime';
import { WorkspaceBackend } from './backend';
import type { BulkServices } from './bulk';
import {
  ChatCommandRunner,
  type ChatCommands,
  createChatCommands,
  createOrgChatIdResolver,
  createSupergroupResolver,
  GroupCreation,
  onboardChatsCommand,
} from './chats';
import {
  createMemberCommands,
  createWorkspaceCommands,
  feedHandlers,
  registerAccountDeletion,
  saveOrganization,
} from './commands';
import type { BulkMembershipJobRunner } from './jobs';
import {
  createChatRepairCoordinator,
  createLegacyChatRepair,
  createLegacyChatRepairRepository,
} from './repair';
import { reported, serve } from './serve';
import { createJobWorkspaces, MembershipRules, registerMembershipWorkflows } from './workflows';

/**
 * The error for an addition that was overtaken: the person lost the chat after the addition had
 * been asked for.
 */
const NO_LONGER_WANTED = 'Taken out of the workspace or subgroup meanwhile, and so not added.';

export interface OrganizationIpcOptions {
  engine: SyncEngine;
  runtime: TelegramRuntime;
  watch: WorkspaceWatch;
  jobs: BulkMembershipJobRunner;
  account: AccountContext;
  registry: ChannelRegistry;
  broadcasts: Broadcasts;
  shell: Pick<DesktopShell, 'app' | 'windows'>;
  /**
   * A function and not a handle, so that the services look the database up when they need it.
   */
  getDb: () => Db;
  clock: Clock;
  /** Records that the account was deleted and begins to remove its data from this machine. */
  beginDeletedAccountCleanup(): void;
}

/**
 * Registers every channel by which the page changes a workspace. Returns a function
 * that unregisters them and stops their services.
 */
export function registerOrganizationIpc(options: OrganizationIpcOptions): Undo {
  const { account, broadcasts, clock, engine, getDb, jobs, registry, runtime, shell, watch } = options;
  const { accountLifecycle, taskDrain } = account;
  const { avatarCache, database, supervisor, writer } = engine;
  // Asks the lifecycle at the moment of each call. A result kept from registration would miss a
  // later sign-out.
  const assertActive = () => accountLifecycle.assertActive();
  const backend = new WorkspaceBackend({ supervisor, writer, avatarCache, broadcasts, getDb, clock });
  // The member commands and the chat commands both take this bundle, so their bulk work shares one
  // backend and one task drain.
  const bulk: BulkServices = {
    backend,
    broadcasts,
    clock,
    taskDrain,
    reconcileOrganizationIfActive: (organizationId) =>
      supervisor.reconcileOrganizationIfActive(organizationId),
  };

  const workspaces = createWorkspaceCommands(backend, watch);
  const members = createMemberCommands({ ...bulk, supervisor, watch });
  // Shared by the chat commands and the check before a deletion, so both agree on which chats have
  // a record in the workspace.
  const recordIds = createOrgChatIdResolver(getDb);
  const chats = createChatCommands(bulk, recordIds);
  // The user id is fetched through a function because the active user can change after
  // registration.
  const rules = new MembershipRules(getDb, () => accountLifecycle.getActiveTelegramUserId());
  // This does more than create objects: it also installs hooks in the jobs, the runtime and the
  // broadcasts. stopRepair must therefore stay in the list of undo steps at the end.
  const { resolver, repair, coordinator, jobWorkspaces, stopRepair } = startChatRepair(options, chats, rules);
  // Has to follow the repair, which supplies both isGone and the preparation that replaces
  // upgraded groups.
  const workflows = registerMembershipWorkflows({
    registry,
    broadcasts,
    account,
    supervisor,
    jobs,
    rules,
    members,
    isGone: jobWorkspaces.isGone,
    prepare: repair.prepareMembershipChats,
    getDb,
    clock,
  });

  // Used by the channel and by the chat workflow, so a failure is reported in the same way on both
  // paths.
  const onboard = reported('Error onboarding chats:', (request: OnboardChatsRequest) =>
    onboardChatsCommand({ runtime, resolver, commands: chats, assertActive }, request),
  );
  const addChatsToSubgroupCommand = reported(
    'Error adding chats to subgroup:',
    async (request: AddChatsToSubgroupRequest) => {
      const batch = await chats.addChatsToSubgroup(request);
      // Reached only when the chats were added. If the command throws, the coordinator is not
      // notified and the error goes on to the caller.
      coordinator.notifySubgroupBulkCompleted();
      return batch;
    },
  );
  // Keeps the result of a save under its request id, so that a repeated request gets the same
  // answer and creates no second workspace.
  const saves = new IdempotentCommandRegistry();
  const invoke = checked(async (method, fields) => {
    // Checked before each Telegram call and not just once per command. A workflow of several steps
    // thus stops at its next call when the account is no longer active.
    assertActive();
    return runtime.invokeDirect(method, fields);
  });
  const chatWorkflows = new ChatCommandRunner({
    invoke,
    groups: new GroupCreation({ getDb, account: account.accountStore, send: invoke }),
    // Run for its error: resolving fails when the workspace has no record of the chat. The id that
    // it finds is not needed here.
    assertManaged: ({ organizationId, chatId }) => void recordIds.resolve(organizationId, chatId),
    onboard,
    attach: addChatsToSubgroupCommand,
    offboard: chats.offboardChat,
    membership: workflows.start,
  });
  // Stored results belong to the account that asked for them. Without the reset, a request id used
  // again after a change of account could be answered with the earlier result.
  const forgetRequests = () => {
    saves.reset();
    chatWorkflows.reset();
  };

  return undoAll([
    registerAccountDeletion({
      registry,
      broadcasts,
      shell,
      accountLifecycle,
      backend,
      clock,
      beginDeletedAccountCleanup: options.beginDeletedAccountCleanup,
    }),
    serve(registry, {
      'org:createOrganization': workspaces.createOrganizationCommand,
      'org:updateOrganization': workspaces.updateOrganizationCommand,
      'org:deleteOrganization': workspaces.deleteOrganizationCommand,
      'org:uploadOrganizationAvatar': workspaces.uploadOrganizationAvatarCommand,
      'org:removeOrganizationAvatar': workspaces.removeOrganizationAvatarCommand,
      'org:saveOrganization': (request) =>
        saves.run(request.requestId, request, (check) => saveOrganization(workspaces, request, check)),
      'org:createSubgroup': workspaces.createSubgroupCommand,
      'org:updateSubgroup': workspaces.updateSubgroupCommand,
      'org:deleteSubgroup': workspaces.deleteSubgroupCommand,
      'org:startPrivilegedSession': workspaces.startPrivilegedSessionCommand,

      'org:onboardChats': onboard,
      'org:offboardChat': reported('Error offboarding chat:', chats.offboardChat),
      'org:updateChatType': reported('Error updating chat type:', chats.updateChatType),
      'org:addChatToSubgroup': reported('Error adding chat to subgroup:', chats.addChatToSubgroup),
      'org:addChatsToSubgroup': addChatsToSubgroupCommand,
      'org:removeChatFromSubgroup': reported(
        'Error removing chat from subgroup:',
        chats.removeChatFromSubgroup,
      ),
      'org:chatWorkflow': (command) => chatWorkflows.run(command),
      'org:listLegacyChatRepairReports': (request) => repair.listReports(request?.organizationId),
      'org:dismissLegacyChatRepairReport': ({ operationId }) => repair.dismissReport(operationId),

      'org:addUsersToOrg': members.addUsersToOrgCommand,
      'org:addUsersToSubgroup': members.addUsersToSubgroupCommand,
      'org:acceptWorkspaceInvitation': members.acceptInvitationCommand,
      'org:ignoreWorkspaceInvitation': members.ignoreInvitationCommand,
      'org:updateOrgMemberRole': members.updateOrgMemberRoleCommand,
      'org:updateSubgroupMemberRole': members.updateSubgroupMemberRoleCommand,
      'org:assignSubgroupTeamLead': members.assignSubgroupTeamLeadCommand,
      'org:removeUserFromOrg': members.removeUserFromOrgCommand,
      'org:removeUserFromSubgroup': members.removeUserFromSubgroupCommand,

      ...feedHandlers({
        backend,
        database,
        lookUpNames: runtime.hydrateWorkspaceChats,
        supervisor,
        clock,
      }),
    }),
    accountLifecycle.subscribe(({ state }) => {
      // Any state other than active counts, so the results are gone before an account becomes
      // active again.
      if (state !== 'active') forgetRequests();
    }),
    forgetRequests,
    workflows.dispose,
    stopRepair,
  ]);
}

/** Creates the repair of upgraded groups, and notifies it of every event that calls for a sweep. */
function startChatRepair(options: OrganizationIpcOptions, commands: ChatCommands, rules: MembershipRules) {
  const { broadcasts, clock, getDb, jobs, runtime } = options;
  const { supervisor } = options.engine;
  const { taskDrain } = options.account;
  const repository = createLegacyChatRepairRepository(getDb);
  // The resolver is also handed to the onboarding command, so a group upgraded there and one found
  // by a sweep go through the same lookup.
  const resolver = createSupergroupResolver(runtime, {
    clock,
    taskDrain,
    findCanonicalSupergroupChatIdForBasicGroup: repository.findCanonicalSupergroupChatIdForBasicGroup,
  });
  const repair = createLegacyChatRepair({
    repository,
    resolver,
    commands,
    clock,
    // All three are needed, since a repair talks to Telegram and to the backend: a client, its
    // authorization and a session at the backend.
    isReady: () =>
      runtime.getClient() !== null && runtime.isAuthorized() && supervisor.hasAuthenticatedSession(),
    refresh: (organizationId) => supervisor.refreshOrganization(organizationId),
    // A replacement takes the old chat out of the workspace, so it is subject to the same rule as
    // offboarding.
    mayReplace: (chat) => rules.mayOffboard(chat),
    emitReport: (report) => broadcasts.broadcastLegacyChatRepairReport(report),
  });
  // The sweeps are tracked by the account's task drain, like the other background work here. The
  // coordinator decides when to start one and asks for the current workspace and sign-in state
  // through functions.
  const coordinator = createChatRepairCoordinator({
    repair: { runSweep: (organizationId, sweep) => taskDrain.track(repair.runSweep(organizationId, sweep)) },
    getActiveOrganizationId: () => supervisor.getActiveOrganizationId(),
    hasAuthenticatedSession: () => supervisor.hasAuthenticatedSession(),
    isTdAuthorized: () => runtime.isAuthorized(),
    clock,
  });

  const jobWorkspaces = createJobWorkspaces({
    rules,
    supervisor,
    isUpgradedGroup: repository.isUpgradedGroup,
    async findReplacement(organizationId, chatId) {
      const { chatIds } = await repair.prepareMembershipChats(organizationId, [chatId]);
      // Preparation returns the ids to use in place of the given ones. Asked about A, a result of
      // B means that B replaces it. A result of A itself, or an empty one, gives null.
      return chatIds.find((target) => target !== chatId) ?? null;
    },
    clock,
  });
  // The jobs exist before the repair does, so they get their view of the workspaces afterwards.
  // Undoing sets it back to null.
  jobs.setWorkspaces(jobWorkspaces);
  // Throwing is what refuses the addition. The time of the request matters: someone who lost the
  // chat earlier and was then asked for again may still be added. The ids become strings because
  // the rules compare strings.
  runtime.membership.setAdditionCheck(({ chatId, userId }, askedAtMs) => {
    if (rules.hasLostChatSince(String(chatId), String(userId), askedAtMs)) throw new Error(NO_LONGER_WANTED);
  });
  // The hook is a single slot, set here and emptied with null below.
  broadcasts.setTdChangedHook((changes) => {
    const { basicGroupsChanged, supergroupsChanged, supergroupFullInfoChanged, listsChanged } = changes;
    const concerned = [basicGroupsChanged, supergroupsChanged, supergroupFullInfoChanged, listsChanged];
    // Updates without a changed group or list are ignored. Several filled lists in one update
    // still lead to a single notification.
    if (concerned.some((ids) => ids.length > 0)) coordinator.notifyTdUpdate();
  });
  // The three null settings matter as much as the stop: a hook left behind would keep calling into
  // a repair that has ended.
  const stopRepair = undoAll([
    supervisor.onLifecycleChanged(coordinator.syncLifecycle),
    runtime.onAuthorizationChanged(coordinator.syncLifecycle),
    coordinator.stop,
    () => broadcasts.setTdChangedHook(null),
    () => jobs.setWorkspaces(null),
    () => runtime.membership.setAdditionCheck(null),
  ]);
  return { resolver, repair, coordinator, jobWorkspaces, stopRepair };
}
