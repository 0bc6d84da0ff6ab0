/*
 * Holds the comparison against what `asPassedOn` makes of each character below `END`, then against
 * a few fixed pairs.
 */
import { expect, it } from 'vitest';
import { asPassedOn } from '../../sandbox/telegram/library';
import { isSameToTelegram } from './telegram-text';

/** What people write is below this code point, but for emoji and rare scripts. */
const END = 0x3100;

it("knows every character that Telegram's library changes", () => {
  for (let code = 1; code < END; code++) {
    // The letters keep the character away from the ends, where trimming would hide how it differs.
    const text = `a${String.fromCodePoint(code)}b`;
    expect(isSameToTelegram(text, asPassedOn(text)), code.toString(16)).toBe(true);
  }
});

it.each([
  ['Anna\t+49 30 1234', ' Anna +49 30 1234\n', true],
  ['one\r\ntwo', 'one\ntwo', true],
  ['one\ntwo', 'one two', false],
  ['one  two', 'one two', false],
  ['One', 'one', false],
])('%j and %j: %s', (one, other, isSame) => expect(isSameToTelegram(one, other)).toBe(isSame));
