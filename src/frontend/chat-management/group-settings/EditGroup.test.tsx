/*
 * Exercises the group settings through their rendered dialogs, with a scripted bridge in place of
 * the host and Telegram. A test scripts answers, renders an editor or a member dialog, acts on it
 * by role or label, and then checks both the screen and the recorded requests. Many cases replace
 * an answer between opening and saving, which imitates a colleague who changes the same thing
 * meanwhile. They pin down what a save may send: what the user changed, laid over the newest
 * state, and nothing when the change no longer applies. Two pure helpers, for reactions and
 * restriction dates, are called directly.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { describe, expect, it, vi } from 'vitest';
import { deferred, renderInPage, type Sample, scriptBridge } from '../../foundation/testing';
import { useGroup } from '../group-data';
import { EditGroup, type GroupSettingsViewKey } from './EditGroup';
import { AdminRights } from './members/AdminRights';
import { RestrictUserDialog } from './members/RestrictUserDialog';
import { CUSTOM_DURATION, restrictionEnd } from './members/restrictions';
import { availableReactionsFor } from './reactions/reactions';

/**
 * Answers are looked up when a request arrives, so scripting a method again midway changes what
 * the next request gets. Refused requests are recorded as well.
 */
const bridge = scriptBridge();
/**
 * Has no permissions or reactions, so a view that needs them depends on a further read. Tests
 * spread this object and add what they need.
 */
const chat = { _: 'chat', id: -100, type: { _: 'chatTypeSupergroup', supergroup_id: 1 } } as Td.chat;
const user = { _: 'user', id: 7, first_name: 'Ada', last_name: 'Byron' } as Td.user;

/**
 * Follows the group through the real hook, so events and rereads reach the editor as they do in
 * the panel. Closing removes the editor, which lets a test check what outlives it.
 */
function Editor({ view }: { view: GroupSettingsViewKey }) {
  const group = useGroup(chat);
  const [isOpen, setOpen] = useState(true);
  return isOpen && <EditGroup group={group} defaultView={view} onClose={() => setOpen(false)} />;
}

/**
 * Looked up anew at each use, so an assertion never sees a button from an earlier render.
 */
const saveButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save' });

// No answers are scripted here, so the reads fail. Saving at that point would send defaults that
// nobody has chosen.
it.each(['groupType', 'permissions', 'topics', 'reactions', 'chatHistoryForNewMembers'] as const)(
  'cannot save %s before it was read, nor after the read failed',
  async (view) => {
    renderInPage(<Editor view={view} />);
    // Checked right after the first render, before any answer can have arrived.
    expect(saveButton().disabled).toBe(true);
    await screen.findByRole('button', { name: 'Try again' });
    expect(saveButton().disabled).toBe(true);
  },
);

// The title and the rights travel in two requests. The order matters: a tag sent first would
// remain although the promotion was refused.
it("reads an administrator's title from the tag, and sends it only after the rights were accepted", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The status carries no title, so "host" can only reach the field from the member's tag.
  bridge.answerTelegram('getChatMember', {
    _: 'chatMember',
    tag: 'host',
    status: { _: 'chatMemberStatusAdministrator', rights: { can_manage_topics: true } },
  });
  bridge.answerTelegram('setChatMemberStatus', { error: 'RIGHT_FORBIDDEN' });
  bridge.answerTelegram('setChatMemberTag', { _: 'ok' });
  const onSave = vi.fn();
  renderInPage(<AdminRights chat={chat} user={user} onSave={onSave} onCancel={() => {}} />);
  expect(saveButton().disabled).toBe(true);

  // Waits for the value that was read; typing earlier would be possible only in a form that is not
  // filled yet.
  fireEvent.change(await screen.findByDisplayValue('host'), { target: { value: 'chair' } });
  fireEvent.click(screen.getByLabelText('Ban users'));
  fireEvent.click(saveButton());
  await screen.findByText("You don't have the right to do this.");
  // The refused status must have stopped the save before the title was sent.
  expect(bridge.telegramCalls('setChatMemberTag')).toEqual([]);

  bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
  // A disabled button ignores clicks, so the second attempt has to wait until the first one has
  // ended.
  await waitFor(() => expect(saveButton().disabled).toBe(false));
  fireEvent.click(saveButton());
  await waitFor(() => expect(onSave).toHaveBeenCalledOnce());
  // Index 1 is the second attempt, since the refused one is at 0. The topics right comes from the
  // status that was read and the restricting right from the "Ban users" switch.
  expect(bridge.telegramCalls('setChatMemberStatus')[1]).toMatchObject({
    status: { rights: { can_manage_topics: true, can_restrict_members: true } },
  });
  expect(bridge.telegramCalls('setChatMemberTag')).toEqual([{ chat_id: -100, user_id: 7, tag: 'chair' }]);
});

// The row leaves the list before Telegram answers, so a refusal has to bring it back.
it('puts the row back when an unban is refused', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  bridge.answerTelegram('searchChatMembers', {
    _: 'chatMembers',
    members: [{ member_id: { _: 'messageSenderUser', user_id: 7 } }],
  });
  bridge.answer('entity:user', user);
  bridge.answerTelegram('setChatMemberStatus', { error: 'CHAT_ADMIN_REQUIRED' });
  renderInPage(<Editor view="removedUsers" />);
  fireEvent.click(await screen.findByRole('button', { name: 'Unban' }));
  // Needs no waiting: the row must be gone as soon as the click was handled.
  expect(screen.queryByText('Ada Byron')).toBeNull();
  await screen.findByText('Ada Byron');
});

// The editor's choice covers ordinary emoji only. What it cannot show must survive a save, and the
// limit per message must not be reset.
it('keeps the custom reactions of a chat, and its limit for a message', () => {
  const custom = { _: 'reactionTypeCustomEmoji', custom_emoji_id: '5' } as const;
  const current: Td.ChatAvailableReactions = {
    _: 'chatAvailableReactionsSome',
    reactions: [custom],
    max_reaction_count: 1,
  };
  // Choosing 👍 replaces the ordinary emoji, and the custom one is appended from the current
  // setting.
  expect(availableReactionsFor({ mode: 'some', selected: ['👍'] }, current)).toMatchObject({
    reactions: [{ emoji: '👍' }, custom],
    max_reaction_count: 1,
  });
  // Choosing none empties the list, custom reactions included, but still carries the limit of 1.
  expect(availableReactionsFor({ mode: 'none', selected: [] }, current)).toMatchObject({
    reactions: [],
    max_reaction_count: 1,
  });
});

// The clock stands at 1,800,000,000 seconds, so one day gives 1,800,086,400, and the custom date
// one day ahead gives the same. A duration of 0 stays 0, whereas an empty, past or too distant
// date gives null, so the two results must not be confused.
it.each([
  [0, '', 0],
  [86_400, '', 1_800_086_400],
  [CUSTOM_DURATION, '', null],
  [CUSTOM_DURATION, '2020-01-01T00:00Z', null],
  [CUSTOM_DURATION, '2030-01-01T00:00Z', null],
  [CUSTOM_DURATION, '2027-01-16T08:00Z', 1_800_086_400],
])('ends a restriction of %i seconds (%s) at %s', (duration, date, end) => {
  // The time is passed in milliseconds; its 500 extra ones must not appear in the result, which is
  // in whole seconds.
  expect(restrictionEnd(duration, date, 1_800_000_000_500)).toBe(end);
});

/**
 * The status of the latest request, or undefined when none was sent. Cases that expect no request
 * rely on this.
 */
const sentStatus = () => bridge.telegramCalls('setChatMemberStatus').at(-1)?.status;

describe('what one member may do', () => {
  // The same supergroup with the channel flag set, because a channel is offered other rights than
  // a group.
  const channel = {
    ...chat,
    type: { _: 'chatTypeSupergroup', supergroup_id: 1, is_channel: true },
  } as Td.chat;

  // A promotion starts with some rights switched on. After everything visible is switched off, any
  // right that is still sent would be one that the viewer could neither see nor refuse; only
  // can_manage_chat may remain.
  it.each([['a group', chat] as const, ['a channel', channel] as const])(
    'has a switch for every right that a promotion gives in %s',
    async (_, group) => {
      bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusMember' } });
      bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
      const onCancel = vi.fn();
      renderInPage(<AdminRights chat={group} user={user} onSave={() => {}} onCancel={onCancel} />);
      await screen.findByLabelText('Ban users');
      // The list is taken once, but a click may switch off other rights too. Checking again before
      // each click avoids turning such a right back on.
      for (const right of screen.getAllByRole('switch', { checked: true }))
        if (right.getAttribute('aria-checked') === 'true') fireEvent.click(right);
      fireEvent.click(saveButton());
      await waitFor(() => expect(onCancel).toHaveBeenCalled());
      const { rights } = sentStatus() as Td.chatMemberStatusAdministrator;
      expect(Object.entries(rights).filter(([, isOn]) => isOn === true)).toEqual([['can_manage_chat', true]]);
    },
  );

  // The viewer's own rights limit what can be granted: with just the right to invite, a single
  // switch is usable.
  it('offers an administrator only the rights that they have themselves', async () => {
    const own = { _: 'chatMemberStatusAdministrator', rights: { can_invite_users: true } };
    // The viewer's own status arrives as JSON text beside the supergroup, not through
    // getChatMember, which is scripted for the other person.
    bridge.answer('td:getSupergroup', { statusRaw: JSON.stringify(own) });
    bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusMember' } });
    renderInPage(<AdminRights chat={chat} user={user} onSave={() => {}} onCancel={() => {}} />);
    await screen.findByLabelText('Ban users');
    const offered = screen.getAllByRole<HTMLInputElement>('switch').filter((right) => !right.disabled);
    expect(offered.map((right) => right.getAttribute('aria-label'))).toEqual(['Add members']);
    fireEvent.click(saveButton());
    await waitFor(() => expect(sentStatus()).toMatchObject({ rights: { can_invite_users: true } }));
    // Counts the granted rights in the whole status: can_invite_users and can_manage_chat make
    // two. A third would be a right that the viewer does not have.
    expect(JSON.stringify(sentStatus()).match(/true/g)).toHaveLength(2); // with can_manage_chat
  });

  // A restriction that already has an end and a mixture of permissions, so a save that rebuilt it
  // from defaults would show.
  const restricted = {
    _: 'chatMemberStatusRestricted',
    is_member: true,
    restricted_until_date: 1_900_000_000,
    permissions: { can_send_basic_messages: false, can_send_polls: true, can_pin_messages: true },
  } as const;

  // The columns are the status read, the switches clicked and the status expected. An undefined
  // expectation means that no request may go out, although the dialog still reports that it was
  // saved.
  it.each([
    ['changes nothing when saved untouched', restricted, [], undefined],
    [
      'keeps the restriction that stands, and its end',
      restricted,
      ['Pin Messages'],
      { ...restricted, permissions: { ...restricted.permissions, can_pin_messages: false } },
    ],
    ['does not restrict somebody without a choice', { _: 'chatMemberStatusMember' } as const, [], undefined],
  ])('%s', async (_, status, switched, expected) => {
    bridge.answerTelegram('getChatMember', { status });
    bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
    const onSaved = vi.fn();
    renderInPage(<RestrictUserDialog chat={chat} user={user} onSaved={onSaved} onCancel={() => {}} />);
    await screen.findByLabelText('Send Messages');
    for (const label of switched) fireEvent.click(screen.getByLabelText(label));
    fireEvent.click(saveButton());
    // Waiting for the callback makes the next check meaningful, since an absent request proves
    // nothing while a save may still be running.
    await waitFor(() => expect(onSaved).toHaveBeenCalled());
    expect(sentStatus()).toEqual(expected);
  });

  // Restricting would take the administrator's rights away, so the dialog explains this and keeps
  // Save disabled.
  it('cannot be restricted while they are an administrator', async () => {
    bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusAdministrator' } });
    renderInPage(<RestrictUserDialog chat={chat} user={user} onSaved={() => {}} onCancel={() => {}} />);
    await screen.findByText("Administrators can't be restricted.");
    expect(saveButton().disabled).toBe(true);
  });
});

// In these cases the person's status changes between opening and saving. The dialogs must read it
// again when saving and decide by the newer one.
describe('while a colleague acts on the same person', () => {
  const member = { _: 'chatMemberStatusMember', member_until_date: 0 } as const;
  // Called with an empty object it is an administrator without any listed right, which still
  // counts as an administrator.
  const administrator = (rights: object) => ({ _: 'chatMemberStatusAdministrator', rights }) as const;
  // Elements are mere descriptions, so cases can share them; each render mounts a new dialog with
  // its own state.
  const restrict = <RestrictUserDialog chat={chat} user={user} onSaved={() => {}} onCancel={() => {}} />;
  const promote = <AdminRights chat={chat} user={user} onSave={() => {}} onCancel={() => {}} />;

  // The first status is the one seen on opening, the second the one found on saving, and the last
  // column completes the sentence shown in place of a save.
  it.each([
    ['restricts nobody who has left', restrict, member, { _: 'chatMemberStatusLeft' }, 'has left'],
    ['restricts nobody who was banned', restrict, member, { _: 'chatMemberStatusBanned' }, 'was banned'],
    ['restricts no new administrator', restrict, member, administrator({}), 'is an administrator'],
    ['promotes nobody who has left', promote, member, { _: 'chatMemberStatusLeft' }, 'has left'],
    [
      'gives no rights back to who lost them all',
      promote,
      administrator({}),
      member,
      'is an ordinary member',
    ],
  ] as const)('%s', async (_, dialog, before, now, sentence) => {
    bridge.answerTelegram('getChatMember', { status: before });
    renderInPage(dialog);
    // Flipping one switch gives the save something to send; an untouched dialog could stay silent
    // for that reason alone.
    fireEvent.click((await screen.findAllByRole('switch'))[0]!);
    bridge.answerTelegram('getChatMember', { status: now });
    fireEvent.click(saveButton());
    await screen.findByText(`Ada Byron ${sentence}.`);
    // The message must replace the request, not follow it.
    expect(bridge.telegramCalls('setChatMemberStatus')).toEqual([]);
  });

  // Only switches that the user touched may override the newest status. In the first case "Ban
  // users" was on at opening and is off at saving; the user touched just "Delete messages", so the
  // request has banning off and deleting on. In the second, the colleague's end date is kept as
  // well.
  it.each([
    [
      'keeps the rights that were taken from an administrator',
      promote,
      ['Delete messages'],
      administrator({ can_restrict_members: true, can_invite_users: true }),
      administrator({ can_restrict_members: false, can_invite_users: true }),
      { rights: { can_delete_messages: true, can_restrict_members: false, can_invite_users: true } },
    ],
    [
      'keeps a restriction beside another',
      restrict,
      ['Pin Messages'],
      member,
      {
        _: 'chatMemberStatusRestricted',
        is_member: true,
        restricted_until_date: 1_900_000_000,
        permissions: { can_send_basic_messages: false, can_pin_messages: true },
      },
      {
        restricted_until_date: 1_900_000_000,
        permissions: { can_send_basic_messages: false, can_pin_messages: false },
      },
    ],
  ] as const)('%s', async (_, dialog, switched, before, now, sent) => {
    // This answer serves the opening of the dialog; the one scripted after the clicks serves the
    // save.
    bridge.answerTelegram('getChatMember', { status: before });
    bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
    renderInPage(dialog);
    for (const label of switched) fireEvent.click(await screen.findByLabelText(label));
    bridge.answerTelegram('getChatMember', { status: now });
    fireEvent.click(saveButton());
    // Matching against an array of one also requires that exactly one request was sent.
    await waitFor(() =>
      expect(bridge.telegramCalls('setChatMemberStatus')).toMatchObject([{ status: sent }]),
    );
  });

  // The first save gets halfway: the rights are accepted and the title is refused. The second must
  // take the person's new administrator status as its own doing, and not as a colleague's change
  // that stops it.
  it('goes on with the title of somebody whose promotion was accepted before', async () => {
    bridge.answerTelegram('getChatMember', { status: member });
    bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
    bridge.answerTelegram('setChatMemberTag', { error: 'ADMIN_RANK_EMOJI_NOT_ALLOWED' });
    renderInPage(promote);
    const title = await screen.findByLabelText('Custom title');
    fireEvent.change(title, { target: { value: 'host 🎉' } });
    fireEvent.click(saveButton());
    await screen.findByText('Emoji are not allowed here.');
    // From now on Telegram reports the very status that was sent, as it would after an accepted
    // promotion.
    bridge.answerTelegram('getChatMember', { status: sentStatus() });
    bridge.answerTelegram('setChatMemberTag', { _: 'ok' });
    fireEvent.change(title, { target: { value: 'host' } });
    fireEvent.click(saveButton());
    await waitFor(() => expect(bridge.telegramCalls('setChatMemberTag')).toHaveLength(2));
    expect(bridge.telegramCalls('setChatMemberTag')[1]).toMatchObject({ tag: 'host' });
    // Still one request: the rights already stand, so the second save sends the title alone.
    expect(bridge.telegramCalls('setChatMemberStatus')).toHaveLength(1);
  });

  // Unbanning goes through a request that sets a member's status, so sending it for somebody who
  // is a member again could put them out.
  it('does not throw out whom a colleague has unbanned', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const banned = [{ member_id: { _: 'messageSenderUser', user_id: 7 } as const }];
    // A function that copies the array, so each read reflects its content at that time, and the
    // list read earlier is not altered by the pop below.
    bridge.answerTelegram('searchChatMembers', () => ({ members: [...banned] }));
    bridge.answer('entity:user', user);
    renderInPage(<Editor view="removedUsers" />);
    const unban = await screen.findByRole('button', { name: 'Unban' });
    // The colleague's unban: the person is now an ordinary member, and the next read of the
    // removed users finds nobody.
    bridge.answerTelegram('getChatMember', { status: member });
    banned.pop();
    fireEvent.click(unban);
    await screen.findByText('Ada Byron is an ordinary member.');
    // Besides telling the reason, the view has to read its list again, or the outdated row would
    // remain.
    await screen.findByText('No removed users.');
    expect(bridge.telegramCalls('setChatMemberStatus')).toEqual([]);
  });
});

// A restriction of one member can only take away further, so what the group forbids is shown as
// off and cannot be switched on.
it('shows what is off for everybody, and offers no way to allow it to one member', async () => {
  const closed = {
    ...chat,
    permissions: { can_send_basic_messages: false, can_send_polls: true },
  } as Td.chat;
  bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusMember' } });
  renderInPage(<RestrictUserDialog chat={closed} user={user} onSaved={() => {}} onCancel={() => {}} />);
  const messages = await screen.findByLabelText<HTMLButtonElement>('Send Messages');
  expect([messages.disabled, messages.getAttribute('aria-checked')]).toEqual([true, 'false']);
  // Polls are allowed in this chat, so their row must not carry the note.
  expect(screen.getAllByText('Off for everybody')).toHaveLength(1);
});

// The switches still show what a promotion gives, but none of them can be changed.
it('offers no choice of rights in a basic group, whose administrators all have the same', async () => {
  const basic = { ...chat, type: { _: 'chatTypeBasicGroup', basic_group_id: 1 } } as Td.chat;
  bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusMember' } });
  renderInPage(<AdminRights chat={basic} user={user} onSave={() => {}} onCancel={() => {}} />);
  await screen.findByText('In a basic group, all administrators have the same rights.');
  const rights = screen.getAllByRole<HTMLButtonElement>('switch');
  expect(rights.every((right) => right.disabled)).toBe(true);
  const given = rights.filter((right) => right.getAttribute('aria-checked') === 'true');
  expect(given.map((right) => right.getAttribute('aria-label'))).toEqual([
    'Delete messages',
    'Ban users',
    'Add members',
    'Manage video chats',
  ]);
});

// A change of the administrators makes the view read its list again. That must not mount the open
// form anew, which would discard what was typed.
it("keeps an administrator's rights as they are being edited when somebody else is promoted", async () => {
  const administrators = [{ user_id: 7, custom_title: '', is_owner: false }];
  // Copies the array at each read, so the administrator pushed later appears only in the reread
  // that the event causes.
  bridge.answer('entity:administrators', () => ({ administrators: [...administrators] }));
  // The name depends on the id, which lets the test tell the new administrator, 8, from the one
  // being edited, 7.
  bridge.answer('entity:user', ({ userId }) => ({
    ...user,
    id: userId,
    first_name: userId === 7 ? 'Ada' : 'Eve',
  }));
  bridge.answerTelegram('getChatMember', { status: { _: 'chatMemberStatusAdministrator', rights: {} } });
  renderInPage(<Editor view="admins" />);
  fireEvent.click(await screen.findByRole('button', { name: /Ada/ }));
  fireEvent.change(await screen.findByLabelText('Custom title'), { target: { value: 'chair' } });

  administrators.push({ user_id: 8, custom_title: '', is_owner: false });
  // The id is that of the chat's supergroup, as text; the event is what starts the reread.
  bridge.emit('td:changed', { supergroupsChanged: ['1'] });
  // Waiting for the new name proves that the list was redrawn before the draft is checked.
  await screen.findByText(/Eve/);
  expect(screen.getByDisplayValue('chair')).toBeDefined();
});

// Permissions and reactions are sent as complete sets, so sending the form as it was opened would
// undo whatever changed since. The save has to apply the user's own changes to the newest set.
describe('a setting that only travels whole', () => {
  const settings = {
    permissions: { can_send_basic_messages: true, can_invite_users: true, can_pin_messages: true },
    available_reactions: {
      _: 'chatAvailableReactionsSome',
      max_reaction_count: 3,
      reactions: [
        { _: 'reactionTypeEmoji', emoji: '👍' },
        { _: 'reactionTypeEmoji', emoji: '🔥' },
      ],
    },
  } as const;
  // Stands for the chat as Telegram has it, and is changed in place by the tests. It is created
  // once for this block, so a change made by one test is still there in the next.
  const now = { ...chat, ...settings } as unknown as Td.chat;

  // The chat is copied for each read. An editor that is already open keeps the values it was
  // given, and a later read gets the current ones.
  function openSettings(view: GroupSettingsViewKey) {
    bridge.answer('entity:openDetails', undefined);
    bridge.answerTelegram('getChat', () => ({ ...now }));
    bridge.answer('entity:read', ({ kind }) => ({ _: kind }));
    return renderInPage(<Editor view={view} />);
  }

  // Three editors follow one another: two leave a save unfinished and the third shows the result.
  // Both pending changes must be visible at once, and the second request must be composed when it
  // is sent, not when Save was clicked.
  it('is laid over what an earlier save has not finished yet, and over what a colleague does', async () => {
    // The first answer is released by the test, and the second never comes, which keeps the second
    // save pending to the end.
    const answers = [deferred<{ completed: string[]; error: null }>(), deferred<never>()];
    let requests = 0;

    bridge.answer('telegram:workflow', () => answers[requests++]!.promise);
    for (const label of ['Send Messages', 'Add Members']) {
      const { unmount } = openSettings('permissions');
      fireEvent.click(await screen.findByLabelText(label));
      fireEvent.click(saveButton());
      // Leaving the editor must not cancel its save.
      unmount();
    }
    openSettings('permissions');
    const isOn = (label: string) => screen.getByLabelText(label).getAttribute('aria-checked');
    await screen.findByLabelText('Send Messages');
    // The chat still has all three permissions on. The first two appear off because of the pending
    // saves, and the third is untouched.
    expect(['Send Messages', 'Add Members', 'Pin Messages'].map(isOn)).toEqual(['false', 'false', 'true']);

    // What Telegram holds once the first save took effect and a colleague has switched off
    // pinning.
    now.permissions = { ...now.permissions, can_send_basic_messages: false, can_pin_messages: false };
    await act(async () => answers[0]!.resolve({ completed: [], error: null }));
    await waitFor(() => expect(bridge.calls('telegram:workflow')).toHaveLength(2));
    // Messages are off from the first save, inviting from this one and pinning from the colleague.
    // A set composed at the click would have switched pinning on again.
    expect(bridge.calls('telegram:workflow')[1]?.input).toMatchObject({
      permissions: { can_send_basic_messages: false, can_invite_users: false, can_pin_messages: false },
    });
  });

  it.each(['❤', '❤\u200d🔥', '✍', '☃'])('knows the reaction %s as Telegram writes it', async (emoji) => {
    openSettings('reactions');
    fireEvent.click(await screen.findByRole('button', { name: '+ Add' }));
    const choice = screen.getByRole('button', { name: emoji });
    expect(choice.textContent).toBe(emoji);
  });

  // The editor opens with 👍 and 🔥, and the user adds 🎉. Meanwhile the setting becomes 👍 and 👏, so
  // the save sends 👍, 👏 and 🎉: the removed 🔥 does not return and the added 👏 is not lost.
  it('keeps the reactions that a colleague has added, and leaves out those they have removed', async () => {
    // Keeps the limit of the original setting and replaces only its list. Within the callback,
    // "it" is an emoji and not the test function.
    const reactions = (...emoji: string[]) => ({
      ...settings.available_reactions,
      reactions: emoji.map((it) => ({ _: 'reactionTypeEmoji', emoji: it }) as const),
    });
    bridge.answerTelegram('setChatAvailableReactions', { _: 'ok' });
    openSettings('reactions');
    fireEvent.click(await screen.findByRole('button', { name: '+ Add' }));
    fireEvent.click(screen.getByRole('button', { name: '🎉' }));
    // Set after the editor has read the chat and before the save, so only a new read can find it.
    now.available_reactions = reactions('👍', '👏');
    fireEvent.click(saveButton());
    await waitFor(() =>
      expect(bridge.telegramCalls('setChatAvailableReactions')).toMatchObject([
        { available_reactions: reactions('👍', '👏', '🎉') },
      ]),
    );
  });
});

describe('the group type', () => {
  // Puts the other usernames before the editable one: named('ours', 'bought') has "bought" and
  // then "ours" active. An empty editable name is left out of the active ones.
  const named = (editable_username: string, ...others: string[]) => ({
    editable_username,
    active_usernames: [...others, editable_username].filter(Boolean),
  });

  // Opens the view with everything it reads already scripted and with saves that succeed; a test
  // varies the supergroup, or scripts a different workflow answer afterwards.
  function openType(supergroup: Sample<Td.supergroup>) {
    bridge.answer('entity:openDetails', undefined);
    bridge.answerTelegram('getChat', { ...chat, has_protected_content: false });
    bridge.answer('entity:read', ({ kind }) =>
      kind === 'supergroup' ? supergroup : { _: 'supergroupFullInfo' },
    );
    bridge.answerTelegram('checkChatUsername', { _: 'checkChatUsernameResultOk' });
    bridge.answer('telegram:workflow', { completed: [], error: null });
    renderInPage(<Editor view="groupType" />);
  }

  // The last column is the complete set of changed fields. Making a named group private sends an
  // empty username, but says nothing about join requests even though they were on. In the first
  // case the extra active username must not count as a change.
  it.each([
    [
      { usernames: named('ours', 'bought') },
      'Restrict saving content',
      { isPublic: true, protectedContent: true },
    ],
    [{ has_linked_chat: true }, 'Restrict saving content', { isPublic: false, protectedContent: true }],
    [{ usernames: named('ours'), join_by_request: true }, 'Private Group', { isPublic: false, username: '' }],
    [{ usernames: named('ours') }, 'Approve new members', { isPublic: true, approveNewMembers: true }],
  ])('of %j sends only what was changed by "%s"', async (supergroup, label, sent) => {
    openType(supergroup);
    // A loose match, because the label of a choice may contain more text than its title.
    fireEvent.click(await screen.findByLabelText(label, { exact: false }));
    await waitFor(() => expect(saveButton().disabled).toBe(false));
    fireEvent.click(saveButton());
    await waitFor(() => expect(bridge.calls('telegram:workflow')).toHaveLength(1));
    // Strict equality on the whole input, so an unchanged field that was sent along would fail the
    // test.
    expect(bridge.calls('telegram:workflow')[0]?.input).toEqual({
      kind: 'groupType',
      chatId: chat.id,
      ...sent,
    });
  });

  // While a save runs the editor is held open, but not forever: after a while it can be closed,
  // and the result has to appear although the editor is gone.
  it('can be left while Telegram does not answer, and tells the outcome later', async () => {
    const answer = deferred<{ completed: string[]; error: string }>();
    openType({ usernames: named('ours') });
    fireEvent.click(await screen.findByLabelText('Restrict saving content'));
    bridge.answer('telegram:workflow', () => answer.promise);
    // Fake timers start once the form is ready and end before the next search, because searches
    // that wait need real time to pass. They must be in place before the click, so that the save's
    // delay runs on them.
    vi.useFakeTimers();
    fireEvent.click(saveButton());
    const close = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Close' });
    // Right after the click, closing is still blocked.
    expect(close().disabled).toBe(true);
    // Passes five seconds without any answer, after which the close button has to work again.
    await act(() => vi.advanceTimersByTimeAsync(5000));
    vi.useRealTimers();
    fireEvent.click(close());
    // The refusal arrives after the editor was closed, so its message cannot come from the
    // editor's own form.
    await act(async () => answer.resolve({ completed: [], error: 'CHAT_ADMIN_REQUIRED' }));
    await screen.findByText('Only the owner can change this.');
  });
});
