/*
 * Checks how refusals with code 406 get the text of a service notification that arrives within two
 * seconds of them. One test walks a manual clock through the cases in order, so each step depends
 * on the time and the last notification left by the steps before it.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../shared/concurrency';
import { telegramFailure } from '../../shared/telegram-failures';
import type { TelegramClient, TelegramObject } from '../port';
import { explainRefusals } from './explained-refusals';

it('gives the text of the service notification, before or after the refusal, beside the code', async () => {
  const clock = new ManualClock();
  const listeners: ((update: TelegramObject) => void)[] = [];
  const tell = (update: TelegramObject) => {
    for (const listener of listeners) listener(update);
  };
  let code = 406;
  let refusal = 'FROZEN_METHOD_INVALID';
  const client = explainRefusals(
    {
      // Reads code and refusal at each call, so assigning them later changes what the next request
      // is refused with.
      invoke: () => Promise.reject(Object.assign(new Error(refusal), { code })),
      onUpdate(listener) {
        listeners.push(listener);
        return () => {};
      },
    } as Partial<TelegramClient> as TelegramClient,
    clock,
  );
  const ask = () => client.invoke({ _: 'getMe' }).catch(({ message }: Error) => message);
  const notify = (text: string) =>
    tell({ _: 'updateServiceNotification', content: { _: 'messageText', text: { text } } });

  // The request is refused at 0 ms and waits until 2,000; the notification comes at 1,000, inside
  // the wait. The second request, at 2,000, finds it 1,000 ms old and needs no wait.
  const later = ask();
  await clock.advance(1_000);
  notify('Your account is frozen.');
  await clock.advance(1_000);
  expect(await later).toBe('Your account is frozen.');
  expect(await ask()).toBe('Your account is frozen.');

  const heard: TelegramObject[] = [];
  client.onUpdate((update) => heard.push(update));
  // The same error stands in the update and in the sending state of its message, and both copies
  // must lose the code.
  const error = { _: 'error', code: 406, message: 'FROZEN_METHOD_INVALID' };
  tell({ _: 'updateMessageSendFailed', error, message: { sending_state: { error } } });
  expect(JSON.stringify(heard)).not.toContain('FROZEN');
  expect(heard[0]).toMatchObject({ error: { message: 'Your account is frozen.' } });

  // The notification is now 61 seconds old and no longer counts, so the request waits its two
  // seconds in vain and gets the general sentence.
  await clock.advance(60_000);
  const unexplained = ask();
  await clock.advance(2_000);
  expect(await unexplained).toBe('Telegram has refused this.');

  refusal = 'CHAT_ADMIN_REQUIRED'; // has a sentence of the program's own, and need not wait
  expect(await ask()).toBe(refusal);
  notify('Only administrators may do this.');
  // The explained error keeps the original refusal beside the new text, so the program can still
  // classify it.
  const explained = await client.invoke({ _: 'getMe' }).catch((error) => error);
  expect(explained).toMatchObject({ message: 'Only administrators may do this.', code, refusal });
  expect(telegramFailure(explained)).toBe('insufficient_rights');

  // With code 400 the refusal passes unchanged, although a notification has just come.
  refusal = 'FROZEN_METHOD_INVALID';
  code = 400;
  expect(await ask()).toBe(refusal);
});
