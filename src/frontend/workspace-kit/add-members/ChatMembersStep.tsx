import { useScopeGuard } from '../../foundation/kit';
import { invokeOrThrow } from '../../telegram/data';
import { AddMembersPicker, type MemberItem } from '../../telegram/pickers';
import type { StepProps } from './stepProps';

/** How many earlier messages a new member of a basic group sees. */
const FORWARD_LIMIT = 100;

async function addToChat(chatId: number, userId: number): Promise<void> {
  const answer = await invokeOrThrow('addChatMember', {
    chat_id: chatId,
    user_id: userId,
    forward_limit: FORWARD_LIMIT,
  });
  // Telegram reports a refusal for privacy reasons in a successful response.
  if (answer.failed_to_add_members?.length)
    throw new Error("This person's privacy settings do not allow adding them.");
}

/** Adds people directly to a Telegram chat, with one request and one result per person. */
export function ChatMembersStep({ entityId, picker, report, close }: StepProps) {
  const guard = useScopeGuard();

  async function submit(users: MemberItem[]): Promise<void> {
    const isOpen = guard.begin();
    report.adding(users);
    await Promise.all(
      users.map((user) =>
        addToChat(Number(entityId), user.id).then(
          () => report.added([user]),
          (error: unknown) => report.failed([user], error),
        ),
      ),
    );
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
      onSubmit={submit}
    />
  );
}
