import groups from 'unicode-emoji-json/data-by-group.json';

interface EmojiGroup {
  name: string;
  emojis: ReadonlyArray<{ emoji: string; name: string }>;
}

/** Every emoji font has this one. */
const OLDEST_EMOJI = '😀';
const WIDTH_TOLERANCE = 0.1;

/**
 * Detects whether the system's font supports an emoji, tested with the first one of each Unicode version:
 * missing ones are drawn as a narrow box or as several glyphs. If measuring is not possible, all are offered.
 */
function createFontCheck(): (version: string, emoji: string) => boolean {
  const canvas = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(1, 1).getContext('2d');
  if (!canvas) return () => true;
  canvas.font = `24px ${getComputedStyle(document.body).fontFamily}`;
  const usualWidth = canvas.measureText(OLDEST_EMOJI).width;
  const known = new Map<string, boolean>();
  return (version, emoji) => {
    const isDrawn =
      known.get(version) ?? Math.abs(canvas.measureText(emoji).width / usualWidth - 1) < WIDTH_TOLERANCE;
    known.set(version, isDrawn);
    return isDrawn;
  };
}

const isDrawn = createFontCheck();

/** Unicode's nine groups in its order, without the variants for skin tones. */
export const EMOJI_GROUPS: readonly EmojiGroup[] = groups.map(({ name, emojis }) => ({
  name,
  emojis: emojis.filter(({ emoji, emoji_version }) => isDrawn(emoji_version, emoji)),
}));
