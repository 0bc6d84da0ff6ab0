export { generateWorld, type WorldOptions } from './generate';
export { createRandom, type Random } from './random';
export type * from './types';
