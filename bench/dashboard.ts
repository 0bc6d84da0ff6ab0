import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { SandboxApp } from '../sandbox/launch';
import { generateWorld, type World } from '../sandbox/world';
import { loadSandbox, scrollFrames } from './real-window';
import { type BenchResult, limited, median } from './result';

/** Each tab, with what it shows once its data has come. */
const TABS = [
  { name: 'Team', content: '#tabpanel-users article h3' },
  { name: 'Group Chats', content: '#tabpanel-chats article h3' },
  { name: 'Contacts', content: '#tabpanel-contacts tbody tr button' },
  { name: 'Subgroups', content: '#tabpanel-subgroups article h3' },
  { name: 'Overview', content: '#tabpanel-stats [aria-busy="false"]' },
];
const FIRST_OPENINGS = 5;
const SWITCHES = 9;
/** Keeps the late reads of one tab out of the next one's time. */
const SWITCH_PAUSE_MS = 400;
const SCROLL_FRAMES = 240;
const SCROLL_STEP_PX = 30;
/** A frame counts as dropped when the next comes this much later, in milliseconds. */
const DROPPED_AFTER_MS = 28;
const REORDERED_CHATS = 20;
const BURST_CHANGES = 100;
const HANDFUL = 5;
/** The program is idle when it has sent the page nothing for this long. */
const QUIET_MS = 2000;
const LOAD_TIMEOUT_MS = 240_000;

/** The dashboard of a very large workspace against that of a small one, in the real window. */
export async function run(): Promise<BenchResult[]> {
  const small = await inDashboard(worldWith(40, 8), ({ page }) => timeTabs(page));
  return inDashboard(worldWith(20_000, 2000), async (app) => {
    const results = [...(await timeTabs(app.page))].map(([what, ms]) => {
      const baseline = small.get(what)!;
      return limited(
        `${what}, 20,000 members and 2,000 chats against 40 and 8`,
        ms / baseline,
        'x',
        1.5,
        baseline,
      );
    });
    for (const tab of ['Team', 'Group Chats']) {
      const dropped = await droppedFrames(app, tab);
      results.push(
        limited(`Dropped frames of ${SCROLL_FRAMES} while scrolling ${tab}`, dropped, 'frames', 0),
      );
    }
    const drift = await driftWhileReordering(app);
    results.push(limited(`The chat in view moves while ${REORDERED_CHATS} others pass it`, drift, 'px', 0));
    return [...results, ...(await readsOfChanges(app))];
  });
}

const isSupergroup = (chatId: string) => Number(chatId) < -1_000_000_000_000;

/** One workspace, which manages exactly that many of the user's groups. */
function worldWith(members: number, chats: number): World {
  const world = generateWorld({ workspaceSizes: [members], chats: chats * 5 });
  const workspace = world.workspaces[0]!;
  // For a basic group that the user is not in, the program would ask about all supergroups for many minutes.
  const managed = workspace.chats.filter(({ telegramChatId }) => isSupergroup(telegramChatId));
  workspace.chats = managed;
  const taken = new Set(managed.map(({ telegramChatId }) => telegramChatId));
  for (const { id, kind } of world.chats) {
    if (kind !== 'supergroup' || taken.has(id)) continue;
    managed.push({ ...managed[0]!, id: `managed${id}`, telegramChatId: id });
  }
  if (managed.length < chats) throw new Error(`The user has only ${managed.length} groups`);
  managed.length = chats;
  return world;
}

async function inDashboard<Result>(
  world: World,
  measure: (app: SandboxApp) => Promise<Result>,
): Promise<Result> {
  const { createOutside, launchApp } = await loadSandbox();
  const outside = await createOutside({ world });
  const app = await launchApp({ world: outside });
  try {
    app.page.setDefaultTimeout(LOAD_TIMEOUT_MS);
    app.telegram.acquaintDevices(); // a new device gets to know thousands of members only in many minutes
    await app.signIn();
    await dashboardButton(app.page).click();
    const { members, chats } = world.workspaces[0]!;
    for (const figure of [
      `${members.length.toLocaleString('en-US')} people`,
      `${chats.length.toLocaleString('en-US')} chats`,
    ])
      await app.page.getByRole('button', { name: new RegExp(`^${figure}`) }).waitFor();
    // A first start still loads the whole Telegram account, which is no part of the dashboard's time.
    await untilAtRest(app);
    return await measure(app);
  } finally {
    await app.kill();
    await outside.close();
  }
}

const dashboardButton = (page: Page) => page.getByRole('button', { name: /Organization dashboard/ });
const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();

async function untilAtRest(app: SandboxApp): Promise<void> {
  const heard = () => app.events('td:changed').length + app.events('db:changed').length;
  for (let before = -1; before !== heard(); await wait(QUIET_MS)) before = heard();
}

/** The median time to open each tab, in ms: in a page new to the dashboard, and from another tab. */
async function timeTabs(page: Page): Promise<Map<string, number>> {
  const times = new Map<string, number[]>();
  const note = (what: string, ms: number) => times.set(what, [...(times.get(what) ?? []), ms]);
  for (let round = 0; round < FIRST_OPENINGS; round++) {
    await page.evaluate(() => location.replace('#/'));
    await page.reload();
    await dashboardButton(page).waitFor();
    await wait(QUIET_MS);
    // These are loaded with the dashboard; Contacts only when it is chosen.
    const loadedAtOnce = TABS.filter(({ name }) => name !== 'Contacts');
    const contents = loadedAtOnce.map(({ content }) => content);
    const arrivals = await dashboardButton(page).evaluate(clickAndWaitFor, contents);
    for (const [index, { name }] of loadedAtOnce.entries()) note(`Opening ${name} first`, arrivals[index]!);
  }
  for (let round = 0; round < SWITCHES; round++) {
    for (const { name, content } of TABS) {
      const [ms] = await page.getByRole('tab', { name }).evaluate(clickAndWaitFor, [content]);
      note(`Switching to ${name}`, ms!);
      await wait(SWITCH_PAUSE_MS);
    }
  }
  return new Map([...times].map(([what, values]) => [what, median(values)]));
}

/** Runs in the page: the milliseconds from the click until each of the contents has been drawn. */
async function clickAndWaitFor(control: HTMLElement, contents: string[]): Promise<number[]> {
  await new Promise(requestAnimationFrame);
  const begin = performance.now();
  control.click();
  return Promise.all(
    contents.map(async (content) => {
      do await new Promise(requestAnimationFrame);
      while (!document.querySelector(content));
      await new Promise(requestAnimationFrame);
      return performance.now() - begin;
    }),
  );
}

const shownGrid = (page: Page) => page.getByRole('tabpanel').getByRole('region');

async function droppedFrames(app: SandboxApp, tab: string): Promise<number> {
  await openTab(app.page, tab);
  await untilAtRest(app);
  const frames = await scrollFrames(shownGrid(app.page), SCROLL_FRAMES, SCROLL_STEP_PX);
  // A frame in which the list can't move, because more is still being loaded, counts as dropped too.
  return frames.filter(({ ms, hasMoved }) => ms > DROPPED_AFTER_MS || !hasMoved).length;
}

/** How far the first card in view moves in any frame while chats from far below it get messages. */
async function driftWhileReordering(app: SandboxApp): Promise<number> {
  await untilAtRest(app);
  const { chats, workspaces } = app.world.world;
  const managed = new Set(workspaces[0]!.chats.map(({ telegramChatId }) => telegramChatId));
  const risers = chats.filter(({ id }) => managed.has(id)).slice(-REORDERED_CHATS);
  const watch = await shownGrid(app.page).evaluateHandle((grid) => {
    const topOf = (element: Element) => element.getBoundingClientRect().top;
    const card = [...grid.querySelectorAll('article')].find((each) => topOf(each) >= topOf(grid))!;
    const [place, scrolled] = [topOf(card), grid.scrollTop];
    const seen = { drift: 0, hasReordered: false };
    const look = () => {
      seen.drift = Math.max(seen.drift, card.isConnected ? Math.abs(topOf(card) - place) : grid.clientHeight);
      seen.hasReordered ||= grid.scrollTop !== scrolled || seen.drift > 0;
      requestAnimationFrame(look);
    };
    look();
    return seen;
  });
  for (const { id, creatorId } of risers) {
    app.telegram.as(creatorId).send(id, 'Anybody still here?');
    await wait(100);
  }
  await untilAtRest(app);
  const { drift, hasReordered } = await watch.jsonValue();
  if (!hasReordered) throw new Error('No chat has passed the one in view');
  return drift;
}

/** Counts the reads of two live lists, the workspace's and a subgroup's, while a colleague changes roles. */
async function readsOfChanges(app: SandboxApp): Promise<BenchResult[]> {
  const { page } = app;
  await openTab(page, 'Subgroups');
  await page.getByRole('article').first().click();
  await page.getByRole('dialog').getByRole('article').getByRole('heading').first().waitFor();
  await untilAtRest(app);
  const reads = await page.evaluateHandle(() => {
    const { memberships } = (window as unknown as { zulvo: { db: { memberships: ListReads } } }).zulvo.db;
    const read = memberships.listEntityCursor;
    const lists: string[] = [];
    memberships.listEntityCursor = (orgId, list, ...rest) => {
      lists.push(list);
      return read(orgId, list, ...rest);
    };
    return lists;
  });

  const { id: organizationId, members } = app.world.world.workspaces[0]!;
  const colleague = members.find(({ role }) => role === 'admin')!;
  const plain = members.filter(({ role, invitation }) => role === 'member' && invitation === 'accepted');
  const readsAfter = async (changes: number) => {
    for (const { telegramUserId } of plain.splice(0, changes)) {
      const input = { organizationId, targetUserTelegramId: telegramUserId, newRole: 'admin' };
      await app.backend.act(colleague.telegramUserId, 'updateOrgMemberRole', { input });
    }
    await untilAtRest(app);
    const lists = await reads.evaluate((counted) => counted.splice(0));
    const counts = ['organization', 'subgroup'].map((kind) => lists.filter((list) => list === kind).length);
    if (counts.includes(0)) throw new Error('A live list was not read again');
    return Math.max(...counts);
  };
  return [
    limited('Reads of each live list for one changed member', await readsAfter(1), 'reads', 1),
    limited(`The same for a burst of ${BURST_CHANGES}`, await readsAfter(BURST_CHANGES), 'reads', HANDFUL),
  ];
}

interface ListReads {
  listEntityCursor(orgId: string, list: string, ...rest: unknown[]): Promise<unknown>;
}
