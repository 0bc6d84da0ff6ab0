import { useState } from 'react';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { Delete, Lock, NotificationOff, NotificationOn } from '../../foundation/icons';
import { type BasicMenuItem, ConfirmDialog } from '../../foundation/ui';
import { topicActions } from './topicActions';
import { isTopicMuted, isTopicOutgoing, topicCapabilities, topicThreadId } from './topicRules';
import type { Forum } from './useForum';

export interface TopicProps {
  forum: Forum;
  topic: ForumTopicRow;
  /** A topic without settings of its own follows its chat. */
  isChatMuted: boolean;
}

/** What a topic's two menus share: the user's rights, the common entries and the question before a deletion. */
export function useTopicMenu({ forum, topic, isChatMuted }: TopicProps) {
  const [isConfirmingDelete, setIsConfirmingDelete] = useState(false);
  const actions = topicActions(forum.chatId, topic);
  const isMuted = isTopicMuted(topic, isChatMuted);

  async function deleteTopic() {
    setIsConfirmingDelete(false);
    if (await actions.deleteTopic()) forum.leaveTopic(topicThreadId(topic));
  }

  const muteItem: BasicMenuItem = {
    label: isMuted ? 'Unmute' : 'Mute',
    icon: isMuted ? <NotificationOn size={18} /> : <NotificationOff size={18} />,
    onClick: () => void actions.setMuted(!isMuted),
  };
  const closeItem: BasicMenuItem = {
    label: topic.isClosed ? 'Reopen topic' : 'Close topic',
    icon: <Lock size={18} />,
    onClick: () => void actions.setClosed(!topic.isClosed),
  };
  const deleteItem: BasicMenuItem = {
    label: 'Delete topic',
    icon: <Delete size={18} />,
    destructive: true,
    onClick: () => setIsConfirmingDelete(true),
  };

  return {
    actions,
    capabilities: topicCapabilities(forum.ownStatus, {
      isGeneral: topic.isGeneral === 1,
      isOutgoing: isTopicOutgoing(topic),
    }),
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
        onConfirm={() => void deleteTopic()}
        onClose={() => setIsConfirmingDelete(false)}
      />
    ),
  };
}
