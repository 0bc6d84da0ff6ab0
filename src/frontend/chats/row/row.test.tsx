/*
 * Tests the rows through what a user sees and the requests that are sent. Row and
 * `ChatListActions` are rendered side by side, as they meet only through the menu store, and a
 * scripted bridge answers the Telegram calls. The sorting test calls its function directly.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import type { ChatSummary } from '../../../shared/telegram-records';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { chatFromSummary } from '../../telegram/content';
import { ChatListActions, ChatListItemBase, MAIN_LIST, sortChatsByListPosition } from '.';

const bridge = scriptBridge();

/**
 * Later fields override the defaults, so each test names only what matters to it. The title has to
 * stay "Garden", because the row is found by it.
 */
const chatOf = (fields: object) =>
  chatFromSummary({
    chatId: '-5',
    title: 'Garden',
    chatType: 'chatTypeBasicGroup',
    ...fields,
  } as ChatSummary);

/**
 * The menu item is awaited, since the menu need not be there right after the right click.
 */
async function choose(label: string, chat: Td.chat, chatList = MAIN_LIST) {
  renderInPage(
    <>
      <ChatListItemBase chat={chat} chatList={chatList} selectedChatId={0} handleChatSelect={() => {}} />
      <ChatListActions />
    </>,
  );
  fireEvent.contextMenu(screen.getByRole('button', { name: /Garden/ }));
  fireEvent.click(await screen.findByRole('menuitem', { name: label }));
}

it('orders chats exactly beyond 53 bits, then by id, and leaves out those of other lists', () => {
  // The first order is 2^53 + 1, which a number would round to the second. Chats 1 to 3 would then
  // tie and sort by id as 3, 2, 1. The last order, 0, drops chat 4.
  const orders = ['9007199254740993', '9007199254740992', '9007199254740992', '0'];
  const chats = orders.map((orderKey, index) =>
    chatOf({ chatId: String(index + 1), positions: [{ listKey: 'main', orderKey }] }),
  );
  expect(sortChatsByListPosition(chats).map(({ id }) => id)).toEqual([1, 3, 2]);
});

it('unpins a chat that is pinned only in the shown folder', async () => {
  bridge.answerTelegram('toggleChatIsPinned', { _: 'ok' });
  const folder = { _: 'chatListFolder', chat_folder_id: 3 } as const;
  // The only pin is in folder 3, so "Unpin" appears only if the menu looks at the shown list
  // instead of the main one.
  await choose('Unpin', chatOf({ positions: [{ listKey: 'folder:3', orderKey: '1', isPinned: 1 }] }), folder);
  await waitFor(() =>
    expect(bridge.telegramCalls('toggleChatIsPinned')).toMatchObject([
      { chat_list: folder, is_pinned: false },
    ]),
  );
});

it('says so when archiving is refused', async () => {
  bridge.answerTelegram('addChatToList', { error: 'CHAT_INVALID' });
  await choose('Archive', chatOf({}));
  await screen.findByText('Failed to archive chat.');
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss error' }));
  expect(screen.queryByText('Failed to archive chat.')).toBeNull();
});

it('keeps a question whose row is pushed out of the view', async () => {
  const props = { chatList: MAIN_LIST, selectedChatId: 0, handleChatSelect: () => {} };
  const chat = chatOf({ chatId: '7', chatType: 'chatTypePrivate', chatTypeMeta: { userId: 7 } });
  const list = (isDrawn: boolean) => (
    <>
      {isDrawn && <ChatListItemBase {...props} chat={chat} />}
      <ChatListActions />
    </>
  );
  const { rerender } = renderInPage(list(true));
  fireEvent.contextMenu(screen.getByRole('button', { name: /Garden/ }));
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Delete chat' }));
  const question = await screen.findByRole('dialog');
  // Removes the row but keeps `ChatListActions`, as happens when a chat leaves the drawn part of a
  // list.
  rerender(list(false));
  expect(screen.queryByRole('button', { name: /Garden/ })).toBeNull();
  // The same element must still be in the page; a dialog that was closed and opened anew would
  // fail here.
  expect(question.isConnected).toBe(true);
});
