/*
 * Reads and changes the notification settings of single chats and of whole scopes. Settings for a
 * chat are completed by toNotifications, stored in the chat's record and then announced with an
 * update. Settings for a scope are read from account.settings and changed through
 * account.changeScope.
 */
import { defaultNotifications } from '../account/chats';
import type { Scope } from '../account/settings';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

/** The settings as Telegram stores them; fields that are missing in the request are switched off. */
export function toNotifications(
  input: Td.chatNotificationSettings$Input | undefined,
): Td.chatNotificationSettings {
  if (!input) throw invalid('New notification settings must be non-empty');
  // The names come from the defaults, so unknown fields of the request are dropped. A missing or
  // null boolean becomes false and a number 0, even where the default differs; values of other
  // types keep their default.
  const fields = Object.entries(defaultNotifications).map(([name, value]) => {
    const given = (input as Record<string, unknown>)[name];
    return [name, given ?? (typeof value === 'boolean' ? false : typeof value === 'number' ? 0 : value)];
  });
  return { ...(Object.fromEntries(fields) as Td.chatNotificationSettings), _: 'chatNotificationSettings' };
}

export const notificationRequests = {
  setChatNotificationSettings({ chat_id, notification_settings }, device) {
    const { account } = device;
    const chat = device.chat(chat_id);
    if (chat.id === account.viewerId)
      throw invalid("Notification settings of the Saved Messages chat can't be changed");
    chat.record.notification_settings = toNotifications(notification_settings);
    account.emit({
      _: 'updateChatNotificationSettings',
      chat_id: chat.id,
      notification_settings: chat.record.notification_settings,
    });
    account.chatMoved(chat); // folders may exclude muted chats
    return ok;
  },

  getScopeNotificationSettings({ scope }, { account }) {
    // A missing scope is looked up as undefined and refused like an unknown one.
    const settings = account.settings.notifications.get(scope?._ as Scope);
    if (!settings) throw invalid('Scope must be non-empty');
    return settings;
  },

  setScopeNotificationSettings({ scope, notification_settings }, { account }) {
    if (!scope || !notification_settings) throw invalid('Scope must be non-empty');
    account.changeScope(scope._, notification_settings as Td.scopeNotificationSettings);
    return ok;
  },
} satisfies Handlers;
