/*
 * Drives the rendered dialog through one report with scripted Telegram answers, checking that a
 * second request for messages ends in a refusal and that going back allows a new, successful
 * choice.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { ReportChatDialog } from '.';

const bridge = scriptBridge();
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }));

it('does not thank for a report that Telegram has not taken, and goes back to the reasons', async () => {
  bridge.answerTelegram('reportChat', {
    _: 'reportChatResultOptionRequired',
    title: 'Why?',
    options: [{ id: 'a', text: 'Spam' }],
  });
  renderInPage(<ReportChatDialog chatId={5} messageIds={[9]} onClose={() => {}} />);
  await screen.findByText('Why?');
  // This answer stays in force for both presses: after 'Spam' it opens the details step with
  // option 'a', and after 'Report' it is the second such answer, which ends in the error.
  bridge.answerTelegram('reportChat', { _: 'reportChatResultMessagesRequired' });
  await press('Spam');
  await press('Report');
  await screen.findByText(/it was not submitted/);
  expect(bridge.telegramCalls('reportChat').at(-1)).toMatchObject({
    message_ids: [9],
    option_id: 'a',
    text: ' ',
  });

  await press('Back');
  bridge.answerTelegram('reportChat', { _: 'reportChatResultOk' });
  await press('Spam');
  await screen.findByText(/^Thank you!/);
  expect(screen.queryByRole('button', { name: 'Back' })).toBeNull();
});
