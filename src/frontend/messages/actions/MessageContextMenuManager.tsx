import { type ReactNode, useEffect, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useLatest } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { copyMessageText } from '../../telegram/content';
import { invokeGetMessageLink, invokePinChatMessage, invokeUnpinChatMessage } from '../../telegram/data';
import { mainFileIdOfMessage } from '../../telegram/media';
import { useGeneralPrefs } from '../../telegram/preferences';
import {
  chosenEmojiReactions,
  type MessageActionHandlers,
  MessageActionsContext,
  toggleReaction,
} from '../bubble';
import { ActionDialogs } from './ActionDialogs';
import { ActionsController } from './actionsController';
import { deleteMessages, planDeletion } from './messageRequests';
import { MessageSelectionContext } from './selection';

export interface MessageContextMenuManagerProps {
  setSelectedReplyMessage: (message: Td.message) => void;
  setEditingMessage: (message: Td.message) => void;
  /** A forum shows all its topics together. */
  isForumAllView?: boolean;
  isBotChat?: boolean;
  onViewInTopic?: (message: Td.message) => void;
  /** A change of it ends the selection. */
  selectionResetKey?: unknown;
  children: ReactNode;
}

const copy = (text: string) => navigator.clipboard.writeText(text);

function onMainFile(method: 'copyImage' | 'saveAs', failureLine: string) {
  return (message: Td.message) => {
    const fileId = mainFileIdOfMessage(message);
    if (fileId) window.zulvo.chats.media[method](fileId).catch(logFailureAs(failureLine));
  };
}

/** The actions that need nothing of the list around them. */
const directActions = {
  onPin({ is_pinned, chat_id, id }) {
    const send = is_pinned ? invokeUnpinChatMessage : invokePinChatMessage;
    send(chat_id, id).catch(logFailureAs('Failed to change the pin:'));
  },
  onCopyUsername: (username) => void copy(`@${username}`).catch(logFailureAs('Failed to copy username:')),
  onCopyUrl: (url) => void copy(url).catch(logFailureAs('Failed to copy link:')),
  onCopyMessageLink({ chat_id, id }) {
    invokeGetMessageLink(chat_id, id)
      .then(({ link }) => (link ? copy(link) : undefined))
      .catch(logFailureAs('Failed to copy message link:'));
  },
  onCopyMedia: onMainFile('copyImage', 'Failed to copy media:'),
  onSaveAs: onMainFile('saveAs', 'Failed to save file:'),
  onDelete(message) {
    planDeletion([message]).then(deleteMessages).catch(logFailureAs('Failed to delete message:'));
  },
  onReaction(message, emoji) {
    toggleReaction(message, { _: 'reactionTypeEmoji', emoji }, chosenEmojiReactions(message).has(emoji));
  },
} satisfies Partial<MessageActionHandlers>;

/** Carries out the actions of all message rows inside it. The selection's toolbar follows the children. */
export function MessageContextMenuManager(props: MessageContextMenuManagerProps) {
  const { isForumAllView = false, isBotChat = false, selectionResetKey, children } = props;
  const [controller] = useState(() => new ActionsController());
  const { copyTextFormatting } = useGeneralPrefs();
  const latest = useLatest({ ...props, copyTextFormatting });

  // biome-ignore lint/correctness/useExhaustiveDependencies: a selection lasts as long as its key.
  useEffect(() => () => controller.cancelSelection(), [controller, selectionResetKey]);

  const handlers = useMemo<MessageActionHandlers>(
    () => ({
      ...directActions,
      isForumAllView,
      isBotChat,
      onReply: (message) => latest.current.setSelectedReplyMessage(message),
      onEdit: (message) => latest.current.setEditingMessage(message),
      onViewInTopic: (message) => latest.current.onViewInTopic?.(message),
      onCopyText(message) {
        copyMessageText(message, latest.current.copyTextFormatting).catch(
          logFailureAs('Failed to copy text:'),
        );
      },
      onStopPoll: (stopPollTarget) => controller.set({ stopPollTarget }),
      onReport: (reportTarget) => controller.set({ reportTarget }),
      onForward: (message) => void controller.askToForward([message]),
      onSelect: (message, targets) => controller.toggle(targets?.length ? targets : [message]),
      onOpenUser: (userId) => controller.openUser(userId),
    }),
    [controller, latest, isForumAllView, isBotChat],
  );

  return (
    <MessageActionsContext value={handlers}>
      <MessageSelectionContext value={controller}>{children}</MessageSelectionContext>
      <ActionDialogs controller={controller} />
    </MessageActionsContext>
  );
}
