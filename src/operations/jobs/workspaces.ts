import type { QueuedTask } from './queue';
import type { Task } from './task';

/** What the workspaces have decided since a job was made. */
export interface DecisionView {
  /**
   * Returns the task's users whom the job must no longer change, because of later decisions about them, their
   * chat or their subgroup. Null while the local copy of the workspace is not current.
   */
  findOverruled(job: QueuedTask, task: Task): ReadonlySet<number> | null;
}

/** What the jobs need to know about the workspaces. */
export interface JobWorkspaces extends DecisionView {
  /** Whether the workspace's latest decisions are known here; if not, requests them. */
  isCurrent(organizationId: string): boolean;
  /** Returns the chat that the workspace uses now in place of one that Telegram no longer accepts. */
  findReplacement(organizationId: string, chatId: string): Promise<string | null>;
}
