/*
 * Runs two checks over one table of settings dialogs. The first leaves a dialog's request
 * unanswered, closes the dialog, then refuses the request and expects a notification. The second
 * changes a setting on Telegram's side after the page has read it, and expects the dialog to show
 * the new value and send nothing. The scripted answers read `held` at each request, so changing it
 * alters what later reads return.
 */
import { act, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactElement } from 'react';
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { useUserStore } from '../../foundation/stores';
import { type Deferred, deferred, passTime, renderInPage, scriptBridge } from '../../foundation/testing';
import {
  ActiveSessionsSettings,
  ChatFoldersSettings,
  DataStorageSettings,
  PrivacySettings,
  ProfileSettings,
  ZulvoAccountSettings,
} from '.';

// Vitest hoists vi.mock above the imports, so the sections imported at the top already get these
// replacements.
vi.mock('aws-amplify/auth', () => ({ fetchUserAttributes: async () => ({}) }));
// Only useAuth is replaced. The rest stays real, since the texts for a failed deletion rely on the
// session's error checks.
vi.mock('../../foundation/session', async (original) => ({
  ...(await original<object>()),
  useAuth: () => ({}),
}));
// Confirming the password succeeds at once, so that the deletion gets as far as its own request.
vi.mock('../../workspace-kit/privileged', () => ({ reauthenticateWithPassword: async () => {} }));

const bridge = scriptBridge();
/**
 * How long a request stays unanswered before the test tries to close the dialog.
 */
const HOLD_MS = 4000;

/** What Telegram has; the phone can change it. */
let held: {
  rule: Td.UserPrivacySettingRule['_'];
  newChats: boolean;
  autoDelete: number;
  accountDays: number;
  sessionDays: number;
  birthday: number;
  channelId: number;
};

const user = (id: number, first_name: string) => ({ id, first_name, last_name: '' }) as Td.user;
const press = (name: string | RegExp) => userEvent.click(screen.getByRole('button', { name }));
const pick = (name: string) => userEvent.click(screen.getByRole('radio', { name }));

interface Case {
  section: () => ReactElement;
  /** The row that opens the dialog. */
  row: RegExp;
  /** Makes a choice and confirms it. */
  change(): Promise<unknown>;
  /** The request that carries it out. */
  request: Td.$FunctionName | 'telegram:workflow' | 'account:deleteMyAccount';
  /** How a late refusal is told. */
  told: string;
  /** Changes the setting on the phone; returns what the dialog then shows. */
  onPhone?(): () => unknown;
}

/**
 * Returns a function so that the search runs when it is called. It throws until the option is
 * picked, which makes waitFor try again.
 */
const isPicked = (name: string) => () => screen.getByRole('radio', { name, checked: true });
const choose = (name: string) => async () => {
  await pick(name);
  await press('Save');
};

/**
 * The keys complete the test names. `told` is the whole text of the notification, its title and
 * message joined without a space. A case without `onPhone` takes part only in the first test.
 */
const cases: Record<string, Case> = {
  'a privacy rule': {
    section: PrivacySettings,
    row: /^Phone Number/,
    change: choose('My Contacts'),
    request: 'setUserPrivacySettingRules',
    told: 'Phone NumberFailed to save. Try again.',
    onPhone() {
      held.rule = 'userPrivacySettingRuleRestrictAll';
      return isPicked('Nobody');
    },
  },
  'who may write': {
    section: PrivacySettings,
    row: /^Messages/,
    change: choose('My Contacts and Premium Users'),
    request: 'telegram:workflow',
    told: 'MessagesFailed to save. Try again.',
    // Unknown users not allowed, together with a price of 0 stars, corresponds to this option.
    onPhone() {
      held.newChats = false;
      return isPicked('My Contacts and Premium Users');
    },
  },
  'the auto-delete time': {
    section: PrivacySettings,
    row: /^Auto-Delete Messages/,
    change: choose('1 week'),
    request: 'setDefaultMessageAutoDeleteTime',
    told: 'Auto-Delete MessagesFailed to save. Try again.',
    // 86,400 seconds are one day.
    onPhone() {
      held.autoDelete = 86_400;
      return isPicked('1 day');
    },
  },
  "the account's end": {
    section: PrivacySettings,
    row: /^If Away For/,
    change: choose('1 month'),
    request: 'setAccountTtl',
    told: 'Delete account afterFailed to save. Try again.',
    onPhone() {
      held.accountDays = 365;
      return isPicked('1 year');
    },
  },
  'the end of sessions': {
    section: ActiveSessionsSettings,
    row: /^If Inactive For/,
    change: choose('1 month'),
    request: 'setInactiveSessionTtl',
    told: 'If Inactive ForFailed to save. Try again.',
    onPhone() {
      held.sessionDays = 365;
      return isPicked('1 year');
    },
  },
  'a session': {
    section: ActiveSessionsSettings,
    row: /^Phone/,
    // Terminating needs no choice beforehand: the button sends the request.
    change: () => press('Terminate'),
    request: 'terminateSession',
    told: "Couldn't terminate PhoneREFUSED",
  },
  'a blocked person': {
    section: PrivacySettings,
    row: /^Blocked Users/,
    // The list is read asynchronously, so the button has to be awaited.
    change: async () => userEvent.click(await screen.findByText('Unblock')),
    request: 'setMessageSenderBlockList',
    told: 'RoyFailed to unblock.',
  },
  'a website': {
    section: PrivacySettings,
    row: /^Logged In with Telegram/,
    change: async () => userEvent.click(await screen.findByText('Disconnect')),
    request: 'disconnectWebsite',
    told: 'Connected WebsitesFailed to disconnect.',
  },
  'the birthday': {
    section: ProfileSettings,
    row: /^Birthday/,
    // The month must differ from the one that was read, or Save would have nothing to send.
    async change() {
      screen.getByLabelText('Month').focus();
      await userEvent.keyboard('M');
      await press('Save');
    },
    request: 'setBirthdate',
    told: 'BirthdayFailed to save. Try again.',
    onPhone() {
      held.birthday = 9;
      return () => within(screen.getByLabelText('Day')).getByText('9');
    },
  },
  'the personal channel': {
    section: ProfileSettings,
    row: /^Personal channel/,
    // Picking a channel is already the confirmation. Channel 2 is used because channel 1 is the
    // current one.
    change: async () => userEvent.click(await screen.findByRole('button', { name: /^Channel 2/ })),
    request: 'setPersonalChat',
    told: 'Personal channelFailed to save. Try again.',
    onPhone() {
      held.channelId = 3;
      return () => screen.getByRole('button', { name: /^Channel 3.*Current/ });
    },
  },
  'the name colour': {
    section: ProfileSettings,
    row: /^Your name color/,
    // The user set up in beforeEach has colour 0, so 3 is a real change.
    change: () => press('Name color 3'),
    request: 'setAccentColor',
    told: 'Name ColorFailed to save. Try again.',
  },
  'automatic downloads': {
    section: DataStorageSettings,
    row: /^Photos/,
    // The preset has photos on, so the click turns them off.
    async change() {
      await userEvent.click(screen.getByRole('switch', { name: 'Auto-Download Photos' }));
      await press('Save');
    },
    request: 'telegram:workflow',
    told: 'PhotosFailed to save.',
  },
  'a folder': {
    section: ChatFoldersSettings,
    row: /^Work/,
    async change() {
      await userEvent.type(await screen.findByLabelText('Folder name'), 'shop');
      await press('Save Changes');
    },
    request: 'editChatFolder',
    told: 'Edit FolderFailed to edit folder: REFUSED',
  },
  'the account': {
    section: ZulvoAccountSettings,
    row: /^Delete account/,
    // The dialog wants both the password and the ticked box. The later "REFUSED" matches none of
    // the patterns for deletion errors, which is why the general text is expected.
    async change() {
      await userEvent.type(screen.getByLabelText('Password'), 'secret');
      await userEvent.click(screen.getByRole('checkbox'));
      await press('Delete account');
    },
    request: 'account:deleteMyAccount',
    told: 'Delete accountCould not delete your account. Please try again.',
  },
};

/**
 * Bridge channels have a colon in their names, Telegram functions do not.
 */
const isChannel = (request: Case['request']) => request.includes(':');
/**
 * The casts only satisfy the typed helpers; the real name is what is looked up.
 */
const requestsOf = ({ request }: Case) =>
  isChannel(request)
    ? bridge.calls(request as 'telegram:workflow')
    : bridge.telegramCalls(request as 'getMe');

/** Leaves the request unanswered until the test refuses it. */
function holdAnswer({ request }: Case): Deferred<{ error: string }> {
  const answer = deferred<{ error: string }>();
  // Replaces the answer from beforeEach, if there is one. The function hands out the pending
  // promise, so the request hangs until the test resolves it.
  if (isChannel(request)) bridge.answer(request as 'telegram:workflow', () => answer.promise);
  else bridge.answerTelegram(request as 'getMe', () => answer.promise);
  return answer;
}

/**
 * Renders the section and returns once the row can be clicked, by which time the page has read
 * what the row depends on.
 */
async function open({ section: Section, row, request }: Case): Promise<void> {
  renderInPage(<Section />);
  // The row for deleting the account waits for a snapshot. The subscription id is random, so it is
  // taken from the recorded watch call; revision 0 is accepted because the hook starts at -1.
  if (request === 'account:deleteMyAccount') {
    const [subscriptionId] = bridge.calls('account:watchDeletionEligibility');
    const value = { eligible: true, blockingOwnedWorkspaces: [] };
    const snapshot = { revision: 0, value, refreshing: false };
    bridge.emit('account:deletionEligibility', { subscriptionId, snapshot });
  }
  await waitFor(() => expect(screen.getByRole('button', { name: row })).toHaveProperty('disabled', false));
}

beforeEach(() => {
  // Only these two timers are faked, and they still advance with real time. Waiting inside the
  // testing tools therefore goes on working, while a test can skip ahead by several seconds.
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] });
  // Built anew for each test, since onPhone changes it.
  held = {
    rule: 'userPrivacySettingRuleAllowAll',
    newChats: true,
    autoDelete: 0,
    accountDays: 180,
    sessionDays: 180,
    birthday: 5,
    channelId: 1,
  };
  useUserStore.getState().setUser({ ...user(7, 'Ann'), accent_color_id: 0, is_premium: true });
  // A function and not a fixed object, so that each request sees the present rule. The other
  // answers that depend on `held` do the same.
  bridge.answerTelegram(
    'getUserPrivacySettingRules',
    () => ({ rules: [{ _: held.rule }] }) as Td.userPrivacySettingRules,
  );
  bridge.answerTelegram('getNewChatPrivacySettings', () => ({
    allow_new_chats_from_unknown_users: held.newChats,
    incoming_paid_message_star_count: 0,
  }));
  bridge.answerTelegram('getOption', { _: 'optionValueBoolean', value: true });
  bridge.answerTelegram('getDefaultMessageAutoDeleteTime', () => ({ time: held.autoDelete }));
  bridge.answerTelegram('getAccountTtl', () => ({ days: held.accountDays }));
  bridge.answerTelegram('getActiveSessions', () => ({
    inactive_session_ttl_days: held.sessionDays,
    sessions: [{ id: '2', device_model: 'Phone' }],
  }));
  bridge.answerTelegram('getBlockedMessageSenders', {
    total_count: 1,
    senders: [{ _: 'messageSenderUser', user_id: 8 }],
  });
  bridge.answerTelegram('getUser', user(8, 'Roy'));
  bridge.answerTelegram('getConnectedWebsites', { websites: [{ id: '1', domain_name: 'a.example' }] });
  bridge.answerTelegram('getSuitablePersonalChats', { chat_ids: [1, 2, 3] });
  // One channel serves both kinds of entity: a chat gets a title made from its id, anything else
  // gets the birthday and the personal channel.
  bridge.answer('entity:read', ({ kind, id }) =>
    kind === 'chat'
      ? { id, title: `Channel ${id}` }
      : {
          birthdate: { _: 'birthdate', day: held.birthday, month: 1, year: 0 },
          personal_chat_id: held.channelId,
        },
  );
  bridge.answerTelegram('getChatFolder', () => ({
    name: { text: { text: 'Work' } },
    pinned_chat_ids: [],
    included_chat_ids: [7],
  }));
  bridge.answer('td:listFolders', { items: [{ title: 'Work', folderId: 3 }] });
  bridge.answer('settings:getDataStorage', { cachedAutoDownloadSettings: null });
  // Only the photo limit is given, as the one case that uses it opens the row for photos.
  bridge.answerTelegram('getAutoDownloadSettingsPresets', {
    medium: { is_auto_download_enabled: true, max_photo_file_size: 1_000_000 },
  });
  bridge.answer('account:watchDeletionEligibility', undefined);
  bridge.answer('org:startPrivilegedSession', { id: 'session' });
});
// Fake timers would otherwise stay in place for whatever runs next.
afterEach(() => void vi.useRealTimers());

const named = Object.entries(cases);

it.each(named)(
  'lets go of %s while there is no answer, and then tells of the refusal',
  async (_, setting) => {
    // Set up before rendering, so that the request cannot get the ordinary answer.
    const answer = holdAnswer(setting);
    await open(setting);
    await press(setting.row);
    await setting.change();
    // The request must be on its way before the dialog is closed; otherwise Escape would merely
    // cancel and there would be no refusal to tell.
    await waitFor(() => expect(requestsOf(setting)).toHaveLength(1));
    await passTime(HOLD_MS);
    // Has to work although the request is still unanswered.
    await userEvent.keyboard('{Escape}');
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());

    // The dialog is gone by now, so the refusal can be told only in the notifications.
    await act(async () => answer.resolve({ error: 'REFUSED' }));
    const toasts = within(screen.getByRole('region', { name: 'Notifications' }));
    // Comparing the full text also proves that the title names the right setting.
    expect((await toasts.findByRole('status')).textContent).toBe(setting.told);
  },
);

// The filter guarantees that `onPhone` exists, which the `!` below relies on.
it.each(named.filter(([, { onPhone }]) => onPhone))(
  'shows what the phone has made of %s, and sends no older value',
  async (_, setting) => {
    await open(setting);
    // The order matters: the page has already read the old value, and the dialog is not open yet.
    // The dialog can show the new value only by reading again.
    const show = setting.onPhone!();
    await press(setting.row);
    await waitFor(show);
    // The list of channels has no Save button, so that dialog is closed with Escape.
    const save = screen.queryByRole('button', { name: 'Save' });
    // Saving an untouched dialog must send nothing. A draft that had kept the value from before
    // the change would differ from the new one and overwrite it.
    if (save) await userEvent.click(save);
    else await userEvent.keyboard('{Escape}');
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
    expect(requestsOf(setting)).toEqual([]);
  },
);
