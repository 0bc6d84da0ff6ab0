/*
 * Checks the small pure rules behind the browser backend with literal inputs and expected results.
 * Each test calls exported functions directly, so no browser, dialog tool or login service has to
 * run. The tables hold the cases that must stay untouched beside those that change.
 */
import { expect, test } from 'vitest';
import { messageArguments as kdialogArguments } from './dialogs/kdialog';
import { messageArguments as zenityArguments } from './dialogs/zenity';
import { droppedKeys } from './keys';
import { powerEventOf } from './power';
import { limitRange } from './requests';
import { nameAliases } from './session-rules';

// A piece is at most 524288 bytes and both ends count, so 1000000 ends at 1000000 + 524288 - 1 =
// 1524287. Shorter ranges, suffixes and lists pass unchanged.
test.each([
  ['bytes=0-', 'bytes=0-524287'],
  ['bytes=1000000-', 'bytes=1000000-1524287'],
  ['bytes=10-20', 'bytes=10-20'],
  ['bytes=0-999999999', 'bytes=0-524287'],
  ['bytes=-500', 'bytes=-500'],
  ['bytes=0-0,5-9', 'bytes=0-0,5-9'],
])('a range is asked for piece by piece: %s', (range, expected) => {
  expect(limitRange(range)).toBe(expected);
});

// Only a whole source matches: `other-local-file:` merely ends in the scheme's name and stays as
// it is.
test('a policy that names a scheme names its second address too, and changes nowhere else', () => {
  expect(
    nameAliases("img-src 'self' local-file: data:; media-src local-file:; x other-local-file:", [
      'local-file',
    ]),
  ).toBe(
    "img-src 'self' local-file: https://local-file.invalid data:; media-src local-file: https://local-file.invalid; x other-local-file:",
  );
});

test('a key rule becomes the list of the presses that it drops', () => {
  const dropped = droppedKeys(
    ({ key, control, shift }) => key === 'F12' || (control && shift && key.toLowerCase() === 'i'),
  );
  expect(dropped).toContain('f12');
  expect(dropped).toContain('control+shift+i');
  expect(dropped).not.toContain('control+i');
  expect(dropped).not.toContain('i');
});

// The nested arrays carry a value behind its type, so `LockedHint` counts only when true is dug
// out of them.
test.each([
  ['PrepareForSleep', [true], 'suspend'],
  ['PrepareForSleep', [false], 'resume'],
  ['PrepareForShutdown', [true], 'shutdown'],
  ['PrepareForShutdown', [false], null],
  ['PropertiesChanged', ['Session', [['LockedHint', [[{ type: 'b' }], [true]]]], []], 'lock-screen'],
  ['PropertiesChanged', ['Session', [['IdleHint', [[{ type: 'b' }], [true]]]], []], null],
  ['SessionNew', ['2', '/org/freedesktop/login1/session/_32'], null],
])('the login service says %s %j', (member, body, event) => {
  expect(powerEventOf({ member, body })).toBe(event);
});

// Leading dashes must not turn a text into an option, nor markup change what is shown.
test("a text stays one text for the desktop's tools", () => {
  const box = { type: 'error' as const, message: '--help & <b>', buttons: ['--yes', 'No'] };
  expect(zenityArguments(box)).toEqual(
    expect.arrayContaining(['--no-markup', '--text=--help & <b>', '--extra-button=--yes']),
  );
  expect(kdialogArguments(box)).toContain('<qt>--help &amp; &lt;b></qt>');
});
