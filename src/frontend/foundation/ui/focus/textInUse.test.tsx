/*
 * Writes into a note, uses other controls, and checks where the next letters and the focus go.
 * After a mouse press the letters go on in the note and must not work the pressed control; after
 * Tab, the keys belong to the control. The form keeps its settings in state, so a stray key shows
 * as a changed switch or choice.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import {
  Button,
  ConfirmDialog,
  leaveText,
  ModalDialog,
  Popover,
  RadioGroup,
  SearchBar,
  Select,
  Slider,
  Toggle,
} from '..';

// The simulated document has no layout.
Object.assign(Element.prototype, { scrollIntoView() {}, hasPointerCapture: () => false });

const CHOICES = [
  { value: 'all', label: 'Shared' },
  { value: 'me', label: 'Only me' },
];

function Form() {
  // Set by the switch, by "Turn" and by the answer to the question, so the switch tells of a stray
  // press on them.
  const [isOn, setOn] = useState(false);
  const [reader, setReader] = useState('all');
  const [place, setPlace] = useState(0);
  const [search, setSearch] = useState('Ada');
  const [isAsked, setAsked] = useState(false);
  return (
    <>
      <textarea aria-label="Note" />
      <Toggle aria-label="Anonymous" checked={isOn} onChange={setOn} />
      <Button onClick={() => setOn(!isOn)}>Turn</Button>
      <Select aria-label="Readers" options={CHOICES} value={reader} onChange={setReader} />
      <RadioGroup aria-label="Readers" options={CHOICES} value={reader} onChange={setReader} />
      <Slider aria-label="Place" value={place} onChange={setPlace} />
      <Popover label="Colours" trigger={<Button>Colour</Button>}>
        <Button>Red</Button>
      </Popover>
      <Button onClick={() => setAsked(true)}>Ask</Button>
      <ConfirmDialog isOpen={isAsked} onClose={() => setAsked(false)} onConfirm={() => setOn(true)} />
      <p>Blank</p>
      <label htmlFor="role">Role</label>
      <input id="role" />
      <SearchBar showClearButton value={search} onSearch={setSearch} onClear={() => setSearch('')} />
    </>
  );
}

/**
 * Opens a field in either kind of layer. "Choose" closes it from inside, which removes the field
 * along with the focus in it.
 */
function Layered({ layer }: { layer: string }) {
  const [isOpen, setOpen] = useState(false);
  const content = (
    <>
      <input aria-label="Colour" />
      <Button onClick={() => setOpen(false)}>Choose</Button>
    </>
  );
  const trigger = <Button onClick={() => setOpen(true)}>Open</Button>;
  if (layer === 'a pop-over')
    return (
      <Popover label="Colours" open={isOpen} trigger={trigger}>
        {content}
      </Popover>
    );
  return (
    <>
      {trigger}
      <ModalDialog title="Colours" isOpen={isOpen} onClose={() => setOpen(false)}>
        {content}
      </ModalDialog>
    </>
  );
}

const user = userEvent.setup();
const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const button = (name: string) => screen.getByRole('button', { name });
/**
 * With `hidden`, the query also finds the control while an open layer hides the form from
 * assistive technology.
 */
const toggle = () => screen.getByRole('switch', { hidden: true });
const readers = () => screen.getByRole('combobox', { hidden: true });

beforeEach(() => void render(<Form />));
afterEach(cleanup);

// Each case gives functions, not elements, because the form is rendered only after this table is
// built, and some controls come only with an earlier press.
it.each<[string, ...(() => HTMLElement)[]]>([
  ['a switch', toggle],
  ['a button', () => button('Turn')],
  ['an option', () => screen.getByText('Only me')],
  ['a slider', () => screen.getByRole('slider')],
  ['a choice', readers, () => screen.getByRole('option', { name: 'Only me' })],
  ['a list of choices', readers],
  ['something in a pop-over', () => button('Colour'), () => button('Red')],
  ['nothing', () => screen.getByText('Blank')],
])('leaves the next letters to the text after a press on %s', async (_, ...presses) => {
  await user.type(field('Note'), 'See');
  for (const control of presses) await user.click(control());
  const settings = () => [toggle().getAttribute('aria-checked'), readers().textContent];
  // Taken after the presses, which may change the settings themselves; only the letters must not.
  // The space could turn the switch, and "o" could choose "Only me".
  const before = settings();
  await user.keyboard(' something');
  expect([field('Note').value, ...settings()]).toEqual(['See something', ...before]);
});

it('leaves the letters to the text when what was pressed takes the focus only after the first of them', async () => {
  await user.type(field('Note'), 'Dear ');
  await user.pointer({ keys: '[MouseRight]', target: screen.getByText('Blank') });
  await user.keyboard('{Shift>}A{/Shift}');
  // Stands for a control that takes the focus late, when "A" is already written. The rest, with a
  // space that would press the button, still belongs to the note.
  button('Turn').focus();
  await user.keyboard('ll so');
  expect(field('Note').value).toBe('Dear All so');
});

it('takes the field that takes the letters for the text in use', async () => {
  await user.type(field('Note'), 'See');
  // The letters after this call still land in the note, which makes it the text in use again, so "
  // new" follows them even after the press on the slider.
  leaveText();
  await user.keyboard(' something');
  await user.click(screen.getByRole('slider'));
  await user.keyboard(' new');
  expect(field('Note').value).toBe('See something new');
});

it.each(['a pop-over', 'a dialog'])(
  'writes on in the text as soon as %s with a field has closed',
  async (layer) => {
    render(<Layered layer={layer} />);
    await user.type(field('Note'), 'See');
    await user.click(button('Open'));
    expect(document.activeElement).toBe(field('Colour'));
    // Unlike `user.click`, this moves no focus and does not wait, so the next lines see the page
    // right after closing: the field is gone and the body has the focus.
    fireEvent.click(button('Choose'));
    expect(document.activeElement).toBe(document.body);
    fireEvent.keyDown(document.body, { key: 's' });
    expect(document.activeElement).toBe(field('Note'));
  },
);

it('takes a press on a label, or on the cross of a search, for one on its field', async () => {
  await user.type(field('Note'), 'See');
  await user.click(screen.getByText('Role'));
  await user.keyboard('Cook');
  await user.click(button('Clear search'));
  await user.keyboard('Ben');
  expect([field('Note').value, field('Role').value]).toEqual(['See', 'Cook']);
  expect(screen.getByPlaceholderText<HTMLInputElement>('Search').value).toBe('Ben');
});

it('leaves whoever came by keyboard at the control, and whoever was not writing at what they have pressed', async () => {
  await user.type(field('Note'), 'See');
  await user.tab();
  await user.keyboard(' ');
  expect([document.activeElement, toggle().getAttribute('aria-checked')]).toEqual([toggle(), 'true']);
  await user.tab();
  await user.tab();
  // Two more Tabs lead past "Turn" to the closed list of readers, where a letter chooses at once:
  // "o" picks "Only me".
  await user.keyboard('o');
  expect([document.activeElement, readers().textContent]).toEqual([readers(), 'Only me']);
  await user.click(button('Turn'));
  expect(document.activeElement?.textContent).toBe('Turn');
});

it('lets no space of the text answer a question that a press has opened, but the keyboard as ever', async () => {
  await user.type(field('Note'), 'See');
  await user.click(button('Ask'));
  await user.keyboard(' something');
  // The dialog itself has the focus, not one of its buttons, so the space has nothing to press.
  expect(document.activeElement).toBe(screen.getByRole('dialog'));
  await user.keyboard('{Escape}');
  button('Ask').focus();
  await user.keyboard('{Enter}');
  // Opened by keyboard, the question puts the focus on "Cancel", and the space that follows closes
  // it.
  expect(document.activeElement).toBe(button('Cancel'));
  await user.keyboard(' ');
  expect(screen.queryByRole('dialog')).toBeNull();
});
