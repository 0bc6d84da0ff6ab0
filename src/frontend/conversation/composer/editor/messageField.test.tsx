/*
 * Checks where typed keys end up after presses and focus moves around a half-written message. Each
 * test gets a freshly rendered `Conversation`, which wires both hooks to real elements and shows
 * in its own markup what happened: the count of button presses in the `output`, the text taken by
 * Enter after "Sent:". The tables share one course: write "See you" in the message field, lead the
 * focus away, type again, then compare the field or the sent text. The draft object lives outside
 * the component, so a case can change it between those steps.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef, useState } from 'react';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { Dialog } from '../../../foundation/ui';
import { focusMessageFieldSoon, useMessageField, useWritingFocus } from './messageField';

/**
 * The hook keeps this very object and reads it at each pointerdown, so setting the property takes
 * effect without a new render.
 */
const draft = { isBeingWritten: true };

/**
 * "Search" lies inside the watched section and "Elsewhere" outside it, because a focused text
 * field inside keeps the focus even when empty, while one outside must contain text. The bare menu
 * at the end stands for one that takes a press before the conversation does.
 */
function Conversation() {
  const area = useRef<HTMLElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const [hasSearch, setHasSearch] = useState(true);
  const [presses, setPresses] = useState(0);
  const [sent, setSent] = useState('');
  useWritingFocus(area);
  useMessageField(field, () => field.current?.focus(), draft);
  return (
    <>
      <section ref={area}>
        <p tabIndex={-1}>Text</p>
        {/* biome-ignore lint/a11y/useSemanticElements: as in a message's text */}
        <span role="link" tabIndex={0}>
          @nobody
        </span>
        {/* biome-ignore lint/a11y/useMediaCaption: it shows nothing */}
        <video aria-label="Video" tabIndex={0} />
        <button type="button" onClick={() => setPresses(presses + 1)}>
          Like
        </button>
        {hasSearch && (
          <>
            <input aria-label="Search" />
            <button type="button" onClick={() => setHasSearch(false)}>
              Close
            </button>
          </>
        )}
        <input type="range" aria-label="Place" />
        <textarea
          ref={field}
          aria-label="Message"
          onKeyDown={({ key, currentTarget }) => key === 'Enter' && setSent(currentTarget.value)}
        />
        <p>Sent: {sent}</p>
        <output>{presses}</output>
      </section>
      <input aria-label="Elsewhere" />
      <div role="menu" tabIndex={-1} />
    </>
  );
}

const field = (name: string) => screen.getByRole<HTMLInputElement>('textbox', { name });
const button = (name: string) => screen.getByRole('button', { name });
const user = userEvent.setup();

// Some cases set the shared draft to false, so it has to be reset before each render.
beforeEach(() => {
  draft.isBeingWritten = true;
  render(<Conversation />);
});
// Unmounting takes the field out of the module's set. A field left over from an earlier test would
// be found first and get the focus.
afterEach(cleanup);

it.each([
  ['a button', () => user.click(button('Like'))],
  ['a button, from outside', () => user.click(field('Elsewhere')).then(() => user.click(button('Like')))],
  ['a message', () => user.click(screen.getByText('Text'))],
  ['the menu of a message', () => user.pointer({ keys: '[MouseRight]', target: screen.getByText('Text') })],
  ['a slider', () => user.click(screen.getByRole('slider'))],
  ['a button that goes', () => user.click(field('Search')).then(() => user.click(button('Close')))],
  [
    'a key on a button that goes',
    () => {
      // Focused from code, without a pointerdown, so Enter acts on the button itself. Its removal
      // then drops the focus, which the observer passes on to the message field.
      button('Close').focus();
      return user.keyboard('{Enter}');
    },
  ],
])('writes the next letters into the message after a press on %s', async (_what, press) => {
  await user.type(field('Message'), 'See you');
  await press();
  // Read after the press, since "Like" has already counted once by then. The space in "at six"
  // must not press the button again.
  const presses = screen.getByRole('status').textContent;
  await user.keyboard('at six');
  expect(field('Message').value).toBe('See youat six');
  expect(screen.getByRole('status').textContent).toBe(presses);
});

// Enter is sent from outside the field only while a mouse press has interrupted a message being
// written. Each case either keeps that state until Enter or ends it in a different way.
it.each<[string, () => Promise<unknown>, sent: string]>([
  ['sends the message after a press on another', () => user.click(screen.getByText('Text')), 'See you'],
  ['sends it after a press on nothing', () => user.click(document.body), 'See you'],
  [
    'sends nothing after a key has led on from there',
    () => user.click(screen.getByText('Text')).then(() => user.keyboard('{ArrowUp}')),
    '',
  ],
  [
    'sends nothing after a page key has',
    () => user.click(screen.getByText('Text')).then(() => user.keyboard('{PageUp}')),
    '',
  ],
  [
    'sends nothing that has only been waiting',
    () => {
      // Set after the typing but before the click, because the pointerdown of that click is what
      // reads it.
      draft.isBeingWritten = false;
      return user.click(screen.getByText('Text'));
    },
    '',
  ],
  ['sends nothing after a press on a link, which uses it', () => user.click(screen.getByRole('link')), ''],
  ['sends it after a press on a video', () => user.click(screen.getByLabelText('Video')), 'See you'],
  [
    'sends it after a press that has closed a menu',
    () => user.click(screen.getByRole('menu')).then(() => user.click(screen.getByText('Text'))),
    'See you',
  ],
  [
    'sends nothing after a text was selected in another message',
    async () => {
      // The click comes first, as it marks the message as interrupted and would also collapse a
      // selection. What holds Enter back is then the selection alone.
      await user.click(screen.getByText('Text'));
      getSelection()!.selectAllChildren(screen.getByText('Text'));
    },
    '',
  ],
  [
    'sends nothing that was written before another text',
    () => user.click(field('Elsewhere')).then(() => user.click(screen.getByText('Text'))),
    '',
  ],
  [
    'sends nothing for whoever came by keyboard',
    async () => {
      // No pointerdown leaves the field here, so the message never counts as interrupted, although
      // the focus ends on the same element as after a click.
      await user.tab({ shift: true });
      screen.getByText('Text').focus();
    },
    '',
  ],
])('with Enter %s', async (_what, lead, sent) => {
  await user.type(field('Message'), 'See you');
  await lead();
  await user.keyboard('{Enter}');
  expect(screen.getByText(/^Sent:/).textContent).toBe(`Sent: ${sent}`);
});

// A focused video keeps the space for itself unless a message was interrupted. With false, the
// space is therefore lost to the text and only "a" moves the focus, which gives "See youat". A
// link keeps Enter but not the space.
it.each([
  ['Video', true, 'See you at'],
  ['Video', false, 'See youat'],
  ['@nobody', true, 'See you at'],
])('types a space after a press on %s (being written: %s)', async (name, isBeingWritten, expected) => {
  await user.type(field('Message'), 'See you');
  draft.isBeingWritten = isBeingWritten;
  await user.click(screen.queryByLabelText(name) ?? screen.getByText(name));
  await user.keyboard(' at');
  expect(field('Message').value).toBe(expected);
});

// "Elsewhere" is outside the conversation, but its "Sa" is enough to keep the focus there when
// "Like" is pressed.
it('leaves a half-typed name where it is, and the name typed over the chat in its dialog', async () => {
  await user.type(field('Elsewhere'), 'Sa');
  await user.click(button('Like'));
  await user.keyboard('ra');
  expect([field('Elsewhere').value, field('Message').value]).toEqual(['Sara', '']);

  const dialog = (isOpen: boolean) => (
    <Dialog isOpen={isOpen} title="New group" onClose={() => {}}>
      <input aria-label="Name" />
    </Dialog>
  );
  const { rerender } = render(dialog(true));
  // This timer is set after the one in `focusMessageFieldSoon`, so that one has run by the time
  // the promise resolves.
  const nextTurn = () => act(() => new Promise((resolve) => setTimeout(resolve)));
  focusMessageFieldSoon(); // a notification has opened the chat
  await nextTurn();
  expect(document.activeElement).toBe(field('Name'));
  rerender(dialog(false));
  await nextTurn();
  expect(document.activeElement).toBe(field('Message'));
});

// The first press on "Like" leaves the focus in "Search" and counts 1. Tabbing back to the button
// gives it the keys, so the space presses it and the count becomes 2.
it('leaves letters to other text fields, and keys to a control that was reached by keyboard', async () => {
  await user.click(field('Search'));
  await user.click(button('Like'));
  await user.keyboard('who');
  expect(field('Search').value).toBe('who');
  await user.tab();
  await user.tab({ shift: true });
  await user.tab({ shift: true });
  expect(document.activeElement).toBe(button('Like'));
  await user.keyboard(' ');
  expect(screen.getByRole('status').textContent).toBe('2');
});
