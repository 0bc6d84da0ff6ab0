/** A user who clicks, types and resizes at random, while Telegram and the backend delay, refuse and reorder. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { watchFaults } from './faults';
import type { SandboxApp } from './launch';
import { Refusal } from './telegram/refusal';
import { createRandom, type Random } from './world/random';

const LONGEST_DELAY_MS = 400;
const DELAY_CHANCE = 0.25;
const REFUSAL_CHANCE = 0.06;
/** After so many steps the parties behave for a moment, and everything must come to rest. */
const STEPS_PER_ROUND = 150;
const REST_TIMEOUT_MS = 45_000;
const REMEMBERED_STEPS = 25;

/** What would end the run: the controls that leave the account or the program. */
const SPARED_NAMES = 'sign out|log out|delete (my |zulvo )?account|terminate|quit|reset';
const CONTROLS = `button, a[href], input, textarea, summary, [contenteditable=true], [tabindex="0"], [data-message-id],
  [role=button], [role=tab], [role=option], [role=row], [role=switch], [role=checkbox], [role^=menuitem]`;
const SPINNERS = 'svg[class*=spinner]:visible, [aria-busy=true]:visible';

const keys = ['Escape', 'Escape', 'Tab', 'Shift+Tab', 'ArrowDown', 'ArrowUp', 'PageUp', 'End', 'Backspace'];
const texts = ['a', 'an', 'Hello', '@', '/', ':)', '42', 'مرحبا 👋', 'https://example.org', '%_\\', ' '];
const sizes = [
  { width: 640, height: 600 },
  { width: 800, height: 600 },
  { width: 1440, height: 900 },
];

interface Target {
  name: string;
  x: number;
  y: number;
}

/** Does one thing and says what it was. */
type Deed = (page: Page, random: Random) => Promise<string>;

const deeds: ReadonlyArray<[weight: number, deed: Deed]> = [
  [56, (page, random) => press(page, random, 'left')],
  [8, (page, random) => press(page, random, 'right')],
  [
    14,
    async (page, random) => {
      const key = random.pick(keys);
      await page.keyboard.press(key);
      return `key ${key}`;
    },
  ],
  [
    12,
    async (page, random) => {
      const [text, submits] = [random.pick(texts), random.chance(0.5)];
      const isTyping = await page.evaluate(() => document.activeElement?.matches(':read-write'));
      if (!isTyping) return 'nowhere to type';
      await page.keyboard.insertText(text);
      if (submits) await page.keyboard.press('Enter');
      return `type ${text}${submits ? ' and Enter' : ''}`;
    },
  ],
  [
    8,
    async (page, random) => {
      const distance = random.pick([-2_000, -400, 400, 2_000]);
      await page.mouse.wheel(0, distance);
      return `scroll by ${distance}`;
    },
  ],
  [
    2,
    async (page, random) => {
      const size = random.pick(sizes);
      await page.setViewportSize(size);
      return `resize to ${size.width}`;
    },
  ],
];
const weightedDeeds = deeds.flatMap(([weight, deed]) => Array<Deed>(weight).fill(deed));

export interface RestlessRun {
  /** What went wrong; empty when nothing did. The run ends at the first round with a fault. */
  faults: string[];
  /** The last steps, for finding the way there again. */
  lastSteps: string[];
  /** The names of all controls that were pressed. */
  pressed: string[];
}

/** The same seed makes the same choices; what they meet depends on the machine's pace too. */
export async function runRestlessUser(app: SandboxApp, seed: number, steps: number): Promise<RestlessRun> {
  const { page } = app;
  const random = createRandom(seed);
  const readFaults = watchFaults(app);
  const done: string[] = [];
  let faults: string[] = [];
  for (let round = 0; done.length < steps && faults.length === 0; round++) {
    const calm = troubleParties(app, createRandom(seed + round + 1));
    const end = Math.min(steps, done.length + STEPS_PER_ROUND);
    while (done.length < end) {
      done.push(await random.pick(weightedDeeds)(page, random));
      await page.evaluate(() => new Promise(requestAnimationFrame));
    }
    calm();
    faults = [...(await awaitRest(page)), ...(await readFaults())];
  }
  const pressed = done.flatMap((step) => /^\w+ click on (.*)/s.exec(step)?.[1] ?? []);
  return { faults, lastSteps: done.slice(-REMEMBERED_STEPS), pressed: [...new Set(pressed)] };
}

async function press(page: Page, random: Random, button: 'left' | 'right'): Promise<string> {
  const groups = await page.evaluate(findTargets, [CONTROLS, SPARED_NAMES] as const);
  if (groups.length === 0) {
    await page.keyboard.press('Escape');
    return 'nothing to press';
  }
  const { name, x, y } = random.pick(random.pick(groups));
  await page.mouse.click(x, y, { button });
  return `${button} click on ${name}`;
}

/** Runs in the page: the controls that a pointer can reach, grouped by their look so that a long list counts once. */
function findTargets([selector, spared]: readonly [string, string]): Target[][] {
  const groups = new Map<string, Target[]>();
  for (const control of document.querySelectorAll(selector)) {
    const { left, top, width, height } = control.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    if (width === 0 || control.matches(':disabled')) continue;
    const hit = document.elementFromPoint(x, y);
    if (!hit || !control.contains(hit)) continue;
    const nearest = hit.closest(selector) ?? control;
    const name = (nearest.getAttribute('aria-label') ?? nearest.textContent).slice(0, 60);
    if (new RegExp(spared, 'i').test(name)) continue;
    const look = control.matches('[role^=menuitem], [role=tab]') ? name : control.className.toString();
    groups.set(look, [...(groups.get(look) ?? []), { name, x, y }]);
  }
  return [...groups.values()];
}

/** Returns a function that lets both parties behave again. */
function troubleParties({ telegram, backend }: SandboxApp, random: Random): () => void {
  const unreliable =
    (refusal: () => Error) =>
    async <Answer>({ proceed }: { proceed(): Promise<Answer> }) => {
      if (random.chance(REFUSAL_CHANCE)) throw refusal();
      const answer = await proceed();
      if (random.chance(DELAY_CHANCE)) await delay(random.between(1, LONGEST_DELAY_MS));
      return answer;
    };
  const undo = [
    telegram.answer(
      '*',
      unreliable(() => new Refusal(500, 'Request aborted')),
    ),
    backend.answer(
      '*',
      unreliable(() => new Error('Internal failure')),
      Number.POSITIVE_INFINITY,
    ),
  ];
  return () => {
    for (const end of undo) end();
  };
}

/** Returns a complaint for every spinner that goes on turning. */
async function awaitRest(page: Page): Promise<string[]> {
  const spinners = page.locator(SPINNERS);
  try {
    await spinners.first().waitFor({ state: 'detached', timeout: REST_TIMEOUT_MS });
    return [];
  } catch {
    const places = await spinners.evaluateAll((all) =>
      all.map((it) => it.parentElement?.outerHTML.slice(0, 300)),
    );
    return places.map((place) => `An endless spinner in ${place}`);
  }
}
