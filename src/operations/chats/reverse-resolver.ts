import type { TaskDrainController } from '../../core/account';
import { type Clock, delay, mapBounded } from '../../shared/concurrency';
import type { SendRequest } from '../../telegram/requests';
import { type SupergroupResolution, supergroupResolution } from './resolution';

const PROBES_AT_ONCE = 4;
const PROBE_SPACING_MS = 250;
/** Telegram's ids of basic group chats lie between this and 0; those of supergroups lie below. */
export const MIN_BASIC_GROUP_ID = -999_999_999_999;

/** A supergroup of the account that may have begun as a basic group. */
export interface SupergroupCandidate {
  chatId: string;
  supergroupId: string;
  /** Null or "0" when the mirror does not say. */
  upgradedFromBasicGroupId: string | null;
}

/** Returns what it found, by basic group chat id; never fails. */
export type ReverseResolve = (
  chatIds: readonly string[],
  candidates: readonly SupergroupCandidate[],
) => Promise<Map<string, SupergroupResolution>>;

/**
 * Finds the supergroups of basic groups that Telegram no longer lists, by requesting from which group each
 * supergroup was upgraded. Each supergroup is requested once at most.
 */
export function createReverseResolver(
  send: SendRequest,
  clock: Clock,
  taskDrain: Pick<TaskDrainController, 'getSignal'>,
): ReverseResolve {
  const probed = new Set<string>();
  const found = new Map<string, SupergroupResolution>();
  let nextStartAt = 0;

  async function probe({ supergroupId, upgradedFromBasicGroupId }: SupergroupCandidate): Promise<void> {
    const supergroup_id = Number(supergroupId);
    const basic_group_id =
      Number(upgradedFromBasicGroupId) ||
      (await send('getSupergroupFullInfo', { supergroup_id })).upgraded_from_basic_group_id;
    if (!basic_group_id) return;
    const basicChatId = String((await send('createBasicGroupChat', { basic_group_id, force: false })).id);
    const chat = await send('createSupergroupChat', { supergroup_id, force: false });
    found.set(basicChatId, supergroupResolution(basicChatId, chat, 'followed'));
  }

  return async (chatIds, candidates) => {
    const signal = taskDrain.getSignal() ?? AbortSignal.abort(); // there is none once the drain has begun
    // For other chats, such as a supergroup that the user is not in, these requests would find nothing.
    const findable = chatIds.filter((id) => Number(id) < 0 && Number(id) >= MIN_BASIC_GROUP_ID);
    const isWanted = () => !signal.aborted && findable.some((chatId) => !found.has(chatId));
    await mapBounded(candidates, PROBES_AT_ONCE, async (candidate) => {
      if (!isWanted() || probed.has(candidate.supergroupId)) return;
      probed.add(candidate.supergroupId);
      const waitMs = Math.max(0, nextStartAt - clock.now());
      nextStartAt = clock.now() + waitMs + PROBE_SPACING_MS;
      if (waitMs > 0) await delay(clock, waitMs, signal);
      if (signal.aborted) probed.delete(candidate.supergroupId);
      else await probe(candidate).catch(() => {}); // a chat that is not found is missing from the result
    });
    const wanted = new Set(chatIds);
    return new Map([...found].filter(([chatId]) => wanted.has(chatId)));
  };
}
