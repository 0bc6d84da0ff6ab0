import { clamp } from '../../shared/clamp';
import type { BulkMembershipJobInput, MembershipExecutionMode } from '../../shared/membership-jobs';
import { sliceInto } from '../../shared/slices';
import { DAY_MS } from '../../shared/time-units';

/** The users that one request adds to a supergroup. */
const BULK_SLICE = 20;
const MIN_DELAY_MS = 500;
const DEFAULT_MAX_DELAY_MS = 1_500;
/** Far below the maximum delay of a timer; one that overflows would fire at once. */
const MAX_DELAY_MS = DAY_MS;

export type MembershipAction = BulkMembershipJobInput['action'];

interface ChatTarget {
  chatId: number;
  executionMode: MembershipExecutionMode;
}

/** Some users in one chat. */
export interface MembershipTaskPlan extends ChatTarget {
  chunkIndex: number;
  userIds: number[];
}

/** A job's input, checked and cut into tasks. */
export interface JobPlan {
  organizationId: string;
  subgroupId: string;
  action: MembershipAction;
  userIds: number[];
  /** Includes those for whom the change was found to be impossible before. */
  peopleCount: number;
  /** Every chat that the decision concerns, the unusable ones included. */
  chatIds: string[];
  tasks: MembershipTaskPlan[];
  /** The tasks that were found to be impossible before, because of their chat or their people. */
  failedTasks: Array<MembershipTaskPlan & { errorCode: string; errorMessage: string }>;
  minDelayMs: number;
  maxDelayMs: number;
}

/** Parses a Telegram id, else null. `Number` alone would accept null, true, "0x10" and 1.5. */
function toTelegramId(value: unknown): number | null {
  const id = typeof value === 'string' && /^\s*-?\d+\s*$/.test(value) ? Number(value) : value;
  return typeof id === 'number' && Number.isSafeInteger(id) && id !== 0 ? id : null;
}

/** The valid Telegram ids in order, without duplicates. */
function uniqueTelegramIds(values: readonly unknown[] | undefined): number[] {
  return [...new Set((values ?? []).map(toTelegramId))].filter((id) => id !== null);
}

/** One entry for each chat: the last one's values in the first one's position. */
function byChat<Entry extends { chatId: unknown }>(entries: readonly Entry[]) {
  const chats = new Map<number, Entry & { chatId: number }>();
  for (const entry of entries) {
    const chatId = toTelegramId(entry.chatId);
    if (chatId !== null) chats.set(chatId, { ...entry, chatId });
  }
  return [...chats.values()];
}

/** Splits the work into tasks, ordered so that every chat gets its first slice before any gets its second. */
export function planMembershipTasks(
  action: MembershipAction,
  userIds: readonly unknown[],
  chatTargets: NonNullable<BulkMembershipJobInput['chatTargets']>,
): MembershipTaskPlan[] {
  const users = uniqueTelegramIds(userIds);
  if (action === 'remove' && users.length !== 1) throw new Error('Removal jobs support exactly one user.');
  const slices = { bulk: sliceInto(users, BULK_SLICE), single: sliceInto(users, 1) };
  return byChat(chatTargets)
    .flatMap(({ chatId, executionMode: asked }): MembershipTaskPlan[] => {
      const executionMode = action === 'remove' || asked === 'single' ? 'single' : 'bulk';
      return slices[executionMode].map((userIds, chunkIndex) => ({
        chatId,
        chunkIndex,
        userIds,
        executionMode,
      }));
    })
    .sort((a, b) => a.chunkIndex - b.chunkIndex || a.chatId - b.chatId);
}

export function planJob(input: BulkMembershipJobInput): JobPlan {
  const { organizationId, subgroupId, action } = input;
  if (action !== 'add' && action !== 'remove') throw new Error('Invalid membership operation');
  const minDelayMs = readDelay(input.minDelayMs ?? MIN_DELAY_MS, MIN_DELAY_MS);
  const maxDelayMs = readDelay(input.maxDelayMs ?? DEFAULT_MAX_DELAY_MS, minDelayMs);
  const inBulk = (chatId: number | string) => ({ chatId, executionMode: 'bulk' as const });
  const userIds = uniqueTelegramIds(input.userIds);
  const targets = byChat(input.chatTargets?.length ? input.chatTargets : (input.chatIds ?? []).map(inBulk));
  const chatFailures = byChat(input.chatFailures ?? []);
  const userFailures = input.userFailures ?? [];
  const chats = [...targets, ...chatFailures].map(({ chatId }) => inBulk(chatId));
  if (userIds.length + userFailures.length === 0 || chats.length === 0)
    throw new Error('At least one user and chat are required.');
  const failedTasks = (
    users: readonly unknown[],
    at: ReturnType<typeof inBulk>[],
    { errorCode, errorMessage }: { errorCode: string; errorMessage: string },
  ) =>
    planMembershipTasks(action, users, at).map((task) => ({
      ...task,
      executionMode: 'bulk' as const,
      errorCode,
      errorMessage,
    }));
  return {
    organizationId,
    subgroupId: subgroupId ?? '',
    action,
    userIds,
    peopleCount: userIds.length + userFailures.length,
    chatIds: chats.map(({ chatId }) => String(chatId)),
    tasks: userIds.length > 0 ? planMembershipTasks(action, userIds, targets) : [],
    failedTasks: [
      ...(userIds.length > 0
        ? chatFailures.flatMap((failure) => failedTasks(userIds, [inBulk(failure.chatId)], failure))
        : []),
      ...userFailures.flatMap((failure) => failedTasks([failure.userId], chats, failure)),
    ],
    minDelayMs,
    maxDelayMs,
  };
}

function readDelay(ms: number, leastMs: number): number {
  if (!Number.isFinite(ms)) throw new Error('Invalid membership delay');
  return clamp(Math.ceil(ms), leastMs, MAX_DELAY_MS);
}
