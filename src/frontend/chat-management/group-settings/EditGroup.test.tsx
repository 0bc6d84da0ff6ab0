import { fireEvent, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { EditGroup } from './EditGroup';
import { AdminRights } from './members/AdminRights';
import { CUSTOM_DURATION, restrictionEnd } from './members/restrictions';
import { availableReactionsFor } from './reactions/reactions';

const bridge = scriptBridge();
const chat = { _: 'chat', id: -100, type: { _: 'chatTypeSupergroup', supergroup_id: 1 } } as Td.chat;
const user = { _: 'user', id: 7, first_name: 'Ada', last_name: 'Byron' } as Td.user;
const saveButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save' });

it.each(['groupType', 'permissions', 'topics', 'reactions', 'chatHistoryForNewMembers'] as const)(
  'cannot save %s before it was read, nor after the read failed',
  async (view) => {
    renderInPage(
      <EditGroup chat={chat} capabilities={{ canInviteUsers: true }} defaultView={view} onClose={() => {}} />,
    );
    expect(saveButton().disabled).toBe(true);
    await screen.findByRole('button', { name: 'Try again' });
    expect(saveButton().disabled).toBe(true);
  },
);

it("reads an administrator's title from the tag, and sends it only after the rights were accepted", async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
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

  fireEvent.change(await screen.findByDisplayValue('host'), { target: { value: 'chair' } });
  fireEvent.click(screen.getByLabelText('Ban users'));
  fireEvent.click(saveButton());
  await screen.findByText('RIGHT_FORBIDDEN');
  expect(bridge.telegramCalls('setChatMemberTag')).toEqual([]);

  bridge.answerTelegram('setChatMemberStatus', { _: 'ok' });
  await waitFor(() => expect(saveButton().disabled).toBe(false));
  fireEvent.click(saveButton());
  await waitFor(() => expect(onSave).toHaveBeenCalledOnce());
  expect(bridge.telegramCalls('setChatMemberStatus')[1]).toMatchObject({
    status: { rights: { can_manage_topics: true, can_restrict_members: true } },
  });
  expect(bridge.telegramCalls('setChatMemberTag')).toEqual([{ chat_id: -100, user_id: 7, tag: 'chair' }]);
});

it('puts the row back when an unban is refused', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  bridge.answerTelegram('searchChatMembers', {
    _: 'chatMembers',
    members: [{ member_id: { _: 'messageSenderUser', user_id: 7 } }],
  });
  bridge.answer('entity:user', user);
  bridge.answerTelegram('setChatMemberStatus', { error: 'CHAT_ADMIN_REQUIRED' });
  renderInPage(
    <EditGroup
      chat={chat}
      capabilities={{ canInviteUsers: true }}
      defaultView="removedUsers"
      onClose={() => {}}
    />,
  );
  fireEvent.click(await screen.findByRole('button', { name: 'Unban' }));
  expect(screen.queryByText('Ada Byron')).toBeNull();
  await screen.findByText('Ada Byron');
});

it('keeps the custom reactions of a chat', () => {
  const custom = { _: 'reactionTypeCustomEmoji', custom_emoji_id: '5' } as const;
  const current: Td.ChatAvailableReactions = {
    _: 'chatAvailableReactionsSome',
    reactions: [custom],
    max_reaction_count: 1,
  };
  expect(availableReactionsFor({ mode: 'some', selected: ['👍'] }, current)).toMatchObject({
    reactions: [{ emoji: '👍' }, custom],
    max_reaction_count: 2,
  });
});

it.each([
  [0, '', 0],
  [86_400, '', 1_800_086_400],
  [CUSTOM_DURATION, '', null],
  [CUSTOM_DURATION, '2020-01-01T00:00Z', null],
  [CUSTOM_DURATION, '2030-01-01T00:00Z', null],
  [CUSTOM_DURATION, '2027-01-16T08:00Z', 1_800_086_400],
])('ends a restriction of %i seconds (%s) at %s', (duration, date, end) => {
  expect(restrictionEnd(duration, date, 1_800_000_000_500)).toBe(end);
});
