/*
 * Sends workspace mutations and, when an error leaves their outcome in doubt, settles it from the
 * local database. For the mutations listed in `traces`, a query collects the ids of the matching
 * records before the request and again after a refresh, and a small predicate judges from both
 * whether the change is there. The first reading therefore has to precede the request, and the
 * second has to follow the refresh. Mutations without a trace are sent the same way, but a lost
 * answer to them is not looked into.
 */
import { type Db, prepared } from '../services/sqlite';
import { codedError } from '../shared/coded-error';
import type { Clock } from '../shared/concurrency';
import { logEvent } from '../shared/log-record';
import { failUnlessDone } from '../shared/lost-answers';
import type { TelegramId } from '../shared/workspace-commands';
import type { OrgPatchBatch } from '../shared/workspace-records';
import { hasLostAnswer, readOrgSyncState, type SyncSupervisor, wasMade } from '../sync';
import type { BatchMutation } from './backend';

/** How the local copy shows that a mutation was made. */
interface Trace {
  /** Selects the ids of the records that it concerns; the parameters are its input and the `viewer`. */
  sql: string;
  /**
   * `ids` were found after the refresh, `earlier` before the request.
   */
  isMade(ids: readonly string[], earlier: readonly string[], input: MutationInput): boolean;
  /** Whether it changes which workspaces the user has, and not what is in one. */
  inList?: boolean;
}

interface MutationInput {
  organizationId?: string;
  chatIds?: readonly TelegramId[];
  telegramChatIds?: readonly TelegramId[];
  targetUserTelegramIds?: readonly TelegramId[];
  targetUserTelegramId?: TelegramId;
}

/**
 * An older record may match the query too, for instance a subgroup of the same name. With 'a'
 * found earlier, 'a' and 'b' now mean that the mutation was made, 'a' alone that it was not.
 */
const hasNew: Trace['isMade'] = (ids, earlier) => ids.some((id) => !earlier.includes(id));
const isGone: Trace['isMade'] = (ids) => ids.length === 0;
/**
 * Ids are compared as strings, as findIds returns them. A missing or empty list counts as made,
 * since nothing in it is absent.
 */
const hasAll =
  (list: 'chatIds' | 'telegramChatIds' | 'targetUserTelegramIds'): Trace['isMade'] =>
  (ids, _earlier, { [list]: wanted = [] }) =>
    wanted.every((id) => ids.includes(String(id)));
const isOut: Trace['isMade'] = (ids, _earlier, { targetUserTelegramId }) =>
  !ids.includes(String(targetUserTelegramId));
/**
 * `entityId` goes into the SQL as it is, so callers pass the name of a parameter, not a value.
 */
const membersOf = (entityType: 'organization' | 'subgroup', entityId: string) =>
  `SELECT telegramUserId AS id FROM memberships WHERE organizationId = @organizationId
   AND entityType = '${entityType}' AND entityId = ${entityId} AND status = 'active'`;
const ownInvitation = (status: string) =>
  `SELECT id FROM memberships WHERE entityType = 'organization' AND organizationId = @organizationId
   AND telegramUserId = @viewer AND invitationStatus = '${status}' AND status = 'active'`;

/** The mutations that would do harm, or mislead, if they were taken for failed and made again. */
const traces: { readonly [Mutation in BatchMutation]?: Trace } = {
  createOrganization: {
    sql: "SELECT id FROM organizations WHERE name = @name AND creatorTelegramId = @viewer AND status = 'active'",
    isMade: hasNew,
    inList: true,
  },
  deleteOrganization: {
    sql: "SELECT id FROM organizations WHERE id = @organizationId AND status = 'active'",
    isMade: isGone,
    inList: true,
  },
  acceptWorkspaceInvitation: {
    sql: ownInvitation('accepted'),
    isMade: (ids) => ids.length > 0,
    inList: true,
  },
  ignoreWorkspaceInvitation: { sql: ownInvitation('pending'), isMade: isGone, inList: true },
  updateOrgMemberRole: {
    sql: `SELECT id FROM memberships WHERE entityType = 'organization' AND organizationId = @organizationId
          AND telegramUserId = @targetUserTelegramId AND role = @newRole AND status = 'active'`,
    // The query already asks for the new role, so one row is enough, even if the user had that
    // role before.
    isMade: (ids) => ids.length > 0,
  },
  createSubgroup: {
    sql: `SELECT id FROM subgroups WHERE organizationId = @organizationId AND name = @name
          AND creatorTelegramId = @viewer AND status = 'active'`,
    isMade: hasNew,
  },
  deleteSubgroup: {
    sql: "SELECT id FROM subgroups WHERE id = @subgroupId AND status = 'active'",
    isMade: isGone,
  },
  addUsersToSubgroup: { sql: membersOf('subgroup', '@subgroupId'), isMade: hasAll('targetUserTelegramIds') },
  removeUserFromSubgroup: { sql: membersOf('subgroup', '@subgroupId'), isMade: isOut },
  removeUserFromOrg: { sql: membersOf('organization', '@organizationId'), isMade: isOut },
  onboardChats: {
    sql: `SELECT telegramChatId AS id FROM group_chats WHERE organizationId = @organizationId AND status = 'active'`,
    isMade: hasAll('telegramChatIds'),
  },
  offboardChat: {
    sql: "SELECT id FROM group_chats WHERE id = @chatId AND status = 'active'",
    isMade: isGone,
  },
  addChatsToSubgroup: {
    sql: "SELECT id FROM group_chats WHERE subgroupId = @subgroupId AND status = 'active'",
    isMade: hasAll('chatIds'),
  },
};

export interface OutcomeServices {
  supervisor: Pick<
    SyncSupervisor,
    'getCurrentTelegramUserId' | 'reconcileWorkspaceList' | 'refreshOrganization'
  >;
  getDb: () => Db;
  clock: Clock;
}

/**
 * Sends a mutation. When its answer is lost, the local copy is brought up to date and tells whether it was made; the
 * batch is empty then, since the copy has the changes already.
 */
export async function sendMutation(
  { supervisor, getDb, clock }: OutcomeServices,
  mutation: BatchMutation,
  input: MutationInput,
  send: () => Promise<OrgPatchBatch>,
): Promise<OrgPatchBatch> {
  const trace = traces[mutation];
  const viewer = supervisor.getCurrentTelegramUserId();
  const findIds = () =>
    trace
      ? prepared<{ id: string }>(getDb(), trace.sql)
          .all({ ...input, viewer })
          .map(({ id }) => String(id))
      : [];
  // Has to be read before anything is sent: afterwards a record that the mutation created could
  // not be told from an older one.
  const earlier = findIds();

  async function refresh(): Promise<void> {
    const { organizationId = '' } = input;
    if (trace?.inList) return supervisor.reconcileWorkspaceList('lost-answer', true, true);
    // Taken before the refresh, so that only a read that succeeded since then counts. If asked at
    // 1000, a last success at 900 throws, as does a workspace with no sync state; one at 1000
    // passes.
    const askedAtMs = clock.now();
    await supervisor.refreshOrganization(organizationId);
    const { last_ok_ms = null } = readOrgSyncState(getDb(), organizationId) ?? {};
    if ((last_ok_ms ?? 0) < askedAtMs) throw codedError('WORKSPACE_NOT_REFRESHED');
  }

  /** The changes that the answer lacks come into the local copy by themselves. */
  async function sendAndComplete(): Promise<OrgPatchBatch> {
    const batch = await send();
    // A null event stands for a change that the answer lacks. It is dropped here, and the refresh
    // fetches the change instead. As the mutation itself has succeeded by then, a failing refresh
    // is only logged and does not reject.
    const events = batch.events.filter((event) => event !== null);
    if (events.length < batch.events.length) {
      await refresh().catch((error) => logEvent('warn', 'workspace.change_not_read', { error }));
    }
    return { ...batch, events };
  }

  return failUnlessDone(
    sendAndComplete,
    async (error) => {
      const isKnown = wasMade(error);
      // Some errors tell by themselves that the mutation was made; these need no trace. Any other
      // error is looked into only if the answer was lost and there is a trace to compare.
      if (!isKnown && !(trace && hasLostAnswer(error))) return null;
      // If this throws, no verdict is drawn from the old copy.
      await refresh();
      const ids = findIds();
      if (!isKnown && !trace?.isMade(ids, earlier, input)) return null;
      // A new workspace has no id in the input, so the id that was not there before is taken.
      // Without either, there is no batch to return, even for a mutation known to be made.
      const orgId = input.organizationId ?? ids.find((id) => !earlier.includes(id));
      return orgId ? { orgId, events: [] } : null;
    },
    clock,
  );
}
