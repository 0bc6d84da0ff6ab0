/*
 * Sends the chosen people to one Telegram chat and splits the outcome into added and failed. The
 * chat's title is read first because the failure notice needs it, and if that read fails, nobody
 * has been reported as being added yet.
 */
import { useScopeGuard } from '../../foundation/kit';
import { invokeOrThrow } from '../../telegram/data';
import { AddMembersPicker, type MemberItem } from '../../telegram/pickers';
import { useChatAdditions } from '../chat-additions';
import { findWorkspacesOf, searchColleagues } from '../picking';
import type { StepProps } from './stepProps';

/** Adds people directly to a Telegram chat. */
export function ChatMembersStep({ entityId, picker, report, close }: StepProps) {
  const guard = useScopeGuard();
  const addToChat = useChatAdditions();

  async function submit(users: MemberItem[]): Promise<void> {
    // Taken before the first await, so that a dialog that has gone in the meantime is not closed
    // again at the end.
    const isOpen = guard.begin();
    const chatId = Number(entityId);
    const { title } = await invokeOrThrow('getChat', { chat_id: chatId });
    report.adding(users);
    const missing = await addToChat({
      chatId,
      users,
      titleFor: (whom) => (
        <>
          Couldn't add {whom} to <bdi>{title}</bdi>
        </>
      ),
    });
    // `missing` is keyed by the user objects themselves, so the same objects must be used for the
    // lookup.
    const added = users.filter((user) => !missing.has(user));
    // Skipped for an empty list, which would otherwise be announced as an addition of nobody.
    if (added.length > 0) report.added(added);
    for (const [user, reason] of missing) report.failed([user], new Error(reason));
    if (isOpen()) close();
  }

  return (
    <AddMembersPicker
      {...picker}
      title="Add Members"
      description="Search and select members to add to the chat"
      submitButtonLabel="Add Members"
      submittingLabel="Sending Invitations…"
      addAllRequiresSearch
      searchColleagues={async (text) => searchColleagues(await findWorkspacesOf(entityId), text)}
      onSubmit={submit}
    />
  );
}
