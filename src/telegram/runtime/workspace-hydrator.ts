import { type Db, prepared } from '../../services/sqlite';
import { type Clock, delay } from '../../shared/concurrency';

const idsPerPage = 32;
const chatsAtOnce = 4;
/** From the end of one run to the next. */
const holdOffMs = 5_000;

export interface WorkspaceHydratorInputs {
  getDb: () => Db;
  /** Raised whenever the projection is another. */
  getGeneration: () => number;
  canHydrate: () => boolean;
  ensure: (request: { chatIds: string[]; concurrency: number }) => Promise<unknown>;
  ensureUsers: (userIds: string[]) => Promise<unknown>;
  reportError: (error: unknown) => void;
  clock: Clock;
}

interface Hydration {
  workspaceId: string;
  generation: number;
  isRunning: boolean;
  /** Somebody has asked again while the run was under way. */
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
  const { clock, getGeneration, canHydrate } = inputs;
  let current: Hydration | null = null;

  function hydrate(workspaceId?: string | null): void {
    if (!workspaceId || !canHydrate()) {
      current?.cancelTimer?.();
      current = null;
      return;
    }
    if (current?.workspaceId !== workspaceId || current.generation !== getGeneration()) {
      current?.cancelTimer?.();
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

  async function run(hydration: Hydration): Promise<void> {
    const isCurrent = () => current === hydration && hydration.generation === getGeneration() && canHydrate();
    hydration.rerun = false;
    hydration.isRunning = true;
    try {
      await eachPage(isCurrent, hydration.workspaceId, readIncompleteChatIds, (chatIds) =>
        inputs.ensure({ chatIds, concurrency: chatsAtOnce }),
      );
      await eachPage(isCurrent, hydration.workspaceId, readUnknownMemberIds, inputs.ensureUsers);
    } catch (error) {
      inputs.reportError(error);
    }
    hydration.isRunning = false;
    hydration.retryAt = clock.now() + holdOffMs;
    if (isCurrent() && hydration.rerun) hydrate(hydration.workspaceId);
  }

  /** Pages begin after the last id of the page before, so that an id that stays incomplete is passed once. */
  async function eachPage(
    isCurrent: () => boolean,
    workspaceId: string,
    readIds: (db: Db, workspaceId: string, after: string) => string[],
    work: (ids: string[]) => Promise<unknown>,
  ): Promise<void> {
    let after = '';
    while (isCurrent()) {
      const ids = readIds(inputs.getDb(), workspaceId, after);
      const last = ids.at(-1);
      if (last === undefined) return;
      after = last;
      await work(ids);
      await delay(clock, 0); // the user's own requests come first
    }
  }

  return hydrate;
}

function readIncompleteChatIds(db: Db, workspaceId: string, after: string): string[] {
  return readIds(
    db,
    `SELECT DISTINCT g.telegramChatId AS id
     FROM group_chats g LEFT JOIN td_chats c ON c.chat_id = g.telegramChatId
     WHERE g.organizationId = ? AND g.status = 'active' AND g.telegramChatId > ?
       AND (c.chat_id IS NULL
         OR (c.access_state IS NOT 'unavailable' AND (c.type IS NULL OR COALESCE(c.title, '') = '')))
     ORDER BY g.telegramChatId LIMIT ${idsPerPage}`,
    workspaceId,
    after,
  );
}

/** The members of the workspace itself, not of its subgroups, whom the mirror cannot name. */
function readUnknownMemberIds(db: Db, workspaceId: string, after: string): string[] {
  return readIds(
    db,
    `SELECT DISTINCT m.telegramUserId AS id
     FROM memberships m LEFT JOIN td_users u ON u.user_id = m.telegramUserId
     WHERE m.organizationId = ? AND m.entityType = 'organization' AND m.entityId = m.organizationId
       AND m.status = 'active' AND m.invitationStatus = 'accepted' AND m.telegramUserId > ?
       AND (u.raw_json IS NULL
         OR TRIM(COALESCE(u.first_name, '') || COALESCE(u.last_name, '') || COALESCE(u.username, '')) = '')
     ORDER BY m.telegramUserId LIMIT ${idsPerPage}`,
    workspaceId,
    after,
  );
}

function readIds(db: Db, sql: string, ...parameters: string[]): string[] {
  return prepared<{ id: string }>(db, sql)
    .all(...parameters)
    .map(({ id }) => String(id));
}
