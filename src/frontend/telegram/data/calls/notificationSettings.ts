import type * as Td from 'tdlib-types';
import { changeOver } from '../../../../shared/concurrency';
import { DAY_SECONDS } from '../../../../shared/time-units';
import { invokeOrThrow } from './invoke';

/** Telegram treats anything longer than 366 days as "forever". */
export const MUTE_FOREVER_SECONDS = 366 * DAY_SECONDS + 1;

/** Changes some of a chat's notification settings, which Telegram replaces as a whole. */
export function invokeSetChatNotificationSettings(
  chatId: number,
  changes: Partial<Td.chatNotificationSettings>,
): Promise<Td.ok> {
  return changeOver(
    `notifications of ${chatId}`,
    () => invokeOrThrow('getChat', { chat_id: chatId }),
    ({ notification_settings }) =>
      invokeOrThrow('setChatNotificationSettings', {
        chat_id: chatId,
        notification_settings: { ...notification_settings, ...changes, _: 'chatNotificationSettings' },
      }),
  );
}

/** Mutes a topic forever or unmutes it; its other notification settings stay. */
export function setTopicMuted(chatId: number, topicId: number, isMuted: boolean): Promise<Td.ok> {
  const topic = { chat_id: chatId, forum_topic_id: topicId };
  return changeOver(
    `notifications of ${chatId}/${topicId}`,
    () => invokeOrThrow('getForumTopic', topic),
    ({ notification_settings }) =>
      invokeOrThrow('setForumTopicNotificationSettings', {
        ...topic,
        notification_settings: { ...notification_settings, ...muteFor(isMuted) },
      }),
  );
}

const muteFor = (isMuted: boolean) => ({
  use_default_mute_for: false,
  mute_for: isMuted ? MUTE_FOREVER_SECONDS : 0,
});

/** Mutes a chat forever or unmutes it; its other notification settings stay. */
export function setChatMuted(chatId: number, isMuted: boolean): Promise<Td.ok> {
  return invokeSetChatNotificationSettings(chatId, muteFor(isMuted));
}

export function isChatMuted(
  chat: Partial<Pick<Td.chat, 'notification_settings'>> | null | undefined,
): boolean {
  return (chat?.notification_settings?.mute_for ?? 0) > 0;
}
