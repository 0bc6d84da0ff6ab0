import groups from 'unicode-emoji-json/data-by-group.json';

export interface EmojiCategory {
  id: string;
  title: string;
  emojis: string[];
}

const CATEGORY_IDS = [
  'smileys',
  'people',
  'animals',
  'food',
  'travel',
  'activities',
  'objects',
  'symbols',
  'flags',
];

/** Unicode's nine groups in its order, without the variants for skin tones. */
export const EMOJI_CATEGORIES: readonly EmojiCategory[] = groups.map(({ name, emojis }, index) => ({
  id: CATEGORY_IDS[index] ?? name,
  title: name,
  emojis: emojis.map(({ emoji }) => emoji),
}));
