// The questions of the header's menu, joined to the requests behind them.
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../shared/error-text';
import { useAsyncAction, useFollow } from '../../foundation/kit';
import { logFailure } from '../../foundation/observability';
import { closeChat } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import {
  deleteChatHistoryWithOptions,
  invokeSetChatMessageAutoDeleteTime,
  invokeTransferChatOwnership,
  isChannelChat,
  leaveGroup,
  readIsOwner,
  readOtherMembers,
} from '../../telegram/data';
import {
  ClearHistoryDialog,
  type DeleteChatChoice,
  DeleteChatDialog,
  LeaveGroupView,
  runDeletePrivateChatWorkflow,
} from '../../telegram/dialogs';
import { useDetachedRequest } from './failures';

interface QuestionProps {
  chat: Td.chat;
  /** The partner of a private chat is a bot. */
  isBot: boolean;
  onClose(): void;
}

export function ClearHistory({ chat, isBot, onClose }: QuestionProps) {
  const detach = useDetachedRequest();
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
        onClose();
        detach(
          'Failed to clear chat history:',
          deleteChatHistoryWithOptions(chat.id, { remove_from_chat_list: false, revoke }),
        );
      }}
      onSetAutoDeleteTime={(seconds) =>
        detach('Failed to set auto-delete time:', invokeSetChatMessageAutoDeleteTime(chat.id, seconds))
      }
    />
  );
}

/** A request after which the chat is gone: the conversation closes, unless the user has moved on to another. */
function useChatRemoval<Args extends unknown[]>(
  { chat, onClose }: QuestionProps,
  failureEvent: string,
  remove: (...args: Args) => Promise<void>,
) {
  return useAsyncAction(
    async (...args: Args) => {
      await remove(...args);
      if ((useMainChatStore.getState().mainSelectedChatId ?? chat.id) === chat.id) closeChat();
    },
    {
      onSuccess: onClose,
      describeError(error) {
        logFailure(failureEvent, error);
        return errorMessage(error);
      },
    },
  );
}

export function DeletePrivateChat(props: QuestionProps) {
  const { chat, isBot, onClose } = props;
  const deletion = useChatRemoval(props, 'Failed to delete chat:', (choice: DeleteChatChoice) =>
    runDeletePrivateChatWorkflow(chat, choice),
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

export function LeaveChat(props: QuestionProps) {
  const { chat, onClose } = props;
  const { value: isOwner = false } = useFollow(chat.id, {
    read: () => readIsOwner(chat).catch(logPreparationFailure),
  });
  const { value: members = [] } = useFollow(isOwner ? chat.id : null, {
    read: () => readOtherMembers(chat).catch(logPreparationFailure),
  });
  const leaving = useChatRemoval(props, 'Failed to leave group:', () => leaveGroup(chat.id));

  return (
    <LeaveGroupView
      groupName={chat.title}
      isOwner={isOwner}
      isChannel={isChannelChat(chat)}
      canTransfer={chat.type._ === 'chatTypeSupergroup'}
      members={members}
      isLeaving={leaving.busy}
      error={leaving.error}
      onTransferOwnership={async (userId, password) => {
        await invokeTransferChatOwnership(chat.id, userId, password);
        return undefined;
      }}
      onConfirm={() => leaving.run()}
      onBack={onClose}
    />
  );
}

function logPreparationFailure(error: unknown): undefined {
  logFailure('[ChatAreaTopRibbon] openLeaveConfirm error:', error);
}
