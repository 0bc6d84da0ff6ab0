/*
 * Builds the opening sequence of updates for a device from the account's present state and two
 * fixed colour tables. Both tables are derived from one list of colours when the module loads,
 * while folders, scope settings and unread counts are read from the account at the call.
 */
import type { Account } from './account';
import { activeReactions } from './reactions';
import { foldersUpdate } from './requests/folders';
import type { Td } from './td';

/** What a device receives after its sign-in or start, before any chats but those of missed messages. */
export function firstUpdates(account: Account, missed: readonly Td.message[] = []): Td.Update[] {
  // The order matters: the connection is reported as updating first and as ready last, so that the
  // state and the missed messages arrive in between. Without missed messages that spread adds
  // nothing.
  return [
    { _: 'updateConnectionState', state: { _: 'connectionStateUpdating' } },
    accentColors,
    profileAccentColors,
    { _: 'updateActiveEmojiReactions', emojis: activeReactions },
    { _: 'updateDefaultReactionType', reaction_type: { _: 'reactionTypeEmoji', emoji: '❤' } },
    { _: 'updateAnimationSearchParameters', provider: 'gif', emojis: ['👍', '😂', '🎉'] },
    foldersUpdate(account),
    ...account.settings.scopeUpdates(),
    ...account.lists.keys().flatMap((key) => account.unreadCounts(key)),
    { _: 'updateFileDownloads', total_size: 0, total_count: 0, downloaded_size: 0 },
    ...missed.map((message) => ({ _: 'updateNewMessage' as const, message })),
    { _: 'updateConnectionState', state: { _: 'connectionStateReady' } },
  ];
}

const extraColors: [id: number, builtIn: number, light: number[], dark: number[]][] = [
  [7, 5, [0xe15052, 0xf9ae63], [0xff9380, 0x992f37]],
  [8, 6, [0xe0802b, 0xfac534], [0xecb04e, 0xc35714]],
  [9, 0, [0xa05ff3, 0xf48fff], [0xc697ff, 0x5e31c8]],
  [10, 3, [0x27a910, 0xa7dc57], [0xa7eb6e, 0x167e2d]],
  [11, 4, [0x27acce, 0x82e8d6], [0x40d8d0, 0x045c7f]],
  [12, 5, [0x3391d4, 0x7dd3f0], [0x52bfff, 0x0b5494]],
];

/**
 * Ids 0 to 6 appear only among the available ones; the colours described in full start at 7.
 */
const accentColors: Td.updateAccentColors = {
  _: 'updateAccentColors',
  colors: extraColors.map(([id, built_in_accent_color_id, light_theme_colors, dark_theme_colors]) => ({
    _: 'accentColor',
    id,
    built_in_accent_color_id,
    light_theme_colors,
    dark_theme_colors,
    min_channel_chat_boost_level: 5,
  })),
  available_accent_color_ids: [5, 3, 1, 0, 2, 4, 6, ...extraColors.map(([id]) => id)],
};

/**
 * The id is the row's position, not its own number: the row that starts with 7 becomes profile
 * colour 0. The slice and the list of ids must keep the same length.
 */
const profileAccentColors: Td.updateProfileAccentColors = {
  _: 'updateProfileAccentColors',
  colors: extraColors.slice(0, 4).map(([, , light, dark], id) => ({
    _: 'profileAccentColor',
    id,
    light_theme_colors: profileColors(light),
    dark_theme_colors: profileColors(dark),
    min_supergroup_chat_boost_level: 5,
    min_channel_chat_boost_level: 5,
  })),
  available_accent_color_ids: [0, 1, 2, 3],
};

function profileColors(colors: number[]): Td.profileAccentColors {
  // For [0xe15052, 0xf9ae63], palette and background get 0xe15052 alone and stories get both.
  return {
    _: 'profileAccentColors',
    palette_colors: colors.slice(0, 1),
    background_colors: colors.slice(0, 1),
    story_colors: colors,
  };
}
