/** Emoji, stickers and GIFs: the picker, the suggestions for a shortcode, and the recently used. */
import { lazyScreen } from '../../../foundation/ui';

/** Loaded, together with the list of all emoji, when it is first opened. */
export const MediaPicker = lazyScreen(async () => (await import('./MediaPicker')).MediaPicker, null);

export { EmojiSuggestionStrip, suggestedEmoji } from './EmojiSuggestionStrip';
export { type EmojiSuggestion, loadCustomEmojiPreview, loadEmojiSuggestions } from './pickerData';
export { isSameEmoji, pushRecentEmojis, type RecentEmoji, splitSentRecentEmoji } from './recentEmoji';
