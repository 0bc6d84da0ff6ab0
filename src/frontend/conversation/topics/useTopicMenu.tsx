/*
 * Builds the menu entries for one forum topic, along with what the user may do with it and the
 * dialog that confirms a deletion. The entries read the topic's present state from its row, and a
 * click sends the opposite state through topicActions. Nothing is updated here on success: labels
 * and icons change when a new row is passed in. Failures end in one shared report.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { Delete, Lock, NotificationOff, NotificationOn, Pin } from '../../foundation/icons';
import { type BasicMenuItem, ConfirmDialog } from '../../foundation/ui';
import { useFailureReport } from '../../telegram/content';
import { topicActions } from './topicActions';
import { isTopicMuted, isTopicOutgoing, topicCapabilities, topicThreadId } from './topicRules';

export interface TopicProps {
  topic: ForumTopicRow;
  /** The user's membership in the group; null until it is known. */
  ownStatus: Td.ChatMemberStatus | null;
  /** Applies to topics without their own notification settings. */
  isChatMuted: boolean;
  /** Called once the user has deleted the topic. */
  onDeleted(threadId: number): void;
}

/**
 * What a topic's two menus share: the user's permissions, common entries and the confirmation of a deletion.
 */
export function useTopicMenu({ topic, ownStatus, isChatMuted, onDeleted }: TopicProps) {
  const [isConfirmingDelete, setIsConfirmingDelete] = useState(false);
  const report = useFailureReport();
  const actions = topicActions(topic);
  const isMuted = isTopicMuted(topic, isChatMuted);
  // The row stores flags as numbers; anything but 1, also a missing value, counts as no.
  const isPinned = topic.isPinned === 1;
  const isClosed = topic.isClosed === 1;

  // Takes a request that is already running and handles only its failure. The verb has to fit both
  // texts: "pin" gives "Failed to pin topic:" and "Couldn't pin the topic".
  const change = (verb: string, request: Promise<unknown>) =>
    void request.catch(report(`Failed to ${verb} topic:`, `Couldn't ${verb} the topic`));

  const pinItem: BasicMenuItem = {
    label: isPinned ? 'Unpin' : 'Pin',
    icon: <Pin size={18} />,
    onClick: () => change(isPinned ? 'unpin' : 'pin', actions.setPinned(!isPinned)),
  };
  const muteItem: BasicMenuItem = {
    label: isMuted ? 'Unmute' : 'Mute',
    icon: isMuted ? <NotificationOn size={18} /> : <NotificationOff size={18} />,
    onClick: () => change(isMuted ? 'unmute' : 'mute', actions.setMuted(!isMuted)),
  };
  const closeItem: BasicMenuItem = {
    label: isClosed ? 'Reopen topic' : 'Close topic',
    icon: <Lock />,
    onClick: () => change(isClosed ? 'reopen' : 'close', actions.setClosed(!isClosed)),
  };
  const deleteItem: BasicMenuItem = {
    label: 'Delete topic',
    icon: <Delete />,
    destructive: true,
    // Only opens the confirmation; the request is sent from its onConfirm.
    onClick: () => setIsConfirmingDelete(true),
  };

  // The entries are returned whatever the user's rights are, so a menu must check the capabilities
  // before it shows one. It must also render deleteConfirmation, or else "Delete topic" has no
  // visible effect. While ownStatus is null, muting is allowed, and closing and editing only for
  // the user's own topic.
  return {
    actions,
    capabilities: topicCapabilities(ownStatus, {
      isGeneral: topic.isGeneral === 1,
      isOutgoing: isTopicOutgoing(topic),
    }),
    pinItem,
    muteItem,
    closeItem,
    deleteItem,
    deleteConfirmation: isConfirmingDelete && (
      <ConfirmDialog
        isOpen
        title="Delete topic"
        message={
          <>
            All messages in <strong>{topic.name || 'this topic'}</strong> will be deleted for everyone. This
            action cannot be undone.
          </>
        }
        confirmLabel="Delete"
        confirmVariant="danger"
        onConfirm={() => {
          // The dialog closes at once, without waiting for the answer. If the deletion is refused,
          // onDeleted is not called and the failure is reported.
          setIsConfirmingDelete(false);
          change(
            'delete',
            actions.deleteTopic().then(() => onDeleted(topicThreadId(topic))),
          );
        }}
        onClose={() => setIsConfirmingDelete(false)}
      />
    ),
  };
}
