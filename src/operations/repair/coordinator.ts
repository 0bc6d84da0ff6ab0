import type { Clock } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import type { LegacyChatRepair, SweepTrigger } from './legacy-chat-repair';

const DEBOUNCE_MS = 300;
const PERIOD_MS = 5 * 60_000;

const priorities: Record<SweepTrigger, number> = {
  startup: 4,
  membership_preflight: 3,
  subgroup_bulk: 2,
  td_update: 1,
  periodic: 0,
};

/**
 * Decides when the open workspace is swept: one sweep at a time, and a single one for all waiting requests.
 */
export interface ChatRepairCoordinator {
  /** Checks again which workspace is open and whether it can be swept. */
  syncLifecycle(): void;
  /** Telegram has changed groups or chat lists. */
  notifyTdUpdate(): void;
  /** Chats were put into a subgroup. */
  notifySubgroupBulkCompleted(): void;
  /** Stops the coordinator for good; a running sweep is completed. */
  stop(): void;
}

export interface ChatRepairCoordinatorOptions {
  repair: Pick<LegacyChatRepair, 'runSweep'>;
  getActiveOrganizationId(): string | null;
  hasAuthenticatedSession(): boolean;
  isTdAuthorized(): boolean;
  clock: Clock;
  periodicMs?: number;
  debounceMs?: number;
}

export function createChatRepairCoordinator(options: ChatRepairCoordinatorOptions): ChatRepairCoordinator {
  const { repair, clock, periodicMs = PERIOD_MS, debounceMs = DEBOUNCE_MS } = options;
  let activeId: string | null = null;
  let isSwept = false;
  let isStopped = false;
  let isRunning = false;
  /** The waiting request of the highest priority; it waits for the debounce or for the running sweep. */
  let waiting: SweepTrigger | null = null;
  let cancelDebounce = () => {};
  let cancelPeriodic = () => {};

  const isReady = () =>
    !isStopped && activeId !== null && options.hasAuthenticatedSession() && options.isTdAuthorized();

  function request(trigger: SweepTrigger, delayMs: number): void {
    if (!isReady()) return;
    if (!waiting || priorities[trigger] >= priorities[waiting]) waiting = trigger;
    if (isRunning) return;
    cancelDebounce();
    cancelDebounce = clock.after(delayMs, () => void sweep());
  }

  function takeWaiting(): SweepTrigger | null {
    const trigger = waiting;
    waiting = null;
    return trigger;
  }

  async function sweep(): Promise<void> {
    const trigger = takeWaiting();
    const organizationId = activeId;
    if (!trigger || !organizationId || !isReady()) return;
    isRunning = true;
    try {
      const forceNegativeRefresh = trigger === 'startup';
      const outcomes = await repair.runSweep(organizationId, { trigger, forceNegativeRefresh });
      if (outcomes && organizationId === activeId && isReady()) {
        isSwept = true;
        cancelPeriodic();
        cancelPeriodic = clock.after(periodicMs, () => request('periodic', 0));
      }
    } catch (error) {
      console.error('[workspace-chat-repair] coordinator sweep failed', {
        organizationId,
        trigger,
        error: errorMessage(error),
      });
    }
    isRunning = false;
    const next = takeWaiting();
    if (next) request(next, 0);
  }

  function startOver(): void {
    isSwept = false;
    waiting = null;
    cancelDebounce();
    cancelPeriodic();
  }

  return {
    syncLifecycle() {
      const previousId = activeId;
      activeId = options.getActiveOrganizationId();
      if (activeId !== previousId || !isReady()) startOver();
      if (!isSwept) request('startup', 0);
    },
    notifyTdUpdate: () => request('td_update', debounceMs),
    notifySubgroupBulkCompleted: () => request('subgroup_bulk', debounceMs),
    stop() {
      isStopped = true;
      startOver();
    },
  };
}
