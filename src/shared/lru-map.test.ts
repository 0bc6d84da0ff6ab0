import { expect, it } from 'vitest';
import { LruMap } from './lru-map';

it('forgets the entry that was used longest ago', () => {
  const map = new LruMap<string, number | undefined>(2).set('a', undefined).set('b', 2);
  expect(map.has('b')).toBe(true); // no use
  expect(map.get('a')).toBeUndefined(); // a use, though nothing is stored
  map.set('c', 3);
  expect([...map]).toEqual([
    ['a', undefined],
    ['c', 3],
  ]);
});

it.each([0, 1.5, -1, Number.NaN])('refuses the limit %s', (limit) => {
  expect(() => new LruMap(limit)).toThrow('LRU limit must be positive');
});
