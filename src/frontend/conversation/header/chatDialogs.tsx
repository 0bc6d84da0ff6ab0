// The questions of the header's menu, joined to the requests behind them.
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { closeChat } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import { useFailureReport } from '../../telegram/content';
import { deleteChatHistoryWithOptions, invokeSetChatMessageAutoDeleteTime } from '../../telegram/data';
import {
  ClearHistoryDialog,
  type DeleteChatChoice,
  DeleteChatDialog,
  runDeletePrivateChatWorkflow,
} from '../../telegram/dialogs';

/**
 * `onClose` must unmount the question, since both dialogs are rendered with `isOpen` fixed to
 * true.
 */
interface QuestionProps {
  chat: Td.chat;
  /** The partner of a private chat is a bot. */
  isBot: boolean;
  onClose(): void;
}

export function ClearHistory({ chat, isBot, onClose }: QuestionProps) {
  const report = useFailureReport();
  // For a private chat the title doubles as the other user's name. With a bot, neither the name
  // nor deletion for both sides is offered.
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
        // The question goes away first and the deletion runs on without it, so its failure is
        // reported outside the dialog.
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

/**
 * Unlike clearing the history, this keeps its dialog open while the deletion runs: `busy` marks it
 * as confirming, success closes it, and a failure is shown in it.
 */
export function DeletePrivateChat({ chat, isBot, onClose }: QuestionProps) {
  const deletion = useAsyncAction(
    async (choice: DeleteChatChoice) => {
      // The selection is read from the store after this wait, so it is the current one, not that
      // of the last render. If chat 5 was deleted and 7 is now selected, 7 stays open; with
      // nothing selected, the fallback to `chat.id` makes the test true and the chat is closed.
      await runDeletePrivateChatWorkflow(chat, choice);
      // The user may have moved on to another chat.
      if ((useMainChatStore.getState().mainSelectedChatId ?? chat.id) === chat.id) closeChat();
    },
    {
      onSuccess: onClose,
      // The log gets the error itself, the dialog just its message.
      describeError(error) {
        logFailure('Failed to delete chat:', error);
        return errorMessage(error);
      },
    },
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
