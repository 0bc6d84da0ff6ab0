/*
 * Lets the user pick people and write a note, then invites them all with a single request. The
 * current members are read first, so that the picker can tell who belongs to the workspace
 * already; until then it offers nobody. A submission checks the permission again, reports the
 * people as being added, and ends either with a success report or with a failure report and a
 * thrown error.
 */
import { useMemo, useState } from 'react';
import { localDbClient } from '../../foundation/clients';
import { useFollow, useScopeGuard } from '../../foundation/kit';
import { getWorkspaceSnapshot, useSelectedWorkspaceStore } from '../../foundation/stores';
import { TextArea } from '../../foundation/ui';
import { AddMembersPicker, type MemberItem } from '../../telegram/pickers';
import { inviteUsersToOrganization } from '../client';
import type { StepProps } from './stepProps';

const MAX_NOTE_LENGTH = 280;
/**
 * One shared array, so the picker gets the same reference on each render while loading.
 */
const NOBODY: readonly never[] = [];

/** Everybody in the workspace except those who have declined, who can be invited again. */
async function readMemberIds(orgId: string): Promise<string[]> {
  const memberships = await localDbClient.memberships.list(orgId);
  return memberships
    .filter(
      ({ entityType, status, invitationStatus }) =>
        entityType === 'organization' && status === 'active' && invitationStatus !== 'ignored',
    )
    .map(({ telegramUserId }) => telegramUserId);
}

/** Invites people to a workspace. If `submit` throws, the picker shows the error and keeps the selection. */
export function InvitationStep({ entityId, picker, report, close }: StepProps) {
  const [note, setNote] = useState('');
  const guard = useScopeGuard();
  const { value: memberIds, loading } = useFollow(entityId, { read: () => readMemberIds(entityId) });
  // Narrows the caller's list to people who are still members. Someone who has declined is missing
  // from `memberIds` and so drops out here, which makes a new invitation possible. While the ids
  // are unknown, the caller's list is kept whole.
  const existingMembers = useMemo(() => {
    const belonging = memberIds && new Set(memberIds);
    return picker.existingMembers?.filter(({ id }) => belonging?.has(String(id)) ?? true);
  }, [picker.existingMembers, memberIds]);

  async function submit(users: MemberItem[]): Promise<void> {
    // Read from the stores at the moment of submitting, since the role can change while the dialog
    // is open. A role check in progress blocks the invitation too. This runs before
    // `report.adding`, so the caller hears nothing of a refused attempt.
    if (
      !getWorkspaceSnapshot(entityId)?.capabilities.canInviteMembers ||
      useSelectedWorkspaceStore.getState().roleChecking
    ) {
      throw new Error('Your permissions changed. Close this dialog and try again.');
    }
    const isOpen = guard.begin();
    report.adding(users);
    try {
      await inviteUsersToOrganization({
        organization_id: entityId,
        telegram_user_ids: users.map(({ id }) => String(id)),
        role: 'member',
        invitationNote: note.trim() || null,
      });
    } catch (error) {
      // The caller gets the original error; the picker gets the one thrown below, which has a
      // general text if the original is not an `Error` or has no message.
      report.failed(users, error);
      throw error instanceof Error && error.message
        ? error
        : new Error('Could not send invitations. Please try again.');
    }
    report.added(users);
    if (isOpen()) close();
  }

  return (
    <AddMembersPicker
      {...picker}
      existingMembers={existingMembers}
      existingMemberIds={memberIds}
      // Nobody is selectable until the current members are known.
      allowedUsers={loading ? NOBODY : picker.allowedUsers}
      isLoadingUsers={loading}
      title="Invite Members"
      description="Search and select people to invite to your workspace"
      submitButtonLabel="Send Invitations"
      submittingLabel="Sending Invitations…"
      addAllRequiresSearch
      headerSlot={
        <>
          {picker.headerSlot}
          <TextArea
            label="Invitation note (optional)"
            placeholder="Add a short note for the people you’re inviting"
            fullWidth
            rows={2}
            maxLength={MAX_NOTE_LENGTH}
            counter={`${note.length}/${MAX_NOTE_LENGTH}`}
            value={note}
            onChange={({ target }) => setNote(target.value)}
          />
        </>
      }
      onSubmit={submit}
    />
  );
}
