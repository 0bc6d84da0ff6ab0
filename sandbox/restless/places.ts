/** Where a restless user starts again: random steps alone would stay in one area for the whole run. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import type { SandboxApp } from '../launch';
import type { Random } from '../world/random';
import type { Book } from './book';

/** A step on the way may fail or its target may be deleted; the user then continues from where they are. */
const WAY_TIMEOUT_MS = 3_000;
/** For a chat to open. */
const OPENING_MS = 3_000;
/** Between two presses of Escape; a layer that is closing takes the second one, too. */
const ESCAPE_INTERVAL_MS = 100;
/** For closing animations, and a program that has just started, on a busy machine. */
const SETTLING_MS = 10_000;
/** Answers the question whether to leave what was entered, which Escape would only take back. */
const GIVE_UP = /^(Yes|Discard)$/;
const LAYERS = '[role=dialog], [role=alertdialog], [role=menu], [role=listbox]';

type Way = (app: SandboxApp, random: Random) => Promise<void>;

const click = (control: Locator, timeout = WAY_TIMEOUT_MS) => control.first().click({ timeout });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const goTo = (page: Page, name: string | RegExp) =>
  click(page.getByRole('navigation', { name: 'Main' }).getByRole('button', { name }));

const toTab =
  (names: string[]): Way =>
  async ({ page }, random) => {
    const name = random.pick(names);
    await goTo(page, /^Organization dashboard/);
    await click(page.getByRole('tab', { name }));
  };

/** Opens a chat like a click on a notification, and waits until it is there. */
export async function openChat(page: Page, chatId: string): Promise<void> {
  await page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
  await page.locator(`#chat-area[data-open-chat-id="${chatId}"]`).waitFor({ timeout: OPENING_MS });
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))); // for its field
}

/** Null if none is open. */
export const openChatId = (page: Page) =>
  page.evaluate(() => document.querySelector('#chat-area')?.getAttribute('data-open-chat-id') ?? null);

const ways = {
  chats: ({ page }) => goTo(page, 'All Chats'),
  conversation({ page, world: { world } }, random) {
    const { showcase, keyboardBot, slowModeGroup, readOnlyChannel } = world.landmarks;
    const chatIds = [showcase, showcase, keyboardBot, slowModeGroup, readOnlyChannel];
    return openChat(page, random.pick([...chatIds, ...random.sample(world.chats, 3).map(({ id }) => id)]));
  },
  async comments({ page, world: { world } }) {
    await openChat(page, world.telegram.discussions[0]!.channelId);
    await click(page.locator('#chat-area').getByRole('button', { name: /comment/i }));
  },
  async groupSettings({ page, world: { world } }, random) {
    const { id, title } = random.pick(world.chats.filter(({ creatorId }) => creatorId === world.userId));
    await openChat(page, id);
    await click(page.locator('#chat-area').getByRole('button').filter({ hasText: title }));
    await click(button(page, 'Manage'));
  },
  dashboard: toTab(['Overview', 'Team', 'Subgroups', 'Group Chats']),
  groupChats: toTab(['Group Chats']),
  contacts: toTab(['Contacts']),
  settings: ({ page }) => goTo(page, 'Settings'),
} satisfies Record<string, Way>;

export type Place = keyof typeof ways;
/** In the order of the visits: most is written in conversations. */
export const places: Place[] = [
  'conversation',
  'comments',
  'chats',
  'conversation',
  'groupSettings',
  'dashboard',
  'conversation',
  'contacts',
  'settings',
];

/** Returns whether the user has arrived. */
export function goToPlace(app: SandboxApp, place: Place, random: Random): Promise<boolean> {
  return ways[place](app, random).then(
    () => true,
    () => false,
  );
}

/** Opens another of the user's workspaces: their role there may be another too. */
export async function switchWorkspace({ page, backend, world }: SandboxApp, random: Random): Promise<void> {
  const theirs = backend.world
    .activeWorkspaces()
    .filter((workspace) => workspace.memberOf(world.world.userId)?.invitationStatus === 'accepted');
  await click(button(page, 'Switch Organization'), SETTLING_MS);
  await click(page.getByRole('tab', { name: 'Workspaces' }), SETTLING_MS);
  const { name } = random.pick(theirs).organization;
  await click(page.getByRole('dialog').getByRole('button', { name }), SETTLING_MS);
}

/** Closes every dialog and menu by keyboard, and gives up what was entered there. */
export async function closeLayers(page: Page, onGiveUp = async () => {}): Promise<void> {
  const layers = page.locator(LAYERS);
  const deadline = performance.now() + SETTLING_MS;
  while ((await layers.count()) > 0 && performance.now() < deadline) {
    const question = layers.last().getByRole('button', { name: GIVE_UP }); // a chat behind may have such a button, too
    if (await question.isVisible()) {
      await onGiveUp();
      await click(question).catch(() => {}); // it may be closing already
    } else await page.keyboard.press('Escape');
    await delay(ESCAPE_INTERVAL_MS);
  }
}

/** Closes all layers. Returns what kept the user from it, or from going on afterwards. */
export async function findWayBack({ page }: SandboxApp, book: Book): Promise<string[]> {
  const layers = page.locator(LAYERS);
  const name =
    (await layers.count()) > 0 ? await layers.last().evaluate((it) => it.outerHTML.slice(0, 300)) : '';
  await closeLayers(page, async () => book.allowLoss(await openChatId(page)));
  if (!name) return [];
  const hasSettled = (isSettled: () => boolean) =>
    page.waitForFunction(isSettled, null, { timeout: SETTLING_MS }).then(
      () => true,
      () => false,
    );
  if (!(await hasSettled(() => !document.querySelector('[role=dialog], [role=alertdialog], [role=menu]')))) {
    return [`Escape does not close ${name}`];
  }
  const hasFocus = await hasSettled(() => document.activeElement !== document.body);
  return hasFocus ? [] : [`The focus is lost after closing ${name}`];
}
