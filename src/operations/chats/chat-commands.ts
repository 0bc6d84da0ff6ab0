/*
 * Builds the commands that change which chats a workspace manages and how they are grouped.
 * Commands for a single chat share one helper that looks up the record id, mutates the backend and
 * publishes the resulting batch. The two bulk commands remove duplicates, then run either as a
 * server job or in chunks, depending on the items. Onboarding works with Telegram ids, while the
 * others need an active record of the chat and fail without one.
 */
import type {
  AddChatsToSubgroupRequest,
  OnboardChatsRequest,
  SubgroupChatRequest,
  UpdateChatTypeRequest,
  WorkspaceChatRequest,
} from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import { type BatchMutation, changedTables } from '../backend';
import { type BulkServices, bulkLabels, needsServerJob, runChunkedOperation, runServerJob } from '../bulk';
import { uniqueIds } from '../ids';
import type { OrgChatIdResolver } from './org-chat-ids';

/** Changes the chats that a workspace manages. Each stores and announces what it changed. */
export interface ChatCommands {
  /** Takes the chat ids as they are; the caller has to resolve their supergroups first. */
  onboardChats(request: OnboardChatsRequest): Promise<OrgPatchBatch>;
  offboardChat(request: WorkspaceChatRequest): Promise<OrgPatchBatch>;
  updateChatType(request: UpdateChatTypeRequest): Promise<OrgPatchBatch>;
  addChatToSubgroup(request: SubgroupChatRequest): Promise<OrgPatchBatch>;
  addChatsToSubgroup(request: AddChatsToSubgroupRequest): Promise<OrgPatchBatch>;
  removeChatFromSubgroup(request: SubgroupChatRequest): Promise<OrgPatchBatch>;
}

export function createChatCommands(services: BulkServices, recordIds: OrgChatIdResolver): ChatCommands {
  const { backend } = services;

  async function changeChat<Request extends WorkspaceChatRequest>(mutation: BatchMutation, request: Request) {
    // Throws for a chat without an active record, before anything is sent to the backend.
    const chatId = recordIds.resolve(request.organizationId, request.chatId);
    // The record id comes after the spread, so it replaces the Telegram id that the request may
    // have carried.
    return backend.publish(await backend.mutate(mutation, { ...request, chatId }), changedTables.chats);
  }

  return {
    async onboardChats({ organizationId, telegramChatIds, suppressBulkProgress, ...request }) {
      const type = request.type ?? 'external';
      const items = { rawItems: uniqueIds(telegramChatIds), suppressBulkProgress };
      if (!needsServerJob(items.rawItems)) {
        return runChunkedOperation(services, {
          ...bulkLabels.onboardChats,
          ...items,
          organizationId,
          executeChunk: (chunk) =>
            backend.mutate('onboardChats', { organizationId, telegramChatIds: chunk, type }),
        });
      }
      const job = { ...items, scope: { organizationId }, settings: { type } };
      const batch = await runServerJob(services, { family: 'chatOnboarding', ...job });
      // Reached only when the job has succeeded; a failed job rejects above and announces nothing.
      backend.announceChatTablesChanged(organizationId);
      return batch;
    },

    async addChatsToSubgroup({ organizationId, subgroupId, chatIds }) {
      const scope = { organizationId, subgroupId };
      // One unknown chat fails the whole request before any is assigned. A chat given both by its
      // Telegram id and by its record id passes the first removal of duplicates, but ends up here
      // as one record.
      const rawItems = recordIds.resolveMany(organizationId, uniqueIds(chatIds));
      if (needsServerJob(rawItems)) {
        return runServerJob(services, { family: 'subgroupChatAssignment', scope, rawItems });
      }
      return runChunkedOperation(services, {
        ...bulkLabels.addChatsToSubgroup,
        organizationId,
        rawItems,
        executeChunk: (chunk) => backend.mutate('addChatsToSubgroup', { ...scope, chatIds: chunk }),
      });
    },

    offboardChat: (request) => changeChat('offboardChat', request),
    // Passes on just these three fields, whatever else the request object holds.
    updateChatType: ({ organizationId, chatId, type }) =>
      changeChat('updateChatType', { organizationId, chatId, type }),
    addChatToSubgroup: (request) => changeChat('addChatToSubgroup', request),
    removeChatFromSubgroup: (request) => changeChat('removeChatFromSubgroup', request),
  };
}
