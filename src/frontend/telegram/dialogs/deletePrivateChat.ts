import { workflow } from '../data';

export interface DeleteChatChoice {
  /** Deletes the history for the partner too. */
  revoke: boolean;
  blockBot: boolean;
}

/** Each call is a command of its own: a caller that must not delete twice guards itself. */
export async function runDeletePrivateChatWorkflow(
  chat: { id: number },
  { revoke, blockBot }: DeleteChatChoice,
): Promise<void> {
  await workflow('deletePrivateChat', { chatId: chat.id, revoke, blockBot });
}
