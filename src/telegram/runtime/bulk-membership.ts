/*
 * Turns a request for many users and chats into single membership changes and reports how each one
 * ended. A request is first reduced to different pairs and bounded limits; the pacer then runs one
 * change per pair, each inside a retry loop, and a tally collects the settled results into the
 * answer. All runs of one instance share a pacer, so a wait that Telegram demands from one run
 * holds back the others too. Each run also watches the account's session: when that ends, no
 * further change is begun, and answers still due are awaited only briefly.
 */
import type { AccountLifecycle } from '../../core/account';
import type {
  BulkMembershipAnswer,
  BulkMembershipRequest,
  BulkMembershipResult,
  MembershipFailureCode,
  MembershipPair,
  MembershipProgress,
} from '../../shared/bulk-membership';
import { clamp } from '../../shared/clamp';
import { CodedError } from '../../shared/coded-error';
import { type Clock, failWhenAborted } from '../../shared/concurrency';
import {
  ACCOUNT_RESTRICTED_TEXT,
  isTransientTelegramError,
  type TelegramFailure,
  telegramErrorText,
  telegramFailure,
} from '../../shared/telegram-failures';
import type { SendRequest } from '../requests';
import { MembershipPacer, type PauseRange } from './membership-pacer';

/**
 * Both the upper bound and the default for a request's batch size.
 */
const MAX_CONCURRENCY = 3;
const MAX_RETRY_LIMIT = 5;
const DEFAULT_RETRY_LIMIT = 2;
const DEFAULT_DELAY_MS = 500;
const DEFAULT_FORWARD_LIMIT = 100;

/** How long a change that is under way may still finish after the account's session has ended. */
const LAST_ANSWERS_MS = 5_000;

export interface BulkMembershipOptions {
  accountLifecycle: AccountLifecycle;
  /**
   * Asked at the start of each run, since the client may come or go during the life of this
   * object.
   */
  hasClient: () => boolean;
  /** Sends through the current client. */
  send: SendRequest;
  clock: Clock;
  /** From 0 up to, but not including, 1. */
  random?: () => number;
}

/** Fails for an addition that somebody has decided against since then. */
export type AdditionCheck = (pair: MembershipPair, askedAtMs: number) => void;

type OnProgress = (progress: MembershipProgress) => void;

/** Whether a pair was changed, or needed no change. */
type ChangeOutcome = 'ok' | 'already' | 'already_not_participant';

interface ChangeLimits extends PauseRange {
  /**
   * Repeats after the first attempt, so 2 allows three requests for a pair.
   */
  retryLimit: number;
}

/** Adds and removes many users in many chats, at the pace that Telegram allows. */
export class BulkMembership {
  private readonly pacer: MembershipPacer;
  private checkAddition: AdditionCheck = () => {};

  constructor(private readonly options: BulkMembershipOptions) {
    this.pacer = new MembershipPacer(options.clock, options.random ?? Math.random);
  }

  /** Sets the test that each addition has to pass right before its request; null removes it. */
  setAdditionCheck(check: AdditionCheck | null): void {
    // Looked up again before each attempt, so a new check also applies to runs already under way.
    this.checkAddition = check ?? (() => {});
  }

  bulkAddUsersToChats(
    request: BulkMembershipRequest,
    onProgress?: OnProgress,
  ): Promise<BulkMembershipAnswer> {
    const forwardLimit = Math.max(0, numberOr(request.forwardLimit, DEFAULT_FORWARD_LIMIT));
    // Taken once for the whole run, so an addition sent much later, or repeated, is still judged
    // by the moment it was asked for.
    const askedAtMs = this.options.clock.now();
    return this.run('alreadyParticipant', request, onProgress, (pair, limits, session) =>
      this.addMemberWithRetry({ ...pair, forwardLimit, askedAtMs }, limits, session),
    );
  }

  /**
   * Takes the same path as adding, but without the addition check.
   */
  bulkRemoveUsersFromChats(
    request: BulkMembershipRequest,
    onProgress?: OnProgress,
  ): Promise<BulkMembershipAnswer> {
    return this.run('alreadyNotParticipant', request, onProgress, (pair, limits, session) =>
      this.removeMemberWithRetry(pair, limits, session),
    );
  }

  /**
   * A missing client is answered with an error object, not a rejection. A change that fails for
   * one pair lands in the tally and does not stop the remaining pairs, unless it ends the session.
   */
  private async run(
    alreadyField: AlreadyField,
    request: BulkMembershipRequest,
    onProgress: OnProgress | undefined,
    change: (pair: MembershipPair, limits: ChangeLimits, session: SessionWatch) => Promise<ChangeOutcome>,
  ): Promise<BulkMembershipAnswer> {
    if (!this.options.hasClient()) {
      console.error('TDLib client not initialized yet!');
      return { error: 'TDLib client not initialized' };
    }
    const operations = normalizeMembershipPairs(request);
    // Concurrency concerns the run as a whole; the other limits also go to every single change,
    // which needs them for its retries.
    const { concurrency, ...limits } = readLimits(request);
    const tally = new Tally(operations.length, alreadyField);
    const session = watchSession(this.options.accountLifecycle, this.options.clock);
    try {
      await this.pacer.runPacedOperations({
        ...limits,
        operations,
        concurrency,
        signal: session.ended,
        execute: (pair) => change(pair, limits, session),
        onSettled(pair, result) {
          // Counted before progress is told, so the listener's numbers include the pair that has
          // just settled.
          tally.add(pair, result);
          onProgress?.(tally.progress);
        },
      });
    } finally {
      // Without this the subscription and a pending timer would outlive the run.
      session.unwatch();
    }
    return tally.result;
  }

  private addMemberWithRetry(
    { userId, chatId, forwardLimit, askedAtMs }: MembershipPair & { forwardLimit: number; askedAtMs: number },
    limits: ChangeLimits,
    session: SessionWatch,
  ): Promise<ChangeOutcome> {
    return this.withRetry(limits, session, async () => {
      // Inside the retried function, so a decision made during a long pause still stops the next
      // attempt. It stands outside the `try`, so its error is never taken for an existing
      // membership.
      this.checkAddition({ userId, chatId }, askedAtMs);
      try {
        const { failed_to_add_members } = await this.options.send('addChatMember', {
          chat_id: chatId,
          user_id: userId,
          forward_limit: forwardLimit,
        });
        // Telegram reports no error when the user does not let others add them.
        if (failed_to_add_members?.some(({ user_id }) => user_id === userId)) {
          // Put into Telegram's own wording so that it is classified like a real refusal; the
          // `catch` below passes it on.
          throw new Error('USER_PRIVACY_RESTRICTED');
        }
        return 'ok';
      } catch (error) {
        // The user is where the caller wants them, so this is a result and not a failure, and
        // nothing is retried.
        if (telegramFailure(error) === 'already_member') return 'already';
        throw error;
      }
    });
  }

  private removeMemberWithRetry(
    { userId, chatId }: MembershipPair,
    limits: ChangeLimits,
    session: SessionWatch,
  ): Promise<ChangeOutcome> {
    return this.withRetry(limits, session, async () => {
      try {
        // Setting the status to "left" takes the user out without banning them.
        await this.options.send('setChatMemberStatus', {
          chat_id: chatId,
          member_id: { _: 'messageSenderUser', user_id: userId },
          status: { _: 'chatMemberStatusLeft' },
        });
        return 'ok';
      } catch (error) {
        if (telegramFailure(error) === 'not_member') return 'already_not_participant';
        throw error;
      }
    });
  }

  /**
   * Repeats a change while its failure is transient and the retry limit allows; any other error
   * goes straight to the caller. An attempt waits at the pacer's gate first, because another pair
   * or run may have been told to wait in the meantime.
   */
  private async withRetry<T>(
    limits: ChangeLimits,
    session: SessionWatch,
    change: () => Promise<T>,
  ): Promise<T> {
    for (let attempt = 0; ; attempt++) {
      await this.pacer.waitForGate(session.ended);
      try {
        // Bound to `givenUp` and not to `ended`, so an answer that arrives shortly after the
        // session's end still counts. Giving up ends only the waiting: the request has been sent
        // and may still take effect.
        return await failWhenAborted(session.givenUp, change());
      } catch (error) {
        // Ends this run's session before the error is passed on, so the pairs not yet begun fail
        // with the same error and send nothing.
        if (telegramFailure(error) === 'account_restricted') session.end(error);
        if (!isTransientTelegramError(error)) throw error;
        this.pacer.holdBack(error, attempt); // the other pairs too, also when this one is given up
        // Attempts count from 0: with a limit of 2, attempts 0 and 1 are repeated and a failure of
        // attempt 2 is final.
        if (attempt >= limits.retryLimit) throw error;
        await this.pacer.waitForGate(session.ended);
        // A repeat takes its turn in the pacing like a new change. The loop then asks the gate
        // again, since it may have closed during this wait.
        await this.pacer.takeSlot(limits, session.ended);
      }
    }
  }
}

type AlreadyField = 'alreadyParticipant' | 'alreadyNotParticipant';

/** Counts and lists how the pairs of one run ended. */
class Tally {
  readonly result: BulkMembershipResult;

  constructor(
    total: number,
    private readonly alreadyField: AlreadyField,
  ) {
    // Only the field for this kind of run is set, so a run that adds has no
    // `alreadyNotParticipant` at all.
    this.result = {
      total,
      succeeded: 0,
      alreadyCorrect: 0,
      [alreadyField]: 0,
      failed: 0,
      outcomes: [],
      failures: [],
    };
  }

  /**
   * Each settled pair adds exactly one outcome, in the order of settling rather than of the
   * request; a failed pair is listed under `failures` as well.
   */
  add(pair: MembershipPair, settled: PromiseSettledResult<ChangeOutcome>): void {
    const { result } = this;
    if (settled.status === 'rejected') {
      const { errorCode, errorMessage } = classifyTelegramError(settled.reason);
      result.failed += 1;
      result.failures.push({ ...pair, error: errorMessage, errorCode });
      result.outcomes.push({ ...pair, status: 'failed', errorCode, errorMessage });
    } else if (settled.value === 'ok') {
      result.succeeded += 1;
      result.outcomes.push({ ...pair, status: 'succeeded' });
    } else {
      result.alreadyCorrect += 1;
      result[this.alreadyField] = result.alreadyCorrect;
      result.outcomes.push({ ...pair, status: 'already_correct' });
    }
  }

  get progress(): MembershipProgress {
    const { outcomes, succeeded, alreadyCorrect, failed, total } = this.result;
    return { processed: outcomes.length, succeeded, alreadyCorrect, failed, total };
  }
}

/** Both signals carry the error that ended the session. */
interface SessionWatch {
  /** Aborted as soon as the account is no longer active, or restricted by Telegram: nothing more is begun. */
  ended: AbortSignal;
  /** Aborted a little later: nothing more is waited for. Offline, Telegram may not answer for hours. */
  givenUp: AbortSignal;
  end(reason: unknown): void;
  unwatch(): void;
}

function watchSession(lifecycle: AccountLifecycle, clock: Clock): SessionWatch {
  const ended = new AbortController();
  const givenUp = new AbortController();
  // Also marks that the end has been noticed, so later notices neither restart the timer nor
  // replace the error.
  let cancelTimer: (() => void) | null = null;
  const check = () => {
    if (cancelTimer) return;
    try {
      lifecycle.assertActive();
    } catch (error) {
      ended.abort(error);
      // The same error goes to both signals, so pairs given up late report the same reason as
      // those never begun.
      cancelTimer = clock.after(LAST_ANSWERS_MS, () => givenUp.abort(error));
    }
  };
  const unsubscribe = lifecycle.subscribe(check);
  // Catches a session that is already over when the run starts.
  check();
  return {
    ended: ended.signal,
    givenUp: givenUp.signal,
    // Starts no timer: after a restriction, requests under way are still awaited. If the session
    // ends later, the first reason stays, as a signal is aborted only once.
    end: (reason) => ended.abort(reason),
    unwatch() {
      unsubscribe();
      cancelTimer?.();
    },
  };
}

const failureTexts: Partial<Record<TelegramFailure, string>> = {
  account_restricted: ACCOUNT_RESTRICTED_TEXT,
  rate_limited: 'Telegram rate limited this request.',
  insufficient_rights: 'You do not have permission to manage this chat.',
  privacy_restricted: "The user's privacy settings prevented this change.",
  chat_unavailable: 'This chat is unavailable or inaccessible.',
  user_unavailable: 'This user is unavailable.',
};

export function classifyTelegramError(error: unknown): {
  errorCode: MembershipFailureCode;
  errorMessage: string;
} {
  // The account's own refusals keep their code: they say nothing about the user or the chat.
  if (error instanceof CodedError) {
    return { errorCode: error.code as MembershipFailureCode, errorMessage: error.message };
  }
  const failure = telegramFailure(error);
  // A failure without a text of its own is reported as unknown with Telegram's wording, as for
  // PEER_ID_INVALID. The cast below therefore only meets the kinds listed above.
  const errorMessage = failureTexts[failure];
  return errorMessage
    ? { errorCode: failure as MembershipFailureCode, errorMessage }
    : { errorCode: 'unknown', errorMessage: telegramErrorText(error) || 'Unknown Telegram error.' };
}

/** The different pairs of a request, in their order; those without two usable ids are dropped. */
export function normalizeMembershipPairs(request: BulkMembershipRequest): MembershipPair[] {
  const { pairs = [], userIds = [], chatIds = [] } = request;
  // Given pairs win, and the two id lists are then ignored. Otherwise users 1 and 2 with chats 8
  // and 9 give four pairs, user by user.
  const asked =
    pairs.length > 0 ? pairs : userIds.flatMap((userId) => chatIds.map((chatId) => ({ userId, chatId })));
  const unique = new Map<string, MembershipPair>();
  for (const { userId, chatId } of asked) {
    const pair = { userId: toId(userId), chatId: toId(chatId) };
    // Built from the converted ids, so 1 and '1' share a key and the first one is kept.
    const key = `${pair.userId}:${pair.chatId}`;
    if (Number.isFinite(pair.userId) && Number.isFinite(pair.chatId) && !unique.has(key))
      unique.set(key, pair);
  }
  return [...unique.values()];
}

/**
 * Blank strings and values such as null are refused first, because `Number` would turn them into
 * 0, which passes for a finite id.
 */
function toId(id: unknown): number {
  const isGiven = typeof id === 'number' || (typeof id === 'string' && id.trim() !== '');
  return isGiven ? Number(id) : Number.NaN;
}

function readLimits(request: BulkMembershipRequest) {
  // `minDelayMs` goes before `delayMs`, which goes before the default; negative values become 0.
  const minDelayMs = Math.max(0, numberOr(request.minDelayMs, numberOr(request.delayMs, DEFAULT_DELAY_MS)));
  // Never below the minimum: 500 with a maximum of 200 gives 500 for both.
  const maxDelayMs = Math.max(minDelayMs, numberOr(request.maxDelayMs, minDelayMs));
  // Fractions are cut and then bounded: a batch size of 30 gives 3, 2.7 gives 2 and 0 gives 1,
  // while a retry limit of 9 gives 5.
  return {
    concurrency: clamp(Math.floor(numberOr(request.batchSize, MAX_CONCURRENCY)), 1, MAX_CONCURRENCY),
    retryLimit: clamp(Math.floor(numberOr(request.retryLimit, DEFAULT_RETRY_LIMIT)), 0, MAX_RETRY_LIMIT),
    minDelayMs,
    maxDelayMs,
  };
}

/**
 * Numeric strings get the fallback too; unlike ids, limits are not converted.
 */
function numberOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && !Number.isNaN(value) ? value : fallback;
}
