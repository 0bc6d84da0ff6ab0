import type { Broadcasts } from '../core/ipc';
import { codedError } from '../shared/coded-error';
import { narrowWorkspaceMutations, workspaceMutations } from '../shared/graphql';
import type { OrgPatchBatch } from '../shared/workspace-records';
import type { SyncEngine } from '../sync';
import { type OutcomeServices, sendMutation } from './outcomes';

const mutations = { ...workspaceMutations, ...narrowWorkspaceMutations };

/** The root field of a mutation that returns an `OrgPatchBatch`. */
export type BatchMutation = keyof typeof mutations;

/** The tables that each kind of command changes. */
export const changedTables = {
  workspace: ['organizations', 'org_sync_state'],
  workspaceList: ['organizations', 'memberships'],
  chats: ['group_chats', 'org_sync_state'],
  members: ['memberships', 'org_sync_state'],
} as const;

export interface WorkspaceBackendOptions extends OutcomeServices {
  supervisor: SyncEngine['supervisor'];
  writer: Pick<SyncEngine['writer'], 'applyOrgEvents'>;
  avatarCache: Pick<SyncEngine['avatarCache'], 'cacheOrgEvents'>;
  broadcasts: Pick<Broadcasts, 'broadcastDbChanged'>;
}

/**
 * The steps of every workspace command: send a request to the backend, store its answer, announce the change.
 */
export class WorkspaceBackend {
  constructor(private readonly options: WorkspaceBackendOptions) {}

  /** Sends a document with one root field and returns that field; fails when the answer doesn't have it. */
  async request<Answer>(document: string, variables?: Record<string, unknown>): Promise<Answer> {
    const data = await this.options.supervisor.getGqlClient().request(document, variables);
    const [answer] = Object.values(data ?? {});
    if (answer === undefined || answer === null) throw codedError('INVALID_SERVER_RESPONSE');
    return answer as Answer;
  }

  /** Sends a mutation and returns the changes that it made; nothing is stored yet. */
  async mutate(mutation: BatchMutation, input: object): Promise<OrgPatchBatch> {
    return sendMutation(this.options, mutation, input, async () => {
      const batch = await this.request<OrgPatchBatch>(mutations[mutation], { input });
      return { ...batch, events: batch.events ?? [] };
    });
  }

  /** Returns the batch with its avatar URLs replaced by local files. */
  async cacheReturnedAvatars(batch: OrgPatchBatch): Promise<OrgPatchBatch> {
    return { ...batch, events: [...(await this.options.avatarCache.cacheOrgEvents(batch.events))] };
  }

  apply({ orgId, events }: OrgPatchBatch): void {
    if (events.length > 0) this.options.writer.applyOrgEvents(orgId, events);
  }

  /** Without a workspace id the change concerns the whole account. */
  announce(orgId: string | null, tables: readonly string[]): void {
    this.options.broadcasts.broadcastDbChanged({ ...(orgId !== null && { orgId }), tables: [...tables] });
  }

  /** Stores the batch, announces the tables for its workspace, and returns it. */
  publish(batch: OrgPatchBatch, tables: readonly string[]): OrgPatchBatch {
    this.apply(batch);
    this.announce(batch.orgId, tables);
    return batch;
  }

  announceChatTablesChanged(orgId: string): void {
    this.announce(orgId, changedTables.chats);
  }
}
