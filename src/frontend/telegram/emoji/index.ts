/** The standard emoji that this system can draw. Large: import it only from lazily loaded modules. */
export { EMOJI_GROUPS } from './emojiGroups';
