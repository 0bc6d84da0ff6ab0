import { expect, test } from 'vitest';
import { foldText } from './fold';

test.each([
  ['Anna', 'ANNA'],
  ['Иван', 'иВАН'],
  ['Zoë', 'ZOE\u0308'],
  ['Straße', 'strasse'],
  ['ΚΌΣΜΟΣ', 'κόσμος'],
  ['İstanbul', 'istanbul'],
  ['𝓐𝓷𝓷𝓪', 'anna'],
])('%s and %s are the same name', (one, other) => {
  expect(foldText(one)).toBe(foldText(other));
  expect(foldText(foldText(one))).toBe(foldText(one));
});

test('the beginning of a word is found in the whole word', () => {
  expect(foldText('κόσμος')).toContain(foldText('ΚΌΣ'));
});
