/*
 * Shows the context menu of a message or album. `MessageContextMenu` gathers the facts the entries
 * depend on and holds the menu back until they are known or a short wait is over. `Entries` then
 * turns them into actions, keeps only those that are enabled and have a handler, and draws them
 * around the read info. Much is fixed at the moment of opening, so that rows don't move or change
 * meaning under the pointer, while handlers mostly receive the current message.
 */
import { ContextMenu } from 'radix-ui';
import { type RefObject, useEffect, useState } from 'react';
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
import {
  classNames,
  containedEvents,
  MENU_EDGE_CLEARANCE_PX,
  menuLayerClass,
  menuStyles,
  returnFocusOnClose,
  useSteadyEntries,
} from '../../foundation/ui';
import { describeSendError } from '../../telegram/content';
import { messageKey, useOwnChatStatus } from '../../telegram/data';
import { failedSendingState, type ResendState, useResendMessage } from '../../telegram/sending';
import { chosenEmojiReactions, leadingPart, type RowChat, useMessageActions } from '../bubble';
import styles from './MessageContextMenu.module.css';
import { MessageReadInfoMenuEntry } from './MessageReadInfoMenuEntry';
import {
  type EntityTarget,
  type MessageAction,
  type MessageActionId,
  messageActionList,
} from './messageActionList';
import { readProperties } from './messageRequests';
import { beginAtFirstAction, moveByMenuRows } from './reactionKeys';
import { type MessageReadInfo, useMessageReadInfo } from './readInfo';

/**
 * Counts the button that expands the bar, not only the emoji.
 */
const QUICK_REACTION_BAR_SIZE = 6;

/**
 * Typed as a full record, so a new action id doesn't compile until it has an icon.
 */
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

/** How long a menu waits for what it shows before it opens with what is known. */
const MAX_WAIT_MS = 150;

interface MessageContextMenuProps {
  message: Td.message;
  chat: RowChat;
  /** Reads the emoji offered as quick reactions, or returns the last ones if that fails. */
  readReactions(): Promise<readonly string[]>;
  /** The last known quick reactions. */
  lastReactions: readonly string[];
  entityTarget?: EntityTarget;
  /** The album that `message` represents, and the message in it that was clicked. */
  album?: { messages: readonly Td.message[]; pressed: Td.message };
  /** Whether choosing "Select" takes the message out of the selection. */
  isSelected: boolean;
  /** Whether the focus must stay where the chosen action has put it. */
  leavesFocus: RefObject<boolean>;
}

/**
 * A running retry comes before the countdown; with 5 seconds left the label is "Retry in 5s".
 */
function retryLabel({ isRetrying, retrySeconds }: ResendState): string {
  if (isRetrying) return 'Retrying…';
  return retrySeconds > 0 ? `Retry in ${retrySeconds}s` : 'Retry';
}

/** A message's menu, mounted only while it is open. Its entries stay in place, whatever happens to the message. */
export function MessageContextMenu(props: MessageContextMenuProps) {
  // State without a setter keeps the first message for as long as the menu is mounted, so the keys
  // and reads below don't start over when the message is updated.
  const [opened] = useState(props.message);
  const key = messageKey(opened);
  const properties = useFollow(key, { read: () => readProperties(opened) });
  // An album has no key here, as it is offered no quick reactions.
  const reactions = useFollow(props.album ? null : key, { read: props.readReactions });
  const ownStatus = useOwnChatStatus(props.chat);
  const readInfo = useMessageReadInfo(opened.chat_id, opened.id, {
    enabled: opened.is_outgoing,
    canGetViewers: properties.value?.can_get_viewers ?? false,
    canGetReadDate: properties.value?.can_get_read_date ?? false,
  });
  // Read info can't be settled before the properties, which say whether viewers and read date may
  // be asked for. Until they arrive both flags are false, so waiting on `readInfo.loading` alone
  // could open the menu too early.
  const isReadInfoPending = opened.is_outgoing && (properties.loading || readInfo.loading);
  const isShown = useOnceReady(
    !(properties.loading || reactions.loading || ownStatus.loading || isReadInfoPending),
  );
  if (!isShown) return null;

  return (
    <ContextMenu.Portal>
      <ContextMenu.Content
        className={classNames(menuLayerClass, styles.menu)}
        collisionPadding={MENU_EDGE_CLEARANCE_PX}
        data-basic-menu-content="true"
        aria-label="Message actions"
        onCloseAutoFocus={(event) =>
          props.leavesFocus.current ? event.preventDefault() : returnFocusOnClose(event)
        }
        {...containedEvents}
        onKeyDownCapture={(event) => {
          // This prop replaces the handler of the same name from the spread above, so that one has
          // to be called by hand. If it stops the event, the key doesn't move between rows either.
          containedEvents.onKeyDownCapture(event);
          if (!event.isPropagationStopped()) moveByMenuRows(event);
        }}
        onFocus={beginAtFirstAction}
      >
        <Entries
          {...props}
          opened={opened}
          reactions={props.album ? [] : (reactions.value ?? props.lastReactions)}
          properties={properties.value}
          ownStatus={ownStatus.status}
          readInfo={{ ...readInfo, loading: isReadInfoPending }}
        />
      </ContextMenu.Content>
    </ContextMenu.Portal>
  );
}

/** Returns true for good once everything is ready, or has taken too long. */
function useOnceReady(isReady: boolean): boolean {
  // Starts as true if nothing has to be loaded, so the menu then opens in its first render.
  const [isShown, setShown] = useState(isReady);
  useEffect(() => {
    const timer = setTimeout(() => setShown(true), MAX_WAIT_MS);
    return () => clearTimeout(timer);
  }, []);
  // Set during the render, so that a later return to loading can't hide the open menu. The result
  // below already counts `isReady` in this same pass.
  if (isReady && !isShown) setShown(true);
  return isShown || isReady;
}

interface EntriesProps extends MessageContextMenuProps {
  /** The message as it was when the menu opened: "Pin" must not turn into "Unpin" when a colleague pins it. */
  opened: Td.message;
  reactions: readonly string[];
  properties: Td.messageProperties | undefined;
  ownStatus: Td.ChatMemberStatus | null;
  readInfo: MessageReadInfo;
}

function Entries({
  message,
  opened,
  chat,
  entityTarget,
  album,
  isSelected,
  leavesFocus,
  ...facts
}: EntriesProps) {
  // Without an album, both the list and the pressed message come down to the one message, so the
  // handlers below need no separate case.
  const messages = album?.messages ?? [message];
  const pressed = album?.pressed ?? message;
  const handlers = useMessageActions();
  const resend = useResendMessage(messages);
  // Kept from the first render: if the menu opened after the wait with the last known reactions, a
  // late answer must not swap the emoji under the pointer.
  const [reactions] = useState(facts.reactions);
  // The error of a retry made from this menu takes precedence over the failure stored with the
  // message.
  const refusal = resend.retryError ?? failedSendingState(message)?.error?.message;
  const note = refusal && describeSendError({ message: refusal });
  // A message that was still being sent, or had failed, when the menu opened offers no reactions,
  // even if it is sent meanwhile.
  const offersReactions = !opened.sending_state && reactions.length > 0;

  // For a pinned album, the part that carries the pin; otherwise the leading part. It is chosen
  // once, so a pin change while the menu is open doesn't move the action to another part.
  const [pinnedPart] = useState(
    () => messages.find((part) => opened.is_pinned && part.is_pinned) ?? leadingPart(messages),
  );

  /** Actions without a handler are left out of the menu. */
  const perform: Record<MessageActionId, ((message: Td.message) => void) | undefined> = {
    // In an album, copying media, saving and linking act on the part that was clicked, editing on
    // the leading part, and forwarding, selecting and deleting on all parts. Handlers listed
    // without a wrapper receive `message`.
    retry: () => resend.retry(),
    reply: handlers.onReply,
    view_in_topic: handlers.onViewInTopic,
    copy_media: () => handlers.onCopyMedia(pressed),
    // The check of `kind` narrows the target to the variant that has a user name; for any other
    // target nothing happens.
    copy_username: () => entityTarget?.kind === 'mention' && handlers.onCopyUsername(entityTarget.username),
    copy_link_url: () => entityTarget?.kind === 'link' && handlers.onCopyUrl(entityTarget.url),
    copy_text: handlers.onCopyText,
    save_as: () => handlers.onSaveAs(pressed),
    copy_link: () => handlers.onCopyMessageLink(pressed),
    edit: handlers.onEdit && (() => handlers.onEdit?.(leadingPart(messages))),
    // Passes the pin state from the opening, so the handler acts on the state the label was made
    // from.
    pin: () => handlers.onPin({ ...pinnedPart, is_pinned: opened.is_pinned }),
    stop_poll: handlers.onStopPoll,
    forward: () => handlers.onForward(messages),
    select: () => handlers.onSelect(messages),
    report: handlers.onReport,
    delete: () => handlers.onDelete(messages),
  };
  const { isForumAllView, isBotChat } = handlers;
  // Built from `opened`, not `message`, so an update can't change which actions apply. The filter
  // on `perform` drops those whose optional handler is undefined.
  const offered = messageActionList({
    ...facts,
    message: opened,
    pressed,
    chat,
    entityTarget,
    isForumAllView,
    isBotChat,
  }).filter(({ id, enabled }) => enabled && perform[id]);
  const actions = useSteadyEntries<MessageAction>(offered, ({ id }) => id);

  function renderAction({ id, label, destructive, disabled }: MessageAction) {
    const Icon = MESSAGE_ACTION_ICONS[id];
    const isRetry = id === 'retry';
    // Retry has further reasons to be disabled: it isn't possible, it is running, or its waiting
    // time isn't over.
    const isDisabled =
      disabled || (isRetry && (!resend.canRetry || resend.isRetrying || resend.retrySeconds > 0));
    return (
      <ContextMenu.Item
        key={id}
        className={classNames(
          menuStyles.menuItem,
          destructive && menuStyles.menuItemDanger,
          isDisabled && menuStyles.menuItemDisabled,
        )}
        disabled={isDisabled}
        aria-description={
          id === 'select' && isSelected ? 'Selected already, removes the selection' : undefined
        }
        onSelect={(event) => {
          // The menu stays open to show the state of the retry.
          if (isRetry) event.preventDefault();
          // Set before the action runs. The menu reads it when it closes and then doesn't return
          // the focus, which would otherwise be taken from where replying or editing has put it.
          if (id === 'reply' || id === 'edit') leavesFocus.current = true;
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

  // Destructive actions are drawn in a second pass, so they come last, below the read info,
  // whatever their place in the list.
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
      {offersReactions && <QuickReactions message={opened} reactions={reactions} />}
      {(note || offersReactions) && <ContextMenu.Separator className={menuStyles.menuSeparator} />}
      {actions.filter(({ destructive }) => !destructive).map(renderAction)}
      <MessageReadInfoMenuEntry
        info={facts.readInfo}
        hasViewers={facts.properties?.can_get_viewers === true}
      />
      {actions.filter(({ destructive }) => destructive).map(renderAction)}
    </div>
  );
}

function QuickReactions({ message, reactions }: { message: Td.message; reactions: readonly string[] }) {
  const { onReaction } = useMessageActions();
  const [isExpanded, setExpanded] = useState(false);
  // Read from the message as it was at opening, so the marks don't change while the menu is open.
  const chosen = chosenEmojiReactions(message);
  // If not all emoji fit, one place goes to the expand button: 6 emoji fill the bar without it,
  // while 7 give 5 in the bar and 2 in the second row.
  const inBar = reactions.length > QUICK_REACTION_BAR_SIZE ? QUICK_REACTION_BAR_SIZE - 1 : reactions.length;

  // `|| undefined` leaves the attribute out for an emoji that isn't chosen, instead of writing
  // "false".
  const renderEmoji = (emoji: string) => (
    <ContextMenu.Item
      key={emoji}
      className={styles.reaction}
      data-chosen={chosen.has(emoji) || undefined}
      aria-description={chosen.has(emoji) ? 'Your reaction' : undefined}
      onSelect={() => onReaction(message, emoji)}
    >
      {emoji}
    </ContextMenu.Item>
  );

  return (
    <>
      <div className={styles.reactions} data-reactions>
        {reactions.slice(0, inBar).map(renderEmoji)}
        {inBar < reactions.length && (
          <ContextMenu.Item
            className={classNames(styles.reaction, isExpanded && styles.expanded)}
            aria-label={isExpanded ? 'Show fewer reactions' : 'Show more reactions'}
            onSelect={(event) => {
              // Choosing an item closes the menu by default; this one only folds the second row
              // out or in.
              event.preventDefault();
              setExpanded(!isExpanded);
            }}
          >
            <CaretDown size={18} />
          </ContextMenu.Item>
        )}
      </div>
      {isExpanded && (
        <div className={styles.reactions} data-reactions>
          {reactions.slice(inBar).map(renderEmoji)}
        </div>
      )}
    </>
  );
}
