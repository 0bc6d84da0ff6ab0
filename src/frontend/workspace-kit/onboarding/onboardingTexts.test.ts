/*
 * Checks the request estimate against worked numbers, and the failure summary against a list too
 * long to be named in full.
 */
import { expect, it } from 'vitest';
import { addChatsFailureSummary, loadEstimate } from './onboardingTexts';

// In the first row 41 members need 3 requests per chat, times 3 chats; in the second, 61 requests
// just exceed one minute's 60.
it.each([
  [41, 3, ' Up to 9 Telegram requests (roughly 1 minute at normal pacing).'],
  [20, 61, ' Up to 61 Telegram requests (roughly 2 minutes at normal pacing).'],
  [1, 1, ' Up to 1 Telegram requests (roughly 1 minute at normal pacing).'],
  [0, 3, ''],
])('estimates %i members in %i chats', (members, chats, text) => {
  expect(loadEstimate(members, chats)).toBe(text);
});

it('names three failures and counts the others', () => {
  const failures = ['1', '2', '3', '4'].map((chatId) => ({ chatId, error: 'Refused.' }));
  expect(addChatsFailureSummary(failures, [{ id: 1, title: 'Choir' }])).toBe(
    '4 chats could not be added. “Choir”: Refused. Chat 2: Refused. Chat 3: Refused. 1 more failure.',
  );
});
