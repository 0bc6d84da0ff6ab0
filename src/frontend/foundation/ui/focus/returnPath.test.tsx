/*
 * Checks, on a form of several controls, where typed letters go after a mouse press. Whoever was
 * writing a note goes on writing it after pressing a switch or a button, while a press on a label
 * or on the cross of a search leads to the field it belongs to. Whoever has left the text by Tab
 * stays at the control.
 */
import { cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Button, SearchBar, Toggle } from '..';

function Form() {
  const [isOn, setOn] = useState(false);
  const [search, setSearch] = useState('Ada');
  return (
    <>
      <textarea aria-label="Note" />
      <Toggle aria-label="Anonymous" checked={isOn} onChange={setOn} />
      <Button onClick={() => setOn(!isOn)}>Turn</Button>
      <label htmlFor="role">Role</label>
      <input id="role" />
      <SearchBar showClearButton value={search} onSearch={setSearch} onClear={() => setSearch('')} />
    </>
  );
}

const user = userEvent.setup();
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const toggle = () => screen.getByRole('switch');

beforeEach(() => void render(<Form />));
afterEach(cleanup);

it.each([
  ['switch', toggle],
  ['button', () => screen.getByRole('button', { name: 'Turn' })],
])('leaves the next letters to the text after a press on a %s', async (_, control) => {
  await user.type(field('Note'), 'See');
  await user.click(control());
  await user.keyboard(' you there');
  expect(field('Note').value).toBe('See you there');
  // Either press turns the switch on once. The space before "you" would turn it off again if it
  // reached the pressed control instead of the note.
  expect(toggle().getAttribute('aria-checked')).toBe('true');
});

it('takes a press on a label, or on the cross of a search, for one on its field', async () => {
  await user.type(field('Note'), 'See');
  await user.click(screen.getByText('Role'));
  await user.keyboard('Cook');
  await user.click(screen.getByRole('button', { name: 'Clear search' }));
  await user.keyboard('Ben');
  expect([field('Note').value, field('Role').value]).toEqual(['See', 'Cook']);
  expect(screen.getByPlaceholderText<HTMLInputElement>('Search').value).toBe('Ben');
});

it('leaves whoever came by keyboard at the control, and whoever was not writing at what they have pressed', async () => {
  await user.type(field('Note'), 'See');
  await user.tab();
  await user.keyboard(' ');
  expect([document.activeElement, toggle().getAttribute('aria-checked')]).toEqual([toggle(), 'true']);
  // The focus comes from the switch here, not from a text, so the pressed button may keep it.
  await user.click(screen.getByRole('button', { name: 'Turn' }));
  expect(document.activeElement?.textContent).toBe('Turn');
});
