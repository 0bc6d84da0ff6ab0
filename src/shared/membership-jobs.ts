/**
 * Membership changes that go on in the background, also after a restart, at the pace that Telegram allows.
 */

export type MembershipExecutionMode = 'bulk' | 'single';

/** Whom a decision concerns, for a heading: the first few by name, where this device knows them. */
export interface MembershipPeople {
  names: string[];
  total: number;
}

export interface BulkMembershipJobInput {
  organizationId: string;
  /** Empty for the whole workspace. */
  subgroupId: string;
  action: 'add' | 'remove';
  userIds: Array<number | string>;
  /** Read only without `chatTargets`. */
  chatIds?: Array<number | string>;
  chatTargets?: Array<{ chatId: number | string; executionMode: MembershipExecutionMode }>;
  /** Chats found unusable before: they are reported as failed. */
  chatFailures?: Array<{ chatId: number | string; errorCode: string; errorMessage: string }>;
  /** People for whom the decision no longer holds: they are reported as failed in every chat. */
  userFailures?: Array<{ userId: number | string; errorCode: string; errorMessage: string }>;
  /** The pause between two changes, in milliseconds. */
  minDelayMs?: number;
  maxDelayMs?: number;
}

/**
 * Why a job waits, besides the user's pause and Telegram's own waiting time: Telegram has restricted the account for
 * spam, and only the user lets the job go on; the latest decisions of the workspaces cannot be read at the moment; or
 * Telegram's library has yet to see some of the people on this device.
 */
type MembershipHoldReason = 'account_restricted' | 'workspace_unknown' | 'people_unseen';

/** A change of one user in one chat is an assignment; a task changes several users of one chat. */
export interface BulkMembershipJobRecord {
  jobId: string;
  /** The Telegram user who began the job; it goes on only for that account. */
  accountUserId: string;
  organizationId: string;
  subgroupId: string;
  /** Null without a subgroup, or when this device no longer knows it. */
  subgroupName: string | null;
  people: MembershipPeople;
  action: 'add' | 'remove';
  status: 'queued' | 'running' | 'paused' | 'waiting_auth' | 'completed' | 'cancelled' | 'failed';
  totalAssignments: number;
  totalTasks: number;
  completedTasks: number;
  succeededAssignments: number;
  failedAssignments: number;
  retryableFailedAssignments: number;
  cancelledAssignments: number;
  minDelayMs: number;
  maxDelayMs: number;
  /** Nothing is begun before this time; 0 when Telegram has not asked for a pause. */
  pauseUntilMs: number;
  holdReason: MembershipHoldReason | null;
  errorMessage: string | null;
  createdAtMs: number;
  updatedAtMs: number;
  completedAtMs: number | null;
}

export interface BulkMembershipReportRequest {
  jobId: string;
  offset?: number;
  limit?: number;
  failuresOnly?: boolean;
  search?: string;
}

/** Failures that another attempt in Telegram cannot fix. */
export const nonRetryableMembershipErrorCodes: readonly string[] = [
  'supergroup_upgrade_failed',
  'managed_chat_not_supergroup',
  'legacy_repair_deferred',
  'legacy_repair_failed',
  'legacy_offboard_failed',
  'canonical_onboard_failed',
  'subgroup_restore_failed',
  'tdlib_unavailable',
  'chat_inaccessible',
  'unsupported_chat_type',
  'channel_not_supported',
  'upgrade_failed',
  'upgrade_alias_missing',
  'supergroup_resolution_failed',
  'membership_changed',
];

export const isRetryableMembershipFailure = (errorCode: string): boolean =>
  !nonRetryableMembershipErrorCodes.includes(errorCode);

export interface FailedMembershipUser {
  userId: number;
  /** Absent for somebody whom the Telegram client does not know yet. */
  userLabel?: string;
  errorCode: string;
  errorMessage: string;
  premiumWouldAllowInvite?: boolean;
  premiumRequiredToSendMessages?: boolean;
}

export interface BulkMembershipTaskRecord {
  taskId: string;
  chatId: string;
  executionMode: MembershipExecutionMode;
  chatTitle: string | null;
  /** The task's place among those of its chat. */
  chunkIndex: number;
  logicalCount: number;
  successCount: number;
  failedUsers: FailedMembershipUser[];
  status: 'pending' | 'running' | 'completed' | 'failed' | 'cancelled';
  attemptCount: number;
  errorMessage: string | null;
}

export interface BulkMembershipJobReport {
  items: BulkMembershipTaskRecord[];
  total: number;
  /** Null at the end. */
  nextOffset: number | null;
}
