import { expect, it } from 'vitest';
import { shortenName } from './shortenName';

const FAMILY = '👩‍👩‍👧‍👦';

/** Every letter is as wide as any other. */
const widthOf = (text: string) => [...new Intl.Segmenter().segment(text)].length;

it.each([
  ['Northwind Community · Housing', 'Northwin…· Housing'],
  ['Northwind Community · Introductions', 'Northwi…roductions'],
  ['Nachbarschaftsgemeinschaftshaus', 'Nachbar…chaftshaus'],
  ['קהילת רוח צפון דיור ושכנים', 'קהילת רוח צ…ושכנים'],
  [`${FAMILY.repeat(12)} Families`, `${FAMILY.repeat(9)}…Families`],
  // Cut at the end: the order of its parts would change, its letters would no longer join, or it is short.
  ['קהילת Northwind Housing', null],
  ['المجتمعاتالمحليةالشمالية', null],
  ['Ada Wright', null],
])('leaves out the middle of "%s"', (name, short) => {
  expect(shortenName(name, 18, widthOf)).toBe(short);
});
