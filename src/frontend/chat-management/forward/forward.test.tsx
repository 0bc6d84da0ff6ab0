/*
 * Tests the forwarding dialog through what a user sees and presses, with scripted answers in place
 * of Telegram's data. The bridge must have its answers before the dialog is rendered, because
 * opening it starts the loading. The cases cover which chats are offered and what the caller
 * receives, a chat list that changes during the choice, and use by keyboard alone.
 */
import { fireEvent, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { ForwardDialog } from '.';

const bridge = scriptBridge();
/**
 * Waits for the button, since rows appear only after their data has loaded. It also fails if two
 * buttons match, so a chat listed twice would be noticed.
 */
const press = async (name: RegExp) => fireEvent.click(await screen.findByRole('button', { name }));

it('offers each chat that takes posts once, and asks for a topic in a forum', async () => {
  // An ordinary member may post in the forum but not in the channel, so Bulletin is left out.
  // Former is left out for its own status, which overrides this one.
  const supergroup = { chatType: 'chatTypeSupergroup', membershipStatus: 'chatMemberStatusMember' };
  bridge.answer('td:listChats', {
    nextCursor: null,
    items: [
      { chatId: '1', title: 'Ada', chatType: 'chatTypePrivate' },
      { ...supergroup, chatId: '-2', title: 'Bulletin', chatTypeMeta: { isChannel: true } },
      { ...supergroup, chatId: '-3', title: 'Forum', chatTypeMeta: { isForum: true } },
      { ...supergroup, chatId: '-4', title: 'Former', membershipStatus: 'chatMemberStatusLeft' },
    ],
  });
  bridge.answer('td:listForumTopics', { items: [{ chatId: '-3', messageThreadId: '7', name: 'Ideas' }] });
  const onForward = vi.fn();
  renderInPage(<ForwardDialog open message={{}} onForward={onForward} onClose={() => {}} />);

  await press(/^Forum/);
  await press(/^Ideas/);
  await press(/^Ada/);
  expect(screen.queryByText(/Bulletin|Former/)).toBeNull();
  await press(/^Send to 2 chats$/);
  // The forum comes first because it was chosen first, although Ada stands above it in the list.
  // The topic's name is not passed on.
  expect(onForward).toHaveBeenCalledWith([{ chatId: -3, messageThreadId: 7 }, { chatId: 1 }]);
});

it('moves no chat while the user chooses, and names the chosen ones', async () => {
  const chat = (chatId: string, title: string) => ({ chatId, title, chatType: 'chatTypePrivate' });
  const list = (...items: object[]) => bridge.answer('td:listChats', { nextCursor: null, items });
  list(chat('1', 'Ada'), chat('2', 'Ben'));
  renderInPage(<ForwardDialog open message={{}} onForward={() => {}} onClose={() => {}} />);
  await press(/^Ben/);
  screen.getByText('1 selected: Ben');
  list(chat('3', 'Cleo'), chat('2', 'Ben'), chat('1', 'Ada'));
  bridge.emit('td:changed', { listsChanged: ['main'] });
  // Cleo's row proves that the new list has arrived; comparing earlier would only see the old
  // order.
  await screen.findByRole('button', { name: /^Cleo/ });
  const offered = screen.getAllByRole('button', { name: /Private Chat/ });
  // The new list has Ada last, yet Ada and Ben keep their places and Cleo is added after them.
  expect(offered.map(({ textContent }) => textContent)).toEqual(
    ['Ada', 'Ben', 'Cleo'].map((name) => expect.stringContaining(name)),
  );
});

it('chooses a result of the search by Enter, or by the arrow keys', async () => {
  const chat = (chatId: string, title: string) => ({ chatId, title, chatType: 'chatTypePrivate' });
  const items = [chat('1', 'Ada'), chat('2', 'Ben Oak'), chat('3', 'Ben Ash')];
  bridge.answer('td:listChats', { nextCursor: null, items });
  renderInPage(<ForwardDialog open message={{}} onForward={() => {}} onClose={() => {}} />);
  await screen.findByRole('button', { name: /^Ada/ });
  Element.prototype.scrollIntoView = () => {}; // the simulated DOM has no layout
  const { keyboard } = userEvent;
  screen.getByRole('textbox').focus();
  // With an empty search, Enter must not choose the first chat.
  await keyboard('{Enter}');
  screen.getByText('Select destination');
  await keyboard('ben{Enter}{Enter}');
  screen.getByText('1 selected: Ben Oak');
  // Ben Oak has to stay chosen: pressing that row a second time would release it and leave one
  // name.
  await keyboard('{ArrowDown}{ArrowDown}{Enter}');
  screen.getByText('2 selected: Ben Oak, Ben Ash');
});
