/*
 * Turns the shared emoji groups into the picker's categories, keeping their order and reducing
 * each entry to its emoji string.
 */
import { EMOJI_GROUPS } from '../../../telegram/emoji';

interface EmojiCategory {
  id: string;
  title: string;
  emojis: string[];
}

/**
 * Matched to the groups by position; a group past the end uses its name as id.
 */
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

export const EMOJI_CATEGORIES: readonly EmojiCategory[] = EMOJI_GROUPS.map(({ name, emojis }, index) => ({
  id: CATEGORY_IDS[index] ?? name,
  title: name,
  emojis: emojis.map(({ emoji }) => emoji),
}));
