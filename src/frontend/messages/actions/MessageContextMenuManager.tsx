import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useLatest } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { copyMessageText } from '../../telegram/content';
import { invokeGetMessageLink } from '../../telegram/data';
import { useGeneralPrefs } from '../../telegram/preferences';
import {
  chosenEmojiReactions,
  type MessageActionHandlers,
  MessageActionsContext,
  toggleReaction,
} from '../bubble';
import { ActionDialogs } from './ActionDialogs';
import { ActionsController } from './actionsController';
import { MessageSelectionContext } from './selection';

interface MessageContextMenuManagerProps {
  /** Omit it where replying is not possible, and the next one where editing is not possible. */
  setSelectedReplyMessage?: (message: Td.message) => void;
  setEditingMessage?: (message: Td.message) => void;
  /** Whether this is a forum's view of all topics together. */
  isForumAllView?: boolean;
  isBotChat?: boolean;
  onViewInTopic?: (message: Td.message) => void;
  /** Called when the user has deleted the selected messages, and with them the toolbar that had the focus. */
  onSelectionDeleted?: () => void;
  /** A change ends the selection and closes open dialogs. */
  selectionResetKey?: unknown;
  children: ReactNode;
}

const copy = (text: string) => navigator.clipboard.writeText(text);

/** The actions that do not depend on the surrounding list. */
const directActions = {
  onCopyUsername: (username) => void copy(`@${username}`).catch(logFailureAs('Failed to copy username:')),
  onCopyUrl: (url) => void copy(url).catch(logFailureAs('Failed to copy link:')),
  onCopyMessageLink({ chat_id, id }) {
    invokeGetMessageLink(chat_id, id)
      .then(({ link }) => (link ? copy(link) : undefined))
      .catch(logFailureAs('Failed to copy message link:'));
  },
  onReaction(message, emoji) {
    toggleReaction(message, { _: 'reactionTypeEmoji', emoji }, chosenEmojiReactions(message).has(emoji));
  },
} satisfies Partial<MessageActionHandlers>;

/**
 * Handles the actions of all message rows inside it. The selection's toolbar is rendered after the children.
 */
export function MessageContextMenuManager(props: MessageContextMenuManagerProps) {
  const { isForumAllView = false, isBotChat = false, selectionResetKey, children } = props;
  const { copyTextFormatting } = useGeneralPrefs();
  const latest = useLatest({ ...props, copyTextFormatting });
  const [controller] = useState(() => new ActionsController(() => latest.current.onSelectionDeleted?.()));
  const canReply = props.setSelectedReplyMessage !== undefined;
  const canEdit = props.setEditingMessage !== undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a selection lasts as long as its key.
  useEffect(() => () => controller.reset(), [controller, selectionResetKey]);

  const handlers = useMemo<MessageActionHandlers>(
    () => ({
      ...directActions,
      isForumAllView,
      isBotChat,
      onReply: canReply ? (message) => latest.current.setSelectedReplyMessage?.(message) : undefined,
      onEdit: canEdit ? (message) => latest.current.setEditingMessage?.(message) : undefined,
      onViewInTopic: (message) => latest.current.onViewInTopic?.(message),
      onCopyText(message) {
        copyMessageText(message, latest.current.copyTextFormatting).catch(
          logFailureAs('Failed to copy text:'),
        );
      },
      onPin: (message) => void controller.togglePin(message),
      onCopyMedia: (message) => void controller.copyMedia(message),
      onSaveAs: (message) => void controller.saveMedia(message),
      onDelete: (messages) => void controller.delete(messages),
      onStopPoll: (message) => controller.askToStopPoll(message),
      onReport: (message) => controller.report(message),
      onForward: (messages) => void controller.askToForward(messages),
      onSelect: (messages) => controller.toggle(messages),
      onOpenUser: (userId) => controller.openUser(userId),
    }),
    [controller, latest, isForumAllView, isBotChat, canReply, canEdit],
  );

  return (
    <MessageActionsContext value={handlers}>
      <MessageSelectionContext value={controller}>{children}</MessageSelectionContext>
      <ActionDialogs controller={controller} />
    </MessageActionsContext>
  );
}
