/** One membership decision on its way to both places where it must hold: the backend, then the Telegram chats. */
import type { MembershipPeople } from './membership-jobs';

/** A chat in which nobody can be added or removed, and why. */
export interface MembershipChatFailure {
  chatId: string;
  errorCode: string;
  errorMessage: string;
}

export interface MembershipWorkflowInput {
  /** Chosen by the caller; one workflow per viewer and request id. */
  requestId: string;
  organizationId: string;
  /** An addition needs one; without it a removal is from the whole workspace. */
  subgroupId?: string;
  action: 'add' | 'remove';
  /** Telegram user ids: 1 to 10,000, and exactly one for a removal. */
  userIds: string[];
  /** Absent means every chat of the subgroup or workspace; an empty list means none. */
  chatIds?: string[];
  /** The memberships already exist at the backend; only Telegram is to follow. */
  telegramOnly?: boolean;
  /** Chats that the caller already knows to be unusable; the job reports them as failed. */
  preflightFailures?: MembershipChatFailure[];
}

/** "job_queued" and "completed" are final; "needs_attention" waits for the user's retry. */
export type MembershipWorkflowStage =
  'queued' | 'membership' | 'repair' | 'job_queued' | 'completed' | 'needs_attention';

/**
 * "inflight": sent to the backend, with no outcome on record. "withdrawn": left out, since something else has been
 * decided about them or they have left.
 */
export type MembershipTargetState = 'pending' | 'inflight' | 'confirmed' | 'withdrawn';

export interface MembershipWorkflow {
  id: string;
  viewerId: string;
  input: MembershipWorkflowInput;
  /** The chats concerned, as they were when the workflow began. */
  chatIds: string[];
  stage: MembershipWorkflowStage;
  /** By user id. */
  targets: Record<string, MembershipTargetState>;
  /** The membership job that carries the decision into Telegram, once it exists. */
  jobId: string | null;
  /** Why the workflow needs attention. */
  error: string | null;
  /** The subgroup's name and the people's, as they were when the workflow began. */
  subgroupName: string | null;
  people: MembershipPeople;
  /** When the decision was made. */
  startedAt: number;
  /** When the person to be removed had joined; a different date now means that they have rejoined. */
  joinedAt?: string | number | null;
  /** When the user took it off the reports; null while it is listed. */
  dismissedAt: number | null;
  updatedAt: number;
  /** The number of saves. */
  revision: number;
}
