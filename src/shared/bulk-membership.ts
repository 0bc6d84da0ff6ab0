/** Adding or removing many Telegram users in many chats at once. */

export interface MembershipPair {
  userId: number;
  chatId: number;
}

/** Ids may come as numbers or as decimal text. */
export interface BulkMembershipRequest {
  /** When empty or absent, every one of `userIds` goes with every one of `chatIds`. */
  pairs?: Array<{ userId: number | string; chatId: number | string }>;
  userIds?: Array<number | string>;
  chatIds?: Array<number | string>;
  /** Changes under way at once, at most 3. */
  batchSize?: number;
  /** The least pause between two changes, in milliseconds; `delayMs` is its older name. */
  minDelayMs?: number;
  delayMs?: number;
  /** The greatest pause, in milliseconds. */
  maxDelayMs?: number;
  /** How often a change that Telegram has deferred is retried, at most 5 times. */
  retryLimit?: number;
  /** Earlier messages that a new member of a basic group gets to see. */
  forwardLimit?: number;
  /** Announces the progress on `bulk:progress`. */
  operation?: { operationId: string; organizationId: string; label?: string };
}

export type MembershipFailureCode =
  | 'account_restricted'
  | 'rate_limited'
  | 'insufficient_rights'
  | 'privacy_restricted'
  | 'chat_unavailable'
  | 'user_unavailable'
  | 'unknown'
  /** The account's session ended before the change. */
  | 'ACCOUNT_IDENTITY_PENDING'
  | 'ACCOUNT_SWITCH_REQUIRES_LOGOUT';

type MembershipOutcome = MembershipPair &
  (
    | { status: 'succeeded' | 'already_correct' }
    | { status: 'failed'; errorCode: MembershipFailureCode; errorMessage: string }
  );

interface MembershipFailure extends MembershipPair {
  error: string;
  errorCode: MembershipFailureCode;
}

export interface BulkMembershipResult {
  /** Different pairs asked for. */
  total: number;
  succeeded: number;
  /** Pairs that needed no change. */
  alreadyCorrect: number;
  /** The same count under the operation's own name: of an addition, or of a removal. */
  alreadyParticipant?: number;
  alreadyNotParticipant?: number;
  failed: number;
  /** One for each pair, in the order in which they finished. */
  outcomes: MembershipOutcome[];
  failures: MembershipFailure[];
}

/** What the channels return: the result, or why nothing was tried. */
export type BulkMembershipAnswer = BulkMembershipResult | { error: string };

export interface MembershipProgress {
  processed: number;
  succeeded: number;
  alreadyCorrect: number;
  failed: number;
  total: number;
}
