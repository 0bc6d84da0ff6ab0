/*
 * Tests whole message rows against a scripted bridge that stands in for Telegram and the desktop
 * side. A test first lays down the answers that the row will ask for, then renders it inside the
 * menu manager, acts by clicks, menu choices or emitted updates, and checks the page or the calls
 * that the bridge has recorded. Single messages go through `show`, while the album tests render
 * `AlbumGrid` themselves because they need to rerender it with other messages.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { renderInPage, type Sample, scriptBridge } from '../../foundation/testing';
import { recordSentMessageId } from '../../telegram/data';
import { useAppearanceStore } from '../../telegram/preferences';
import { MessageContextMenuManager } from '../actions';
import type { RowChat } from '../bubble';
import { AlbumGrid } from './AlbumGrid';
import { MessageRow } from './MessageRow';

const bridge = scriptBridge();
const chat = { id: -1005, title: 'Choir', type: { _: 'chatTypeSupergroup' } } as RowChat;
const words = (text: string): Sample<Td.MessageContent> => ({
  _: 'messageText',
  text: { text, entities: [] },
});
/**
 * Waits until the item is there, so a test can call this straight after opening the menu.
 */
const choose = async (name: string) => fireEvent.click(await screen.findByRole('menuitem', { name }));

/**
 * Renders one message from user 9, whose name is answered as Ann Lee. `fields` is spread last and
 * so can replace the defaults, such as `id: 2` for a second message or `chat_id: -5` for another
 * chat. A second call adds a further row to the same page.
 */
function show(content: Sample<Td.MessageContent>, fields: Sample<Td.message> = {}, isFirstInGroup = true) {
  const sender_id = { _: 'messageSenderUser', user_id: 9 };
  const message = { chat_id: chat.id, id: 1, date: 1, sender_id, content, ...fields } as Td.message;
  bridge.answer('entity:user', { _: 'user', id: 9, first_name: 'Ann', last_name: 'Lee' });
  renderInPage(
    <MessageContextMenuManager setSelectedReplyMessage={vi.fn()} setEditingMessage={vi.fn()}>
      <MessageRow
        initialMessage={message}
        isMyMessage={false}
        isRead
        isFirstInGroup={isFirstInGroup}
        chat={chat}
        setSelectedReplyMessage={vi.fn()}
        inlineKeyboardState={{ pendingButtonId: null, onButtonClick: vi.fn() }}
      />
    </MessageContextMenuManager>,
  );
}

it.each(['messageText', 'messagePoll'] as const)(
  'keeps a %s that cannot be drawn inside its row, with a menu, until new content comes',
  async (type) => {
    // React reports a caught render error on the console; the failure is expected here, so the
    // output is silenced.
    const quiet = vi.spyOn(console, 'error').mockImplementation(() => {});
    // The content lacks the `text` or `poll` that its type calls for, so drawing it throws and the
    // boundary shows the fallback with the type's name.
    show({ _: type, link_preview: {} } as Sample<Td.MessageContent>);
    fireEvent.contextMenu(screen.getByText(`(Unsupported message type: ${type})`));
    // The menu trigger lies outside the boundary, so its commands still work on a row that failed.
    await choose('Select');
    screen.getByText('1 message selected');

    // The update brings a new content object, and that is what makes the boundary drop its failure
    // and draw again.
    bridge.emitUpdate({
      _: 'updateMessageContent',
      chat_id: chat.id,
      message_id: 1,
      new_content: words('Mended'),
    });
    await screen.findByText('Mended');
    quiet.mockRestore();
  },
);

it.each([
  [2, 'in bubbles', true],
  [1, 'in a list', false],
])(
  'shows the sender of two messages %i times %s, and names them to the ear in each',
  async (times, _, bubbleMode) => {
    useAppearanceStore.getState().setPref('bubbleMode', bubbleMode);
    bridge.answer('entity:administrators', { administrators: [] });
    show(words('One'));
    show(words('Two'), { id: 2 }, false);
    // A name meant just for screen readers is hidden by an inline `clip` style, so an empty `clip`
    // counts as visible.
    const isSeen = (element: HTMLElement) => element.style.clip === '';
    // An element inside an `aria-hidden` ancestor is not read out, even if it can be seen.
    const isHeard = (element: HTMLElement) => element.closest('[aria-hidden]') === null;
    await waitFor(() => {
      const names = screen.getAllByText('Ann Lee');
      // The pair is the number of names seen and the number heard: 2 and 2 in bubbles, 1 and 2 in
      // a list, where the second message follows the first without a visible name.
      expect([names.filter(isSeen), names.filter(isHeard)].map(({ length }) => length)).toEqual([times, 2]);
    });
  },
);

it('takes away the buttons that a bot has removed', async () => {
  const keys = [[{ text: 'Book', type: { _: 'inlineKeyboardButtonTypeCallback' as const } }]];
  show(words('Free seats: 2'), { reply_markup: { _: 'replyMarkupInlineKeyboard', rows: keys } });
  screen.getByRole('button', { name: 'Book' });
  // The update has no `reply_markup`, and this absence means that the keyboard is gone. A row that
  // merged the update over its old fields would keep showing "Book".
  bridge.emitUpdate({ _: 'updateMessageEdited', chat_id: chat.id, message_id: 1, edit_date: 5 });
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Book' })).toBeNull());
});

it('says so when a document could not be saved, until the next attempt', async () => {
  bridge.answer('dialog:saveFile', '/card/plan.pdf');
  // The user has picked a target path, but the copy to it fails, so the error comes from the
  // export and not from the dialog.
  bridge.fail('media:export', 'ENOENT');
  show({
    _: 'messageDocument',
    document: { file_name: 'plan.pdf', document: { id: 3, size: 9, local: {} } },
  });
  fireEvent.click(screen.getByRole('button', { name: 'DOWNLOAD' }));
  expect((await screen.findByRole('alert')).textContent).toBe("Couldn't save the file");
  // Replaces the failure, so that the second click on the same button succeeds.
  bridge.answer('media:export', '/card/plan.pdf');
  fireEvent.click(screen.getByRole('button', { name: 'DOWNLOAD' }));
  await screen.findByRole('button', { name: 'OPEN' });
  // Checked after "OPEN" has appeared, when the second attempt is known to be finished.
  expect(screen.queryByRole('alert')).toBeNull();
});

it("shows the user's own GIF file as a picture, which no video element can play", () => {
  // The file is already complete on disk, so the picture can be shown without a download.
  const animation = { id: 4, local: { path: '/home/cat.gif', is_downloading_completed: true } };
  show({ _: 'messageAnimation', animation: { mime_type: 'image/gif', animation } });
  expect(screen.getByAltText('GIF').getAttribute('src')).toContain('cat.gif');
});

it.each<[string, Sample<Td.MessageContent>]>([
  ['sticker', { _: 'messageSticker', sticker: { emoji: '👍', format: { _: 'stickerFormatWebp' } } }],
  ['single emoji', { _: 'messageAnimatedEmoji', emoji: '👍', animated_emoji: {} }],
  ['photo', { _: 'messagePhoto', photo: { sizes: [] }, caption: { text: 'This one', entities: [] } }],
  ['file', { _: 'messageDocument', document: { document: { id: 3, size: 9, local: {} } } }],
  ['place', { _: 'messageLocation', location: { latitude: 1, longitude: 2 } }],
])('shows what a %s answers', async (_, content) => {
  // The quoted message is not part of the reply and has to be fetched by its id, 77. The kinds in
  // the table are drawn in different ways, and the quote must turn up with each of them.
  bridge.answerTelegram('getMessage', { _: 'message', id: 77, content: words('Shall we print the photo?') });
  show(content, { reply_to: { _: 'messageReplyToMessage', message_id: 77 } });
  await screen.findByText('Shall we print the photo?');
});

it('shows no quote above a photo without a caption', () => {
  show(
    { _: 'messagePhoto', photo: { sizes: [] } },
    { reply_to: { _: 'messageReplyToMessage', message_id: 77 } },
  );
  // Shows first that the row has been drawn; on an empty page the missing quote below would prove
  // nothing.
  screen.getByRole('button', { name: 'View photo' });
  expect(screen.queryByTestId('reply-message-preview')).toBeNull();
});

it('does not go on loading a quoted message that is gone', async () => {
  bridge.answerTelegram('getMessage', () => Promise.reject(new Error('Not Found')));
  show(words('Agreed'), { reply_to: { _: 'messageReplyToMessage', message_id: 77 } });
  // Read directly after the render, before the rejected request can have been handled.
  screen.getByText('Loading reply...');
  await screen.findByText('Message unavailable');
});

it('deletes a message from before an upgrade in its own chat, and only as far as is allowed', async () => {
  // Deleting for everyone is not allowed here, so the call below must carry `revoke: false`.
  bridge.answerTelegram('getMessageProperties', {
    can_be_deleted_only_for_self: true,
    can_be_deleted_for_all_users: false,
  });
  bridge.answerTelegram('deleteMessages', { _: 'ok' });
  // The message's own chat, -5, differs from the open chat, -1005. The request must name -5, since
  // the id 1 belongs to that chat.
  show(words('Long ago'), { chat_id: -5 });
  fireEvent.contextMenu(screen.getByText('Long ago'));
  await choose('Delete');
  await waitFor(() =>
    expect(bridge.telegramCalls('deleteMessages')).toEqual([
      { chat_id: -5, message_ids: [1], revoke: false },
    ]),
  );
});

it('pins what was to be pinned, also when a colleague has done so while the menu was open', async () => {
  bridge.answerTelegram('getMessageProperties', { can_be_pinned: true, can_be_saved: true });
  bridge.answerTelegram('pinChatMessage', { _: 'ok' });
  show(words('Last warning'));
  fireEvent.contextMenu(screen.getByText('Last warning'));
  // The labels are compared later, so the menu must have its items before they are read.
  await screen.findByRole('menuitem', { name: 'Pin' });
  // A function, because the items have to be read anew after the updates.
  const labels = () => screen.getAllByRole('menuitem').map(({ textContent }) => textContent);
  const before = labels();

  const subject = { chat_id: chat.id, message_id: 1 };
  // From here on the message is pinned, and a menu built now would offer "Unpin". The open one
  // must keep its "Pin", so that the user's click does what the label said.
  bridge.emitUpdate({ _: 'updateMessageIsPinned', ...subject, is_pinned: true });
  bridge.emitUpdate({ _: 'updateMessageContent', ...subject, new_content: words('Very last warning') });
  // This update was sent after the pinning one, so once its text is shown, the comparison below is
  // no longer made too early.
  await screen.findByText('Very last warning');
  expect(labels()).toEqual(before);
  await choose('Pin');
  await waitFor(() => expect(bridge.telegramCalls('pinChatMessage')).toMatchObject([{ message_id: 1 }]));
});

it('saves the picture of an album that was pressed, also if it is sent meanwhile, and deletes the whole album once the user agrees', async () => {
  // The file id is ten times the message id, which tells the pictures apart: message 2 has file
  // 20, message 22 has file 220.
  const photo = (id: number) => ({
    chat_id: chat.id,
    id,
    sender_id: { _: 'messageSenderUser', user_id: 9 },
    content: { _: 'messagePhoto', photo: { sizes: [{ photo: { id: 10 * id, local: {} } }] } },
  });
  bridge.answerTelegram('getMessageProperties', { can_be_saved: true, can_be_deleted_for_all_users: true });
  bridge.answerTelegram('deleteMessages', { _: 'ok' });
  bridge.answer('media:saveAs', null);
  const album = (ids: number[]) => (
    <MessageContextMenuManager>
      <AlbumGrid messages={ids.map(photo) as Td.message[]} isMyMessage isRead chat={chat} />
    </MessageContextMenuManager>
  );
  const { rerender } = renderInPage(album([21, 22, 23]));
  const [, second] = screen.getAllByRole('button', { name: 'View photo' });
  // `unreachable` fails the test if there is no second picture, and also narrows the type.
  fireEvent.contextMenu(second ?? expect.unreachable());
  await screen.findByRole('menuitem', { name: 'Save As...' });
  // Links the ids from before sending to the final ones: 21 becomes 1, 22 becomes 2 and 23 becomes
  // 3. This comes before the rerender, so that the open menu can find its message again.
  for (const id of [1, 2, 3]) recordSentMessageId(chat.id, id, id + 20);
  rerender(album([1, 2, 3]));
  await choose('Save As...');
  // The press was on message 22, which is now message 2, so its present file 20 is saved, and not
  // 220 or the file of another picture.
  expect(bridge.calls('media:saveAs')).toEqual([20]);

  // The element from before the rerender is used again. The event reaches React only if that
  // element has stayed in the page.
  fireEvent.contextMenu(second ?? expect.unreachable());
  await choose('Delete');
  await screen.findByText('These 3 messages will be deleted.');
  // Choosing "Delete" has only opened the question; the request must wait for the button in it.
  expect(bridge.telegramCalls('deleteMessages')).toEqual([]);
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }));
  await waitFor(() =>
    expect(bridge.telegramCalls('deleteMessages')).toMatchObject([{ message_ids: [1, 2, 3] }]),
  );
});

it('pins the part of an album that has the caption, and unpins the one that is pinned', async () => {
  bridge.answerTelegram('getMessageProperties', { can_be_pinned: true });
  bridge.answerTelegram('pinChatMessage', { _: 'ok' });
  bridge.answerTelegram('unpinChatMessage', { _: 'ok' });
  const album = (pinnedId?: number) => (
    <MessageContextMenuManager>
      <AlbumGrid
        messages={
          [1, 2, 3].map((id) => ({
            chat_id: chat.id,
            id,
            is_pinned: id === pinnedId,
            sender_id: { _: 'messageSenderUser', user_id: 9 },
            content: {
              _: 'messagePhoto',
              caption: { text: id === 2 ? 'Our walk' : '' },
              photo: { sizes: [] },
            },
          })) as unknown as Td.message[]
        }
        isMyMessage
        isRead
        chat={chat}
      />
    </MessageContextMenuManager>
  );
  const { rerender } = renderInPage(album());
  // Presses the third picture, which has neither the caption nor the pin, so a command that simply
  // took the pressed message would send 3 and fail both checks.
  const openMenu = () => fireEvent.contextMenu(screen.getAllByRole('button', { name: 'View photo' })[2]!);
  openMenu();
  await choose('Pin');
  await waitFor(() => expect(bridge.telegramCalls('pinChatMessage')).toMatchObject([{ message_id: 2 }]));
  // Now message 1 is pinned while the caption stays on message 2, so "Unpin" has to go by the pin
  // and not by the caption.
  rerender(album(1));
  openMenu();
  await choose('Unpin');
  await waitFor(() => expect(bridge.telegramCalls('unpinChatMessage')).toMatchObject([{ message_id: 1 }]));
});

it('offers to open or save a video whose picture cannot be decoded, instead of playing its sound', async () => {
  const local = { path: '/files/clip.mp4', is_downloading_completed: true };
  bridge.fail('media:saveAs', 'ENOSPC');
  show({ _: 'messageVideo', video: { width: 640, height: 360, video: { id: 4, size: 10, local } } });
  const video = await waitFor(() => document.querySelector('video') ?? expect.unreachable());
  // A width of 0 after loading means that no picture could be decoded, though the sound might
  // play. It must be set before the event, whose handling depends on it.
  Object.defineProperty(video, 'videoWidth', { value: 0 });
  fireEvent.loadedData(video);

  screen.getByText('Error loading media');
  expect(document.querySelector('video')).toBeNull();
  screen.getByRole('button', { name: 'Open' });
  fireEvent.click(screen.getByRole('button', { name: 'Save As...' }));
  await screen.findByText("Couldn't save the file");
});

it('shows why a vote was refused, and lets the user vote again', async () => {
  bridge.answerTelegram('setPollAnswer', { error: 'MESSAGE_POLL_CLOSED' });
  const options = ['Tea', 'Coffee'].map((text) => ({ text: { text } }));
  show({ _: 'messagePoll', poll: { question: { text: 'Which?' }, type: { _: 'pollTypeRegular' }, options } });
  fireEvent.click(screen.getByRole('radio', { name: 'Coffee' }));
  expect((await screen.findByRole('alert')).textContent).toContain('MESSAGE_POLL_CLOSED');
  // The refused choice is taken back, and the option stays enabled for another try.
  expect(screen.getByRole('radio', { name: 'Coffee', checked: false })).toHaveProperty('disabled', false);
});

it("can't message a contact who has no account", () => {
  // The first name is a single space, which must count as no name. The user id 0 stands for a
  // contact without an account.
  show({ _: 'messageContact', contact: { first_name: ' ', last_name: '', phone_number: '', user_id: 0 } });
  screen.getByText('Unknown Contact');
  expect(screen.getByRole('button', { name: 'MESSAGE' })).toHaveProperty('disabled', true);
});

// The durations check the splitting into units: 3725 seconds are 3600 + 2 × 60 + 5, so 1h 2m 5s,
// and 125 seconds are 2:05. Where the member is user 9, the sender, the line says that she left or
// joined, not that somebody removed or added her.
it.each<[Sample<Td.MessageContent>, string]>([
  [{ _: 'messageChatDeleteMember', user_id: 9 }, 'Ann Lee left the group'],
  [{ _: 'messageVideoChatEnded', duration: 3725 }, 'Choir ended the video chat (1h 2m 5s)'],
  [
    { _: 'messageCall', duration: 125, discard_reason: { _: 'callDiscardReasonDeclined' } },
    '📞 Call declined 2:05',
  ],
  [
    { _: 'messageChatSetMessageAutoDeleteTime', message_auto_delete_time: 86_400 },
    'Ann Lee set message auto-delete in 1 day',
  ],
  [
    { _: 'messageChatSetMessageAutoDeleteTime', message_auto_delete_time: 3600 },
    'Ann Lee set message auto-delete in 1 hour',
  ],
  [{ _: 'messageChatAddMembers', member_user_ids: [9] }, 'Ann Lee joined the group'],
  [{ _: 'messageChatSetTheme' }, 'Ann Lee removed the chat theme'],
])('words the event %j', async (content, line) => {
  show(content);
  // The sender's name is requested from the bridge, so the full line may appear only after the
  // first render.
  await screen.findByText(line);
});

// A button counts as the same if its text or its type is unchanged. "Book (2)" keeps the type and
// "page 2" keeps the text, while "Cancel all" changes both and so gets a new element.
it.each([
  ['the same button with a new count', 'Book (2)', 'book', true],
  ['the same button with the next page', 'Book (1)', 'page 2', true],
  ['another button', 'Cancel all', 'cancel', false],
])('puts %s in the place of a button', async (_, text, data, isSame) => {
  const markupOf = (text: string, data: string) => {
    const type = { _: 'inlineKeyboardButtonTypeCallback', data } as const;
    return { _: 'replyMarkupInlineKeyboard', rows: [[{ text, type }]] } as Td.replyMarkupInlineKeyboard;
  };
  show(words('Free seats'), { reply_markup: markupOf('Book (1)', 'book') });
  const before = screen.getByRole('button', { name: 'Book (1)' });
  const change = { chat_id: chat.id, message_id: 1, edit_date: 5, reply_markup: markupOf(text, data) };
  bridge.emitUpdate({ _: 'updateMessageEdited', ...change });
  await screen.findByRole('button', { name: text });
  // Looks at the old element itself, as a press already begun on it must not land on a different
  // button.
  await waitFor(() => expect(before.isConnected).toBe(isSame));
});
