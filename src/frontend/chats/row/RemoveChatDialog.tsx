import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction, useFollow } from '../../foundation/kit';
import { closeChat } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import {
  type DeleteChatChoice,
  DeleteChatDialog,
  LeaveGroupView,
  runDeletePrivateChatWorkflow,
} from '../../telegram/dialogs';
import { isChatWithBot } from './chatActions';
import { chatKindOf } from './chatTraits';

interface RemoveChatDialogProps {
  chat: Td.chat;
  onClose(): void;
  /** A deletion has failed; the dialog stays open. */
  onError(message: string): void;
}

/** The question before a private chat is deleted, or a group or channel is left. */
export function RemoveChatDialog(props: RemoveChatDialogProps) {
  return chatKindOf(props.chat) === 'private' ? <DeleteChat {...props} /> : <LeaveGroupView {...props} />;
}

function DeleteChat({ chat, onClose, onError }: RemoveChatDialogProps) {
  const isBot = useFollow(String(chat.id), { read: () => isChatWithBot(chat) }).value ?? false;
  const deletion = useAsyncAction(async (choice: DeleteChatChoice) => {
    try {
      await runDeletePrivateChatWorkflow(chat, choice);
    } catch (error) {
      console.error('[ChatListItem] deleteChat error:', error);
      return onError(errorMessage(error) || 'Failed to delete chat.');
    }
    // The conversation closes here: the row, and this dialog with it, may be gone by the action's end.
    onClose();
    if (useMainChatStore.getState().mainSelectedChatId === chat.id) closeChat();
  });
  return (
    <DeleteChatDialog
      isOpen
      chatTitle={chat.title}
      isBot={isBot}
      isConfirming={deletion.busy}
      onConfirm={deletion.run}
      onClose={onClose}
    />
  );
}
