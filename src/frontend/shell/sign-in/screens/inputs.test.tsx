/*
 * Tests the sign-in inputs through what a user types, pastes and sees, together with the country
 * search and the password rules. Screen and Boxes hold the value in React state, so what a
 * component reports through its setter comes back as its prop. The phone screen keeps the last
 * sent country in its module, which outlives a test; a form that starts with an empty number uses
 * the default country instead.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { passwordPolicyMessage } from '../passwordRules';
import { CodeBoxes } from './CodeBoxes';
import { rankCountryMatches } from './countries';
import { TelegramPhoneScreen } from './TelegramPhoneScreen';

// Without this the fields of earlier tests could stay in the document, and getByRole fails when it
// finds two.
afterEach(cleanup);

function Screen({ send, typed = '' }: { send(phoneNumber: string): void; typed?: string }) {
  const [digits, setDigits] = useState(typed);
  return (
    <TelegramPhoneScreen
      phoneNumber={digits}
      setPhoneNumber={setDigits}
      sendPhoneNumber={send}
      phoneNumberError=""
    />
  );
}

function Boxes() {
  const [code, setCode] = useState('');
  return <CodeBoxes code={code} length={5} disabled={false} isInvalid={false} onChange={setCode} />;
}

// The order is part of the test. 'UK' finds GB first, as an abbreviation of the region code, and
// then Ukraine by the start of its name. The regions that share +44 come by name, from Guernsey to
// the United Kingdom.
it.each([
  ['united', ['US', 'AE', 'GB']],
  ['+44', ['GG', 'IM', 'JE', 'GB']],
  ['cote', ['CI']],
  ["Côte d'I", ['CI']],
  ['UK', ['GB', 'UA']],
  ['usa', ['US']],
  ['+۹۸', ['IR']],
  ['+', []],
])('finds countries for "%s"', (query, regions) => {
  expect(rankCountryMatches(query).map(({ iso2 }) => iso2)).toEqual(regions);
});

it('names the rules that a password breaks, and takes a blank for a symbol', () => {
  expect(passwordPolicyMessage('abc')).toBe(
    'Password must include at least 8 characters, an uppercase letter, a number, a symbol.',
  );
  expect(passwordPolicyMessage('Abcdef 1')).toBeNull();
});

it('sends the digits typed with the calling code chosen by keyboard', async () => {
  // A test DOM without layout may lack this method, and a call to it would then throw.
  Element.prototype.scrollIntoView = () => {};
  const send = vi.fn();
  render(<Screen send={send} />);
  // The first Enter meets an empty number and a disabled button, so it sends nothing. The rest is
  // reduced to 770091.
  await userEvent.keyboard('{Enter}(770) 09-1');
  await userEvent.click(screen.getByRole('button', { name: 'Country calling code' }));
  // 'united' lists US, AE and GB. ArrowUp wraps from the first to the last, so Enter chooses +44
  // without sending the form.
  await userEvent.keyboard('united{ArrowUp}{Enter}');
  expect(send).not.toHaveBeenCalled();
  await userEvent.keyboard('{Enter}');
  expect(send.mock.calls).toEqual([['+44770091']]);
});

// The zero after +49 is dropped, but the one after +39 belongs to the Italian number and stays.
// +999 names no country, so its digits are sent as typed.
it.each([
  ['+49 1512 3456789', '+4915123456789'],
  ['\u202a+1 (917) 555-0123\u202c', '+19175550123'],
  ['+44 7700 900123', '+447700900123'],
  ['+999 12', '+99912'],
  ['+49 0151 23456789', '+4915123456789'],
  ['+39 06 1234 5678', '+390612345678'],
  ['0049 170 1234567', '+491701234567'],
  ['۰۰۹۸ ۹۱۲ ۳۴۵ ۶۷۸۹', '+989123456789'],
  ['+٩٦٤ ٧٩٠ ١٢٣ ٤٥٦٧', '+9647901234567'],
])('sends %s as it is, typed or pasted', async (text, sent) => {
  const send = vi.fn();
  render(<Screen send={send} />);
  await userEvent.keyboard(`${text}{Enter}`);
  await userEvent.clear(screen.getByRole('textbox'));
  await userEvent.paste(text);
  await userEvent.keyboard('{Enter}');
  expect(send.mock.calls).toEqual([[sent], [sent]]);
});

it('leaves full-width digits alone until the input method has finished them', () => {
  render(<Screen send={vi.fn()} />);
  const field = screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.compositionStart(field);
  fireEvent.input(field, { target: { value: '９１' }, isComposing: true });
  expect(field.value).toBe('９１');
  fireEvent.compositionEnd(field);
  expect(field.value).toBe('91');
});

it('keeps the country of a number that is shown again after a later step', async () => {
  const send = vi.fn();
  const { unmount } = render(<Screen send={send} />);
  await userEvent.keyboard('+49 1512 3456789{Enter}');
  unmount();
  // The number comes back without +49, so the country must come from the earlier send; the default
  // would make it a +1 number.
  render(<Screen send={send} typed="15123456789" />);
  await userEvent.keyboard('{Enter}');
  expect(send.mock.calls).toEqual([['+4915123456789'], ['+4915123456789']]);
});

it('takes a pasted code, and keeps the other digits in place when one is corrected', async () => {
  render(<Boxes />);
  const boxes = screen.getAllByRole<HTMLInputElement>('textbox');
  const shown = () => boxes.map(({ value }) => value || '_').join('');
  // Six digits meet five boxes: the separators and the surplus 6 are dropped.
  await userEvent.paste('12-34 56');
  expect([shown(), document.activeElement]).toEqual(['12345', boxes[4]]);
  await userEvent.click(boxes[1]!);
  await userEvent.keyboard('{Backspace}');
  // The cleared box is kept as a space in the code, so 3, 4 and 5 do not move up.
  expect(shown()).toBe('1_345');
  await userEvent.keyboard('98');
  expect(shown()).toBe('19845');
  await userEvent.paste('۱۲۳٤٥');
  expect(shown()).toBe('12345');
  await userEvent.keyboard('۶');
  expect(shown()).toBe('12346');
});
