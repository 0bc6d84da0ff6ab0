import { SingleFlight } from '../../shared/concurrency';
import type { LegacyChatRepairOutcome, LegacyChatRepairReport } from '../../shared/events';
import { logEvent } from '../../shared/log-record';
import type { MembershipExecutionMode } from '../../shared/membership-jobs';
import type { MembershipChatFailure } from '../../shared/membership-workflows';
import { isTransientTelegramError } from '../../shared/telegram-failures';
import type { TelegramId } from '../../shared/workspace-commands';
import { uniqueIds } from '../ids';
import {
  type ClassificationOptions,
  type ClassificationServices,
  classifyCandidates,
  type Finding,
} from './classification';
import { failedOutcome, type ReplacementServices, replaceLegacyChat } from './replace-chat';
import { RepairReports } from './reports';
import type { ActiveChatProjection, RepairCandidate } from './repository';

export type SweepTrigger = 'startup' | 'membership_preflight' | 'subgroup_bulk' | 'td_update' | 'periodic';

export interface SweepOptions extends ClassificationOptions {
  trigger?: SweepTrigger;
  /** Sweeps only these chats; absent or empty means all. */
  candidateChatIds?: readonly string[];
}

export interface MembershipChatTarget {
  chatId: string;
  /** A basic group accepts one member per request, a supergroup many. */
  executionMode: MembershipExecutionMode;
}

/** Where, and how, a membership change can be made in Telegram. */
export interface MembershipChatPlan {
  chatIds: string[];
  chatTargets: MembershipChatTarget[];
  failures: MembershipChatFailure[];
  /** The chats could not be checked because Telegram or the backend's session was not ready. */
  deferred: boolean;
}

/** Replaces workspace chats that point at upgraded basic groups by their supergroups. */
export interface LegacyChatRepair {
  /**
   * Returns what the sweep did, or null when it had to be postponed. Joins a running sweep of the workspace.
   */
  runSweep(organizationId: string, options?: SweepOptions): Promise<LegacyChatRepairOutcome[] | null>;
  /** Repairs the chats where needed, and plans a membership change in them. */
  prepareMembershipChats(organizationId: string, chatIds: readonly TelegramId[]): Promise<MembershipChatPlan>;
  /** Those of one workspace, or of all; newest first. */
  listReports(organizationId?: string | null): LegacyChatRepairReport[];
  /** Returns whether the report was there. */
  dismissReport(operationId: string): boolean;
}

export interface LegacyChatRepairOptions extends ClassificationServices {
  commands: ReplacementServices['commands'];
  /** Whether both Telegram and the backend are available. */
  isReady(): boolean;
  /** Brings the latest changes of the workspace into the local copy, or fails. */
  refresh(organizationId: string): Promise<void>;
  /** Whether the viewer has the right to replace this chat. */
  mayReplace(chat: ActiveChatProjection): boolean;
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
  const { repository, resolver, clock, isReady, mayReplace } = services;
  const reports = new RepairReports(services.emitReport, repository, clock);
  const sweeps = new SingleFlight<string, LegacyChatRepairOutcome[] | null>();
  /** What sweeps have found, by workspace and chat. */
  const lastOutcomes = new Map<string, LegacyChatRepairOutcome>();
  const modes = new Map<string, MembershipExecutionMode>();
  /** Groups that the user is not in, checked again only after a restart or a decision about them. */
  const foreign = new Set<string>();
  const keyOf = (organizationId: string, chatId: string) => `${organizationId}:${chatId}`;

  /**
   * The chat as the workspace has it now: while Telegram was asked, a colleague may have moved, removed or repaired
   * it. Null also when that is not known; a later sweep tries again.
   */
  async function readAnew(candidate: RepairCandidate): Promise<RepairCandidate | null> {
    const { organizationId, telegramChatId } = candidate;
    try {
      await services.refresh(organizationId);
    } catch (error) {
      logEvent('warn', 'chat_repair.workspace_not_refreshed', { error });
      return null;
    }
    const current = repository.getActiveChatProjection(organizationId, telegramChatId);
    return current && { ...candidate, ...current };
  }

  /** Replaces the chat if it was upgraded, or remembers what was found. Null if there is nothing to report. */
  async function actOn(finding: Finding): Promise<LegacyChatRepairOutcome | null> {
    const { candidate } = finding;
    const key = keyOf(candidate.organizationId, candidate.telegramChatId);
    if ('error' in finding) {
      if (candidate.chatType) return failedOutcome(candidate, 'resolve', finding.error);
      if (!isTransientTelegramError(finding.error)) foreign.add(key);
      return null;
    }
    const { answer } = finding;
    if (!answer) return null;
    if (answer.canonicalChatId === candidate.telegramChatId) {
      modes.set(key, answer.chatType === 'basic' ? 'single' : 'bulk');
      return null;
    }
    const current = mayReplace(candidate) ? await readAnew(candidate) : null;
    return current && replaceLegacyChat(services, current, answer.canonicalChatId);
  }

  async function sweep(organizationId: string, options: SweepOptions) {
    const startedAt = clock.now();
    const only = new Set(options.candidateChatIds);
    const isDue = ({ telegramChatId, chatType }: ActiveChatProjection) =>
      (only.size === 0 || only.has(telegramChatId)) &&
      (chatType || options.forceNegativeRefresh || !foreign.has(keyOf(organizationId, telegramChatId)));
    const candidates = repository.listRepairCandidates(organizationId).filter(isDue);
    if (candidates.length === 0) return [];
    if (!isReady()) return null;
    const { findings, ...costs } = await classifyCandidates(services, candidates, options);
    if (!isReady()) return null; // signed out meanwhile: what failed says nothing about the chats

    const outcomes: LegacyChatRepairOutcome[] = [];
    for (const finding of findings) {
      const outcome = await actOn(finding);
      if (outcome) outcomes.push(outcome);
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
    // A preflight needs a sweep that starts after its call, so it waits for the running one to end.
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

  /** For a chat unknown to workspace and mirror, such as a group repaired in an earlier run. */
  async function askTelegram(chatId: string): Promise<MembershipChatTarget | null> {
    const found = await resolver.resolveExistingUpgrade(chatId).catch(() => null); // the plan reports the chat
    return (
      found && {
        chatId: found.canonicalChatId,
        executionMode: found.chatType === 'basic' ? 'single' : 'bulk',
      }
    );
  }

  return {
    runSweep,

    async prepareMembershipChats(organizationId, askedIds) {
      const candidateChatIds = uniqueIds(askedIds);
      const preflight = { trigger: 'membership_preflight', forceNegativeRefresh: true } as const;
      let deferred =
        candidateChatIds.length > 0 && !(await runSweep(organizationId, { ...preflight, candidateChatIds }));
      const targets = new Map<string, MembershipChatTarget>();
      const failures: MembershipChatFailure[] = [];
      for (const chatId of candidateChatIds) {
        const known = targetOf(organizationId, chatId);
        deferred ||= !known && !isReady();
        const target = known ?? (deferred ? null : await askTelegram(chatId));
        if (target) targets.set(target.chatId, target);
        else failures.push({ chatId, ...(deferred ? deferredFailure : unresolvedFailure) });
      }
      return { chatIds: [...targets.keys()], chatTargets: [...targets.values()], failures, deferred };
    },

    listReports: (organizationId) => reports.list(organizationId),
    dismissReport: (operationId) => reports.dismiss(operationId),
  };
}
