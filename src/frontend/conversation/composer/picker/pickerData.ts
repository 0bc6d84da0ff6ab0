/*
 * Fetches the stickers, emoji, categories and GIFs that a picker shows, through TDLib methods or
 * the `window.zulvo.chats.lookup` bridge. Each request passes through `orNull`, so a rejection
 * becomes null, which a loader then turns into an empty list, an empty page or null. A caller
 * therefore can't tell a failed request from an empty answer. The sticker and keyword searches
 * trim their text and answer a blank one without a request; `loadEmojiSuggestions` runs both side
 * by side and joins their results.
 */
import type * as Td from 'tdlib-types';
import type { GifPage } from '../../../../shared/telegram-conversations';
import { toLocalFileUrl } from '../../../foundation/avatars';
import { invokeOrThrow, type TelegramFields, type TelegramMethod } from '../../../telegram/data';

type StickerKind = 'regular' | 'customEmoji';

/** A category that Telegram offers as a search shortcut. */
export interface TelegramEmojiCategory {
  name: string;
  icon: Td.sticker;
  emojis: string[];
}

export type EmojiSuggestion = { kind: 'emoji'; emoji: string } | { kind: 'custom'; sticker: Td.sticker };

const STICKER_TYPES = {
  regular: { _: 'stickerTypeRegular' },
  customEmoji: { _: 'stickerTypeCustomEmoji' },
} as const;

const STICKER_SEARCH_LIMIT = 60;
const MAX_EMOJI_SUGGESTIONS = 8;
const MAX_CUSTOM_EMOJI_SUGGESTIONS = 6;

/** The loaders never reject: what cannot be loaded is shown as empty. */
const orNull = <Answer>(request: Promise<Answer>) => request.catch(() => null);

const invokeTdlibOrNull = <Method extends TelegramMethod>(method: Method, fields: TelegramFields<Method>) =>
  orNull(invokeOrThrow(method, fields));

export async function loadInstalledStickerSets(kind: StickerKind): Promise<Td.stickerSetInfo[]> {
  return (
    (await invokeTdlibOrNull('getInstalledStickerSets', { sticker_type: STICKER_TYPES[kind] }))?.sets ?? []
  );
}

/**
 * Null instead of an empty set lets the caller keep showing what it already has, as
 * `StickerSetSection` does with the covers.
 */
export function loadStickerSet(setId: string): Promise<Td.stickerSet | null> {
  return orNull(window.zulvo.chats.lookup.getStickerSet(setId));
}

export async function loadRecentStickers(): Promise<Td.sticker[]> {
  return (await invokeTdlibOrNull('getRecentStickers', { is_attached: false }))?.stickers ?? [];
}

export async function loadFavoriteStickers(): Promise<Td.sticker[]> {
  return (await invokeTdlibOrNull('getFavoriteStickers', {}))?.stickers ?? [];
}

export async function searchStickers(kind: StickerKind, text: string, limit = STICKER_SEARCH_LIMIT) {
  const query = text.trim();
  if (!query) return [];
  const request = { sticker_type: STICKER_TYPES[kind], query, limit, chat_id: 0 };
  return (await invokeTdlibOrNull('getStickers', request))?.stickers ?? [];
}

export async function loadSavedAnimations(): Promise<Td.animation[]> {
  return (await invokeTdlibOrNull('getSavedAnimations', {}))?.animations ?? [];
}

function languageCodesForEmojiSearch(): string[] {
  // 'de-AT' gives ['de', 'en'], while 'en-US' gives just ['en'], because the Set drops the
  // repeated code.
  return [...new Set([navigator.language.split('-')[0] || 'en', 'en'])];
}

export async function searchEmojiKeywords(query: string, languageCodes = languageCodesForEmojiSearch()) {
  const text = query.trim();
  if (!text) return [];
  const found = await invokeTdlibOrNull('searchEmojis', { text, input_language_codes: languageCodes });
  // Several keywords can lead to the same emoji; the Set keeps the first occurrence and its
  // position. After a failed request the Set is built from undefined, which makes it empty.
  return [...new Set(found?.emoji_keywords.map(({ emoji }) => emoji))];
}

export async function loadEmojiCategories(): Promise<TelegramEmojiCategory[]> {
  const found = await invokeTdlibOrNull('getEmojiCategories', { type: { _: 'emojiCategoryTypeDefault' } });
  // Only a search source carries a list of emoji here. Returning [] for the others drops them and
  // narrows the type of `source` in one pass.
  return (found?.categories ?? []).flatMap(({ name, icon, source }) =>
    source._ === 'emojiCategorySourceSearch' ? [{ name, icon, emojis: source.emojis }] : [],
  );
}

export async function searchGifsPage(chatId: number, query: string, offset = ''): Promise<GifPage> {
  const page = await orNull(window.zulvo.chats.lookup.searchGifs({ chatId, query, offset }));
  return page ?? { results: [], nextOffset: '' };
}

export async function loadCustomEmojiPreview(customEmojiId: string): Promise<string | null> {
  return toLocalFileUrl(await orNull(window.zulvo.chats.lookup.getCustomEmojiPreview(customEmojiId)));
}

/** The emoji that match a shortcode; custom emoji only for Premium users. */
export async function loadEmojiSuggestions(query: string, isPremium: boolean): Promise<EmojiSuggestion[]> {
  // Neither search rejects, so neither can make the other's result disappear. Without Premium, no
  // sticker request is made.
  const [emojis, stickers] = await Promise.all([
    searchEmojiKeywords(query),
    isPremium ? searchStickers('customEmoji', query, MAX_CUSTOM_EMOJI_SUGGESTIONS) : [],
  ]);
  // Plain emoji come first. The keyword search takes no limit, so its result is cut to 8 here,
  // whereas the limit of 6 custom emoji is already part of the sticker request.
  return [
    ...emojis.slice(0, MAX_EMOJI_SUGGESTIONS).map((emoji) => ({ kind: 'emoji', emoji }) as const),
    ...stickers.map((sticker) => ({ kind: 'custom', sticker }) as const),
  ];
}
