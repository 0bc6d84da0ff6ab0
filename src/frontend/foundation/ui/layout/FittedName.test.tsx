/*
 * Checks where a name is divided in two, and that the rendered name still reads as one text.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { FittedName, halvesOf } from './FittedName';

it.each([
  ['Northwind Community · Housing', 'Northwind Community| · Housing'],
  ['Nachbarschaftsgemeinschaftshaus', 'Nachbarschaftsg|emeinschaftshaus'],
  ['קהילת רוח צפון דיור', 'קהילת רוח| צפון דיור'],
  ['👩‍👩‍👧‍👦👩‍👩‍👧‍👦👩‍👩‍👧‍👦 Families', '👩‍👩‍👧‍👦👩‍👩‍👧‍👦👩‍👩‍👧‍👦| Families'],
  // As a whole: its order would change, its letters would no longer join, or it is short.
  ['קהילת Northwind Housing', undefined],
  ['المجتمعاتالمحليةالشمالية', undefined],
  ['Ada Wright', undefined],
])('divides "%s" where no letter moves', (name, expected) => {
  // The bar marks the point of division in the expected text. A name that stays whole yields
  // undefined, which `?.` passes on to be compared as it is.
  expect(halvesOf(name)?.join('|')).toBe(expected);
});

it('stays one text', () => {
  render(<FittedName name="Northwind Community · Housing" />);
  expect(screen.getByText('Northwind Community · Housing').textContent).toBe('Northwind Community · Housing');
});
