import type * as Td from 'tdlib-types';
import { KeyedLanes } from '../../../../shared/concurrency';
import { DAY_SECONDS } from '../../../../shared/time-units';
import { invokeOrThrow } from './invoke';

/** Telegram treats anything longer than 366 days as "forever". */
export const MUTE_FOREVER_SECONDS = 366 * DAY_SECONDS + 1;

const changesByChat = new KeyedLanes<number>();

/**
 * Changes some of a chat's notification settings. Telegram replaces the whole record and treats a missing
 * field as false, so the change is based on the chat's current settings and waits for earlier changes of that
 * chat.
 */
export function invokeSetChatNotificationSettings(
  chatId: number,
  changes: Partial<Td.chatNotificationSettings>,
): Promise<Td.ok> {
  return changesByChat.run(chatId, async () => {
    const chat = await invokeOrThrow('getChat', { chat_id: chatId });
    return invokeOrThrow('setChatNotificationSettings', {
      chat_id: chatId,
      notification_settings: { ...chat.notification_settings, ...changes, _: 'chatNotificationSettings' },
    });
  });
}

/** Mutes a chat forever or unmutes it; its other notification settings stay. */
export function setChatMuted(chatId: number, isMuted: boolean): Promise<Td.ok> {
  return invokeSetChatNotificationSettings(chatId, {
    use_default_mute_for: false,
    mute_for: isMuted ? MUTE_FOREVER_SECONDS : 0,
  });
}

export function isChatMuted(
  chat: Partial<Pick<Td.chat, 'notification_settings'>> | null | undefined,
): boolean {
  return (chat?.notification_settings?.mute_for ?? 0) > 0;
}
