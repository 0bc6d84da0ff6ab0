/** Emoji, stickers and GIFs: the picker, the suggestions for a shortcode, and the recently used. */
import { lazy } from 'react';

/** Loaded, together with the list of all emoji, when it is first opened. */
export const MediaPicker = lazy(() => import('./MediaPicker'));

export { EmojiSuggestionStrip, suggestedEmoji } from './EmojiSuggestionStrip';
export { type EmojiSuggestion, loadCustomEmojiPreview, loadEmojiSuggestions } from './pickerData';
export { isSameEmoji, pushRecentEmojis, type RecentEmoji, splitSentRecentEmoji } from './recentEmoji';
