import type { ForumTopicRow } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { logFailure } from '../../foundation/observability';
import {
  clearTopicStateOverrideField,
  invokeRaw,
  isRefusal,
  MUTE_FOREVER_SECONDS,
  setTopicStateOverride,
  type TopicStateOverride,
} from '../../telegram/data';
import { topicNotificationSettings, topicThreadId } from './topicRules';

/** Each resolves to whether Telegram made the change, and never rejects. */
export interface TopicActions {
  setPinned(isPinned: boolean): Promise<boolean>;
  setMuted(isMuted: boolean): Promise<boolean>;
  setClosed(isClosed: boolean): Promise<boolean>;
  rename(name: string): Promise<boolean>;
  deleteTopic(): Promise<boolean>;
}

/** Runs one request about a topic; a failure is logged under `label`. */
async function attempt(label: string, write: () => Promise<unknown>): Promise<boolean> {
  try {
    const answer = await write();
    if (isRefusal(answer)) throw new Error(answer.error);
    return true;
  } catch (error) {
    logFailure(`Failed to ${label} topic:`, error);
    return false;
  }
}

export function createTopic(chatId: number, name: string, iconColor: number): Promise<boolean> {
  return attempt('create', () => chatProjectionClient.createForumTopic({ chatId, name, iconColor }));
}

export function topicActions(chatId: number, topic: ForumTopicRow): TopicActions {
  const messageThreadId = topicThreadId(topic);
  const target = { chatId, messageThreadId };

  /** The topic's row shows `value` for as long as the write runs. */
  async function runTopicWrite(
    field: keyof TopicStateOverride,
    value: boolean,
    label: string,
    write: () => Promise<unknown>,
  ): Promise<boolean> {
    setTopicStateOverride(chatId, messageThreadId, { [field]: value });
    const succeeded = await attempt(label, write);
    clearTopicStateOverrideField(chatId, messageThreadId, field);
    return succeeded;
  }

  return {
    setPinned: (isPinned) =>
      runTopicWrite('isPinned', isPinned, isPinned ? 'pin' : 'unpin', () =>
        chatProjectionClient.toggleForumTopicIsPinned({ ...target, isPinned }),
      ),
    setMuted: (isMuted) =>
      runTopicWrite('isMuted', isMuted, isMuted ? 'mute' : 'unmute', () =>
        invokeRaw('setForumTopicNotificationSettings', {
          chat_id: chatId,
          forum_topic_id: messageThreadId,
          notification_settings: {
            ...topicNotificationSettings(topic),
            _: 'chatNotificationSettings',
            use_default_mute_for: false,
            mute_for: isMuted ? MUTE_FOREVER_SECONDS : 0,
          },
        }),
      ),
    setClosed: (isClosed) =>
      runTopicWrite('isClosed', isClosed, isClosed ? 'close' : 'reopen', () =>
        chatProjectionClient.toggleForumTopicIsClosed({ ...target, isClosed }),
      ),
    rename: (name) => attempt('rename', () => chatProjectionClient.editForumTopic({ ...target, name })),
    deleteTopic: () => attempt('delete', () => chatProjectionClient.deleteForumTopic(target)),
  };
}
