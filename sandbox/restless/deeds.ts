/** The single actions of a restless user. */
import { setTimeout as delay } from 'node:timers/promises';
import type { SandboxApp } from '../launch';
import { setUserHere } from '../presence';
import type { Random } from '../world/random';
import type { Aim, Aims } from './aims';
import type { Book } from './book';
import { fillOpenChat } from './company';
import { openChat, openChatId } from './places';
import { allowReading } from './sightings';
import { allowOverwriting, writeWord } from './writing';

/** Controls that would end the run, because they leave the account or the program. */
const SPARED_NAMES = 'sign out|log out|delete (my |zulvo )?account|terminate|quit|reset';
const CONTROLS = `button, a[href], input, textarea, summary, [contenteditable=true], [tabindex="0"], [data-message-id],
  [role=button], [role=tab], [role=option], [role=row], [role=switch], [role=checkbox], [role^=menuitem]`;
/** How many controls these have depends on the data, so they are grouped by appearance, not name. */
export const LIST_ITEMS = '[data-index], [data-message-id], [data-list-row], [role=option], [role=grid], tr';
/** What speaks of one person, chat or message. */
const ROWS = 'article, [data-list-row], [role=option], [role=row], tr, li, [role=dialog], [role=alertdialog]';
/**
 * The least used of this many random controls is pressed, which reaches more of the program than pure chance.
 */
const CANDIDATES = 3;

const keys = ['Escape', 'Escape', 'Tab', 'Shift+Tab', 'ArrowDown', 'ArrowUp', 'PageUp', 'End', 'Backspace'];
const texts = ['a', 'an', 'Hello', '@', '/', ':)', '42', 'مرحبا 👋', 'https://example.org', '%_\\', ' '];
/** Controls that take away what was written; other people's rows are judged by what was requested. */
const TAKING_AWAY = /discard|delete|clear|remove|cancel/i;
/** Controls that mark chats as read. */
const READING = /\bread\b/i;
const NOTHING = 'nothing to press';
/** Controls that open a chat or profile. */
const LEADING_AWAY = /^(Message( |$)|View profile|@)/;
/** Between aiming and pressing. */
const SLOWEST_PRESS_MS = 250;
/** After this time the user sees what has changed under the pointer. */
const NOTICING_MS = 350;
/** How long a list may go on after the wheel or a key. Nobody aims at a row that moves. */
const SCROLLING_MS = 300;
/** For a menu entry that depends on Telegram's answer. */
const ENTRY_MS = 1_000;
const sizes = [
  { width: 640, height: 600 },
  { width: 800, height: 600 },
  { width: 1440, height: 900 },
];

export interface Target {
  name: string;
  /** Equal for controls that do the same. */
  kind: string;
  x: number;
  y: number;
}

export interface Scene {
  app: SandboxApp;
  random: Random;
  tried: Tried;
  book: Book;
  aims: Aims;
  /** Lets others act in the middle of a deed. */
  meanwhile(): Promise<void>;
}

/** Performs one action and returns its description. */
type Deed = (scene: Scene) => Promise<string>;

/** How often each kind of control has been pressed. */
export type Tried = Map<string, number>;

const deeds: ReadonlyArray<[weight: number, deed: Deed]> = [
  [20, (scene) => press(scene, 'left')],
  [20, async (scene) => `${await press(scene, 'left')}, ${await writeWord(scene)}`],
  [8, changeMind],
  [6, openAmongNews],
  [6, leaveWindow],
  [8, (scene) => press(scene, 'right')],
  [16, writeWord],
  [6, editMessage],
  [6, writeComment],
  [
    14,
    async ({ app: { page }, random, book }) => {
      const key = random.pick(keys);
      if (key === 'Backspace') book.allowLoss(await openChatId(page));
      await page.keyboard.press(key);
      await delay(SCROLLING_MS);
      return `key ${key}`;
    },
  ],
  [
    8,
    async (scene) => {
      const { random, app } = scene;
      const { page } = app;
      const [text, submits] = [random.pick(texts), random.chance(0.5)];
      const isTyping = await page.evaluate(() => document.activeElement?.matches(':read-write'));
      if (!isTyping) return 'nowhere to type';
      await allowOverwriting(scene);
      await page.keyboard.insertText(text);
      if (submits) await page.keyboard.press('Enter');
      return `type ${text}${submits ? ' and Enter' : ''}`;
    },
  ],
  [
    8,
    async ({ app: { page }, random }) => {
      const distance = random.pick([-2_000, -400, 400, 2_000]);
      await page.mouse.wheel(0, distance);
      await delay(SCROLLING_MS);
      return `scroll by ${distance}`;
    },
  ],
  [
    2,
    async ({ app: { page }, random }) => {
      const size = random.pick(sizes);
      await page.setViewportSize(size);
      return `resize to ${size.width}`;
    },
  ],
];
const weightedDeeds = deeds.flatMap(([weight, deed]) => Array<Deed>(weight).fill(deed));

export const doSomething: Deed = (scene) => scene.random.pick(weightedDeeds)(scene);

/** Opens a chat while a message moves another one to the top of the list. */
function openAmongNews(scene: Scene): Promise<string> {
  const { telegram, world } = scene.app;
  const friendId = scene.random.pick(world.world.telegram.privateChatIds);
  const meanwhile = async () => void telegram.as(friendId).send(friendId, 'Have you heard?');
  return press({ ...scene, meanwhile }, 'left', '[data-chat-id]');
}

/** Is at another program for a moment, while others go on writing in the open chat. */
async function leaveWindow({ app, random, meanwhile }: Scene): Promise<string> {
  await setUserHere(app.page, false);
  await fillOpenChat(app, random);
  await meanwhile();
  await setUserHere(app.page, true);
  await app.page.evaluate(() => new Promise(requestAnimationFrame)); // for a look at what has come
  return 'leave the window while others write';
}

/** Asks for something, but is writing in another chat by the time that Telegram answers. */
async function changeMind(scene: Scene): Promise<string> {
  const { page, telegram, world } = scene.app;
  const answer = telegram.hold('*');
  const alone = { ...scene, meanwhile: async () => {} };
  let pressed = await press(alone, 'left', CONTROLS, LEADING_AWAY);
  if (pressed === NOTHING) pressed = await press(alone, 'left');
  const chatId = scene.random.pick(world.world.telegram.privateChatIds);
  await openChat(page, chatId).catch(() => {}); // a dialog may keep the user where they are
  const written = await writeWord({ ...scene, meanwhile: async () => answer() });
  answer();
  return `${pressed}, go to chat ${chatId}, ${written}`;
}

/** Edits one of the user's own messages in view, and goes on writing. */
async function editMessage(scene: Scene): Promise<string> {
  const { page, telegram } = scene.app;
  const chatId = Number(await openChatId(page));
  const own = telegram.written().flatMap(({ message }) => (message?.chat_id === chatId ? message.id : []));
  if (own.length === 0) return writeWord(scene);
  const opened = await press(scene, 'right', own.map((id) => `#chat-area [data-message-id="${id}"]`).join());
  const entry = page.getByRole('menuitem', { name: 'Edit', exact: true });
  await entry.waitFor({ timeout: ENTRY_MS }).catch(() => {}); // not every message can be edited
  const chosen = await press(scene, 'left', '[role=menuitem]', /^Edit$/);
  return [opened, chosen, await writeWord(scene), await writeWord(scene)].join(', ');
}

/** Comments on a post in view, and goes on writing. */
async function writeComment(scene: Scene): Promise<string> {
  const opened = await press(scene, 'left', '#chat-area button', /comment/i);
  return [opened, await writeWord(scene), await writeWord(scene)].join(', ');
}

/** Presses one of the controls with such a name. */
async function press(
  scene: Scene,
  button: 'left' | 'right',
  controls = CONTROLS,
  names = /^/,
): Promise<string> {
  const { random, tried, book, aims } = scene;
  const { page } = scene.app;
  const inView = await page.evaluate(findTargets, [controls, SPARED_NAMES, LIST_ITEMS] as const);
  const groups = inView
    .map((group) => group.filter(({ name }) => names.test(name)))
    .filter(({ length }) => length > 0);
  if (groups.length === 0) {
    await page.keyboard.press('Escape');
    return NOTHING;
  }
  const timesTried = ({ kind }: Target) => tried.get(`${button} ${kind}`) ?? 0;
  const target = Array.from({ length: CANDIDATES }, () => random.pick(random.pick(groups))).reduce(
    (least, next) => (timesTried(next) < timesTried(least) ? next : least),
  );
  const { name, kind, x, y } = target;
  tried.set(`${button} ${kind}`, timesTried(target) + 1);
  const others = scene.meanwhile();
  let aim: Aim;
  let aimedAt: number;
  // Aims anew where a slow machine has taken too long.
  do {
    aimedAt = performance.now();
    await page.mouse.move(x, y);
    aim = await page.evaluate(readAim, [target, CONTROLS, ROWS] as const);
    await delay(random.between(0, SLOWEST_PRESS_MS));
  } while (performance.now() - aimedAt > NOTICING_MS);
  // Unlike `click`, these don't move the pointer, which would be aiming anew.
  await page.mouse.down({ button });
  await page.mouse.up({ button });
  const lateEntry = await page.evaluate(() => (window as unknown as Watched).lateEntry);
  for (const name of lateEntry ? [aim.name, lateEntry] : [aim.name]) {
    aims.add({ ...aim, name });
    if (TAKING_AWAY.test(name)) book.allowLoss(aim.chatId);
    if (READING.test(name)) await allowReading(scene.app);
  }
  aims.pressed(aim, await openChatId(page));
  await others;
  return `${button} click on ${name}`;
}

/** Runs in the page: the controls that a pointer can reach, grouped by kind so that a long list counts once. */
export function findTargets([selector, spared, listItems]: readonly [string, string, string]): Target[][] {
  const groups = new Map<string, Target[]>();
  for (const control of document.querySelectorAll(selector)) {
    const { left, top, width, height } = control.getBoundingClientRect();
    // A click into the middle of a text would split a word.
    const x = control.matches(':read-write') ? left + width - 3 : left + width / 2;
    const y = top + height / 2;
    if (width === 0 || control.matches(':disabled')) continue;
    const hit = document.elementFromPoint(x, y);
    if (!hit || !control.contains(hit)) continue;
    const nearest = hit.closest(selector) ?? control;
    const name = (nearest.getAttribute('aria-label') ?? nearest.textContent).slice(0, 60);
    if (new RegExp(spared, 'i').test(name)) continue;
    const isOneOfMany = control.closest(listItems) || control.matches('article') || !/\p{L}/u.test(name);
    const kind = isOneOfMany ? control.className.toString() : name;
    groups.set(kind, [...(groups.get(kind) ?? []), { name, kind, x, y }]);
  }
  return [...groups.values()];
}

/** What is noted in the page. */
interface Watched {
  /** The entry that was pressed of a menu that the user had asked for, but which opened only after they had aimed elsewhere. */
  lateEntry: string | null;
}

/** Runs in the page: what is under the pointer. */
function readAim([{ x, y }, selector, rows]: readonly [Target, string, string]): Aim {
  const watched = window as unknown as Watched;
  watched.lateEntry = null;
  if (!document.querySelector('[role=menu]')) {
    const noteEntry = ({ target }: Event) => {
      watched.lateEntry = (target as Element).closest('[role^=menuitem]')?.textContent ?? null;
    };
    addEventListener('pointerdown', noteEntry, { capture: true, once: true });
  }
  const hit = document.elementFromPoint(x, y);
  const control = hit?.closest(selector);
  const message = hit?.closest<HTMLElement>('[data-message-id]');
  const parts = [...(message?.querySelectorAll<HTMLElement>('[data-album-part]') ?? [])];
  return {
    name: control?.getAttribute('aria-label') ?? control?.textContent ?? '',
    row: (hit?.closest(rows) ?? control)?.textContent ?? '',
    messageIds: message
      ? [message.dataset.messageId, ...parts.map((it) => it.dataset.albumPart)].map(Number)
      : [],
    rowChatId: hit?.closest('[data-chat-id]')?.getAttribute('data-chat-id') ?? null,
    chatId: document.querySelector('#chat-area')?.getAttribute('data-open-chat-id') ?? null,
  };
}
