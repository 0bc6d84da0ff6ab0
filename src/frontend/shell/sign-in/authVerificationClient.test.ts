import { expect, it, vi } from 'vitest';
import { passwordAttemptsMessage } from '../../foundation/session';
import { authErrorMessage } from './authErrors';
import { createAuthVerificationClient } from './authVerificationClient';

function clientAnswering(status: number, body: object) {
  const fetch = vi.fn(async (_url: string, _init: RequestInit) => Response.json(body, { status }));
  const client = createAuthVerificationClient({
    authInitUrl: 'https://start/',
    authCheckUrl: 'https://check/',
    fetch,
    readAccessToken: async () => 'access',
    readDebugInfo: () => Promise.reject(new Error('away')),
  });
  return { client, requests: fetch.mock.calls };
}

it('sends the bearer only where it belongs, and one request for concurrent readers of the account', async () => {
  const { client, requests } = clientAnswering(200, { status: 'verified', legal: {} });
  await client.detectAccount({ phoneNumber: '1555' });
  await client.fetchLegalDocuments();
  await client.fetchLinkStatus('a&b=c');
  await Promise.all([client.fetchAccountWithLegalShared(), client.fetchAccountWithLegalShared()]);
  const signedRead = { cache: 'no-store', headers: { Authorization: 'Bearer access' } };
  expect(requests).toEqual([
    [
      'https://start/',
      {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: '{"version":2,"flowType":"detect","phoneNumber":"+1555"}',
      },
    ],
    ['https://check/?version=2&operation=legal', { cache: 'no-store' }],
    ['https://check/?version=2&operation=status&nonce=a%26b%3Dc', signedRead],
    ['https://check/?version=2&operation=account&includeLegal=true', signedRead],
  ]);
});

it.each([
  [401, { error: 'deletion_in_progress' }, 'sign_in_required'],
  [409, { error: 'link_conflict' }, 'link_conflict'],
  [500, {}, 'temporarily_unavailable'],
  [200, { status: 'unlinked', telegramUserId: '7' }, 'link_required'],
  [200, { status: 'legal_required', telegramUserId: '7' }, 'legal_acceptance_required'],
  [200, { status: 'verified', telegramUserId: '' }, 'update_required'],
  [200, { status: 'suspended', telegramUserId: '7' }, 'update_required'],
])('takes the account answer %i %j as %s', async (status, body, message) => {
  await expect(clientAnswering(status, body).client.fetchAccountStatus()).rejects.toMatchObject({ message });
});

it.each([
  [{ _: 'error', code: 400, message: 'PHONE_CODE_INVALID' }, 'That Telegram code is incorrect.'],
  [{ error: 'too many requests: retry after 45' }, 'Too many Telegram login attempts.'],
  [{ error: 'Please wait 24 hours.', refusal: 'PHONE_PASSWORD_FLOOD' }, 'Please wait 24 hours.'],
  [{ error: 'x', message: 'PHONE_NUMBER_FLOOD' }, 'Too many code requests'],
  [new Error('Refused: telegram_mismatch'), 'does not match your Zulvo account'],
  [new Error('Password attempts exceeded'), passwordAttemptsMessage],
  [new Error('User is disabled.'), 'account is disabled'],
  [new Error('PasswordResetRequiredException'), 'Forgot password?'],
  [new Error('TooManyRequestsException'), 'Too many requests.'],
  [new TypeError('Failed to fetch'), 'Network error.'],
  [new Error('link_required'), 'Something went wrong.'],
])('puts the failure %o into words', (failure, words) => {
  expect(authErrorMessage(failure)).toContain(words);
});
