/*
 * Checks navigation from outside React and the guards that decide whether a late response may
 * still move the user. The tests render controls inside the page's router, drive them with real
 * window events, and read back the address, the selected chat and the kept text. Since the
 * listeners, the typed-ahead text and the last pressed control live at module level, they outlast
 * a single render, so tests first bring them to a known state. Low-level events are fired where
 * one signal is under test, and full keyboard simulation where focus and default actions matter.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useLocation } from 'react-router';
import { describe, expect, it, vi } from 'vitest';
import { runResets, useMainChatStore } from '../stores';
import { currentPath, renderInPage, scriptBridge } from '../testing';
import {
  always,
  closeChat,
  navigate,
  openChat,
  openNotifiedChat,
  paths,
  takeTypedAhead,
  whileChatOpens,
  whileUserStays,
  whileUserWaits,
} from '.';

scriptBridge();

/**
 * An output element has the implicit role `status`, which is how the tests find it. The location
 * key in its title tells two visits to the same address apart.
 */
function Address() {
  const { pathname, search, key } = useLocation();
  return <output title={key}>{pathname + search}</output>;
}

it('moves the router from outside React, also to the address it is at', () => {
  renderInPage(<Address />);
  act(() => navigate(paths.settings, always));
  const address = screen.getByRole('status');
  expect(address.textContent).toBe('/settings');

  const [visit, entries] = [address.title, history.length];
  // The path stays `/settings`, so only a new location key can show that the router moved;
  // `replace` keeps the history length as it was.
  act(() => navigate(paths.settings, always, { replace: true }));
  expect(address.title).not.toBe(visit);
  expect(history.length).toBe(entries);
});

it('selects the chat that it opens, and ignores an id that is no number', () => {
  const selected = () => useMainChatStore.getState().mainSelectedChatId;
  renderInPage(<Address />);
  act(() => openChat('-100123', always));
  // `Number('nobody')` is NaN, so `selectAndGo` returns before it touches the store or the
  // address, and both still show -100123 below.
  expect(openChat('nobody', always)).toBe(false);
  expect([currentPath(), selected()]).toEqual(['/?chatId=-100123', -100123]);
  act(() => openNotifiedChat(7));
  expect(currentPath()).toMatch(/^\/\?chatId=7&notificationAt=\d+$/);
  // Chat 7 is selected, so closing 8 returns early. Closing 7 clears the selection and, as the
  // chats screen is shown, also rewrites the address to `clear`.
  act(() => closeChat(8));
  expect(selected()).toBe(7);
  act(() => closeChat(7));
  expect([currentPath(), selected()]).toEqual(['/?chatId=clear', null]);
});

it('closes a chat that is gone without leaving another screen', () => {
  renderInPage(<Address />);
  act(() => void openChat(7, always));
  act(() => navigate(paths.settings, always));
  // The selection is cleared here too, but the shown path is `/settings` and not `/`, so no
  // navigation follows.
  act(() => closeChat(7));
  expect([currentPath(), useMainChatStore.getState().mainSelectedChatId]).toEqual([paths.settings, null]);
});

describe('a late answer', () => {
  const control = (name: string) => screen.getByRole(name === 'text' ? 'textbox' : 'button', { name });
  const pressed = vi.fn();

  function renderControls() {
    const view = renderInPage(
      <>
        <button type="button" onClick={pressed}>
          Ask
        </button>
        <button type="button">Other</button>
        <input aria-label="text" />
        <p>Blank</p>
      </>,
    );
    // The cases that go to settings prove a change of place only if they start somewhere else.
    act(() => navigate(paths.chats, always));
    // Makes "Other" the last pressed control and drops typed-ahead text, so that the next press of
    // "Ask" counts as a new action.
    fireEvent.pointerDown(control('Other'));
    return view;
  }

  /** Presses "Ask", lets the user do something, and returns whether the answer may still take them along. */
  function mayFollow(deed: () => void, ask = whileUserStays): boolean {
    const { unmount } = renderControls();
    fireEvent.pointerDown(control('Ask'));
    // Taken after the press, as in a real handler: the press itself raises the epoch and would
    // otherwise end the wait at once.
    const stays = ask();
    act(deed);
    unmount();
    return stays();
  }

  // None of these raises the user-action epoch: a repeated press matches `lastPressed`, "Blank"
  // lies in no control, and `a` and `PageDown` are keys that `noteKey` passes over.
  it.each<[string, () => void]>([
    ['waits', () => {}],
    ['presses the same button again', () => fireEvent.pointerDown(control('Ask'))],
    ['presses it again by key', () => fireEvent.keyDown(control('Ask'), { key: 'Enter' })],
    ['presses nothing', () => fireEvent.pointerDown(screen.getByText('Blank'))],
    ['types before anything takes it', () => fireEvent.keyDown(document.body, { key: 'a' })],
    ['scrolls by key', () => fireEvent.keyDown(document.body, { key: 'PageDown' })],
  ])('takes along whoever %s', (_, deed) => expect(mayFollow(deed)).toBe(true));

  it.each<[string, () => void]>([
    [
      'types or pastes into a field',
      () => fireEvent(control('text'), new InputEvent('beforeinput', { bubbles: true })),
    ],
    ['clicks into a text', () => fireEvent.pointerDown(control('text'))],
    ['presses another button', () => fireEvent.pointerDown(control('Other'))],
    ['gives up', () => fireEvent.keyDown(document.body, { key: 'Escape' })],
    ['opens a chat', () => openNotifiedChat(8)],
    ['goes to another screen', () => navigate(paths.settings, always)],
    ['asks for something else', () => whileUserStays()],
    ['signs out', () => runResets('account')],
  ])('leaves alone whoever %s', (_, deed) => expect(mayFollow(deed)).toBe(false));

  it('is also waited for beside other requests, but not while writing or elsewhere', () => {
    const type = () => fireEvent(control('text'), new InputEvent('beforeinput', { bubbles: true }));
    const mayInterrupt = (deed: () => void) => mayFollow(deed, whileUserWaits);
    // A press raises only the user-action epoch, while `whileUserWaits` watches the text-input
    // epoch and the shown place.
    expect(mayInterrupt(() => fireEvent.pointerDown(control('Other')))).toBe(true);
    expect(mayInterrupt(() => whileUserStays())).toBe(true);
    expect(mayInterrupt(type)).toBe(false);
    expect(mayInterrupt(() => navigate(paths.settings, always))).toBe(false);
  });

  it.each<[string, string, () => unknown]>([
    ['keeps what is typed for it', 'Hello there', () => {}],
    ['keeps it through an Enter', 'Hello there\n', () => userEvent.keyboard('{Enter}')],
    ['forgets it when another control is pressed', '', () => userEvent.click(control('Other'))],
    ['forgets it when a field takes letters', '', () => userEvent.type(control('text'), 'a')],
    ['forgets it when a notification opens a chat', '', () => act(() => openNotifiedChat(8))],
  ])('%s', async (_, expected, deed) => {
    renderControls();
    await userEvent.click(control('Ask'));
    // The click on "Ask" has already called the mock; from here on, a call would mean that a typed
    // space or Enter pressed the focused button.
    pressed.mockClear();
    whileUserStays();
    // Two spaces are typed and Backspace takes one away, which leaves "Hello there".
    await userEvent.keyboard('Hello  {Backspace}there');
    await deed();
    // The first call empties the kept text, so the second returns an empty string.
    expect([takeTypedAhead(), takeTypedAhead()]).toEqual([expected, '']);
    expect(pressed).not.toHaveBeenCalled();
  });

  it.each<[string, () => unknown, typedAhead: string, text: string]>([
    ['a chat', () => whileChatOpens(new Promise(() => {})), 'Hello there', 'Note'],
    [
      'a chat that cannot be opened',
      () => whileChatOpens(Promise.reject(new Error())),
      '',
      'NoteHello there',
    ],
    ['a save', () => whileUserStays(), '', 'NoteHello there'],
    ['another screen', () => act(() => navigate(paths.settings, always)), '', 'Note'],
  ])('leaves the text in use only for what leads away from it: %s', async (_, ask, typedAhead, text) => {
    renderControls();
    // The request starts inside the click handler, after the captured pointerdown has been noted,
    // which is the order `whileUserStays` requires.
    pressed.mockImplementationOnce(() => void ask());
    await userEvent.type(control('text'), 'Note');
    await userEvent.click(control('Ask'));
    await userEvent.keyboard('Hello there');
    // Letters end up in one place at most: kept for the chat, appended to "Note" in the field, or,
    // after going to another screen, in neither.
    expect([takeTypedAhead(), (control('text') as HTMLInputElement).value]).toEqual([typedAhead, text]);
  });
});

it('lets no text that nobody takes press a row', async () => {
  const pressed = vi.fn();
  const user = userEvent.setup();
  renderInPage(
    <button type="button" data-list-row onClick={pressed}>
      Ada
    </button>,
  );
  // Escape sets `typedAhead` back to null; otherwise the letters could be kept for a chat instead
  // of counting as lost text.
  fireEvent.keyDown(document.body, { key: 'Escape' });
  // The "D" marks the text as lost, so the spaces and the Enter that follow are cancelled on the
  // focused row.
  await user.keyboard('{Tab}Dinner at six?{Enter}');
  expect(pressed).not.toHaveBeenCalled();
  // An arrow key ends the lost text, so this Enter presses the row again.
  await user.keyboard('{ArrowDown}{Enter}');
  expect(pressed).toHaveBeenCalledOnce();
});
