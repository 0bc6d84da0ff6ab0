/*
 * Checks the pure functions behind the tag picker with tables of inputs and results: what a search
 * offers, which tint a name gets and where the pop-over stands. Nothing is rendered, so a failure
 * here points to the computation and not to the component.
 */
import { describe, expect, it } from 'vitest';
import { placeOverField } from './popoverPlacement';
import { tagChoices, tagTintForName } from './tagOptions';

const option = (name: string, status = 'active') => ({ id: name, name, status });
/**
 * Out of order and in mixed case, so that the expected lists also show the sorting.
 */
const options = [
  option('Beta'),
  option('alpha'),
  option('Gone', 'archived'),
  option('Alphabet'),
  option('Öl'),
];

describe('tagChoices', () => {
  it.each([
    { search: '', limit: 10, matches: ['alpha', 'Alphabet', 'Beta', 'Gone', 'Öl'], canCreate: false },
    { search: '  ALPHA ', limit: 10, matches: ['alpha', 'Alphabet'], canCreate: false },
    { search: 'O\u0308L', limit: 10, matches: ['Öl'], canCreate: false },
    { search: 'ol', limit: 10, matches: ['Öl'], canCreate: true },
    { search: 'gone', limit: 10, matches: ['Gone'], canCreate: false },
    { search: 'alph', limit: 10, matches: ['alpha', 'Alphabet'], canCreate: true },
    { search: 'new one', limit: 10, matches: [], canCreate: true },
    { search: 'new one', limit: 1, matches: [], canCreate: false },
  ])('offers for "$search" with room for $limit: $matches', ({ search, limit, matches, canCreate }) => {
    // One value is chosen, so a limit of 1 is already reached and a limit of 10 leaves room.
    const choices = tagChoices([option('Beta')], options, search, limit);
    expect(choices.matches.map(({ name }) => name)).toEqual(matches);
    expect(choices.canCreate).toBe(canCreate);
  });
});

describe('tagTintForName', () => {
  it('uses all five tints', () => {
    const tints = new Set(Array.from({ length: 50 }, (_, index) => tagTintForName(`Company ${index}`)));
    // A set keeps the order of insertion, which depends on the hashes, hence the sorting.
    expect([...tints].sort()).toEqual(['a', 'b', 'c', 'd', 'e']);
  });
});

describe('placeOverField', () => {
  const viewport = { width: 1000, height: 700 };
  // Near the right edge the width grows from 90 to 320, and left becomes 1000 - 320 - 12 = 668.
  // Low in the window, top stops at 700 - 12 - 300 = 388, which leaves exactly 300 for the height.
  it.each([
    [
      'over the field',
      { left: 100, top: 200, width: 400 },
      { left: 100, top: 196, width: 400, maxHeight: 420 },
    ],
    [
      'near the right edge',
      { left: 900, top: 200, width: 90 },
      { left: 668, top: 196, width: 320, maxHeight: 420 },
    ],
    [
      'near the left and upper edge',
      { left: 2, top: 3, width: 90 },
      { left: 12, top: 12, width: 320, maxHeight: 420 },
    ],
    [
      'low in the window',
      { left: 100, top: 604, width: 400 },
      { left: 100, top: 388, width: 400, maxHeight: 300 },
    ],
  ])('stands %s', (_, field, place) => {
    expect(placeOverField(field, viewport)).toEqual(place);
  });
});
