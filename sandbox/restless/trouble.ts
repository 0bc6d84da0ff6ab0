/** Makes Telegram and the backend delay, refuse and reorder their answers, and lose connections and events. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Failure } from '../backend/script';
import type { SandboxApp } from '../launch';
import type { Random } from '../world/random';

const MAX_DELAY_MS = 800;
const DELAY_CHANCE = 0.3;
const REFUSAL_CHANCE = 0.1;

const brokenConnections: Failure[] = [
  { kind: 'unreached' },
  { kind: 'answer-lost' },
  { kind: 'http', status: 503 },
  { kind: 'throttled' },
];

const refusals = [
  { code: 500, message: 'Request aborted' },
  { code: 429, message: 'Too Many Requests: retry after 2' },
];

type Trouble = (app: SandboxApp, random: Random) => (() => void) | void;

/** What befalls a whole round, each with its chance. */
const troubles: [chance: number, trouble: Trouble][] = [
  [0.2, ({ backend }, random) => backend.fail('*', random.pick(brokenConnections))],
  [0.1, ({ backend }) => backend.dropSockets()],
  [0.1, ({ backend }) => backend.live.hold()],
  [
    0.1,
    ({ backend }, random) => {
      const arrive = backend.live.lose(random.between(1, 3));
      return () => {
        arrive();
        backend.dropSockets(); // as in reality, where only a broken connection loses events
      };
    },
  ],
  [0.1, ({ backend }, random) => backend.live.repeat(random.between(1, 3))],
  [0.1, ({ backend }) => backend.expireTokens()],
  [0.1, ({ telegram }) => telegram.loseConnection()],
  [0.1, ({ telegram }) => telegram.restrictForSpam()],
  [0.1, ({ telegram, world }) => telegram.loseSightOf(world.world.landmarks.slowModeGroup)],
  [0.1, ({ telegram }) => telegram.sending.hold()],
  [0.1, ({ telegram }) => telegram.sending.fail({ code: 500, message: 'Request aborted' }, 2)],
];

/** How many answers of Telegram or the backend were disturbed so far. */
export interface Mischief {
  asked: number;
  refused: number;
  delayed: number;
  /** Answers that came after that to a later request. */
  overtaken: number;
}

export type Troubles = Record<'telegram' | 'backend', Mischief>;

export function noTroubles(): Troubles {
  const none = { asked: 0, refused: 0, delayed: 0, overtaken: 0 };
  return { telegram: { ...none }, backend: { ...none } };
}

/** Counts the disturbances in `troubles`. Returns a function that restores normal answers. */
export function troubleParties(app: SandboxApp, random: Random, counts: Troubles): () => void {
  const undo = [
    ...troubles.map(([chance, trouble]) => random.chance(chance) && trouble(app, random)),
    app.telegram.answer(
      '*',
      unreliable(random, counts.telegram, true, async () => ({ _: 'error', ...random.pick(refusals) })),
    ),
    app.backend.answer(
      '*',
      unreliable(random, counts.backend, false, () => Promise.reject(new Error('Internal failure'))),
    ),
  ];
  return () => {
    for (const end of undo) if (end) end();
  };
}

/**
 * With `isOrdered`, a late answer is still up to date, as Telegram's library answers in order with its updates;
 * without, the party's events may have overtaken it.
 */
function unreliable<Refused>(
  random: Random,
  mischief: Mischief,
  isOrdered: boolean,
  refuse: () => Promise<Refused>,
) {
  let latestAnswered = 0;
  return async <Answer>({ proceed }: { proceed(): Promise<Answer> }) => {
    const number = ++mischief.asked;
    const isRefused = random.chance(REFUSAL_CHANCE);
    const delayMs = random.chance(DELAY_CHANCE) ? random.between(1, MAX_DELAY_MS) : 0;
    const delayAnswer = async () => {
      if (delayMs === 0) return;
      mischief.delayed += 1;
      await delay(delayMs);
    };
    if (isOrdered) await delayAnswer();
    try {
      if (!isRefused) return await proceed();
      mischief.refused += 1;
      return await refuse();
    } finally {
      if (!isOrdered) await delayAnswer();
      if (number < latestAnswered) mischief.overtaken += 1;
      latestAnswered = Math.max(latestAnswered, number);
    }
  };
}
