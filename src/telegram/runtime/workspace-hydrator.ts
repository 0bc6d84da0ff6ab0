import { type Db, prepared } from '../../services/sqlite';
import { type Clock, delay } from '../../shared/concurrency';
import { sliceInto } from '../../shared/slices';

const CHATS_PER_STEP = 32;
const CHATS_AT_ONCE = 4;
/** From the end of one run to the next. */
const HOLD_OFF_MS = 5_000;

export interface WorkspaceHydratorInputs {
  getDb: () => Db;
  /** Raised whenever the projection is replaced. */
  getGeneration: () => number;
  canHydrate: () => boolean;
  ensure: (request: { chatIds: string[]; concurrency: number }) => Promise<unknown>;
  /** Fetches the people who belong to the workspace, also when another one is shown meanwhile. */
  fetchPeople: (workspaceId: string) => Promise<void>;
  reportError: (error: unknown) => void;
  clock: Clock;
}

interface Hydration {
  workspaceId: string;
  generation: number;
  isRunning: boolean;
  /** The workspace was requested again while the run was under way. */
  rerun: boolean;
  /** Milliseconds since the epoch. */
  retryAt: number;
  cancelTimer: (() => void) | null;
}

/**
 * Fetches what the mirror lacks of one workspace: its chats, then the people who belong to it. Asking for another
 * workspace, or for none, ends the one before.
 */
export function createWorkspaceHydrator(
  inputs: WorkspaceHydratorInputs,
): (workspaceId?: string | null) => void {
  const { clock, getDb, getGeneration, canHydrate } = inputs;
  let current: Hydration | null = null;

  function hydrate(workspaceId?: string | null): void {
    if (!workspaceId || !canHydrate()) {
      giveWay();
      return;
    }
    if (current?.workspaceId !== workspaceId || current.generation !== getGeneration()) {
      giveWay();
      current = {
        workspaceId,
        generation: getGeneration(),
        isRunning: false,
        rerun: false,
        retryAt: 0,
        cancelTimer: null,
      };
    }
    const hydration = current;
    const waitMs = hydration.retryAt - clock.now();
    if (hydration.isRunning) {
      hydration.rerun = true;
    } else if (waitMs > 0) {
      hydration.cancelTimer ??= clock.after(waitMs, () => {
        hydration.cancelTimer = null;
        if (current === hydration && hydration.generation === getGeneration()) hydrate(workspaceId);
      });
    } else {
      void run(hydration);
    }
  }

  /** Ends the hydration. People whose turn was still to come are fetched now: a list of members may await them. */
  function giveWay(): void {
    if (current?.cancelTimer) {
      current.cancelTimer();
      inputs.fetchPeople(current.workspaceId).catch(inputs.reportError);
    }
    current = null;
  }

  async function run(hydration: Hydration): Promise<void> {
    const isCurrent = () => current === hydration && hydration.generation === getGeneration() && canHydrate();
    hydration.rerun = false;
    hydration.isRunning = true;
    try {
      for (const chatIds of sliceInto(
        readIncompleteChatIds(getDb(), hydration.workspaceId),
        CHATS_PER_STEP,
      )) {
        if (!isCurrent()) break;
        await inputs.ensure({ chatIds, concurrency: CHATS_AT_ONCE });
        await delay(clock, 0); // the user's own requests come first
      }
      await inputs.fetchPeople(hydration.workspaceId);
    } catch (error) {
      inputs.reportError(error);
    }
    hydration.isRunning = false;
    hydration.retryAt = clock.now() + HOLD_OFF_MS;
    if (isCurrent() && hydration.rerun) hydrate(hydration.workspaceId);
  }

  return hydrate;
}

/** The workspace's chats that Telegram has not described yet, though it may. */
export function readIncompleteChatIds(db: Db, workspaceId: string): string[] {
  return prepared<{ id: string }>(
    db,
    `SELECT DISTINCT g.telegramChatId AS id
     FROM group_chats g LEFT JOIN td_chats c ON c.chat_id = g.telegramChatId
     WHERE g.organizationId = ? AND g.status = 'active' AND g.telegramChatId > ''
       AND (c.chat_id IS NULL
         OR (c.access_state IS NOT 'unavailable' AND (c.type IS NULL OR COALESCE(c.title, '') = '')))
     ORDER BY g.telegramChatId`,
  )
    .all(workspaceId)
    .map(({ id }) => String(id));
}
