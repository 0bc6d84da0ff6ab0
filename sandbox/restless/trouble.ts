/** Makes Telegram and the backend delay, refuse and reorder their answers. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Failure } from '../backend/script';
import type { SandboxApp } from '../launch';
import type { Random } from '../world/random';

const LONGEST_DELAY_MS = 800;
const DELAY_CHANCE = 0.3;
const REFUSAL_CHANCE = 0.1;
const BROKEN_CONNECTION_CHANCE = 0.2;

const brokenConnections: Failure[] = [
  { kind: 'unreached' },
  { kind: 'answer-lost' },
  { kind: 'http', status: 503 },
  { kind: 'throttled' },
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
export function troubleParties(
  { telegram, backend }: SandboxApp,
  random: Random,
  troubles: Troubles,
): () => void {
  const breaks = random.chance(BROKEN_CONNECTION_CHANCE) ? 1 : 0;
  const undo = [
    telegram.answer(
      '*',
      unreliable(random, troubles.telegram, async () => ({
        _: 'error',
        code: 500,
        message: 'Request aborted',
      })),
    ),
    backend.fail('*', random.pick(brokenConnections), breaks),
    backend.answer(
      '*',
      unreliable(random, troubles.backend, () => Promise.reject(new Error('Internal failure'))),
      Number.POSITIVE_INFINITY,
    ),
  ];
  return () => {
    for (const end of undo) end();
  };
}

function unreliable<Refused>(random: Random, mischief: Mischief, refuse: () => Promise<Refused>) {
  let latestAnswered = 0;
  return async <Answer>({ proceed }: { proceed(): Promise<Answer> }) => {
    const number = ++mischief.asked;
    const isRefused = random.chance(REFUSAL_CHANCE);
    const delayMs = random.chance(DELAY_CHANCE) ? random.between(1, LONGEST_DELAY_MS) : 0;
    try {
      if (!isRefused) return await proceed();
      mischief.refused += 1;
      return await refuse();
    } finally {
      if (delayMs > 0) {
        mischief.delayed += 1;
        await delay(delayMs);
      }
      if (number < latestAnswered) mischief.overtaken += 1;
      latestAnswered = Math.max(latestAnswered, number);
    }
  };
}
