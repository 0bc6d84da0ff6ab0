/*
 * Checks the session list against scripted Telegram answers: what it shows while loading and after
 * a failure, that ending a session takes a confirmation, and that sessions stay listed when
 * Telegram refuses. A last table tests the text of `sessionDetails` without rendering.
 */
import { screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../../foundation/testing';
import { ActiveSessionsSettings } from './ActiveSessionsSettings';
import { sessionDetails } from './sessions';

const bridge = scriptBridge();
/**
 * Waits for the button to appear, so it also works for rows that come with the answer and for
 * buttons of a dialog that is just opening.
 */
const press = async (name: string | RegExp) => userEvent.click(await screen.findByRole('button', { name }));

it('does not call sessions that it could not read absent', async () => {
  const answer = deferred<{ error: string }>();
  bridge.answerTelegram('getActiveSessions', answer.promise);
  renderInPage(<ActiveSessionsSettings />);
  // Run twice, once while the request is pending and once after it has failed. In both states the
  // list is unknown, which must not read as empty, and the period shows a dash and cannot be
  // changed.
  const expectUnknown = () => {
    expect(screen.queryByText('No other active sessions.')).toBeNull();
    expect(screen.getByRole('button', { name: /^If Inactive For ?—/ })).toHaveProperty('disabled', true);
  };
  expectUnknown();
  answer.resolve({ error: 'Timeout' });
  await screen.findByText('Failed to load sessions.');
  expectUnknown();
});

// Reader is cancelled and Phone confirmed, so the single recorded request has to be the one for id
// 2.
it('ends sessions only when confirmed, and keeps listing those that Telegram would not end', async () => {
  bridge.answerTelegram('getActiveSessions', {
    inactive_session_ttl_days: 180,
    sessions: [
      { id: '1', is_current: true, device_model: 'Desk' },
      { id: '2', device_model: 'Phone' },
      { id: '3', application_name: 'Reader' },
    ],
  });
  bridge.answerTelegram('terminateSession', { _: 'ok' });
  bridge.answerTelegram('terminateAllOtherSessions', { error: 'FRESH_RESET_AUTHORISATION_FORBIDDEN' });
  renderInPage(<ActiveSessionsSettings />);
  await press(/^Reader/);
  await press('Cancel');
  await press(/^Phone/);
  await press('Terminate');
  await waitFor(() => expect(screen.queryByText('Phone')).toBeNull());
  expect(bridge.telegramCalls('terminateSession')).toEqual([{ session_id: '2' }]);

  // Telegram refuses this request. The reason appears inside the dialog, and Reader is still
  // listed after it is closed.
  await press('Terminate all other sessions');
  await press('Terminate');
  await within(screen.getByRole('dialog')).findByText(/must be at least 24 hours old/);
  await press('Cancel');
  await screen.findByRole('button', { name: /^Reader/ });
});

// "Linux 6.1" already names its platform, so "Linux" is not put in front again, while "11" becomes
// "Windows 11". An empty platform leaves the bare version without an extra space.
it.each([
  ['Windows', '11', 'Desk 5.0, Windows 11'],
  ['Linux', 'Linux 6.1', 'Desk 5.0, Linux 6.1'],
  ['', '11', 'Desk 5.0, 11'],
])('names the platform "%s" with the version "%s" once', (platform, system_version, line) => {
  const session = { application_name: 'Desk', application_version: '5.0', platform, system_version };
  expect(sessionDetails(session as Td.session)).toBe(line);
});
