/*
 * Runs the wizard for a subgroup with one workspace chat and a scripted bridge. One case checks
 * that a member without the right to add people finishes in a single step; the other checks that
 * an owner goes through both steps and sees which chat failed.
 */
import { screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import type { ChatSummary } from '../../../shared/telegram-records';
import type { GroupChat } from '../../../shared/workspace-records';
import { useOrganizationsStore } from '../../foundation/stores';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { enterWorkspace, press, WORKSPACE_ID } from '../testing';
import { ChatOnboardingWizard } from './ChatOnboardingWizard';

const bridge = scriptBridge();
/**
 * The chat is in the workspace but in no subgroup, so attaching it needs no confirmation of a
 * move.
 */
const choir = { telegramChatId: '-7', organizationId: WORKSPACE_ID, subgroupId: null, status: 'active' };

function openWizard(role: 'owner' | 'member') {
  enterWorkspace(role);
  useOrganizationsStore.setState({ groupChats: [choir as GroupChat] });
  bridge.answer('td:getChatSummaries', { items: [{ chatId: '-7', title: 'Choir' } as ChatSummary] });
  // The second step then has nobody to offer, which must not stop the submission.
  bridge.answer('db:org:memberships:subgroupMembers', []);
  const onSubmitSucceeded = vi.fn();
  renderInPage(
    <ChatOnboardingWizard
      organization_id={WORKSPACE_ID}
      subgroup={{ id: 'crew' }}
      onSubmitSucceeded={onSubmitSucceeded}
      onClose={vi.fn()}
    />,
  );
  return onSubmitSucceeded;
}

it('asks whom to add to the chats only those who may add members', async () => {
  bridge.answer('org:chatWorkflow', { upgradeFailures: [], error: null, completed: ['attach'] });
  const onSubmitSucceeded = openWizard('member');
  await press(/Choir/);
  await press('Add Chats');
  await waitFor(() => expect(onSubmitSucceeded).toHaveBeenCalledOnce());
  // No member step was shown, so the request names no users.
  expect(bridge.calls('org:chatWorkflow')).toMatchObject([{ kind: 'attach', chatIds: ['-7'], userIds: [] }]);
});

it('names the chats that could not be added', async () => {
  bridge.answer('org:chatWorkflow', { upgradeFailures: [{ chatId: '-7', error: 'Refused.' }], error: null });
  openWizard('owner');
  await press(/Choir/);
  await press('Next: Select Members');
  await press('Add Chats and Members');
  // The answer holds only the id, so the title has to come from the chosen chats.
  await screen.findByText('1 chat could not be added. “Choir”: Refused.');
});
