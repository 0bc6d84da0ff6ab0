/*
 * Tests the bot buttons as the user meets them. A small pane joins the chat footer and the prompt
 * dialogs to one controller, and a scripted bridge answers in place of Telegram. Each rendering
 * test scripts its answers, presses buttons, and then checks the screen or the recorded requests.
 * Inline buttons have no element in this pane, so they are pressed through the controller that the
 * latest render left in a shared variable.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import type { GroupBotCommand } from '../../../shared/telegram-conversations';
import { deferred, renderInPage, type Sample, scriptBridge } from '../../foundation/testing';
import { ChatFooter } from '../composer';
import { editor, message, privateChat, standInForLayout, supergroup, write } from '../composer/testing';
import {
  BotPromptDialogs,
  type ReplyMarkupController,
  type ReplyMarkupInput,
  useReplyMarkupController,
} from '.';
import { findActiveReplyKeyboard } from './replyKeyboard';

const bridge = scriptBridge();
/**
 * The tests press buttons in this chat unless they show another one; its id of -5 reappears in the
 * expected requests.
 */
const forum = supergroup(-5);

/**
 * A one-time keyboard with a key that sends text and a key that asks for the phone number.
 * `fields` is spread last and can replace anything, including the markup.
 */
const keyboardMessage = (id: number, fields: Sample<Td.message> = {}) =>
  message(forum.id, id, {
    reply_markup: {
      _: 'replyMarkupShowKeyboard',
      one_time: true,
      rows: [
        [
          { text: 'Yes', type: { _: 'keyboardButtonTypeText' } },
          { text: 'Phone', type: { _: 'keyboardButtonTypeRequestPhoneNumber' } },
        ],
      ],
    },
    ...fields,
  });

/**
 * Set again by each render of `Pane`, so it must be read at the moment of use and not copied
 * beforehand.
 */
let bots: ReplyMarkupController;

function Pane(changes: Partial<ReplyMarkupInput>) {
  // Topic 12 is the default place. Each call of `show` starts from these defaults, so changes from
  // an earlier call do not carry over.
  const place = { chat: forum, messageThreadId: 12, draftTopicThreadId: 12, ...changes };
  bots = useReplyMarkupController({ messages: [], myId: 1, isBotChat: false, onOpenUser() {}, ...place });
  return (
    <>
      <ChatFooter {...place} bots={bots.footer} />
      <BotPromptDialogs buttons={bots.buttons} />
    </>
  );
}

function renderBots() {
  standInForLayout();
  bridge.answerTelegram('sendMessage', { _: 'message' });
  const { rerender } = renderInPage(<Pane />);
  return {
    show: (changes: Partial<ReplyMarkupInput>) => rerender(<Pane {...changes} />),
    // A function, so that a test sees the controller of the latest render.
    pending: () => bots.inlineKeyboard.pendingButtonId,
    // Each of these presses belongs to message 10 and has the key "10:0:0", whatever its type.
    pressInline: (type: Sample<Td.InlineKeyboardButtonType>) =>
      act(() => bots.inlineKeyboard.onButtonClick(10, { type } as Td.inlineKeyboardButton, '10:0:0')),
  };
}

const click = async (name: string) => fireEvent.click(await screen.findByText(name));

it("finds the newest keyboard that is neither the user's own nor removed", () => {
  const removal = message(forum.id, 3, { reply_markup: { _: 'replyMarkupRemoveKeyboard' } });
  const inline = message(forum.id, 4, { reply_markup: { _: 'replyMarkupInlineKeyboard' } });
  const own = keyboardMessage(5, { is_outgoing: true });
  // The newest message comes first. The gap, the user's own keyboard and the inline keyboard are
  // skipped, which leaves message 2.
  expect(findActiveReplyKeyboard([null, own, inline, keyboardMessage(2)], 1)?.messageId).toBe(2);
  // A newer removal ends the search, so the older keyboard behind it must not come back.
  expect(findActiveReplyKeyboard([removal, keyboardMessage(2)], 1)).toBeNull();
});

it('sends keys, shares and commands into the topic, and hides a one-time keyboard until the next', async () => {
  bridge.answerTelegram('getMe', { id: 1, phone_number: '123' });
  bridge.answer('entity:botCommands', [{ command: 'help', description: 'Help', bot_user_id: 9 }]);
  const { show } = renderBots();
  show({ messages: [keyboardMessage(2)] });
  await click('Yes');
  // The whole one-time keyboard is gone after one key, not just the key that was pressed.
  expect(screen.queryByText('Phone')).toBeNull();

  // A keyboard from another message is shown again, because only the id of message 2 was hidden.
  show({ messages: [keyboardMessage(3)] });
  await click('Phone');
  // A cancelled question must send nothing: the list below expects a single contact, from the
  // second attempt.
  await click('Cancel');
  await click('Phone');
  await click('Share');
  // The keyboard disappears only once the contact is sent, so this wait also keeps the three
  // messages in order.
  await expect.poll(() => screen.queryByText('Phone')).toBeNull();
  await click('Menu');
  await click('/help');

  const contents = [
    { text: { text: 'Yes' } },
    { contact: { phone_number: '123' } },
    { text: { text: '/help' } },
  ];
  expect(bridge.telegramCalls('sendMessage')).toMatchObject(
    contents.map((input_message_content) => ({ topic_id: { forum_topic_id: 12 }, input_message_content })),
  );
});

it('keeps a place for the commands of a group that had some, until they are known', async () => {
  // Held back, so that the test can look at the footer while the commands are still unknown.
  const answer = deferred<GroupBotCommand[]>();
  bridge.answer('entity:botCommands', answer.promise);
  bridge.answer('td:getSupergroupFullInfo', { rawJson: '{"bot_commands":[{}]}' });
  renderBots();
  await screen.findByLabelText('Bot menu');
  // The list turns out to be empty, and the place that was kept for the menu is given up.
  await act(async () => answer.resolve([]));
  expect(screen.queryByLabelText('Bot menu')).toBeNull();
});

it('sends a key once for a double click, but again for two presses', async () => {
  const { show } = renderBots();
  const lasting = keyboardMessage(2);
  // A one-time keyboard would vanish with the first click and leave no key for the others.
  (lasting.reply_markup as Td.replyMarkupShowKeyboard).one_time = false;
  show({ messages: [lasting] });
  const key = await screen.findByText('Yes');
  // `detail` is the browser's click count. 1 and 2 form a double click, whose second half is
  // dropped; the next 1 is a new press, and 0 is a press without a pointer. Four events therefore
  // send three messages.
  for (const detail of [1, 2, 1, 0]) fireEvent.click(key, { detail });
  await expect.poll(() => bridge.telegramCalls('sendMessage')).toHaveLength(3);
});

it('leaves prompts and late answers behind in their chat', async () => {
  const answer = deferred<Sample<Td.callbackQueryAnswer>>();
  bridge.answerTelegram('getCallbackQueryAnswer', answer.promise);
  const { show, pressInline, pending } = renderBots();
  const messages = [keyboardMessage(2)];
  show({ messages });
  pressInline({ _: 'inlineKeyboardButtonTypeCallback' });
  expect(pending()).toBe('10:0:0');
  // Opens a question in the forum while the callback is still waiting, so both have to be left
  // behind.
  await click('Phone');
  screen.getByText('Share your phone number?');

  // The message list still holds the forum's keyboard, which must not appear in the other chat.
  show({ chat: privateChat(2), messages, messageThreadId: null, draftTopicThreadId: null });
  // In the forum this answer would open an alert. Arriving now, it must open no dialog.
  await act(async () => answer.resolve({ text: 'Late', show_alert: true }));
  expect([screen.queryByRole('dialog'), screen.queryByText('Phone'), pending()]).toEqual([null, null, null]);
});

it('takes a change of the message for the answer of a bot that never confirms the press', async () => {
  // Keeps the first request open to the end of the test, as with a bot that never confirms.
  const timeout = deferred<never>();
  bridge.answerTelegram('getCallbackQueryAnswer', timeout.promise);
  const { pressInline, pending } = renderBots();
  pressInline({ _: 'inlineKeyboardButtonTypeCallback' });
  expect(pending()).toBe('10:0:0');
  const page = { _: 'messageText', text: { text: 'Page 2' } } as const;
  act(() =>
    bridge.emitUpdate({ _: 'updateMessageContent', chat_id: forum.id, message_id: 10, new_content: page }),
  );
  // The changed message alone ends the waiting state, although the request has not returned.
  expect(pending()).toBeNull();

  bridge.answerTelegram('getCallbackQueryAnswer', { text: 'Page 3 is empty' });
  pressInline({ _: 'inlineKeyboardButtonTypeCallback' });
  await screen.findByText('Page 3 is empty');
  // The first press was already answered by the change, so its late failure must not replace the
  // toast of the second press.
  await act(async () => timeout.reject(new Error('The bot is not responding')));
  screen.getByText('Page 3 is empty');
});

it('says when a bot has not answered in time, which is no reason to press again', async () => {
  // This refusal is told apart from other failures, which would say that the bot could not be
  // reached.
  bridge.answerTelegram('getCallbackQueryAnswer', { error: 'The bot is not responding', refusal: '502' });
  renderBots().pressInline({ _: 'inlineKeyboardButtonTypeCallback' });
  await screen.findByText("The bot hasn't answered.");
});

it('asks before it opens the address that a bot answers with', async () => {
  bridge.answerTelegram('getCallbackQueryAnswer', { text: '', url: 'https://a.org' });
  renderBots().pressInline({ _: 'inlineKeyboardButtonTypeCallback' });
  await screen.findByText('Open this link?');
});

// In a group the text has to be a reply to message 2, which brought the keyboard; in a private
// chat no reply is expected.
it.each([
  ['a group', forum, { message_id: 2 }],
  ['a private chat', privateChat(2), undefined],
])("sends a key's text in %s so that the bot gets it", async (_, chat, reply_to) => {
  const { show } = renderBots();
  // The sample message belongs to the forum, so its chat id is replaced to match the chat under
  // test.
  show({ chat, messages: [{ ...keyboardMessage(2), chat_id: chat.id }] });
  await click('Yes');
  const [sent] = bridge.telegramCalls('sendMessage');
  if (reply_to) expect(sent?.reply_to).toMatchObject(reply_to);
  else expect(sent?.reply_to).toBeFalsy();
});

it('adds an inline query to what is being written', async () => {
  const { pressInline } = renderBots();
  // The draft exists before the press, so the check below shows that the query is appended and
  // does not replace it.
  write('see ');
  pressInline({
    _: 'inlineKeyboardButtonTypeSwitchInline',
    query: 'cats',
    target_chat: { _: 'targetChatCurrent' },
  });
  await screen.findByText('Added to your message box');
  expect(editor().textContent).toBe('see cats');
});

// The callback and login cases have no scripted answer, so their requests fail and each shows its
// own sentence.
it.each<[Sample<Td.InlineKeyboardButtonType>, string]>([
  [{ _: 'inlineKeyboardButtonTypeCallback' }, "Couldn't reach the bot. Try again."],
  [{ _: 'inlineKeyboardButtonTypeLoginUrl' }, 'Something went wrong. Try again.'],
  [{ _: 'inlineKeyboardButtonTypeBuy' }, 'This button type is not supported yet.'],
  [{ _: 'inlineKeyboardButtonTypeUrl', url: 'https://a.org' }, 'Open this link?'],
  [{ _: 'inlineKeyboardButtonTypeCallbackWithPassword' }, 'Confirm with password'],
])('answers %j', async (type, text) => {
  const { pressInline, pending } = renderBots();
  pressInline(type);
  await screen.findByText(text);
  // A failed callback must clear its waiting mark, and the other types must not leave one.
  await expect.poll(pending).toBeNull();
});

it('logs in only after the confirmation, with the write access that the user gave', async () => {
  // Replaces the browser's function, so that the test can read the address without opening a
  // window.
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  bridge.answerTelegram('getLoginUrlInfo', {
    _: 'loginUrlInfoRequestConfirmation',
    domain: 'a.org',
    request_write_access: true,
  });
  bridge.answerTelegram('getLoginUrl', { url: 'https://a.org/in' });
  renderBots().pressInline({ _: 'inlineKeyboardButtonTypeLoginUrl', id: 4 });
  await click('Allow the bot to message me');
  await click('Log in');
  await expect.poll(() => open.mock.lastCall?.[0]).toBe('https://a.org/in');
  // Exactly one request, for button 4 of message 10, and with the access that was ticked: the
  // checkbox starts empty, so true can only come from the click.
  expect(bridge.telegramCalls('getLoginUrl')).toEqual([
    { chat_id: -5, message_id: 10, button_id: 4, allow_write_access: true },
  ]);
});
