import type { QueuedTask } from './queue';
import type { Task } from './task';

/** What the workspaces have decided since a job was made. */
export interface DecisionView {
  /**
   * Returns those of the task's people whom the job must leave alone by now: they, their chat or their subgroup have
   * gone other ways. Null while the local copy of the workspace cannot tell.
   */
  findOverruled(job: QueuedTask, task: Task): ReadonlySet<number> | null;
}

/** What the jobs ask of the workspaces. */
export interface JobWorkspaces extends DecisionView {
  /** Whether the workspace's latest decisions are known here; if not, they are asked for. */
  isCurrent(organizationId: string): boolean;
  /** Returns the chat that the workspace uses now in place of one that Telegram no longer accepts. */
  findReplacement(organizationId: string, chatId: string): Promise<string | null>;
}
