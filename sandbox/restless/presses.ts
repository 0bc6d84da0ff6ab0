/**
 * A user who means every press: only what has stood under the hand for a moment is pressed, and exactly that must take
 * the press at once, while others write and change the workspace.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { JSHandle, Page } from 'playwright-core';
import { stirWorkspace } from '../backend/stir';
import type { SandboxApp } from '../launch';
import type { Random } from '../world/random';
import { openWorkspace } from './company';
import { goToPlace, openChatId, type Place } from './places';

/** What stands still for this long was seen. */
const SEEN_MS = 300;
const MESSAGE_INTERVAL_MS = 500;
const WORKSPACE_INTERVAL_MS = 2_000;
const OUTCOME_TIMEOUT_MS = 15_000;
/** One turn of the wheel. */
const NOTCH_PX = 120;
/** The friends who write are among the first in the list of chats. */
const LIVELY_FRIENDS = 14;
const PRESSES_PER_PLACE = 20;
/** Colleagues may have taken all chats out of the workspace. */
const ROWS_TIMEOUT_MS = 5_000;

/** The rows that are pressed in each place. */
const lists = {
  chats: '#main-chat-view [data-chat-id]',
  groupChats: '[aria-label="Group chats"] article[tabindex="0"]',
  contacts: 'tbody td:first-child button',
} satisfies Partial<Record<Place, string>>;

const ROUND = ['chats', 'groupChats', 'chats', 'contacts'] as const;

export interface DeliberatePresses {
  /** Presses that were ignored or that hit something else. */
  faults: string[];
  /** The number of presses by place; those that came too late on a slow machine do not count. */
  counts: Record<string, number>;
}

export async function pressDeliberately(
  app: SandboxApp,
  random: Random,
  count: number,
): Promise<DeliberatePresses> {
  const faults: string[] = [];
  const counts: Record<string, number> = {};
  const leave = keepCompany(app, random);
  try {
    for (let done = 0, visit = 0; done < count && faults.length === 0; visit++) {
      const place = ROUND[visit % ROUND.length]!;
      if (!(await goToPlace(app, place, random))) continue;
      if (!(await hasRows(app.page, lists[place]))) continue;
      for (let press = 0; press < Math.min(PRESSES_PER_PLACE, count); press++) {
        const outcome = await pressRow(app, random, place);
        if (outcome === 'undecided') continue;
        if (outcome !== 'right') faults.push(`In ${place}, ${outcome}`);
        counts[place] = (counts[place] ?? 0) + 1;
        done += 1;
      }
    }
  } finally {
    await leave();
  }
  return { faults, counts };
}

/** Two messages a second come in, and colleagues change the workspace. Returns a function that ends it. */
function keepCompany(app: SandboxApp, random: Random): () => Promise<void> {
  const { telegram, backend, world } = app;
  const friendIds = world.world.telegram.privateChatIds.slice(0, LIVELY_FRIENDS);
  const groups = onboardedGroups(app);
  const end = new AbortController();
  const every = async (intervalMs: number, act: () => unknown) => {
    while (!end.signal.aborted) {
      await act();
      await delay(intervalMs, null, { signal: end.signal }).catch(() => {});
    }
  };
  const company = [
    every(MESSAGE_INTERVAL_MS, () => {
      const friendId = random.pick(friendIds);
      telegram.as(friendId).send(friendId, `Have you heard? ${random.between(1, 999)}`);
      const group = random.pick(groups);
      telegram.as(group.creatorId).send(group.id, `Who has time? ${random.between(1, 999)}`);
    }),
    every(WORKSPACE_INTERVAL_MS, () =>
      stirWorkspace(backend, openWorkspace(app), { random, count: 1, spare: [world.world.userId] }),
    ),
  ];
  return async () => {
    end.abort();
    await Promise.all(company);
  };
}

/** The groups that are in the open workspace now. */
function onboardedGroups(app: SandboxApp) {
  const onboarded = app.backend.world.workspace(openWorkspace(app))!.active('group_chat');
  return app.world.world.chats.filter(({ id }) =>
    onboarded.some(({ telegramChatId }) => telegramChatId === id),
  );
}

/** What the page knows of the row under the hand. */
interface Watch {
  row: Element | null;
  /** Whether something else has come there before the press. */
  hasChanged: boolean;
  /** What has taken the press; null if nothing can be pressed there. */
  hit?: Element | null;
}

const hasRows = (page: Page, rows: string) =>
  page
    .locator(rows)
    .first()
    .waitFor({ timeout: ROWS_TIMEOUT_MS })
    .then(
      () => true,
      () => false,
    );

async function pressRow(app: SandboxApp, random: Random, place: keyof typeof lists): Promise<string> {
  const { page } = app;
  const rows = lists[place];
  const places = await page.evaluate(findRows, rows);
  if (places.length === 0) return 'undecided'; // a dialog that closes still covers them
  const { x, y } = random.pick(places);
  await page.mouse.move(x, y, { steps: 3 });
  if (random.chance(0.4)) await page.mouse.wheel(0, random.pick([-1, 1, 2, 3]) * NOTCH_PX);
  const watch: JSHandle<Watch> = await page.evaluateHandle(watchHand, [x, y, rows, SEEN_MS] as const);
  // The row may have left while the hand was on its way, or the wheel has brought none.
  if (!(await watch.evaluate(({ row }) => row !== null))) return 'undecided';
  await page.mouse.down();
  await page.mouse.up();
  const { name, label, chatId, outcome } = await watch.evaluate(readOutcome);
  if (outcome === 'ignored') return `a press on “${name}” was ignored`;
  if (outcome === 'nothing') {
    // A chat that a colleague has just taken out of the workspace leaves a gap.
    const hasLeft = place === 'groupChats' && !onboardedGroups(app).some(({ title }) => title === label);
    return hasLeft ? 'undecided' : `a press on “${name}” hit nothing`;
  }
  if (outcome === 'other') return `a press on “${name}” hit something else`;
  if (outcome === 'right' && chatId)
    return (await hasOpened(page, chatId)) ? 'right' : `“${name}” did not open`;
  const opened = page.locator('[role=dialog], [role=menu]');
  if (outcome === 'right') await opened.first().waitFor();
  while ((await opened.count()) > 0) await page.keyboard.press('Escape');
  return outcome;
}

async function hasOpened(page: Page, chatId: string): Promise<boolean> {
  const deadline = performance.now() + OUTCOME_TIMEOUT_MS;
  while (performance.now() < deadline) if ((await openChatId(page)) === chatId) return true;
  return false;
}

/** Runs in the page: a point in each row that a pointer can reach. */
function findRows(rows: string): { x: number; y: number }[] {
  return [...document.querySelectorAll(rows)].flatMap((row) => {
    const { left, top, width, height } = row.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    return row.contains(document.elementFromPoint(x, y)) ? { x, y } : [];
  });
}

/** Runs in the page: what was to be pressed, and what has become of that. */
function readOutcome({ row, hasChanged, hit }: Watch) {
  let outcome = hit === row ? 'right' : 'other';
  if (hit === null) outcome = 'nothing';
  if (hit === undefined) outcome = hasChanged ? 'undecided' : 'ignored';
  return {
    name: row!.textContent,
    label: row!.getAttribute('aria-label'),
    chatId: row!.getAttribute('data-chat-id'),
    outcome,
  };
}

/** Runs in the page: resolves once the same row, or none, has stood at the point for long enough. */
function watchHand([x, y, rows, seenMs]: readonly [number, number, string, number]): Promise<Watch> {
  const rowAt = () => document.elementFromPoint(x, y)?.closest(rows) ?? null;
  const watch: Watch = { row: rowAt(), hasChanged: false };
  const note = ({ target }: Event) => {
    const element = target as Element;
    watch.hit = element.closest(rows) ?? element.closest('article, button');
  };
  return new Promise((resolve) => {
    let since = performance.now();
    let isSeen = false;
    const look = () => {
      const row = rowAt();
      if (isSeen) watch.hasChanged ||= row !== watch.row;
      else if (row !== watch.row) {
        watch.row = row;
        since = performance.now();
      } else if (performance.now() - since >= seenMs) {
        isSeen = true;
        document.addEventListener('click', note, { capture: true, once: true });
        resolve(watch);
      }
      if (watch.hit === undefined) requestAnimationFrame(look);
    };
    look();
  });
}
