import { type Clock, delay } from '../../shared/concurrency';
import type { SupergroupResolution, SupergroupResolver } from '../chats';
import type { LegacyChatRepairRepository, RepairCandidate } from './repository';

/** How long the mirror's record that a basic group was not upgraded is trusted. */
const NEGATIVE_FRESHNESS_MS = 5 * 60_000;

type Answer = Pick<SupergroupResolution, 'canonicalChatId' | 'chatType'>;

/** The result for a candidate; `answer` is null for a chat that is not a group. */
export type Finding = { candidate: RepairCandidate } & ({ answer: Answer | null } | { error: unknown });

export interface ClassificationServices {
  repository: LegacyChatRepairRepository;
  resolver: Omit<SupergroupResolver, 'resolve'>;
  clock: Clock;
}

export interface ClassificationOptions {
  /** Also asks Telegram about groups that the mirror has recently recorded as not upgraded. */
  forceNegativeRefresh?: boolean;
  /** The time for which the record's age is computed; default: now. */
  nowMs?: number;
}

/** Finds the chat that represents each candidate, from the mirror where possible, one candidate at a time. */
export async function classifyCandidates(
  { repository, resolver, clock }: ClassificationServices,
  candidates: readonly RepairCandidate[],
  { forceNegativeRefresh, nowMs }: ClassificationOptions,
): Promise<{ findings: Finding[]; sqliteHits: number; tdlibFallbacks: number }> {
  function askMirror(candidate: RepairCandidate): Answer | null {
    const { basicGroupId, basicGroupUpdatedAt, upgradedToSupergroupId } = candidate;
    if (!basicGroupId) return null;
    const canonicalChatId = namesSupergroup(candidate)
      ? repository.findCanonicalSupergroupChatId(candidate.upgradedToSupergroupId)
      : repository.findCanonicalSupergroupChatIdForBasicGroup(basicGroupId);
    if (canonicalChatId) return { canonicalChatId, chatType: 'supergroup' };
    const ageMs = (nowMs ?? clock.now()) - (basicGroupUpdatedAt ?? Number.NEGATIVE_INFINITY);
    const isFresh = upgradedToSupergroupId === '0' && ageMs < NEGATIVE_FRESHNESS_MS && !forceNegativeRefresh;
    return isFresh ? { canonicalChatId: candidate.telegramChatId, chatType: 'basic' } : null;
  }

  async function askTelegram(candidate: RepairCandidate): Promise<Answer | null> {
    const { basicGroupId, telegramChatId } = candidate;
    if (!basicGroupId) return resolver.resolveExistingUpgrade(telegramChatId);
    if (namesSupergroup(candidate)) {
      return resolver.resolveKnownUpgradeAlias(
        telegramChatId,
        basicGroupId,
        candidate.upgradedToSupergroupId,
      );
    }
    const answer = await resolver.resolveKnownBasicGroup(telegramChatId, basicGroupId);
    await delay(clock, 0); // Telegram's library answers these from memory; a long sweep must not block the event loop
    return answer;
  }

  const findings: Finding[] = [];
  let sqliteHits = 0;
  for (const candidate of candidates) {
    const known = askMirror(candidate);
    if (known) sqliteHits += 1;
    try {
      findings.push({ candidate, answer: known ?? (await askTelegram(candidate)) });
    } catch (error) {
      findings.push({ candidate, error });
    }
  }

  const failedIds = findings.filter((it) => 'error' in it).map(({ candidate }) => candidate.telegramChatId);
  const found =
    failedIds.length > 0
      ? await resolver.reverseResolve(failedIds, repository.listSupergroupCandidates())
      : null;
  return {
    findings: findings.map((finding) => {
      const answer = found?.get(finding.candidate.telegramChatId);
      return answer ? { candidate: finding.candidate, answer } : finding;
    }),
    sqliteHits,
    tdlibFallbacks: candidates.length - sqliteHits + failedIds.length,
  };
}

function namesSupergroup(
  candidate: RepairCandidate,
): candidate is RepairCandidate & { upgradedToSupergroupId: string } {
  return Number(candidate.upgradedToSupergroupId) > 0;
}
