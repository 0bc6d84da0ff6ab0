import { ContextMenu } from 'radix-ui';
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import {
  CaretDown,
  ChevronRight,
  CircleCheck,
  Copy,
  Delete,
  Download,
  Edit,
  Forward,
  type IconComponent,
  ImageIcon,
  Link,
  Pin,
  Refresh,
  Reply,
  Report,
  Stop,
  Topic,
} from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { classNames, menuStyles } from '../../foundation/ui';
import { describeSendError } from '../../telegram/content';
import { messageKey, useOwnChatStatus } from '../../telegram/data';
import { failedSendingState, type ResendState, useResendMessage } from '../../telegram/sending';
import { albumCaptionMessage, chosenEmojiReactions, type RowChat, useMessageActions } from '../bubble';
import styles from './MessageContextMenu.module.css';
import { MessageReadInfoMenuEntry } from './MessageReadInfoMenuEntry';
import {
  type EntityTarget,
  type MessageAction,
  type MessageActionId,
  messageActionList,
} from './messageActionList';
import { readProperties } from './messageRequests';

const QUICK_REACTION_BAR_SIZE = 6;

const MESSAGE_ACTION_ICONS: Record<MessageActionId, IconComponent> = {
  retry: Refresh,
  reply: Reply,
  view_in_topic: Topic,
  copy_media: ImageIcon,
  copy_username: Copy,
  copy_link_url: Link,
  copy_text: Copy,
  save_as: Download,
  copy_link: Link,
  edit: Edit,
  pin: Pin,
  stop_poll: Stop,
  forward: Forward,
  select: CircleCheck,
  report: Report,
  delete: Delete,
};

interface MessageContextMenuProps {
  message: Td.message;
  chat: RowChat;
  /** The emoji offered as quick reactions. */
  reactions: readonly string[];
  entityTarget?: EntityTarget;
  /** The album that `message` represents, and the message in it that was clicked. */
  album?: { messages: readonly Td.message[]; pressed: Td.message };
  /** Called when the chosen action moves the focus to the composer, where it must stay. */
  onComposerTakesFocus: () => void;
}

function retryLabel({ isRetrying, retrySeconds }: ResendState): string {
  if (isRetrying) return 'Retrying…';
  return retrySeconds > 0 ? `Retry in ${retrySeconds}s` : 'Retry';
}

/** The items of a message's menu, mounted only while the menu is open. */
export function MessageContextMenu(props: MessageContextMenuProps) {
  const { message, chat, reactions, entityTarget, album } = props;
  const messages = album?.messages ?? [message];
  const pressed = album?.pressed ?? message;
  const handlers = useMessageActions();
  const { value: properties } = useFollow(messageKey(message), { read: () => readProperties(message) });
  const { status: ownStatus } = useOwnChatStatus(chat);
  const resend = useResendMessage(messages);

  const { isForumAllView, isBotChat } = handlers;
  const facts = { message, pressed, chat, ownStatus, properties, entityTarget, isForumAllView, isBotChat };
  const refusal = resend.retryError ?? failedSendingState(message)?.error?.message;
  const note = refusal && describeSendError({ message: refusal });
  const offersReactions = !message.sending_state && reactions.length > 0;

  /** Actions without a handler are left out of the menu. */
  const perform: Record<MessageActionId, ((message: Td.message) => void) | undefined> = {
    retry: () => resend.retry(),
    reply: handlers.onReply,
    view_in_topic: handlers.onViewInTopic,
    copy_media: () => handlers.onCopyMedia(pressed),
    copy_username: () => entityTarget?.kind === 'mention' && handlers.onCopyUsername(entityTarget.username),
    copy_link_url: () => entityTarget?.kind === 'link' && handlers.onCopyUrl(entityTarget.url),
    copy_text: handlers.onCopyText,
    save_as: () => handlers.onSaveAs(pressed),
    copy_link: () => handlers.onCopyMessageLink(pressed),
    edit:
      handlers.onEdit && (() => handlers.onEdit?.(albumCaptionMessage(messages) ?? messages[0] ?? message)),
    pin: handlers.onPin,
    stop_poll: handlers.onStopPoll,
    forward: () => handlers.onForward(messages),
    select: () => handlers.onSelect(messages),
    report: handlers.onReport,
    delete: () => handlers.onDelete(messages),
  };
  const actions = messageActionList(facts).filter(({ id, enabled }) => enabled && perform[id]);

  function renderAction({ id, label, destructive }: MessageAction) {
    const Icon = MESSAGE_ACTION_ICONS[id];
    const isRetry = id === 'retry';
    const isDisabled = isRetry && (!resend.canRetry || resend.isRetrying || resend.retrySeconds > 0);
    return (
      <ContextMenu.Item
        key={id}
        className={classNames(
          menuStyles.menuItem,
          destructive && menuStyles.menuItemDanger,
          isDisabled && menuStyles.menuItemDisabled,
        )}
        disabled={isDisabled}
        onSelect={(event) => {
          // The menu stays open to show the state of the retry.
          if (isRetry) event.preventDefault();
          if (id === 'reply' || id === 'edit') props.onComposerTakesFocus();
          perform[id]?.(message);
        }}
      >
        <span className={menuStyles.menuItemIcon}>
          <Icon size={20} />
        </span>
        {isRetry ? retryLabel(resend) : label}
        {id === 'forward' && <ChevronRight size={16} className={styles.trailing} />}
      </ContextMenu.Item>
    );
  }

  return (
    <div className={menuStyles.menuSurface}>
      {note && (
        // Screen readers skip everything in a menu that is not an item.
        <ContextMenu.Item disabled>
          <p role="note" className={styles.note}>
            {note}
          </p>
        </ContextMenu.Item>
      )}
      {offersReactions && <QuickReactions message={message} reactions={reactions} />}
      {(note || offersReactions) && <ContextMenu.Separator className={menuStyles.menuSeparator} />}
      {actions.filter(({ destructive }) => !destructive).map(renderAction)}
      {message.is_outgoing && properties && (
        <MessageReadInfoMenuEntry message={message} properties={properties} />
      )}
      {actions.filter(({ destructive }) => destructive).map(renderAction)}
    </div>
  );
}

function QuickReactions({ message, reactions }: Pick<MessageContextMenuProps, 'message' | 'reactions'>) {
  const { onReaction } = useMessageActions();
  const [isExpanded, setExpanded] = useState(false);
  const chosen = chosenEmojiReactions(message);
  const inBar = reactions.length > QUICK_REACTION_BAR_SIZE ? QUICK_REACTION_BAR_SIZE - 1 : reactions.length;

  const renderEmoji = (emoji: string) => (
    <ContextMenu.Item
      key={emoji}
      className={styles.reaction}
      data-chosen={chosen.has(emoji) || undefined}
      onSelect={() => onReaction(message, emoji)}
    >
      {emoji}
    </ContextMenu.Item>
  );

  return (
    <>
      <div className={styles.reactions}>
        {reactions.slice(0, inBar).map(renderEmoji)}
        {inBar < reactions.length && (
          <ContextMenu.Item
            className={classNames(styles.reaction, isExpanded && styles.expanded)}
            aria-label={isExpanded ? 'Show fewer reactions' : 'Show more reactions'}
            onSelect={(event) => {
              event.preventDefault();
              setExpanded(!isExpanded);
            }}
          >
            <CaretDown size={18} />
          </ContextMenu.Item>
        )}
      </div>
      {isExpanded && <div className={styles.reactions}>{reactions.slice(inBar).map(renderEmoji)}</div>}
    </>
  );
}
