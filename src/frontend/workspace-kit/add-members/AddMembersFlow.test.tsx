/*
 * Runs the whole add-members dialog against a scripted bridge, once for each kind of target. The
 * tests press the real buttons, then check both the requests that reach the bridge and the
 * callbacks that reach the caller. Answers that matter for timing are held back or emitted by
 * hand, so that a test can look at the state before and after the outcome is known.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { Organization } from '../../../shared/workspace-records';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { enterWorkspace, press, WORKSPACE_ID } from '../testing';
import { AddMembersFlow, type AddMembersFlowProps } from './AddMembersFlow';

const bridge = scriptBridge();
/**
 * Ada gets id 2, Bo 3, Cy 4 and Di 5; the expectations below refer to people by these ids.
 */
const people = ['Ada', 'Bo', 'Cy', 'Di'].map((first_name, index) => ({ id: index + 2, first_name }));

function openFlow(type: AddMembersFlowProps['type'], entityId: string) {
  const told = { onUserAdded: vi.fn(), onUserAddError: vi.fn(), onClose: vi.fn() };
  renderInPage(<AddMembersFlow type={type} entity_id={entityId} allowedUsers={people} {...told} />);
  return told;
}

beforeEach(() => enterWorkspace());

it('adds people to a chat in one paced run, and names whom Telegram has not added, and why', async () => {
  bridge.answerTelegram('getChat', { title: 'Choir' });
  const failure = { chatId: -100, errorCode: 'unknown', error: 'USER_NOT_MUTUAL_CONTACT' } as const;
  const restricted = { ...failure, errorCode: 'privacy_restricted', error: 'Restricted' } as const;
  // Held open until the request has been checked, so the outcome arrives while the dialog is still
  // waiting.
  const answer = deferred<object>();
  bridge.answer('td:bulkAddUsersToChats', () => answer.promise);
  const told = openFlow('chat', '-100');
  for (const name of [/Ada/, /Bo/, /Cy/, /Di/, /^Add Members/]) await press(name);
  expect(bridge.calls('td:bulkAddUsersToChats')).toMatchObject([{ userIds: [2, 3, 4, 5], chatIds: [-100] }]);
  // The people must go through the bulk request, not through one Telegram call each.
  expect(bridge.telegramCalls('addChatMember')).toEqual([]);

  await act(async () =>
    answer.resolve({
      failures: [
        { ...restricted, userId: 3 },
        { ...failure, userId: 4 },
        { ...restricted, userId: 5 },
      ],
    }),
  );
  expect(told.onClose).toHaveBeenCalledOnce();
  // Id 2 is absent from the failures, which is what makes Ada count as added.
  expect(told.onUserAdded.mock.calls).toEqual([['2']]);
  // Sorted because failures may be reported in another order than the people were picked.
  expect(told.onUserAddError.mock.calls.map(([id]) => id).sort()).toEqual(['3', '4', '5']);
  screen.getByText('Ada added');
  const notice = screen.getByText(/^Couldn't add/).closest('[role=status]');
  // Bo and Di failed for the same reason and share one sentence, while Cy gets another. Cy's error
  // code is 'unknown', so the explanation has to come from the error text.
  expect(notice?.textContent).toMatch(
    /^Couldn't add 3 people to ChoirTheir privacy settings.*\.Bo, DiThey have left before.*\.Cy$/,
  );
});

it('finds the members of the workspace that has the chat, though another one is selected', async () => {
  // Only 'lighthouse' lists chat -100 below; the selected workspace lists -200 instead.
  const organizations = [WORKSPACE_ID, 'lighthouse'].map((id) => ({ id }) as Organization);
  useOrganizationsStore.setState({ organizations });
  bridge.answer('db:org:groupChats:list', ({ orgId }) => [
    { organizationId: orgId, telegramChatId: orgId === 'lighthouse' ? '-100' : '-200', status: 'active' },
  ]);
  // Both names match the query 'frey', but the second person has declined the invitation and must
  // not be offered.
  bridge.answer('db:org:memberships:searchEntityCursor', {
    items: [
      { invitationStatus: 'accepted', cachedUser: { id: 9, first_name: 'Freya' } },
      { invitationStatus: 'ignored', cachedUser: { id: 10, first_name: 'Freyja' } },
    ],
  });
  bridge.answerTelegram('getContacts', { user_ids: [] });
  bridge.answer('entity:hydrateUsers', []);
  bridge.answer('td:searchTelegramEntities', { items: [] });
  renderInPage(<AddMembersFlow type="chat" entity_id="-100" />);
  fireEvent.change(screen.getByPlaceholderText('Search members'), { target: { value: 'frey' } });
  await press(/Freya/);
  await screen.findByText('Freya selected');
  expect(screen.queryByText('Freyja')).toBeNull();
  // The search must go to the workspace that owns the chat, and to no other.
  expect(bridge.calls('db:org:memberships:searchEntityCursor')).toMatchObject([
    { orgId: 'lighthouse', entityId: 'lighthouse', query: 'frey' },
  ]);
});

describe('an invitation', () => {
  async function invite() {
    const told = openFlow('organization', WORKSPACE_ID);
    await press('Invite Members');
    // A note of spaces only, which has to be sent as null.
    fireEvent.change(screen.getByLabelText(/^Invitation note/), { target: { value: '  ' } });
    await press(/Ada/);
    await press(/^Send Invitations/);
    return told;
  }

  it('keeps its people after a failure, for another try', async () => {
    bridge.fail('org:addUsersToOrg', 'The workspace is full');
    const told = await invite();
    expect((await screen.findByRole('alert')).textContent).toContain('The workspace is full');

    bridge.answer('org:addUsersToOrg', {});
    // Ada is not picked again, so this works only if the selection has survived the failure.
    await press(/^Send Invitations/);
    await waitFor(() => expect(told.onUserAdded.mock.calls).toEqual([['2']]));
    // Index 1 is the second attempt; the first one failed.
    expect(bridge.calls('org:addUsersToOrg')[1]).toEqual({
      organizationId: WORKSPACE_ID,
      targetUserTelegramIds: ['2'],
      role: 'member',
      invitationNote: null,
    });
  });

  it('closes with its workspace, and its late answer reaches nobody', async () => {
    const answer = deferred<object>();
    bridge.answer('org:addUsersToOrg', () => answer.promise);
    const told = await invite();
    expect(bridge.calls('org:addUsersToOrg')).toHaveLength(1);
    // Clearing the workspace changes the scope of the flow while the request is still running.
    act(() => useSelectedWorkspaceStore.getState().setOrganization(null));
    expect(screen.queryByRole('dialog')).toBeNull();

    await act(async () => answer.resolve({}));
    // Neither callback may run, although the request itself has succeeded.
    expect([told.onUserAdded.mock.calls, told.onUserAddError.mock.calls]).toEqual([[], []]);
  });
});

it('reports people as added to a subgroup only once their own workflow has committed', async () => {
  const member = { entityType: 'organization', organizationId: WORKSPACE_ID, status: 'active' } as const;
  bridge.answer('db:org:memberships:list', [{ ...member, telegramUserId: '2' }]);
  bridge.answer('td:getUsers', [{ userId: '2', rawJson: JSON.stringify(people[0]) }]);
  bridge.answer('db:org:groupChats:list', []);
  // The workflow starts as pending, so the start alone must not count as success.
  bridge.answer('membershipWorkflow:start', (input) => ({ input, targets: { 2: 'pending' } }));
  const told = openFlow('subgroup', 'crew');
  for (const name of [/Ada/, /^Add Members/]) await press(name);
  await screen.findByText('Select Chats for New Members');
  // The second step is submitted without a chat, hence the empty `chatIds` below.
  await press(/^Add Members/);

  const [input] = bridge.calls('membershipWorkflow:start');
  expect(input).toMatchObject({ subgroupId: 'crew', action: 'add', userIds: ['2'], chatIds: [] });
  const targets = { 2: 'confirmed' } as const;
  // Same people and a confirmed result, but another request id: this belongs to a different run
  // and must be ignored.
  bridge.emit('membershipWorkflow:changed', { input: { ...input, requestId: 'another' }, targets });
  expect(told.onUserAdded).not.toHaveBeenCalled();
  bridge.emit('membershipWorkflow:changed', { input, targets });
  await waitFor(() => expect(told.onUserAdded.mock.calls).toEqual([['2']]));
  // The listener has to be removed once the outcome is known.
  expect(bridge.isListening('membershipWorkflow:changed')).toBe(false);
});
