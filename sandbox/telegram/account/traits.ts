import { createRandom, type Random } from '../../world/random';

/** Random choices about one object of the world, the same at every call. */
export function traitsOf(seed: number, id: number, aspect: number): Random {
  const low = id % 0x1_0000_0000;
  const high = Math.trunc(id / 0x1_0000_0000);
  return createRandom(
    Math.imul(seed + 1, 0x9e37_79b1) ^ Math.imul(low, 0x85eb_ca6b) ^ Math.imul(high + aspect, 0xc2b2_ae35),
  );
}

/** Each aspect has its own sequence of random numbers. */
export const aspect = { person: 1, group: 2, history: 3, message: 4, photo: 5, chat: 6 } as const;
