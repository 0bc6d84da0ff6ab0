/*
 * Renders the panel against a scripted Telegram and follows it through a new message, a new pin
 * and a deletion. Counting the searches tells a reload from a change made to the list already
 * loaded.
 */
import { screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { renderInPage, type Sample, scriptBridge } from '../../foundation/testing';
import { PinnedMessages } from './PinnedMessages';

const bridge = scriptBridge();
const chat = { id: -1005, title: 'Choir', type: { _: 'chatTypeSupergroup' } } as Td.chat;

const pin = (id: number): Sample<Td.message> => ({
  chat_id: chat.id,
  id,
  date: id,
  sender_id: { _: 'messageSenderChat', chat_id: chat.id },
  content: { _: 'messageText', text: { text: `Pin ${id}`, entities: [] } },
});

it('reloads when the pins change, and not for every message', async () => {
  const messages = [pin(1)];
  // Each answer is a copy, so changing `messages` later affects only the next load.
  bridge.answerTelegram('searchChatMessages', () => ({ messages: [...messages] }));
  bridge.answerTelegram('getMessages', () => ({ messages: [...messages] }));
  const panel = (shown: Td.chat) => (
    <PinnedMessages chat={shown} onReply={vi.fn()} onEdit={vi.fn()} onClose={vi.fn()} />
  );
  const { rerender } = renderInPage(panel(chat));
  await screen.findByText('Pin 1');

  bridge.emitUpdate({ _: 'updateNewMessage', message: pin(2) });
  // A new chat object with the same id must not start another load.
  rerender(panel({ ...chat, last_message: pin(2) as Td.message }));
  // Must precede the pin update, whose reload reads this array.
  messages.unshift(pin(2));
  bridge.emitUpdate({ _: 'updateMessageIsPinned', chat_id: chat.id, message_id: 2, is_pinned: true });
  await screen.findByText('Pin 2');
  // One search for opening and one for the pin.
  expect(bridge.telegramCalls('searchChatMessages')).toHaveLength(2);

  // The scripted answer still contains pin 1, so it can disappear only by patching the loaded
  // list.
  bridge.emitUpdate({ _: 'updateDeleteMessages', chat_id: chat.id, message_ids: [1], is_permanent: true });
  await waitFor(() => expect(screen.queryByText('Pin 1')).toBeNull());
});
