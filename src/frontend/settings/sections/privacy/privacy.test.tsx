/*
 * Renders the privacy settings page over a scripted bridge, works it as a user would, and checks
 * both the text of the rows and the requests sent to Telegram. Tests script their answers before
 * rendering and replace them midway to imitate a retry, another device or a partial failure.
 * Deferred answers hold a request open, so that what the page shows in the meantime can be
 * checked. Rule summaries, rule building and period labels are pure functions and are called
 * directly.
 */
import { act, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { deferred, renderInPage, scriptBridge } from '../../../foundation/testing';
import { usePremiumPromptStore } from '../../../telegram/preferences';
import { formatAccountTtl, formatDurationLabel } from '../common/periods';
import { PrivacySettings } from './PrivacySettings';
import { buildPrivacyRules, privacyRuleSummary, type Rules } from './privacyRules';

const bridge = scriptBridge();

/**
 * The `as const` keeps `_` a literal type, without which these objects would not fit TDLib's union
 * of rules.
 */
const ALLOW_ALL = { _: 'userPrivacySettingRuleAllowAll' } as const;
const ALLOW_CONTACTS = { _: 'userPrivacySettingRuleAllowContacts' } as const;
const ALLOW_PREMIUM = { _: 'userPrivacySettingRuleAllowPremiumUsers' } as const;
const RESTRICT_ALL = { _: 'userPrivacySettingRuleRestrictAll' } as const;
const RESTRICT_CONTACTS = { _: 'userPrivacySettingRuleRestrictContacts' } as const;
const allow = (...user_ids: number[]) => ({ _: 'userPrivacySettingRuleAllowUsers', user_ids }) as const;
const restrict = (...user_ids: number[]) => ({ _: 'userPrivacySettingRuleRestrictUsers', user_ids }) as const;
const allowChats = (...chat_ids: number[]) =>
  ({ _: 'userPrivacySettingRuleAllowChatMembers', chat_ids }) as const;
/**
 * Keeps the order of its arguments, which the tests compare exactly.
 */
const rulesOf = (...rules: Td.UserPrivacySettingRule[]): Rules => ({ _: 'userPrivacySettingRules', rules });

/**
 * The label is an element inside the row's button, so the button's text is the label, a space and
 * the value.
 */
const row = (label: string) => screen.getByText(label).closest('button') as HTMLButtonElement;
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
const choose = (name: string) => userEvent.click(screen.getByRole('radio', { name }));
const shows = (label: string, value: string) =>
  waitFor(() => expect(row(label).textContent).toBe(`${label} ${value}`));

/**
 * A row is disabled while its value is unknown, and a click on it would then do nothing, hence the
 * wait.
 */
async function open(label: string): Promise<void> {
  await waitFor(() => expect(row(label).disabled).toBe(false));
  await userEvent.click(row(label));
}

describe('what has not been read', () => {
  it('is a dash that opens no picker, both while it loads and after a refusal', async () => {
    // Holds the request open for the loading half of the test; resolving it with an error below
    // gives the refused half.
    const answer = deferred<{ error: string }>();
    bridge.answerTelegram('getUserPrivacySettingRules', answer.promise);
    renderInPage(<PrivacySettings />);
    const expectUnknown = () => {
      for (const label of ['Phone Number', 'Messages', 'Auto-Delete Messages', 'If Away For']) {
        expect([row(label).textContent, row(label).disabled]).toEqual([`${label} —`, true]);
      }
      // A default such as "Nobody" or a switch in some position would pass for a real setting, so
      // neither may appear before an answer.
      expect(screen.queryByText(/^(Nobody|Everybody|None|Off)$/)).toBeNull();
      expect(screen.queryByRole('switch')).toBeNull();
    };
    expectUnknown();
    await act(async () => answer.resolve({ error: 'Timeout' }));
    await shows('Logged In with Telegram', '—');
    expectUnknown();
  });

  it.each([
    ['Blocked Users', 'Failed to load blocked users.', 'No blocked users.'],
    ['Logged In with Telegram', 'Failed to load websites.', 'No connected websites.'],
  ])('is no empty list behind "%s"', async (label, errorText, emptyText) => {
    // No answers are scripted here, so the reads fail. Unlike the rows above, these two still
    // open, and the dialog must tell a failure from an empty list.
    renderInPage(<PrivacySettings />);
    await open(label);
    const dialog = within(screen.getByRole('dialog'));
    await dialog.findByText(errorText);
    expect(dialog.queryByText(emptyText)).toBeNull();
    await press('Close');
    await shows(label, '—');
  });
});

describe('a privacy key', () => {
  // Chats count singly, so three chats give +3. A restricted contacts rule reads as everybody
  // without a count, since it holds no ids, and "My Contacts" shows no count even with user 3
  // allowed.
  it.each([
    ['Nobody (+2)', rulesOf(allow(1, 2), RESTRICT_ALL)],
    ['Nobody (+3)', rulesOf(allowChats(1, 2, 3), RESTRICT_ALL)],
    ['Everybody (-1)', rulesOf(restrict(5), ALLOW_ALL)],
    ['Everybody', rulesOf(RESTRICT_CONTACTS, ALLOW_ALL)],
    ['My Contacts', rulesOf(allow(3), ALLOW_CONTACTS)],
    ['Nobody', rulesOf()],
  ])('reads %s', (summary, rules) => expect(privacyRuleSummary(rules)).toBe(summary));

  it('keeps the rules that the picker cannot edit, and its row until Telegram has agreed', async () => {
    // Mixes what the picker edits (users 1 and 2, the base rule) with what it must carry over (the
    // chat and the Premium rule).
    const stored = rulesOf(allowChats(-7), allow(1), restrict(2), ALLOW_PREMIUM, ALLOW_CONTACTS);
    bridge.answerTelegram('getUserPrivacySettingRules', stored);
    renderInPage(<PrivacySettings />);
    await open('Bio');
    await choose('Nobody');
    await press('Save');
    // The first save fails because nothing answers setUserPrivacySettingRules yet; the dialog
    // stays open for a second try.
    await screen.findByText('Failed to save. Try again.');
    expect(screen.queryByText('Nobody (+2)')).toBeNull();

    bridge.answerTelegram('setUserPrivacySettingRules', { _: 'ok' });
    await press('Save');
    // +2 is user 1 plus chat -7; the Premium rule has no ids and adds nothing.
    await shows('Bio', 'Nobody (+2)');
    // Save was pressed twice, so the last call is the one that succeeded. User 2 is gone from it,
    // and the base rule comes last.
    expect(bridge.telegramCalls('setUserPrivacySettingRules').at(-1)).toEqual({
      setting: { _: 'userPrivacySettingShowBio' },
      rules: rulesOf(allow(1), allowChats(-7), ALLOW_PREMIUM, RESTRICT_ALL),
    });
  });

  it('leaves alone what the phone excepts while the picker is open', async () => {
    bridge.answerTelegram('getUserPrivacySettingRules', rulesOf(allow(1), ALLOW_CONTACTS));
    bridge.answerTelegram('setUserPrivacySettingRules', { _: 'ok' });
    renderInPage(<PrivacySettings />);
    await open('Bio');
    await choose('Nobody');
    // Stands for the phone adding user 2 after the picker was opened. The save has to read the
    // rules again, or the list sent would hold user 1 alone and drop user 2.
    bridge.answerTelegram('getUserPrivacySettingRules', rulesOf(allow(1, 2), ALLOW_CONTACTS));
    await press('Save');
    await shows('Bio', 'Nobody (+2)');
    // Matching against an array also checks its length, so exactly one save was sent.
    expect(bridge.telegramCalls('setUserPrivacySettingRules')).toMatchObject([
      { rules: rulesOf(allow(1, 2), RESTRICT_ALL) },
    ]);
  });

  it('keeps contacts shut out only while the choice is everybody', () => {
    const stored = rulesOf(RESTRICT_CONTACTS, ALLOW_ALL);
    expect(buildPrivacyRules('everybody', [], [], stored)).toEqual(stored);
    expect(buildPrivacyRules('contacts', [], [], stored)).toEqual(rulesOf(ALLOW_CONTACTS));
  });

  it('prefers a change made elsewhere to an older answer', async () => {
    const answer = deferred<Rules>();
    bridge.answerTelegram('getUserPrivacySettingRules', answer.promise);
    renderInPage(<PrivacySettings />);
    // Arrives while the first read is still open, so the answer that follows is the older one.
    bridge.emitUpdate({
      _: 'updateUserPrivacySettingRules',
      setting: { _: 'userPrivacySettingShowBio' },
      rules: rulesOf(RESTRICT_ALL),
    });
    answer.resolve(rulesOf(ALLOW_ALL));
    // The same late answer serves every key. Once Gifts shows it, it has arrived, and only then
    // does the check on Bio prove that the update won.
    await shows('Gifts', 'Everybody');
    await shows('Bio', 'Nobody');
  });
});

it('puts a refused switch back', async () => {
  const answer = deferred<{ error: string }>();
  // An empty option reads as false, and the switch is the reverse of `disable_top_chats`, so it
  // starts out checked.
  bridge.answerTelegram('getOption', { _: 'optionValueEmpty' });
  bridge.answerTelegram('setOption', answer.promise);
  renderInPage(<PrivacySettings />);
  await userEvent.click(await screen.findByRole('switch', { checked: true }));
  // getByRole throws when nothing matches, so the line is itself a check: the switch moves before
  // Telegram has answered.
  screen.getByRole('switch', { checked: false });
  answer.resolve({ error: 'Refused' });
  await screen.findByText('Failed to save. Try again.');
  screen.getByRole('switch', { checked: true });
  expect(bridge.telegramCalls('setOption')).toEqual([
    { name: 'disable_top_chats', value: { _: 'optionValueBoolean', value: true } },
  ]);
});

it('saves where a switch was left that was moved while its last change was on its way', async () => {
  const answer = deferred<{ _: 'ok' }>();
  bridge.answerTelegram('getOption', { _: 'optionValueEmpty' });
  // Both changes get this one promise, so the second click falls while the first request is still
  // open.
  bridge.answerTelegram('setOption', answer.promise);
  renderInPage(<PrivacySettings />);
  const change = await screen.findByRole('switch', { checked: true });
  await userEvent.click(change);
  await userEvent.click(change);
  screen.getByRole('switch', { checked: true });
  answer.resolve({ _: 'ok' });
  // Off and on again gives `true`, then `false` for the disabling option. Without the second
  // request Telegram would keep the first change while the switch showed the other position.
  await waitFor(() =>
    expect(bridge.telegramCalls('setOption')).toMatchObject([
      { value: { value: true } },
      { value: { value: false } },
    ]),
  );
  screen.getByRole('switch', { checked: true });
});

describe('who may write', () => {
  // Opens the dialog for an account that may charge for messages. Its answers must be in place
  // before rendering, as the page reads them when it mounts.
  async function openMessages(starCount: number): Promise<void> {
    bridge.answerTelegram('getUserPrivacySettingRules', rulesOf(allow(4), allowChats(-7), RESTRICT_ALL));
    bridge.answerTelegram('getNewChatPrivacySettings', {
      allow_new_chats_from_unknown_users: true,
      incoming_paid_message_star_count: starCount,
    });
    // The maximum is 100, given as a string as TDLib does for 64-bit integers. Of the flags only
    // `can_enable_paid_messages` is true, so the contacts choice is not available.
    bridge.answerTelegram('getOption', ({ name }) =>
      name === 'paid_message_star_count_max'
        ? { _: 'optionValueInteger', value: '100' }
        : { _: 'optionValueBoolean', value: name === 'can_enable_paid_messages' },
    );
    bridge.answer('telegram:workflow', { error: null });
    renderInPage(<PrivacySettings />);
    await open('Messages');
  }

  it('brings a stored star count into its range, and keeps the chats that write for free', async () => {
    // 250 is cut to min(100, max(1, 250)) = 100. That differs from the stored 250, so Save sends
    // it although the user edited nothing. The base rule is not sent along with the kept rules.
    await openMessages(250);
    expect(screen.getByRole('button', { name: 'Increase stars' })).toHaveProperty('disabled', true);
    await press('Save');
    await screen.findByText('⭐ 100');
    expect(bridge.calls('telegram:workflow')).toMatchObject([
      {
        input: {
          settings: { incoming_paid_message_star_count: 100 },
          rules: rulesOf(allow(4), allowChats(-7)),
        },
      },
    ]);
  });

  it('leaves alone what another device has changed since, and shows it', async () => {
    await openMessages(0);
    await press('Close');
    const { promise, resolve } = deferred<Td.newChatPrivacySettings>();
    // The second opening reads again but gets no answer yet, so the dialog still shows the earlier
    // Everybody.
    bridge.answerTelegram('getNewChatPrivacySettings', () => promise);
    await open('Messages');
    screen.getByRole('radio', { name: 'Everybody', checked: true });
    await act(async () =>
      resolve({
        _: 'newChatPrivacySettings',
        allow_new_chats_from_unknown_users: false,
        incoming_paid_message_star_count: 0,
      }),
    );
    // Nothing was edited, so the choice follows the new reading. It equals what Telegram holds,
    // and no workflow is started.
    await press('Save');
    await shows('Messages', 'My Contacts & Premium');
    expect(bridge.calls('telegram:workflow')).toEqual([]);
  });

  it('shows what Telegram has taken of a change that it refused in part', async () => {
    await openMessages(0);
    await choose('Charge for Messages');
    // Imitates a workflow that stored the price and then failed: later reads find 10 stars,
    // although the answer is an error. 10 is also the default offered where no count was stored.
    bridge.answer('telegram:workflow', () => {
      bridge.answerTelegram('getNewChatPrivacySettings', { incoming_paid_message_star_count: 10 });
      return { completed: [], error: 'Refused' };
    });
    await press('Save');
    await screen.findByText('Failed to save. Try again.');
    await press('Close');
    // The row must come from a new reading, since the failed save returned no state to show.
    await shows('Messages', '⭐ 10');
  });

  it('offers Premium in place of a choice that the account does not have', async () => {
    await openMessages(0);
    await choose('My Contacts and Premium Users');
    await press('Save');
    // The choice can be picked, but saving it raises the Premium prompt and sends nothing.
    expect(usePremiumPromptStore.getState().activeFeature).toBe('messagePrivacy');
    expect(bridge.calls('telegram:workflow')).toEqual([]);
  });
});

// After 1 to 3 are loaded and 1 is unblocked, Telegram holds 2, 3, 4, 5. Asking from offset 3
// would return only 5 and skip 4; the offset has to drop to 2, the number of rows left.
it('reaches all blocked senders, also when some were unblocked before the rest was read', async () => {
  const PAGE = 3;
  const held = [1, 2, 3, 4, 5];
  // Ignores the limit asked for and gives at most three senders, so a second page is needed.
  bridge.answerTelegram('getBlockedMessageSenders', ({ offset = 0 }) => ({
    total_count: held.length,
    senders: held
      .slice(offset, offset + PAGE)
      .map((user_id) => ({ _: 'messageSenderUser', user_id }) as const),
  }));
  bridge.answerTelegram('getUser', ({ user_id }) => ({ first_name: `Nr ${user_id}` }));
  bridge.answerTelegram('setMessageSenderBlockList', () => {
    // Removes the first sender whichever was named, which fits only because the test unblocks the
    // first row.
    held.shift();
    return { _: 'ok' };
  });
  renderInPage(<PrivacySettings />);
  await open('Blocked Users');
  await screen.findByText('Nr 3');
  await userEvent.click(screen.getAllByText('Unblock')[0]!);
  await waitFor(() => expect(screen.queryByText('Nr 1')).toBeNull());
  await press('Load more');
  await screen.findByText('Nr 5');
  // `held` has lost sender 1 by now, so the expected names are Nr 2 to Nr 5, in order and without
  // repeats.
  expect(screen.getAllByText(/^Nr /).map((name) => name.textContent)).toEqual(held.map((id) => `Nr ${id}`));
  await press('Close');
  await shows('Blocked Users', '4');
});

// Durations are in seconds. 45 days give 2 months, so the count is rounded and not cut off.
it('names periods in their largest unit', () => {
  const days = (count: number) => count * 86_400;
  expect([0, 3600, days(1), days(7), days(45), days(400)].map(formatDurationLabel)).toEqual([
    'Off',
    '1 hour',
    '1 day',
    '1 week',
    '2 months',
    '1 year',
  ]);
  // Account periods are in days and stay in months beyond a year: 540 days are 18 months. Zero
  // gives an empty text.
  expect([0, 30, 365, 540].map(formatAccountTtl)).toEqual(['', '1 month', '12 months', '18 months']);
});
