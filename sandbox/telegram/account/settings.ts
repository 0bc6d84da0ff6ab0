import type { Td } from '../td';

export type Scope = Td.NotificationSettingsScope['_'];

const scopes: Scope[] = [
  'notificationSettingsScopePrivateChats',
  'notificationSettingsScopeGroupChats',
  'notificationSettingsScopeChannelChats',
];

/** What the user has set for the whole account. */
export class Settings {
  readonly notifications = new Map<Scope, Td.scopeNotificationSettings>(
    scopes.map((scope) => [
      scope,
      {
        _: 'scopeNotificationSettings',
        mute_for: 0,
        sound_id: '-1',
        show_preview: true,
        use_default_mute_stories: true,
        mute_stories: false,
        story_sound_id: '-1',
        show_story_poster: true,
        disable_pinned_message_notifications: false,
        disable_mention_notifications: false,
      },
    ]),
  );

  newChatPrivacy: Td.newChatPrivacySettings = {
    _: 'newChatPrivacySettings',
    allow_new_chats_from_unknown_users: true,
    incoming_paid_message_star_count: 0,
  };
  /** Who may do what, where the user has decided it; everybody may the rest. */
  readonly privacy = new Map<Td.UserPrivacySetting['_'], Td.userPrivacySettingRules>();
  readonly autoDownload = new Map<Td.NetworkType['_'], Td.autoDownloadSettings>();

  scopeUpdates(): Td.updateScopeNotificationSettings[] {
    return [...this.notifications].map(([scope, notification_settings]) => ({
      _: 'updateScopeNotificationSettings',
      scope: { _: scope },
      notification_settings,
    }));
  }
}
