import { ContextMenu } from 'radix-ui';
import { type ReactNode, type Ref, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { classNames, containedEvents, MENU_EDGE_CLEARANCE_PX, menuLayerClass } from '../../foundation/ui';
import { albumPartAt, type RowChat } from '../bubble';
import { MessageContextMenu } from './MessageContextMenu';
import styles from './MessageContextMenu.module.css';
import { entityTargetAt } from './messageActionList';
import { readQuickReactions } from './messageRequests';
import { useSelectionModeProps } from './selection';

/** Offered until Telegram has reported which reactions the chat allows. */
const DEFAULT_QUICK_REACTIONS = ['👍', '❤', '🔥', '👎', '👏', '😢', '🤔'];

interface MessageMenuTriggerProps {
  ref: Ref<HTMLDivElement>;
  message: Td.message;
  chat: RowChat;
  /** The messages of the album that `message` represents. */
  album?: readonly Td.message[];
  children: ReactNode;
}

/** The element of a row: it opens the message's menu and makes the row selectable. */
export function MessageMenuTrigger({ ref, message, chat, album, children }: MessageMenuTriggerProps) {
  const [reactions, setReactions] = useState(DEFAULT_QUICK_REACTIONS);
  const [target, setTarget] = useState<EventTarget | null>(null);
  const [isOpen, setOpen] = useState(false);
  const leavesFocus = useRef(false);
  const selectionProps = useSelectionModeProps(album ?? [message]);

  function onOpenChange(open: boolean) {
    setOpen(open);
    if (!open) return;
    leavesFocus.current = false;
    if (!album) void readQuickReactions(message).then((emoji) => emoji && setReactions(emoji));
  }

  return (
    <ContextMenu.Root modal={false} onOpenChange={onOpenChange}>
      <ContextMenu.Trigger
        asChild
        onContextMenu={(event) => {
          // React also bubbles the events of dialogs that the row has opened.
          if (!event.currentTarget.contains(event.target as Node)) event.preventDefault();
          setTarget(event.target);
        }}
      >
        <div ref={ref} data-message-id={message.id} tabIndex={-1} {...selectionProps}>
          {children}
        </div>
      </ContextMenu.Trigger>
      {isOpen && (
        <ContextMenu.Portal>
          <ContextMenu.Content
            className={classNames(menuLayerClass, styles.menu)}
            collisionPadding={MENU_EDGE_CLEARANCE_PX}
            data-basic-menu-content="true"
            onCloseAutoFocus={(event) => leavesFocus.current && event.preventDefault()}
            {...containedEvents}
          >
            <MessageContextMenu
              message={message}
              chat={chat}
              reactions={album ? [] : reactions}
              entityTarget={entityTargetAt(target)}
              album={album && { messages: album, pressed: albumPartAt(target, album) }}
              onComposerTakesFocus={() => {
                leavesFocus.current = true;
              }}
            />
          </ContextMenu.Content>
        </ContextMenu.Portal>
      )}
    </ContextMenu.Root>
  );
}
