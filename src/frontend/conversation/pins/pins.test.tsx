/*
 * Drives the pin bar through a scripted bridge to check two things: which updates cause another
 * search for pins, and that a late answer for one chat does not appear in another. The searches
 * recorded by the bridge serve as the count of reads.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { deferred, scriptBridge } from '../../foundation/testing';
import { PinBar } from './PinBar';

const bridge = scriptBridge();

/**
 * The text names both message and chat, so an assertion can tell whose pin is on display.
 */
const pin = (chat_id: number, id: number) =>
  ({
    chat_id,
    id,
    sender_id: { _: 'messageSenderChat', chat_id },
    content: { _: 'messageText', text: { text: `pin ${id} of ${chat_id}` } },
  }) as Td.message;

const bar = (chatId: number) => <PinBar chatId={chatId} messageThreadId={null} onClick={() => {}} />;
const searches = () => bridge.telegramCalls('searchChatMessages').map(({ chat_id }) => chat_id);

/**
 * Loading takes two calls: the search yields only ids, and the full messages are then fetched by
 * those ids. The ids may be a promise, which lets a test delay one chat.
 */
function answerPins(idsOf: (chatId: number) => number[] | Promise<number[]>): void {
  bridge.answerTelegram('searchChatMessages', async ({ chat_id }) => ({
    messages: (await idsOf(chat_id!)).map((id) => ({ id })),
  }));
  bridge.answerTelegram('getMessages', ({ chat_id, message_ids }) => ({
    messages: message_ids!.map((id) => pin(chat_id!, id)),
  }));
}

it("reads the pins again only when this chat's pins change, and keeps the place within them", async () => {
  let ids = [3, 2, 1];
  answerPins(() => ids);
  render(bar(5));
  await screen.findByText('1 out of 3');
  fireEvent.click(screen.getByLabelText('Next pinned message'));
  fireEvent.click(screen.getByLabelText('Next pinned message'));

  // None of the next four updates may cause a search: a new message, a change to the chat, a pin
  // in chat 6 and an edit of a pinned message.
  bridge.emitUpdate({ _: 'updateNewMessage', message: pin(5, 4) });
  bridge.emit('td:changed', { chatsChanged: ['5'] });
  bridge.emitUpdate({ _: 'updateMessageIsPinned', chat_id: 6, message_id: 1, is_pinned: true });
  bridge.emitUpdate({ _: 'updateMessageContent', chat_id: 5, message_id: 1, new_content: pin(5, 9).content });
  // The bar is at place 3, which holds message 1, so the edited text shows up here without a new
  // read.
  await screen.findByText('pin 9 of 5');
  expect(searches()).toEqual([5]);

  // Unpinning does search again. Place 3 no longer exists among two pins, so the bar moves to 2
  // out of 2.
  ids = [3, 2];
  bridge.emitUpdate({ _: 'updateMessageIsPinned', chat_id: 5, message_id: 1, is_pinned: false });
  await screen.findByText('2 out of 2');
  bridge.emitUpdate({ _: 'updateDeleteMessages', chat_id: 5, message_ids: [2], is_permanent: true });
  await screen.findByText('1 out of 1');
  // The permanent deletion took message 2 out of the list without a third search.
  expect(searches()).toEqual([5, 5]);
});

it('never shows the pins of the chat before', async () => {
  // Keeps the search of chat 6 open until after the switch to chat 7.
  const late = deferred<number[]>();
  answerPins((chatId) => (chatId === 6 ? late.promise : [1]));
  const { rerender } = render(bar(5));
  await screen.findByText('pin 1 of 5');
  rerender(bar(6));
  // Chat 6 has no answer yet, so the bar must be absent rather than still show the pin of chat 5.
  expect(screen.queryByTitle('Pinned messages')).toBeNull();

  rerender(bar(7));
  await screen.findByText('pin 1 of 7');
  await act(async () => late.resolve([1]));
  // Proves that the late answer was really processed up to its second call, so the next assertion
  // does not pass merely because nothing happened.
  expect(bridge.telegramCalls('getMessages').at(-1)).toMatchObject({ chat_id: 6 });
  expect(screen.getByTitle('Pinned messages').textContent).toContain('pin 1 of 7');
});
