import { SingleFlight } from '../../shared/concurrency';
import type { LegacyChatRepairOutcome, LegacyChatRepairReport } from '../../shared/events';
import type { MembershipExecutionMode } from '../../shared/membership-jobs';
import type { MembershipChatFailure } from '../../shared/membership-workflows';
import type { TelegramId } from '../../shared/workspace-commands';
import { uniqueIds } from '../ids';
import {
  type ClassificationOptions,
  type ClassificationServices,
  classifyCandidates,
} from './classification';
import { failedOutcome, type ReplacementServices, repairErrorText, replaceLegacyChat } from './replace-chat';
import { RepairReports } from './reports';

const SCHEDULE_DELAY_MS = 300;

export type SweepTrigger = 'startup' | 'membership_preflight' | 'subgroup_bulk' | 'td_update' | 'periodic';

export interface SweepOptions extends ClassificationOptions {
  trigger?: SweepTrigger;
  /** Sweeps only these chats; absent or empty means all. */
  candidateChatIds?: readonly string[];
}

export interface MembershipChatTarget {
  chatId: string;
  /** A basic group takes one member a request, a supergroup many. */
  executionMode: MembershipExecutionMode;
}

/** Where, and how, a membership change can be made in Telegram. */
export interface MembershipChatPlan {
  chatIds: string[];
  chatTargets: MembershipChatTarget[];
  failures: MembershipChatFailure[];
  /** The chats could not be checked, since Telegram or the backend's session was not ready. */
  deferred: boolean;
}

/** Replaces workspace chats that point at upgraded basic groups by their supergroups. */
export interface LegacyChatRepair {
  /** Returns what the sweep did, or null when it had to be put off. Joins a running sweep of the workspace. */
  runSweep(organizationId: string, options?: SweepOptions): Promise<LegacyChatRepairOutcome[] | null>;
  /** Sweeps shortly, once for a burst of calls. Returns a function that calls the sweep off. */
  scheduleSweep(organizationId: string, options?: SweepOptions): () => void;
  /** Repairs the chats where needed, and plans a membership change in them. */
  prepareMembershipChats(organizationId: string, chatIds: readonly TelegramId[]): Promise<MembershipChatPlan>;
  /** Those of one workspace, or of all; newest first. */
  listReports(organizationId?: string | null): LegacyChatRepairReport[];
  /** Returns whether the report was there. */
  dismissReport(operationId: string): boolean;
}

export interface LegacyChatRepairOptions extends ClassificationServices {
  commands: ReplacementServices['commands'];
  /** Whether both Telegram and the backend can be asked. */
  isReady(): boolean;
  emitReport(report: LegacyChatRepairReport): void;
}

const deferredFailure = {
  errorCode: 'legacy_repair_deferred',
  errorMessage: 'Chat verification is waiting for Telegram and workspace authorization.',
};
const unresolvedFailure = {
  errorCode: 'upgrade_mapping_unresolved',
  errorMessage: 'The current Telegram chat or its upgraded replacement could not be resolved.',
};

export function createLegacyChatRepair(services: LegacyChatRepairOptions): LegacyChatRepair {
  const { repository, clock, isReady } = services;
  const reports = new RepairReports(services.emitReport, clock);
  const sweeps = new SingleFlight<string, LegacyChatRepairOutcome[] | null>();
  const timers = new Map<string, () => void>();
  /** What sweeps have found, by workspace and chat. */
  const lastOutcomes = new Map<string, LegacyChatRepairOutcome>();
  const modes = new Map<string, MembershipExecutionMode>();
  const keyOf = (organizationId: string, chatId: string) => `${organizationId}:${chatId}`;

  async function sweep(organizationId: string, options: SweepOptions) {
    const startedAt = clock.now();
    const only = new Set(options.candidateChatIds);
    const candidates = repository
      .listRepairCandidates(organizationId)
      .filter(({ telegramChatId }) => only.size === 0 || only.has(telegramChatId));
    if (candidates.length === 0) return [];
    if (!isReady()) return null;
    const { findings, ...costs } = await classifyCandidates(services, candidates, options);
    if (!isReady()) return null; // signed out meanwhile: what failed says nothing about the chats

    const outcomes: LegacyChatRepairOutcome[] = [];
    for (const finding of findings) {
      const { candidate } = finding;
      if ('error' in finding) {
        outcomes.push(failedOutcome(candidate, 'resolve', finding.error));
      } else if (finding.answer?.canonicalChatId === candidate.telegramChatId) {
        const mode = finding.answer.chatType === 'basic' ? 'single' : 'bulk';
        modes.set(keyOf(organizationId, candidate.telegramChatId), mode);
      } else if (finding.answer) {
        outcomes.push(await replaceLegacyChat(services, candidate, finding.answer.canonicalChatId));
      }
    }
    for (const outcome of outcomes) lastOutcomes.set(keyOf(organizationId, outcome.originalChatId), outcome);
    reports.add(organizationId, outcomes);
    console.info('[legacy-chat-repair] sweep', {
      organizationId,
      trigger: options.trigger ?? 'startup',
      candidateCount: candidates.length,
      repairedCount: outcomes.filter(({ status }) => status === 'repaired').length,
      ...costs,
      elapsedMs: clock.now() - startedAt,
    });
    return outcomes;
  }

  async function runSweep(organizationId: string, options: SweepOptions = {}) {
    const run = () => sweeps.run(organizationId, () => sweep(organizationId, options));
    // A preflight needs a sweep that began after its call, so it waits for the running one to end.
    while (options.trigger === 'membership_preflight' && sweeps.has(organizationId)) await run();
    return run();
  }

  function targetOf(organizationId: string, chatId: string): MembershipChatTarget | null {
    const key = keyOf(organizationId, chatId);
    const outcome = lastOutcomes.get(key);
    if (outcome?.canonicalChatId && outcome.status !== 'retained') {
      return { chatId: outcome.canonicalChatId, executionMode: 'bulk' };
    }
    const chat = repository.getActiveChatProjection(organizationId, chatId);
    if (chat?.chatType === 'chatTypeSupergroup' && !chat.isChannel) return { chatId, executionMode: 'bulk' };
    const executionMode = chat?.chatType === 'chatTypeBasicGroup' ? 'single' : modes.get(key);
    return executionMode ? { chatId, executionMode } : null;
  }

  return {
    runSweep,

    scheduleSweep(organizationId, options) {
      timers.get(organizationId)?.();
      const cancel = clock.after(SCHEDULE_DELAY_MS, () => {
        timers.delete(organizationId);
        runSweep(organizationId, options).catch((error) =>
          console.error('[legacy-chat-repair] sweep failed', {
            organizationId,
            error: repairErrorText(error),
          }),
        );
      });
      timers.set(organizationId, cancel);
      return cancel;
    },

    async prepareMembershipChats(organizationId, askedIds) {
      const candidateChatIds = uniqueIds(askedIds);
      const preflight = { trigger: 'membership_preflight', forceNegativeRefresh: true } as const;
      const deferred =
        candidateChatIds.length > 0 && !(await runSweep(organizationId, { ...preflight, candidateChatIds }));
      const targets = new Map<string, MembershipChatTarget>();
      const failures: MembershipChatFailure[] = [];
      for (const chatId of candidateChatIds) {
        const target = targetOf(organizationId, chatId);
        if (target) targets.set(target.chatId, target);
        else failures.push({ chatId, ...(deferred ? deferredFailure : unresolvedFailure) });
      }
      return { chatIds: [...targets.keys()], chatTargets: [...targets.values()], failures, deferred };
    },

    listReports: (organizationId) => reports.list(organizationId),
    dismissReport: (operationId) => reports.dismiss(operationId),
  };
}
