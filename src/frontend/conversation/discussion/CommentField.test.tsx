/*
 * Drives `CommentField` through a scripted bridge and checks what reaches `sendMessage`, what the
 * field holds and which refused comments stay listed. The three sends share one pending promise,
 * so resolving it with an error refuses them together while new words are already being typed.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { CommentField } from './CommentField';

const bridge = scriptBridge();
const thread = { chat_id: 5, message_thread_id: 9, messages: [{ id: 9 }] } as unknown as Td.messageThreadInfo;
const field = () => screen.getByLabelText<HTMLInputElement>('Comment');
const type = (text: string) => fireEvent.change(field(), { target: { value: text } });
const sent = () =>
  bridge
    .telegramCalls('sendMessage')
    .map(
      (request) =>
        (request as { input_message_content: Td.inputMessageText }).input_message_content.text.text,
    );

function comment(text: string): void {
  type(text);
  fireEvent.keyDown(field(), { key: 'Enter' });
}

it('posts each comment by itself, and lets a refused one wait beside the next words', async () => {
  const answer = deferred<{ error: string }>();
  bridge.answerTelegram('sendMessage', answer.promise);
  renderInPage(<CommentField post={{ chatId: -1, messageId: 2 }} thread={thread} />);
  for (const text of ['Yes', 'ok', 'me too']) comment(text);
  await expect.poll(sent).toEqual(['Yes', 'ok', 'me too']);

  type('and');
  await act(async () => answer.resolve({ error: 'TOPIC_CLOSED' }));
  await screen.findByText('This topic is closed.');
  expect(field().value).toBe('and');
  // Clicking a refused comment puts its words before those in the field, so "me too" and "and"
  // become "me too and". "ok" must still be listed, since only the clicked comment is taken back.
  fireEvent.click(await screen.findByText('me too'));
  expect(field().value).toBe('me too and');
  await screen.findByText('ok');
});
