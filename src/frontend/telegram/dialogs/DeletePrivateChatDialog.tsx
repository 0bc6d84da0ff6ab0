/*
 * Connects the dialog's answer to the workflow that deletes a private chat. The choice goes to
 * deletion.run, whose busy and error states flow back into the dialog.
 */
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { closeChat } from '../../foundation/routes';
import { isStoredBot } from '../data';
import { DeleteChatDialog } from './DeleteChatDialog';
import { type DeleteChatChoice, runDeletePrivateChatWorkflow } from './deletePrivateChat';
import { useTelegramAction } from './useTelegramAction';

/** Asks before a private chat is deleted, and closes the chat if it is open. */
export function DeletePrivateChatDialog({ chat, onClose }: { chat: Td.chat; onClose(): void }) {
  const userId = chat.type._ === 'chatTypePrivate' ? chat.type.user_id : null;
  // Until a value has been read, the user counts as no bot, so the checkbox can change its meaning
  // while the dialog is open.
  const { value: isBot = false } = useFollow(userId, { read: () => isStoredBot(Number(userId)) });
  const deletion = useTelegramAction(
    async (choice: DeleteChatChoice) => {
      // If this throws, closeChat is not reached and the chat stays open.
      await runDeletePrivateChatWorkflow(chat, choice);
      closeChat(chat.id);
    },
    { failed: "Couldn't delete the chat", onSuccess: onClose },
  );
  return (
    <DeleteChatDialog
      isOpen
      chatTitle={chat.title}
      isBot={isBot}
      isConfirming={deletion.busy}
      error={deletion.error}
      onConfirm={deletion.run}
      onClose={onClose}
    />
  );
}
