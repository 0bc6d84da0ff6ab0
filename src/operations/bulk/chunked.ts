import { sliceInto } from '../../shared/slices';
import type { TelegramId } from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import type { WorkspaceBackend } from '../backend';
import { failureText } from '../failure-text';
import { uniqueIds } from '../ids';
import { type BulkLabels, bulkJobClientId, type ProgressServices, startProgress } from './progress';

/** The most items that one mutation may name. */
export const CHUNK_SIZE = 50;

export interface ChunkedServices extends ProgressServices {
  backend: Pick<WorkspaceBackend, 'apply' | 'announceChatTablesChanged'>;
}

export interface ChunkedRequest extends BulkLabels {
  organizationId: string;
  rawItems: readonly TelegramId[];
  suppressBulkProgress?: boolean;
  /** Sends the command's mutation for one chunk. */
  executeChunk(items: string[]): Promise<OrgPatchBatch>;
}

/** Sends the items chunk by chunk and stores each answer; what was stored before a failure stays. Announces nothing. */
export async function runChunkedOrgOperation(
  services: ChunkedServices,
  { rawItems, suppressBulkProgress, executeChunk, ...run }: ChunkedRequest,
): Promise<OrgPatchBatch> {
  const items = uniqueIds(rawItems);
  if (items.length === 0) throw new Error(`${run.itemLabel} cannot be empty`);
  const chunks = sliceInto(items, CHUNK_SIZE);
  const push = startProgress(
    services,
    {
      ...run,
      operationId: bulkJobClientId(services.clock),
      totalItems: items.length,
      totalChunks: chunks.length,
    },
    suppressBulkProgress,
  );
  const applied: OrgPatchBatch = { orgId: run.organizationId, events: [] };
  const done = { processedItems: 0, completedChunks: 0 };
  try {
    for (const chunk of chunks) {
      const batch = await executeChunk(chunk);
      services.backend.apply(batch);
      applied.orgId = batch.orgId;
      applied.events.push(...batch.events);
      done.processedItems += chunk.length;
      done.completedChunks += 1;
      push('progress', done);
    }
  } catch (error) {
    const failedItems = items.length - done.processedItems;
    push('failed', { ...done, failedItems, errorMessage: failureText(error) });
    throw error;
  }
  push('completed', done);
  return applied;
}

/** The same for chats: announces their tables at the end. */
export async function runChunkedOperation(
  services: ChunkedServices,
  request: ChunkedRequest,
): Promise<OrgPatchBatch> {
  const batch = await runChunkedOrgOperation(services, request);
  services.backend.announceChatTablesChanged(batch.orgId);
  return batch;
}
