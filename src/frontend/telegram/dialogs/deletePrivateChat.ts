import { workflow } from '../data';

export interface DeleteChatChoice {
  /** Deletes the history for the partner too. */
  revoke: boolean;
  blockBot: boolean;
}

/** Calls are not deduplicated: the caller must prevent a second deletion. */
export async function runDeletePrivateChatWorkflow(
  chat: { id: number },
  { revoke, blockBot }: DeleteChatChoice,
): Promise<void> {
  await workflow('deletePrivateChat', { chatId: chat.id, revoke, blockBot });
}
