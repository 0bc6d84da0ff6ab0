/*
 * Leads through two steps: choosing workspace members, then choosing the subgroup's chats for
 * them. Members are loaded in two rounds, a short first page and then the complete list, so that
 * the picker has people to show early. The choices of both steps are kept here, which lets the
 * user go back and forth without losing them. The last step closes the dialog before it sends the
 * change, so the outcome reaches the caller only through the reporter.
 */
import { useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { localDbClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { useOrganizationsStore, useSelectedWorkspaceStore } from '../../foundation/stores';
import { chatFromSummary } from '../../telegram/content';
import { AddMembersPicker, ImportChatsPicker, type MemberItem } from '../../telegram/pickers';
import { changeMemberships } from '../client';
import { readChats, readMemberUsers, usersOf } from '../picking';
import type { StepProps } from './stepProps';

/**
 * Shared by the fallbacks below, so that an unloaded list keeps the same reference between
 * renders.
 */
const NONE: readonly never[] = [];
const FIRST_MEMBERS = 60;

/** The first few members, which load equally fast in a large workspace. */
async function loadFirstMembers(orgId: string): Promise<Td.user[]> {
  const { items } = await localDbClient.memberships.listEntityCursor(
    orgId,
    'organization',
    orgId,
    null,
    FIRST_MEMBERS,
  );
  return usersOf(items);
}

/** Includes members whose invitation is still pending. */
async function loadWorkspaceMembers(orgId: string): Promise<Td.user[]> {
  try {
    const rows = await localDbClient.memberships.list(orgId);
    // The `await` is needed: without it, a failure while reading the users would pass by the
    // `catch` below.
    return await readMemberUsers(
      rows.filter(
        (row) =>
          row.entityType === 'organization' &&
          row.organizationId === orgId &&
          row.status === 'active' &&
          row.invitationStatus !== 'ignored',
      ),
    );
  } catch (error) {
    logFailure('Failed to load org members:', error);
    // An empty list instead of an error ends the loading state, and the picker still has the first
    // members.
    return [];
  }
}

async function loadSubgroupChatChoices(orgId: string, subgroupId: string): Promise<Td.chat[]> {
  try {
    const rows = await localDbClient.groupChats.list(orgId, subgroupId);
    // Keeps the active chats of exactly this subgroup before their details are read.
    const chats = await readChats(
      rows.filter((row) => row.subgroupId === subgroupId && row.status === 'active'),
    );
    return chats.map((chat) => chatFromSummary(chat));
  } catch (error) {
    logFailure('Failed to load subgroup chats:', error);
    // The chats are optional, so after a failure the user can still add the people without
    // choosing one.
    return [];
  }
}

/** Adds workspace members to a subgroup: the user picks the people, then the chats that they will join. */
export function SubgroupSteps({ entityId: subgroupId, picker, report, close }: StepProps) {
  const orgId = useSelectedWorkspaceStore((state) => state.organization?.id) ?? '';
  const [step, setStep] = useState<'members' | 'chats'>('members');
  const [users, setUsers] = useState<MemberItem[]>([]);
  const [chosenChats, setChosenChats] = useState<Td.chat[]>([]);
  const first = useFollow(orgId || null, { read: () => loadFirstMembers(orgId) });
  // Waits for the first page to finish, so the long read does not compete with it.
  const all = useFollow(first.loading ? null : orgId, { read: () => loadWorkspaceMembers(orgId) });
  // The first members stay at the top when the others have loaded.
  const members = useMemo(() => [...(first.value ?? NONE), ...(all.value ?? NONE)], [first.value, all.value]);
  // Chats are read only once the second step is showing.
  const chats = useFollow(step === 'chats' ? subgroupId : null, {
    read: () => loadSubgroupChatChoices(orgId, subgroupId),
  });

  // Looks in the store at the time of the call, because the subgroup can disappear while the
  // dialog is open. If it is gone, everybody concerned is reported as failed and the caller of
  // this function has to stop.
  function findSubgroup(concerned: readonly MemberItem[]) {
    const subgroup = useOrganizationsStore.getState().subgroups.find(({ id }) => id === subgroupId);
    if (subgroup) return subgroup;
    const error = new Error(`Subgroup with id ${subgroupId} not found`);
    logFailure('Adding people to a subgroup failed:', error);
    report.failed(concerned, error);
    return null;
  }

  function submitAddMembers(chosen: MemberItem[]): false {
    // Stored before the lookup, so the selection is kept even if the subgroup is not found.
    setUsers(chosen);
    if (findSubgroup(chosen)) setStep('chats');
    // The result is false either way, since nothing has been sent yet and the chat step is still
    // to come.
    return false;
  }

  function submitSubgroupChatsStep(chosen: Td.chat[]): boolean {
    // Checked a second time, as the subgroup may have gone since the first step.
    const subgroup = findSubgroup(users);
    if (!subgroup) return false;
    report.adding(users);
    // Closing comes before the request, so the user does not wait for the workflow. The reporter
    // goes on working afterwards because it checks the stores, not the dialog.
    close();
    // `changed` holds ids as strings: with users 2 and 3 and a result of ['2'], only user 2 is
    // reported as added. The second handler covers a failed request, but not an error thrown while
    // reporting success.
    changeMemberships({
      organizationId: subgroup.organizationId,
      subgroupId,
      action: 'add',
      userIds: users.map(({ id }) => String(id)),
      chatIds: chosen.map(({ id }) => String(id)),
    }).then(
      (changed) => report.added(users.filter(({ id }) => changed.includes(String(id)))),
      () => report.failed(users, new Error('Failed to add subgroup membership')),
    );
    // Returned at once, while the request is still running.
    return true;
  }

  if (step === 'members') {
    return (
      <AddMembersPicker
        {...picker}
        title="Add Members"
        description="Select workspace members to add to this subgroup"
        submitButtonLabel="Add Members"
        stepInfo={{ label: 'Step', current: 1, total: 2 }}
        allowedUsers={members}
        isLoadingUsers={!all.value}
        initialSelectedMembers={users}
        onSubmit={submitAddMembers}
      />
    );
  }
  return (
    <ImportChatsPicker
      title="Select Chats for New Members"
      description="Choose which subgroup chats these new members should be added to. Use Add All to include every chat."
      availableLabel="Subgroup Chats"
      selectedLabel="Selected Chats"
      submitButtonLabel="Add Members"
      stepInfo={{ label: 'Step', current: 2, total: 2, suffix: '(optional)' }}
      headerSlot={picker.headerSlot}
      isSubmitDisabled={picker.isSubmitDisabled}
      allowEmptySubmit
      availableChats={chats.value ?? NONE}
      isLoading={chats.loading}
      initialSelectedChats={chosenChats}
      onBack={(chosen) => {
        // Saved before the step changes, so the same chats are selected when the user returns to
        // them.
        setChosenChats(chosen);
        setStep('members');
      }}
      onSubmit={submitSubgroupChatsStep}
    />
  );
}
