import { identityPendingError, type TaskDrainController } from '../../core/account';
import { delay } from '../../shared/concurrency';
import { bulkJobDocuments } from '../../shared/graphql';
import { logEvent } from '../../shared/log-record';
import { sliceInto } from '../../shared/slices';
import type { TelegramId } from '../../shared/workspace-commands';
import type { OrgPatchBatch } from '../../shared/workspace-records';
import { isTransientFailure } from '../../sync';
import type { WorkspaceBackend } from '../backend';
import { failureText } from '../failure-text';
import { uniqueIds } from '../ids';
import { CHUNK_SIZE } from './chunked';
import {
  type BulkLabels,
  bulkJobClientId,
  bulkLabels,
  type ProgressServices,
  startProgress,
} from './progress';

const MAX_JOB_ITEMS = 10_000;
const UPLOAD_SLICE = 500;
const POLL_INTERVAL_MS = 2_000;
const POLL_TIMEOUT_MS = 15 * 60_000;

/** The fields of the backend's job record that the client reads. */
interface BackendBulkJob {
  jobId: string;
  /** Anything but "COMPLETED" and "FAILED" means that it is still running. */
  status: string;
  errorCode?: string | null;
}

interface JobFamily {
  labels: BulkLabels;
  /** The input fields that hold the number of items, and a slice of them. */
  countField: string;
  itemsField: string;
  outOfRange: string;
  /** The subjects of the messages for a failure and for a missed deadline. */
  failed: string;
  unfinished: string;
}

const range = `${CHUNK_SIZE + 1}-${MAX_JOB_ITEMS}`;

const families = {
  chatOnboarding: {
    labels: bulkLabels.onboardChats,
    countField: 'expectedItemCount',
    itemsField: 'telegramChatIds',
    outOfRange: `A chat onboarding job cannot exceed ${MAX_JOB_ITEMS} chats`,
    failed: 'Chat onboarding job',
    unfinished: 'Chat onboarding',
  },
  membership: {
    labels: bulkLabels.addUsersToOrg,
    countField: 'expectedItemCount',
    itemsField: 'targetUserTelegramIds',
    outOfRange: `Bulk membership jobs require ${range} unique members`,
    failed: 'Bulk member job',
    unfinished: 'Bulk member job',
  },
  subgroupMembership: {
    labels: bulkLabels.addUsersToSubgroup,
    countField: 'expectedMemberCount',
    itemsField: 'telegramUserIds',
    outOfRange: `Bulk subgroup membership jobs require ${range} unique members`,
    failed: 'Bulk subgroup membership job',
    unfinished: 'Bulk subgroup membership job',
  },
  subgroupChatAssignment: {
    labels: bulkLabels.addChatsToSubgroup,
    countField: 'expectedChatCount',
    itemsField: 'groupChatIds',
    outOfRange: `Bulk subgroup chat assignment jobs require ${range} unique chats`,
    failed: 'Bulk subgroup chat assignment job',
    unfinished: 'Bulk subgroup chat assignment job',
  },
} satisfies Record<keyof typeof bulkJobDocuments, JobFamily>;

export interface ServerJobServices extends ProgressServices {
  backend: Pick<WorkspaceBackend, 'request'>;
  /** Sign-out waits for polling calls, so its signal aborts them. */
  taskDrain: Pick<TaskDrainController, 'getSignal'>;
  /** Brings a finished job's changes into the local copy. */
  reconcileOrganizationIfActive(organizationId: string): Promise<void>;
}

export interface ServerJobRequest {
  family: keyof typeof families;
  /** Goes into every mutation of the job. */
  scope: { organizationId: string; subgroupId?: string };
  /** Goes only into the mutation that creates it. */
  settings?: Record<string, unknown>;
  rawItems: readonly TelegramId[];
  suppressBulkProgress?: boolean;
}

/** Whether there are too many unique items for an ordinary mutation. */
export const needsServerJob = (items: readonly string[]): boolean => items.length > CHUNK_SIZE;

/** Has the backend work through a long list: creates a job, uploads the items, commits it and waits for its end. */
export async function runServerJob(
  services: ServerJobServices,
  { family: name, scope, settings, rawItems, suppressBulkProgress }: ServerJobRequest,
): Promise<OrgPatchBatch> {
  const { backend, clock, taskDrain } = services;
  const { organizationId } = scope;
  const family: JobFamily = families[name];
  const documents = bulkJobDocuments[name];
  const items = uniqueIds(rawItems);
  if (!needsServerJob(items) || items.length > MAX_JOB_ITEMS) throw new Error(family.outOfRange);

  const signal = taskDrain.getSignal() ?? AbortSignal.abort(); // there is none once the drain has begun
  const slices = sliceInto(items, UPLOAD_SLICE);
  const totals = { totalItems: items.length, totalChunks: slices.length };
  const push = startProgress(
    services,
    { ...family.labels, ...totals, operationId: bulkJobClientId(clock), organizationId },
    suppressBulkProgress,
  );
  const send = (document: string, fields: object) =>
    backend.request<BackendBulkJob>(document, { input: { ...scope, ...fields } });
  const done = { processedItems: 0, completedChunks: 0 };
  try {
    const { jobId } = await send(documents.create, { [family.countField]: items.length, ...settings });
    for (const slice of slices) {
      await send(documents.upload, { jobId, [family.itemsField]: slice });
      done.processedItems += slice.length;
      done.completedChunks += 1;
      push('progress', done);
    }
    await send(documents.commit, { jobId });
    const poll = () => backend.request<BackendBulkJob>(documents.poll, { organizationId, jobId });
    await awaitCompletion(services, family, poll, signal);
    await services.reconcileOrganizationIfActive(organizationId);
  } catch (error) {
    push('failed', { failedItems: items.length, errorMessage: failureText(error) });
    throw error;
  }
  push('completed', done);
  return { orgId: organizationId, events: [] };
}

async function awaitCompletion(
  { clock }: ServerJobServices,
  family: JobFamily,
  poll: () => Promise<BackendBulkJob>,
  signal: AbortSignal,
): Promise<void> {
  const deadline = clock.now() + POLL_TIMEOUT_MS;
  while (clock.now() < deadline) {
    await delay(clock, POLL_INTERVAL_MS, signal);
    if (signal.aborted) throw identityPendingError();
    const job = await poll().catch((error) => {
      if (!isTransientFailure(error)) throw error;
      logEvent('warn', 'bulk_job.poll_failed', { error }); // the job goes on at the backend
      return null;
    });
    if (job?.status === 'COMPLETED') return;
    if (job?.status === 'FAILED') throw new Error(`${family.failed} failed (${job.errorCode || 'unknown'})`);
  }
  throw new Error(`${family.unfinished} is still processing. It will continue safely in the background.`);
}
