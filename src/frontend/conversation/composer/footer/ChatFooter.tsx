import { memo, type ReactNode, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useStore } from 'zustand';
import { composerDraftKey } from '../../../foundation/stores';
import { useEscape } from '../../../foundation/ui';
import { ComposerReplyBar, EditMessageBar, WaitingTextBar } from '../../../messages/reply';
import { effectiveSendRights, mayWrite, type SendRights } from '../../../telegram/content';
import { useQuotedMessage } from '../../../telegram/data';
import { draftOf, isBlank, isChanged, type MessageEdit, shownEdit, waitingEdit } from '../drafts';
import type { BotCommand } from '../view/botCommands';
import { ComposerContainer } from '../view/ComposerContainer';
import type { ComposerInput } from '../view/useComposerController';
import {
  BlockedNotice,
  CannotSendNotice,
  DeletedTopicNotice,
  JoinOrMuteBar,
  type ReplyKeyboard,
  ReplyKeyboardToggle,
  StartBotButton,
} from './bars';
import styles from './ChatFooter.module.css';
import { DiscardDialog, NotSentBar } from './NotSentBar';
import { useChatMembership } from './useChatMembership';

/** The bot keyboards and commands shown at the bottom. */
export interface FooterBots {
  activeReplyKeyboard: ReplyKeyboard | null;
  onReplyKeyboardButtonTap(button: Td.keyboardButton): void;
  hideReplyKeyboard(): void;
  /** Null while they are expected. */
  botCommands: readonly BotCommand[] | null;
  /** Sends a command without a bot's name. */
  onSelectBotCommand(command: BotCommand): void;
  onStart(): void;
}

export interface ChatFooterProps extends Omit<ComposerInput, 'chat'> {
  /** Without a chat, nothing is rendered. */
  chat: Td.chat | null | undefined;
  bots?: FooterBots;
  /** The open topic was deleted: its composer keeps the text, and sends nothing. */
  isTopicDeleted?: boolean;
  /** Shows "Start" instead of the composer, for a bot's chat whose history is loaded and empty. */
  showStartButton?: boolean;
}

/**
 * The bottom of the conversation: the composer, or what the user can do instead. Loads the user's permissions
 * and the drafts itself. All its state is keyed by chat and topic, so none carries over to another chat.
 */
export const ChatFooter = memo(function ChatFooter({ chat, ...props }: ChatFooterProps) {
  return (
    chat && (
      <div className={styles.footer}>
        <FooterContent {...props} key={chat.id} chat={chat} />
      </div>
    )
  );
});

function FooterContent({ bots, isTopicDeleted, showStartButton, ...input }: ChatFooterProps & ComposerInput) {
  const { chat, draftTopicThreadId } = input;
  const membership = useChatMembership(chat);
  const { memberStatus: status } = membership;
  const rights = useMemo(() => effectiveSendRights(chat, status), [chat, status]);
  const hasText = useStore(draftOf(chat, draftTopicThreadId).state, ({ content }) => !isBlank(content));
  const obstacle = isTopicDeleted ? (
    <DeletedTopicNotice hasText={hasText} />
  ) : (
    obstacleToSending(chat, membership, rights)
  );
  const canSend = obstacle === undefined;

  // Whatever happens to the user's rights, what they are writing stays in view.
  if (!canSend && !hasText && !isTopicDeleted) return obstacle;
  if (showStartButton && bots) return <StartBotButton onStart={bots.onStart} />;

  return (
    <>
      <SubjectBars chat={chat} draftTopicThreadId={draftTopicThreadId} />
      {obstacle}
      {canSend && bots?.activeReplyKeyboard && (
        <ReplyKeyboardToggle
          keyboard={bots.activeReplyKeyboard}
          onButtonTap={bots.onReplyKeyboardButtonTap}
          onHide={bots.hideReplyKeyboard}
        />
      )}
      {chat.type._ === 'chatTypePrivate' && chat.block_list?._ === 'blockListMain' ? (
        <BlockedNotice userId={chat.type.user_id} />
      ) : (
        <ComposerContainer
          {...input}
          key={composerDraftKey(chat.id, draftTopicThreadId)}
          rights={rights}
          canSend={canSend}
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

/** What is shown, if anything, where the user may not write; undefined where they may. */
function obstacleToSending(
  chat: Td.chat,
  { memberStatus, ...membership }: ReturnType<typeof useChatMembership>,
  rights: SendRights,
): ReactNode {
  const isChannel = chat.type._ === 'chatTypeSupergroup' && chat.type.is_channel;
  if (membership.canJoin) {
    const { isJoining, hasAskedToJoin, joinError, join } = membership;
    if (hasAskedToJoin) return <JoinOrMuteBar mode="requested" />;
    return (
      <JoinOrMuteBar mode="join" isChannel={isChannel} pending={isJoining} error={joinError} onJoin={join} />
    );
  }
  if (isChannel && !mayWrite(chat, memberStatus)) {
    const { isMember, isMuted, toggleMute } = membership;
    return isMember ? <JoinOrMuteBar mode="mute" isMuted={isMuted} onToggleMute={toggleMute} /> : null;
  }
  return rights.canSendBasic ? undefined : <CannotSendNotice />;
}

/** Shows which message the composer edits, which one it replies to, and the unfinished texts that wait beside it. */
function SubjectBars({ chat, draftTopicThreadId }: ComposerInput) {
  const draft = draftOf(chat, draftTopicThreadId);
  const edit = useStore(draft.state, shownEdit);
  const waiting = useStore(draft.state, waitingEdit);
  const reply = useStore(draft.state, (state) => state.reply);
  const answered = useQuotedMessage(reply && { chat_id: chat.id, id: reply.messageId });
  const [discardedId, setDiscardedId] = useState<number | null>(null);

  const endEdit = (messageId: number) => draft.dispatch({ type: 'editCancelled', messageId });
  const discardEdit = (discarded: MessageEdit) => {
    if (isChanged(discarded)) setDiscardedId(discarded.messageId);
    else endEdit(discarded.messageId);
  };
  const cancelEdit = edit && (() => discardEdit(edit));
  const cancelReply = reply && (() => draft.dispatch({ type: 'replied', reply: null }));
  useEscape(cancelEdit ?? cancelReply);
  return (
    <>
      <NotSentBar draft={draft} />
      {waiting && (
        <WaitingTextBar
          heading="Unfinished edit"
          text={waiting.content.text}
          onContinue={() => draft.dispatch({ type: 'editStarted', edit: waiting })}
          onDiscard={() => discardEdit(waiting)}
        />
      )}
      {cancelEdit && <EditMessageBar text={edit.original.text} onEditCancel={cancelEdit} />}
      {cancelReply && (
        <ComposerReplyBar
          replyMessage={answered.message}
          isMissing={answered.isMissing}
          onCancel={cancelReply}
        />
      )}
      <DiscardDialog
        heading={discardedId === null ? null : 'Discard this edit?'}
        onDiscard={() => endEdit(discardedId!)}
        onClose={() => setDiscardedId(null)}
      />
    </>
  );
}
