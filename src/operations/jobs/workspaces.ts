import type { QueuedTask } from './queue';
import type { Task } from './task';

/** What the workspaces want in Telegram's chats now, whoever has decided it. */
export interface DecisionView {
  /**
   * Returns the task's users whom the job must leave alone, by the newest decisions about them, their chat or their
   * subgroup. Null while these are not known.
   */
  findOverruled(job: QueuedTask, task: Task): ReadonlySet<number> | null;
}

/** Which workspaces a job depends on follows from these. */
export type JobKind = Pick<QueuedTask, 'organizationId' | 'action'>;

/** What the jobs need to know about the workspaces. */
export interface JobWorkspaces extends DecisionView {
  /** Whether the latest decisions for such jobs could be read when they were last asked for; if not, tries again. */
  isCurrent(job: JobKind): boolean;
  /** Whether the user has left the workspace, or it was deleted: it decides nothing any more. */
  isGone(organizationId: string): boolean;
  /** Reads all decisions that concern the task, as close to its request as possible; false when that fails. */
  refresh(job: QueuedTask, task: Task): Promise<boolean>;
  /** Returns the chat that the workspace uses now in place of one that Telegram no longer accepts. */
  findReplacement(organizationId: string, chatId: string): Promise<string | null>;
}
