import { memo, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { composerDraftKey } from '../../../foundation/stores';
import { ComposerReplyBar, EditMessageBar } from '../../../messages/reply';
import { effectiveSendRights } from '../../../telegram/content';
import type { BotCommand } from '../view/botCommands';
import { ComposerContainer } from '../view/ComposerContainer';
import type { ComposerInput } from '../view/useComposerController';
import { BlockedNotice, CannotSendNotice, JoinOrMuteBar, ReplyKeyboardToggle, StartBotButton } from './bars';
import styles from './ChatFooter.module.css';
import { useChatMembership } from './useChatMembership';

/** What the chat's bots offer at the bottom of the screen. */
export interface FooterBots {
  activeReplyKeyboard: Td.replyMarkupShowKeyboard | null;
  onReplyKeyboardButtonTap(button: Td.keyboardButton): void;
  hideReplyKeyboard(): void;
  botCommands: readonly BotCommand[];
  /** Sends a command that names no bot. */
  onSelectBotCommand(command: BotCommand): void;
  onStart(): void;
}

export interface ChatFooterProps extends Omit<ComposerInput, 'chat'> {
  /** Nothing is shown without one. */
  chat: Td.chat | null | undefined;
  bots?: FooterBots;
  /** Offers "Start" in the composer's place: a bot's chat whose history is loaded and empty. */
  showStartButton?: boolean;
}

/**
 * The bottom of the conversation: the composer, or whatever the user can do instead. It reads the user's rights and
 * keeps the drafts by itself. All its state is keyed by chat and topic, so nothing follows the user to the next.
 */
export const ChatFooter = memo(function ChatFooter({ chat, ...props }: ChatFooterProps) {
  if (!chat) return null;
  // The screen may still hold the messages of the chat before for one render.
  const ofThisChat = (message: Td.message | null) => (message?.chat_id === chat.id ? message : null);
  return (
    <div className={styles.footer}>
      <FooterContent
        {...props}
        key={chat.id}
        chat={chat}
        selectedReplyMessage={ofThisChat(props.selectedReplyMessage)}
        editingMessage={ofThisChat(props.editingMessage)}
      />
    </div>
  );
});

function FooterContent({ bots, showStartButton, ...input }: ChatFooterProps & ComposerInput) {
  const { chat, editingMessage, selectedReplyMessage } = input;
  const membership = useChatMembership(chat);
  const { statusRaw, memberStatus: status } = membership;
  const rights = useMemo(() => effectiveSendRights(chat, statusRaw), [chat, statusRaw]);
  const isChannel = chat.type._ === 'chatTypeSupergroup' && chat.type.is_channel;

  if (membership.canJoin) {
    const { isJoining, joinError, join } = membership;
    return (
      <JoinOrMuteBar mode="join" isChannel={isChannel} pending={isJoining} error={joinError} onJoin={join} />
    );
  }
  if (isChannel && !canPostInChannel(status)) {
    const { isMember, isMuted, toggleMute } = membership;
    return isMember && <JoinOrMuteBar mode="mute" isMuted={isMuted} onToggleMute={toggleMute} />;
  }
  if (!rights.canSendBasic) return <CannotSendNotice />;
  if (showStartButton && bots) return <StartBotButton onStart={bots.onStart} />;

  return (
    <>
      {editingMessage && (
        <EditMessageBar editingMessage={editingMessage} onEditCancel={() => input.setEditingMessage(null)} />
      )}
      {selectedReplyMessage && (
        <ComposerReplyBar
          replyMessage={selectedReplyMessage}
          setSelectedReplyMessage={input.setSelectedReplyMessage}
        />
      )}
      {bots?.activeReplyKeyboard && (
        <ReplyKeyboardToggle
          markup={bots.activeReplyKeyboard}
          onButtonTap={bots.onReplyKeyboardButtonTap}
          onHide={bots.hideReplyKeyboard}
        />
      )}
      {chat.type._ === 'chatTypePrivate' && chat.block_list?._ === 'blockListMain' ? (
        <BlockedNotice userId={chat.type.user_id} />
      ) : (
        <ComposerContainer
          {...input}
          key={composerDraftKey(chat.id, input.draftTopicThreadId)}
          rights={rights}
          isAdministrator={
            status?._ === 'chatMemberStatusCreator' || status?._ === 'chatMemberStatusAdministrator'
          }
          botCommands={bots?.botCommands}
          onSelectBotCommand={bots?.onSelectBotCommand}
        />
      )}
    </>
  );
}

function canPostInChannel(status: Td.ChatMemberStatus | null): boolean {
  if (status?._ === 'chatMemberStatusAdministrator') return status.rights.can_post_messages;
  return status?._ === 'chatMemberStatusCreator';
}
