import { ContextMenu } from 'radix-ui';
import { type ReactNode, type Ref, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { SpokenText } from '../../foundation/ui';
import { DEFAULT_QUICK_REACTIONS } from '../../telegram/content';
import { albumPartAt, type RowChat } from '../bubble';
import { MessageContextMenu } from './MessageContextMenu';
import { entityTargetAt } from './messageActionList';
import { readQuickReactions } from './messageRequests';
import { useSelectionModeProps } from './selection';

interface MessageMenuTriggerProps {
  ref: Ref<HTMLDivElement>;
  message: Td.message;
  chat: RowChat;
  /** The messages of the album that `message` represents. */
  album?: readonly Td.message[];
  /** Whether Tab reaches the message itself, not only the controls in it. */
  isTabStop?: boolean;
  children: ReactNode;
}

/** The element of a row: it opens the message's menu and makes the row selectable. */
export function MessageMenuTrigger({
  ref,
  message,
  chat,
  album,
  isTabStop,
  children,
}: MessageMenuTriggerProps) {
  const reactions = useRef<readonly string[]>(DEFAULT_QUICK_REACTIONS);
  const [target, setTarget] = useState<EventTarget | null>(null);
  const [isOpen, setOpen] = useState(false);
  const leavesFocus = useRef(false);
  const selectionProps = useSelectionModeProps(album ?? [message]);

  function onOpenChange(open: boolean) {
    setOpen(open);
    // Closing comes after the choice that has set it.
    if (open) leavesFocus.current = false;
  }

  async function readReactions() {
    reactions.current = (await readQuickReactions(message)) ?? reactions.current;
    return reactions.current;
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
        <div ref={ref} data-message-id={message.id} tabIndex={isTabStop ? 0 : -1} {...selectionProps}>
          {selectionProps['data-selected'] && <SpokenText>Selected</SpokenText>}
          {children}
        </div>
      </ContextMenu.Trigger>
      {isOpen && (
        <MessageContextMenu
          message={message}
          chat={chat}
          readReactions={readReactions}
          lastReactions={reactions.current}
          entityTarget={entityTargetAt(target)}
          album={album && { messages: album, pressed: albumPartAt(target, album) }}
          isSelected={selectionProps['data-selected'] === true}
          leavesFocus={leavesFocus}
        />
      )}
    </ContextMenu.Root>
  );
}
