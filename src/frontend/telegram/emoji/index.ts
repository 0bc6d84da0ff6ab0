/** The standard emoji that this system can draw. Heavy: import it only from what loads when first shown. */
export { EMOJI_GROUPS, type EmojiGroup } from './emojiGroups';
