import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { runResets } from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { createWorkspaceChat, placeWorkspaceChat } from '../client';
import { press, WORKSPACE_ID } from '../testing';
import { CreateGroupChatDialog } from './CreateGroupChatDialog';

const bridge = scriptBridge();
const CHAT_ID = -1007;
const CREATE = /^Create\b/;
const destination = { organizationId: WORKSPACE_ID, subgroupId: 'crew' };
const onClose = vi.fn();
const commands = () => bridge.calls('org:chatWorkflow');
const commandEnds = (completed: string[], error: string | null) =>
  bridge.answer('org:chatWorkflow', { chatId: CHAT_ID, completed, error, upgradeFailures: [] });

let page: ReturnType<typeof renderInPage>;

async function openDialog(): Promise<void> {
  page.rerender(
    <CreateGroupChatDialog
      destination={WORKSPACE_ID}
      title="Create Group Chat"
      onCreate={(title) => createWorkspaceChat({ ...destination, title })}
      onAdopt={(chatId) => placeWorkspaceChat(destination, chatId)}
      onClose={onClose}
    />,
  );
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: ' Fair ' } });
  await press('Next');
}

beforeEach(async () => {
  onClose.mockClear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  bridge.answerTelegram('getContacts', { user_ids: [2, 3] });
  bridge.answer('entity:hydrateUsers', [
    { user: { id: 2, first_name: 'Ada' } },
    { user: { id: 3, first_name: 'Bo' } },
  ]);
  bridge.answer('td:getChatSummaries', { items: [] });
  runResets('account');
  page = renderInPage(<p />);
  await openDialog();
});

it.each([
  ['onboarding', ['create'], [CHAT_ID], 'workspace'],
  ['attachment', ['create', 'onboard'], [], 'subgroup'],
])(
  'makes no second group when only the %s failed, not even from another dialog',
  async (_step, completed, newChatIds, missing) => {
    const answer = deferred<object>();
    bridge.answer('org:chatWorkflow', () => answer.promise);
    await press(CREATE);
    page.rerender(<p />);
    await act(async () =>
      answer.resolve({ chatId: CHAT_ID, completed, error: 'The backend is away', upgradeFailures: [] }),
    );
    await screen.findByText(new RegExp(`“Fair” was made in Telegram, but is not in the ${missing} yet`));
    await openDialog();

    commandEnds(['attach'], null);
    await press(CREATE);
    await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
    expect(commands()).toMatchObject([
      { kind: 'create', title: 'Fair' },
      { kind: 'attach', subgroupId: 'crew', chatIds: [CHAT_ID], newChatIds },
    ]);
  },
);

it.each([
  ['takes the group that was made', {}, { kind: 'attach', subgroupId: 'crew', newChatIds: [CHAT_ID] }],
  ['passes over an older group of that name', { date: 1 }, { kind: 'create' }],
  ['passes over somebody else’s', { is_outgoing: false }, { kind: 'create' }],
])('after a creation without an answer, %s', async (_case, fields, command) => {
  bridge.answer('org:chatWorkflow', { completed: [], error: 'Request aborted', upgradeFailures: [] });
  await press(CREATE);
  await screen.findByText('Failed to create group chat. Please try again.');

  const notice = { date: Math.ceil(Date.now() / 1000), is_outgoing: true, ...fields };
  bridge.answerTelegram('searchChats', { chat_ids: [CHAT_ID] });
  bridge.answerTelegram('getChat', {
    id: CHAT_ID,
    title: 'Fair',
    last_message: { ...notice, content: { _: 'messageSupergroupChatCreate' } },
  });
  commandEnds(['onboard', 'attach'], null);
  await press(CREATE);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(commands()).toMatchObject([{ kind: 'create' }, command]);
});

it('adds only the missing people at a further try', async () => {
  commandEnds(['create', 'onboard', 'attach'], null);
  bridge.answer('td:bulkAddUsersToChats', {
    failed: 1,
    outcomes: [
      { userId: 2, status: 'succeeded' },
      { userId: 3, status: 'failed' },
    ],
  });
  for (const name of [/Ada/, /Bo/, CREATE]) await press(name);
  await screen.findByText('Some members could not be added. You can retry from chat info.');

  bridge.answer('td:bulkAddUsersToChats', { failed: 0, outcomes: [{ userId: 3, status: 'succeeded' }] });
  await press(CREATE);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(commands()).toHaveLength(1);
  expect(bridge.calls('td:bulkAddUsersToChats').map(({ userIds }) => userIds)).toEqual([[2, 3], [3]]);
});
