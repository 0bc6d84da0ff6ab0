/** The events by which the main process tells its listeners and the page what has changed. */

export interface DbChangedEvent {
  /** The workspace concerned; absent for changes of the whole account. */
  orgId?: string;
  /** The changed tables; an empty list means that anything may have changed. */
  tables: string[];
  /** Raised with every change of memberships, and only present then. */
  revision?: number;
}

export type OrgSyncStatus =
  | 'UNINITIALIZED'
  | 'BASELINE_LOADING'
  | 'BASELINE_READY'
  | 'CATCHING_UP'
  | 'SYNCED'
  | 'DEGRADED'
  | 'REPAIRING';

export interface SyncStateEvent {
  orgId?: string;
  status?: OrgSyncStatus;
  /** Absent until the workspace has completed a pass. */
  lastOkMs?: number;
  errorCode?: string | null;
  errorMessage?: string | null;
  errorType?: string | null;
}

/** What changed in the mirror of Telegram; ids are decimal text, lists are named by their `ChatListKey`. */
export interface TdChangeSet {
  chatsChanged: string[];
  listsChanged: string[];
  foldersChanged: boolean;
  /** The people catalog finished a load; absent counts as false. */
  peopleChanged?: boolean;
  unreadCountsChanged: boolean;
  usersChanged: string[];
  supergroupsChanged: string[];
  supergroupFullInfoChanged: string[];
  basicGroupsChanged: string[];
  basicGroupFullInfoChanged: string[];
  forumTopicsChanged: string[];
}

/** The progress of one operation on many items: one `started`, then exactly one `completed` or `failed`. */
export interface BulkProgressEvent {
  operationId: string;
  organizationId: string;
  operationType: string;
  label: string;
  itemLabel: string;
  status: 'started' | 'progress' | 'completed' | 'failed';
  totalItems: number;
  processedItems: number;
  failedItems: number;
  successfulItems?: number;
  alreadyCorrectItems?: number;
  totalChunks: number;
  completedChunks: number;
  tsMs: number;
  errorMessage?: string;
}

/** The outcome for one workspace chat whose basic group has been upgraded. */
export interface LegacyChatRepairOutcome {
  originalChatId: string;
  /** The supergroup's chat; absent when it was not found. */
  canonicalChatId?: string;
  /** The workspace's record of the basic group. */
  groupChatId: string;
  subgroupId: string | null;
  /** "retained": the old record stays; "uncategorized": repaired, but not put back into its subgroup. */
  status: 'repaired' | 'retained' | 'failed_to_offboard' | 'uncategorized';
  /** This and the error are absent when the chat was repaired. */
  failedStage?: 'resolve' | 'onboard' | 'offboard' | 'subgroup_restore';
  errorCode?: string;
  errorMessage?: string;
}

export interface LegacyChatRepairReport {
  operationId: string;
  organizationId: string;
  status: 'running' | 'completed' | 'completed_with_failures';
  total: number;
  processed: number;
  /** One entry for each chat whose repair state changed. */
  outcomes: LegacyChatRepairOutcome[];
  createdAtMs: number;
  updatedAtMs: number;
}
