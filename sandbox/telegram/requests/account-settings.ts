/*
 * Keeps the account's settings for automatic downloads, new chats and privacy, and answers from
 * what was kept. Setters first refuse missing parts, then store a complete value, so getters can
 * return it as it is. Only a change of privacy rules is also announced as an update.
 */
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const MiB = 1024 * 1024;

/**
 * Sizes are given in MiB and the flags follow from them. For the low preset (1, 0, 0), photos may
 * have 1,048,576 bytes, nothing is preloaded except stories, and calls use less data because the
 * video size is 0.
 */
const autoDownloadSettings = (photo: number, video: number, other: number): Td.autoDownloadSettings => ({
  _: 'autoDownloadSettings',
  is_auto_download_enabled: true,
  max_photo_file_size: photo * MiB,
  max_video_file_size: video * MiB,
  max_other_file_size: other * MiB,
  video_upload_bitrate: 100,
  preload_large_videos: video > 0,
  preload_next_audio: other > 0,
  preload_stories: true,
  use_less_data_for_calls: video === 0,
});

const everybody: Td.userPrivacySettingRules = {
  _: 'userPrivacySettingRules',
  rules: [{ _: 'userPrivacySettingRuleAllowAll' }],
};

export const accountSettingRequests = {
  getAutoDownloadSettingsPresets: () => ({
    _: 'autoDownloadSettingsPresets',
    low: autoDownloadSettings(1, 0, 0),
    medium: autoDownloadSettings(1, 10, 1),
    high: autoDownloadSettings(1, 15, 3),
  }),

  setAutoDownloadSettings({ settings, type }, { account }) {
    if (!settings) throw invalid('New settings must be non-empty');
    if (!type) throw invalid('Network type must be non-empty');
    // Fields missing in the request come from the zero-size defaults, not from the settings stored
    // earlier for this network type.
    account.settings.autoDownload.set(type._, { ...autoDownloadSettings(0, 0, 0), ...settings });
    return ok;
  },

  getNewChatPrivacySettings: (_request, { account }) => account.settings.newChatPrivacy,

  setNewChatPrivacySettings({ settings }, { account }) {
    if (!settings) throw invalid('Settings must be non-empty');
    account.settings.newChatPrivacy = {
      _: 'newChatPrivacySettings',
      allow_new_chats_from_unknown_users: settings.allow_new_chats_from_unknown_users ?? false,
      incoming_paid_message_star_count: settings.incoming_paid_message_star_count ?? 0,
    };
    return ok;
  },

  getUserPrivacySettingRules({ setting }, { account }) {
    if (!setting) throw invalid('User privacy setting must be non-empty');
    // A setting that was never changed allows everybody.
    return account.settings.privacy.get(setting._) ?? everybody;
  },

  setUserPrivacySettingRules({ setting, rules }, { account }) {
    if (!setting) throw invalid('User privacy setting must be non-empty');
    if (!rules) throw invalid('Rules must be non-empty');
    // The list is copied, so adding to or removing from the request's array later does not change
    // the stored rules.
    const kept = { _: rules._, rules: [...(rules.rules ?? [])] } as Td.userPrivacySettingRules;
    account.settings.privacy.set(setting._, kept);
    account.emit({
      _: 'updateUserPrivacySettingRules',
      setting: setting as Td.UserPrivacySetting,
      rules: kept,
    });
    return ok;
  },
} satisfies Handlers;
