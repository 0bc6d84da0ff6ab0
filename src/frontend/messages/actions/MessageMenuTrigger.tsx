import { ContextMenu } from 'radix-ui';
import { type ReactNode, type Ref, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { classNames, containedEvents, MENU_EDGE_CLEARANCE_PX, menuLayerClass } from '../../foundation/ui';
import type { RowChat } from '../bubble';
import { MessageContextMenu } from './MessageContextMenu';
import styles from './MessageContextMenu.module.css';
import { type EntityTarget, entityTargetAt } from './messageActionList';
import { readQuickReactions } from './messageRequests';
import { useSelectionModeProps } from './selection';

const DEFAULT_QUICK_REACTIONS = ['👍', '❤\ufe0f', '🔥', '👎', '👏', '😢', '🤔'];

interface MessageMenuTriggerProps {
  ref: Ref<HTMLDivElement>;
  message: Td.message;
  chat: RowChat;
  /** For an album: all its messages, which are selected together, and the one that holds its caption. */
  album?: { messages: readonly Td.message[]; editTarget: Td.message };
  children: ReactNode;
}

/** The element of a row: it opens the message's menu and takes part in the selection. */
export function MessageMenuTrigger({ ref, message, chat, album, children }: MessageMenuTriggerProps) {
  const [reactions, setReactions] = useState(DEFAULT_QUICK_REACTIONS);
  const [entityTarget, setEntityTarget] = useState<EntityTarget>();
  const [isOpen, setOpen] = useState(false);
  const leavesFocus = useRef(false);
  const selectionProps = useSelectionModeProps(album?.messages ?? [message]);

  function onOpenChange(open: boolean) {
    setOpen(open);
    if (!open) return;
    leavesFocus.current = false;
    if (!album) void readQuickReactions(message).then((emoji) => emoji.length > 0 && setReactions(emoji));
  }

  return (
    <ContextMenu.Root modal={false} onOpenChange={onOpenChange}>
      <ContextMenu.Trigger
        asChild
        onContextMenu={(event) => {
          // React also brings the events of a dialog that the row has opened.
          if (!event.currentTarget.contains(event.target as Node)) event.preventDefault();
          else setEntityTarget(entityTargetAt(event.target));
        }}
      >
        <div ref={ref} data-message-id={message.id} {...selectionProps}>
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
              entityTarget={entityTarget}
              editTarget={album?.editTarget}
              selectTargets={album?.messages}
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
