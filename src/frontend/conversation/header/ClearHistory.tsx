/*
 * Connects the dialog for clearing a chat's history to the requests behind it. Confirming closes
 * the dialog and deletes the messages, while setting the auto-delete time leaves it open. Failures
 * of both requests go to the shared failure report.
 */
import type * as Td from 'tdlib-types';
import { useFailureReport } from '../../telegram/content';
import { deleteChatHistoryWithOptions, invokeSetChatMessageAutoDeleteTime } from '../../telegram/data';
import { ClearHistoryDialog } from '../../telegram/dialogs';

interface ClearHistoryProps {
  chat: Td.chat;
  /** Whether the other user of the private chat is a bot. */
  isBot: boolean;
  onClose(): void;
}

/** Asks for confirmation before the chat's messages are deleted. */
export function ClearHistory({ chat, isBot, onClose }: ClearHistoryProps) {
  const report = useFailureReport();
  // Decides who can be included in the deletion: a private chat with a person offers it for both
  // sides, one with a bot does not, and a group follows its own flag.
  const isPrivate = chat.type._ === 'chatTypePrivate';
  return (
    <ClearHistoryDialog
      isOpen
      chatTitle={chat.title}
      canBeDeletedForAllUsers={!isBot && (isPrivate || chat.can_be_deleted_for_all_users === true)}
      otherUserName={isPrivate && !isBot ? chat.title : undefined}
      messageAutoDeleteTime={chat.message_auto_delete_time ?? 0}
      onClose={onClose}
      onConfirm={(revoke) => {
        // Closed before the request has finished, so a failure cannot be shown inside the dialog.
        // The chat itself stays in the list.
        onClose();
        deleteChatHistoryWithOptions(chat.id, { remove_from_chat_list: false, revoke }).catch(
          report('Failed to clear chat history:', "Couldn't clear the history"),
        );
      }}
      onSetAutoDeleteTime={(seconds) =>
        invokeSetChatMessageAutoDeleteTime(chat.id, seconds).catch(
          report('Failed to set auto-delete time:', "Couldn't change the auto-delete timer"),
        )
      }
    />
  );
}
