import type { Td } from '../td';

export type Scope = Td.NotificationSettingsScope['_'];

const scopes: Scope[] = [
  'notificationSettingsScopePrivateChats',
  'notificationSettingsScopeGroupChats',
  'notificationSettingsScopeChannelChats',
];

/** The user's settings for the whole account. */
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
  /** The privacy rules that the user has set; everything else is allowed to everybody. */
  readonly privacy = new Map<Td.UserPrivacySetting['_'], Td.userPrivacySettingRules>();
  readonly autoDownload = new Map<Td.NetworkType['_'], Td.autoDownloadSettings>();

  /** After how many days of inactivity sessions end, and the account is deleted. */
  inactiveSessionDays = 180;
  accountDays = 365;
  /** In seconds, for new chats; 0 disables it. */
  autoDeleteTime = 0;
  websites: Td.connectedWebsite[] = ['calendar', 'tickets'].map((name, place) => ({
    _: 'connectedWebsite',
    id: String(place + 1),
    domain_name: `${name}.sandbox.invalid`,
    bot_user_id: 0,
    browser: 'Firefox',
    platform: 'Linux',
    log_in_date: 1_760_000_000 + place,
    last_active_date: 1_770_000_000 + place,
    ip_address: '127.0.0.1',
    location: 'Sandbox',
  }));

  scopeUpdates(): Td.updateScopeNotificationSettings[] {
    return [...this.notifications].map(([scope, notification_settings]) => ({
      _: 'updateScopeNotificationSettings',
      scope: { _: scope },
      notification_settings,
    }));
  }
}
