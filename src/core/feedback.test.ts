import { afterEach, beforeEach, expect, it } from 'vitest';
import { type FeedbackIpcOptions, registerFeedbackIpc } from './feedback';
import { createTestCore, type TestCore } from './testing';

let core: TestCore;
let sent: unknown[];
let answer: FeedbackIpcOptions['request'];
let user: unknown;
let stop: () => void;

const receipt = { feedbackId: 'f1', deliveredAt: '2026-01-01T00:00:00Z' };
/**
 * Valid as it stands, so a case that overrides one field fails for that field alone; the spaces
 * around the title show that it is trimmed.
 */
const feedback = { category: 'BUG', title: ' Broken ', message: 'It does not work' };
const submit = (changes: object = {}) => core.page.invoke('feedback:submit', { ...feedback, ...changes });

beforeEach(async () => {
  core = await createTestCore({ version: '1.2.3', platform: 'win32' });
  sent = [];
  user = { usernames: { active_usernames: [' ', '@@ada', 'other'] }, first_name: 'Ada' };
  answer = async () => ({ submitBetaFeedback: receipt });
  stop = registerFeedbackIpc({
    registry: core.registry,
    account: core.account,
    app: core.shell.app,
    getMe: async () => {
      // An Error in `user` makes the lookup reject.
      if (user instanceof Error) throw user;
      return user;
    },
    request: (document, variables) => {
      // Recorded before the answer is awaited, so a request that fails later still counts as sent.
      sent.push(variables.input);
      return answer(document, variables);
    },
  });
  // Without an active account the handler's first check would refuse every submit.
  core.activate();
});
afterEach(() => core.dispose());

it('sends what the user wrote, with the program and a name to answer to', async () => {
  expect(await submit()).toEqual(receipt);
  // The blank first name is filtered out before joining, which leaves "Lovelace" without a leading
  // space.
  user = { usernames: null, first_name: ' ', last_name: 'Lovelace' };
  await submit();
  user = new Error('offline');
  // Exactly 100 characters is still accepted, and a failed lookup leaves out both sender fields.
  await submit({ title: 'x'.repeat(100) });
  const input = {
    category: 'BUG',
    title: 'Broken',
    message: 'It does not work',
    appVersion: '1.2.3',
    platform: 'win32',
  };
  expect(sent).toEqual([
    { ...input, senderUsername: 'ada' },
    { ...input, senderTitle: 'Lovelace' },
    { ...input, title: 'x'.repeat(100) },
  ]);
});

// 101 and 2001 are one past the limits; the number 7 counts as missing because only strings
// survive trimming.
it.each([
  [{ category: '' }, 'Feedback category is required'],
  [{ category: 'PRAISE' }, 'Invalid feedback category'],
  [{ title: ' ' }, 'Feedback title is required'],
  [{ title: 'x'.repeat(101) }, 'Feedback title must be 100 characters or fewer'],
  [{ message: 7 }, 'Feedback message is required'],
  [{ message: 'x'.repeat(2001) }, 'Feedback message must be 2000 characters or fewer'],
])('refuses %j', async (changes, message) => {
  await expect(submit(changes)).rejects.toThrow(message);
  expect(sent).toEqual([]);
});

it('does not take an answer without a receipt for a delivery', async () => {
  answer = async () => ({ submitBetaFeedback: null });
  await expect(submit()).rejects.toThrow('Feedback delivery was not confirmed');
});

it('fails when the account changes while the request is under way, or has none', async () => {
  answer = async () => {
    // Leaving the active state ends the session, and activating again lets the active check pass,
    // so only the session guard can refuse.
    core.account.accountLifecycle.markIdentityPending();
    core.activate();
    return { submitBetaFeedback: receipt };
  };
  await expect(submit()).rejects.toThrow('ACCOUNT_CHANGED');
  core.account.accountLifecycle.markIdentityPending();
  // The account is checked before the fields, so the empty category is not what gets reported.
  await expect(submit({ category: '' })).rejects.toThrow('ACCOUNT_IDENTITY_PENDING');
  stop();
  await expect(submit()).rejects.toThrow('No handler registered');
});
