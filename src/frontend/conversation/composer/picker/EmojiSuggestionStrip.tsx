/*
 * Renders the suggestions as a listbox and reports hover and choice to its parent, which owns the
 * query, the list and the active index; the strip holds no state. A plain emoji is handed on as
 * its string. A sticker goes through suggestedEmoji, which combines it with the preview its thumb
 * has at the moment of the click.
 */
import type { CustomEmojiChoice } from '../editor';
import styles from './picker.module.css';
import type { EmojiSuggestion } from './pickerData';
import { StickerThumb } from './StickerThumb';
import { customEmojiFromSticker, type StickerPreviewSource } from './stickerPreview';

interface EmojiSuggestionStripProps {
  query: string;
  suggestions: readonly EmojiSuggestion[];
  activeIndex: number;
  onHover(index: number): void;
  /**
   * Must accept null, because the result of customEmojiFromSticker is passed on unchecked.
   */
  onSelect(emoji: string | CustomEmojiChoice | null): void;
}

const CUSTOM_EMOJI_PX = 32;

/** What selecting a suggestion inserts into the text. */
export function suggestedEmoji(suggestion: EmojiSuggestion, preview?: StickerPreviewSource) {
  return suggestion.kind === 'emoji' ? suggestion.emoji : customEmojiFromSticker(suggestion.sticker, preview);
}

/** The emoji that match the shortcode at the caret. The editor's arrow keys select one. */
export function EmojiSuggestionStrip({
  query,
  suggestions,
  activeIndex,
  onHover,
  onSelect,
}: EmojiSuggestionStripProps) {
  // Without matches there is no listbox at all, rather than an empty one.
  if (suggestions.length === 0) return null;
  return (
    <div role="listbox" aria-label={`Emoji matching :${query}`} className={styles.strip}>
      {suggestions.map((suggestion, index) => {
        const option = {
          role: 'option',
          'aria-selected': index === activeIndex,
          // Reacts to movement and not to entry, so a strip that opens under a resting pointer
          // leaves the selection to the arrow keys.
          onMouseMove: () => onHover(index),
        };
        return suggestion.kind === 'emoji' ? (
          <button
            key={suggestion.emoji}
            type="button"
            className={styles.emoji}
            onClick={() => onSelect(suggestion.emoji)}
            {...option}
          >
            {suggestion.emoji}
          </button>
        ) : (
          <div key={suggestion.sticker.sticker.id} className={styles.emoji} {...option}>
            <StickerThumb
              sticker={suggestion.sticker}
              size={CUSTOM_EMOJI_PX}
              label={`Custom emoji ${suggestion.sticker.emoji}`}
              onSelect={(_sticker, preview) => onSelect(suggestedEmoji(suggestion, preview))}
            />
          </div>
        );
      })}
    </div>
  );
}
