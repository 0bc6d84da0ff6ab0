/*
 * Tests the dialog through the page, with scripted answers in place of the main process and
 * Telegram. Before each test the dialog is opened and taken to its second step, so the tests start
 * at the choice of members. They cover three kinds of trouble: a group that was made but not fully
 * added, a creation whose answer was lost, and members who could not be added. The commands
 * counted at the end show whether a second group would have been requested.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { runResets } from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { createWorkspaceChat } from '../client';
import { press, WORKSPACE_ID } from '../testing';
import { CreateGroupChatDialog, type CreateGroupChatDialogProps } from './CreateGroupChatDialog';
import { findCreatedChat } from './findCreatedChat';

const bridge = scriptBridge();
const CHAT_ID = -1007;
/**
 * Matches a button whose name goes on after the word, but not "Creating...".
 */
const CREATE = /^Create\b/;
const destination = { organizationId: WORKSPACE_ID, subgroupId: 'crew' };
const onClose = vi.fn();
const commands = () => bridge.calls('org:chatWorkflow');
const commandEnds = (completed: string[], error: string | null) =>
  bridge.answer('org:chatWorkflow', { chatId: CHAT_ID, completed, error, upgradeFailures: [] });

let page: ReturnType<typeof renderInPage>;

/**
 * Puts the dialog into the existing page and goes to the member step. The spaces around the name
 * are deliberate: the commands are expected to carry "Fair".
 */
async function openDialog(steps: Partial<CreateGroupChatDialogProps> = {}): Promise<void> {
  page.rerender(
    <CreateGroupChatDialog
      destination={WORKSPACE_ID}
      title="Create Group Chat"
      onCreate={(title) => createWorkspaceChat({ ...destination, title })}
      onClose={onClose}
      {...steps}
    />,
  );
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: ' Fair ' } });
  await press('Next');
}

// The tests share one destination and one name, and an unfinished chat outlives its dialog, so the
// account's state is reset before the dialog opens.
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

// The completed steps decide the wording: without "onboard" the group is missing from the
// workspace, with it only from the subgroup.
it.each([
  ['workspace', ['create']],
  ['subgroup', ['create', 'onboard']],
])(
  'says that the group is not in its %s yet, and goes on when it is created again, also from another dialog',
  async (missing, completed) => {
    const answer = deferred<object>();
    bridge.answer('org:chatWorkflow', () => answer.promise);
    await press(CREATE);
    // The dialog is gone before the answer arrives, so the message has to appear without it.
    page.rerender(<p />);
    await act(async () =>
      answer.resolve({ chatId: CHAT_ID, completed, error: 'The backend is away', upgradeFailures: [] }),
    );
    await screen.findByText(new RegExp(`“Fair” was made in Telegram, but is not in the ${missing} yet`));
    await openDialog();

    commandEnds(['create', 'onboard', 'attach'], null);
    await press(CREATE);
    await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
    // The second attempt repeats the same order. Comparing with a list of two also proves that no
    // further command was sent.
    const order = { kind: 'create', title: 'Fair', ...destination };
    expect(commands()).toMatchObject([order, order]);
  },
);

// The fields override those of the group's creation message. One attempt means that the group
// found was taken, two that `onCreate` had to run again.
it.each([
  ['takes the group that was made', {}, 1],
  ['passes over an older group of that name', { date: 1 }, 2],
  ['passes over somebody else’s', { is_outgoing: false }, 2],
])('after a creation without an answer, %s', async (_case, fields, attempts) => {
  const onCreate = vi.fn(async () => ({ chatId: CHAT_ID }));
  // Only the first call fails; later ones return the chat.
  onCreate.mockRejectedValueOnce(new Error('Request aborted'));
  // Removes the dialog from the setup, so that a new one mounts at its first step with this test's
  // callbacks.
  page.rerender(<p />);
  await openDialog({ onCreate, findCreated: findCreatedChat });
  await press(CREATE);
  await screen.findByText('Failed to create group chat. Please try again.');

  // Message dates are whole seconds. Rounding up keeps the date from falling before the start of
  // the attempt, which rounding down could do within the same second.
  const notice = { date: Math.ceil(Date.now() / 1000), is_outgoing: true, ...fields };
  bridge.answerTelegram('searchChats', { chat_ids: [CHAT_ID] });
  bridge.answerTelegram('getChat', {
    id: CHAT_ID,
    title: 'Fair',
    last_message: { ...notice, content: { _: 'messageSupergroupChatCreate' } },
  });
  await press(CREATE);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(onCreate).toHaveBeenCalledTimes(attempts);
});

it('stays open while somebody is missing, says who and why, and tries only them again', async () => {
  commandEnds(['create', 'onboard', 'attach'], null);
  const failures = [
    { userId: 3, chatId: CHAT_ID, error: 'Restricted', errorCode: 'privacy_restricted' as const },
  ];
  bridge.answer('td:bulkAddUsersToChats', { failures });
  for (const name of [/Ada/, /Bo/, CREATE]) await press(name);
  await screen.findByText('Some members could not be added. You can retry from chat info.');
  // The title is spread over several elements, so its joined text is compared.
  expect(screen.getByText(/was created without/).textContent).toBe('“Fair” was created without Bo');
  screen.getByText('Their privacy settings do not allow this.');
  expect(onClose).not.toHaveBeenCalled();

  bridge.answer('td:bulkAddUsersToChats', { failures: [] });
  await press(CREATE);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  // Ada was added the first time, so only Bo is still selected for the second request.
  expect(bridge.calls('td:bulkAddUsersToChats')).toMatchObject([
    { userIds: [2, 3], chatIds: [CHAT_ID] },
    { userIds: [3], chatIds: [CHAT_ID] },
  ]);
  // The retry uses the chat that already exists.
  expect(commands()).toHaveLength(1);
  expect(screen.queryByText(/was created without/)).toBeNull();
});
