/*
 * Serves sticker sets, sticker and emoji searches, and the recent and favorite lists. Searches
 * turn words into emoji with a small keyword table and let the account's stickers do the matching.
 * The recent and favorite lists are arrays owned by the account, which adding a sticker reorders
 * in place and the getters read.
 */
import type { Account } from '../account';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const MAX_RECENT = 20;
const MAX_FAVORITE = 5;

/**
 * Without a limit the whole list is returned. The slice also makes a new array, so an answer
 * doesn't change when the account's list is reordered later.
 */
const stickersOf = (stickers: Td.sticker[], limit = stickers.length): Td.stickers => ({
  _: 'stickers',
  stickers: stickers.slice(0, limit),
});

const isCustomEmoji = (type: Td.StickerType$Input | undefined) => type?._ === 'stickerTypeCustomEmoji';

/** Keywords by which the sandbox knows emoji. */
const emojiWords: Record<string, string[]> = {
  '😀': ['smile', 'happy', 'grin'],
  '😂': ['laugh', 'joy', 'happy'],
  '😍': ['love', 'heart', 'eyes'],
  '😢': ['sad', 'cry'],
  '👍': ['yes', 'good', 'thumbs'],
  '🎉': ['party', 'celebrate'],
  '❤': ['love', 'heart'],
  '🙏': ['thanks', 'please'],
};

/**
 * Each icon needs a custom emoji sticker of its own, because getEmojiCategories takes the first
 * match without checking that there is one.
 */
const categories: [name: string, icon: string, emojis: string[]][] = [
  ['Happy', '😀', ['😀', '😂', '🎉']],
  ['Love', '❤', ['😍', '❤']],
  ['Sad', '😢', ['😢', '😡']],
];

function findSticker({ files, stickers }: Account, input: Td.InputFile$Input | undefined): Td.sticker {
  const file = files.resolve(input);
  // A request names a file and not a sticker, so the sticker is recognized by the id of its file.
  const sticker = stickers.search('', false).find((it) => it.sticker.id === file.id);
  if (!sticker) throw invalid('Sticker not found');
  return sticker;
}

/** Moves the sticker to the front of a list of limited length. */
function promote(list: Td.sticker[], sticker: Td.sticker, limit: number): void {
  const others = list.filter(({ id }) => id !== sticker.id);
  // Rewrites the array itself, because the account holds on to it. With a limit of 3, promoting c
  // in a, b, c gives c, a, b, and then promoting d gives d, c, a, which drops b.
  list.splice(0, list.length, ...[sticker, ...others].slice(0, limit));
}

export const stickerRequests = {
  getStickerSet: ({ set_id }, { account }) => account.stickers.set(String(set_id ?? 0)),

  getInstalledStickerSets({ sticker_type }, { account }) {
    const sets = account.stickers.setInfos(isCustomEmoji(sticker_type), true);
    return { _: 'stickerSets', total_count: sets.length, sets };
  },

  changeStickerSet({ set_id, is_installed = false }, { account }) {
    // The set is looked up first, and its own id is what gets stored or removed.
    const { id } = account.stickers.set(String(set_id ?? 0));
    if (is_installed) account.stickers.installedIds.add(id);
    else account.stickers.installedIds.delete(id);
    // Emitted after the change, so the ids already include a set just installed and lack one just
    // removed.
    account.emit({
      _: 'updateInstalledStickerSets',
      sticker_type: { _: 'stickerTypeRegular' },
      sticker_set_ids: account.stickers.setInfos(false, true).map((set) => set.id),
    });
    return ok;
  },

  getStickers({ sticker_type, query = '', limit = 0 }, { account }) {
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    return stickersOf(account.stickers.search(query, isCustomEmoji(sticker_type), true), limit);
  },

  searchStickers({ sticker_type, emojis = '', query = '', offset = 0, limit = 0 }, { account }) {
    if (limit <= 0) throw invalid('Parameter limit must be positive');
    // A query matches the start of a keyword: "ha" finds 😀 and 😂 through "happy". An empty query
    // is excluded, because every word starts with it.
    const named = Object.entries(emojiWords)
      .filter(([, words]) => query !== '' && words.some((word) => word.startsWith(query.toLowerCase())))
      .map(([emoji]) => emoji);
    const wanted = emojis + named.join('');
    // When neither emoji nor a known keyword was given, the answer is empty and no search is made.
    const found = wanted === '' ? [] : account.stickers.search(wanted, isCustomEmoji(sticker_type));
    // The offset is applied before the limit, so an offset of 20 with a limit of 10 gives the
    // stickers at positions 20 to 29.
    return stickersOf(found.slice(offset), limit);
  },

  getRecentStickers: (_request, { account }) => stickersOf(account.stickers.recent),

  addRecentSticker({ sticker }, { account }) {
    promote(account.stickers.recent, findSticker(account, sticker), MAX_RECENT);
    return stickersOf(account.stickers.recent);
  },

  getFavoriteStickers: (_request, { account }) => stickersOf(account.stickers.favorite),

  addFavoriteSticker({ sticker }, { account }) {
    promote(account.stickers.favorite, findSticker(account, sticker), MAX_FAVORITE);
    return ok;
  },

  getSavedAnimations: (_request, { account }) => ({
    _: 'animations',
    animations: account.savedAnimations,
  }),

  getCustomEmojiStickers({ custom_emoji_ids = [] }, { account }) {
    // Unknown ids are left out, so the answer can be shorter than the request and its positions
    // needn't line up with the ids.
    return stickersOf(custom_emoji_ids.flatMap((id) => account.stickers.find(String(id)) ?? []));
  },

  searchEmojis({ text = '' }) {
    const wanted = text.trim().toLowerCase();
    // Gives one entry per matching keyword, so an emoji can appear more than once. "h" gives
    // "happy" for 😀 and 😂 and "heart" for 😍 and ❤; blank text gives nothing.
    const emoji_keywords = Object.entries(emojiWords).flatMap(([emoji, words]) =>
      words
        .filter((keyword) => wanted !== '' && keyword.startsWith(wanted))
        .map((keyword): Td.emojiKeyword => ({ _: 'emojiKeyword', emoji, keyword })),
    );
    return { _: 'emojiKeywords', emoji_keywords };
  },

  getEmojiCategories: (_request, { account }) => ({
    _: 'emojiCategories',
    categories: categories.map(([name, icon, emojis]) => ({
      _: 'emojiCategory',
      name,
      icon: account.stickers.search(icon, true)[0]!,
      source: { _: 'emojiCategorySourceSearch', emojis },
      is_greeting: false,
    })),
  }),
} satisfies Handlers;
