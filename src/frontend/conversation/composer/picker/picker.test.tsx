import { act, fireEvent, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import type { GifPage } from '../../../../shared/telegram-conversations';
import { deferred, renderInPage, type Sample, scriptBridge } from '../../../foundation/testing';
import { plainFormattedText } from '../../../telegram/content';
import { EMOJI_CATEGORIES } from './emojiCategories';
import { MediaPicker, type MediaPickerProps } from './MediaPicker';
import { pushRecentEmojis, readRecentEmoji, splitSentRecentEmoji } from './recentEmoji';

// Two thousand buttons are slow to render without a browser, and test no more than two do.
vi.mock('./emojiCategories', async (original) => {
  const all = await original<typeof import('./emojiCategories')>();
  return {
    EMOJI_CATEGORIES: all.EMOJI_CATEGORIES.map((group) => ({ ...group, emojis: group.emojis.slice(0, 2) })),
  };
});

const bridge = scriptBridge();

function renderPicker(props: Partial<MediaPickerProps>) {
  const handlers = {
    onSelectEmoji: vi.fn(),
    onSelectCustomEmoji: vi.fn(),
    onSendSticker: vi.fn(),
    onSendAnimation: vi.fn(),
    onSendInlineResult: vi.fn(),
  };
  renderInPage(<MediaPicker chatId={1} {...handlers} {...props} />);
  return handlers;
}

const search = (label: string, value: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value } });

it('has the nine groups of emoji', () => {
  expect(EMOJI_CATEGORIES.map(({ id, emojis }) => `${id} ${emojis[0]}`).join(', ')).toBe(
    'smileys 😀, people 👋, animals 🐵, food 🍇, travel 🌍, activities 🎃, objects 👓, symbols 🏧, flags 🏁',
  );
});

it('remembers the last 32 emoji, each once, whatever the storage held', () => {
  localStorage.setItem('composer.recentEmoji', '{"not":"a list"}');
  pushRecentEmojis([...Array(33).keys(), 5].map((number) => ({ emoji: String(number) })));
  const recent = readRecentEmoji().map(({ emoji }) => emoji);
  expect([recent.length, recent[0], recent[1], recent.at(-1)]).toEqual([32, '5', '32', '1']);
});

it('counts a custom emoji as sent by its entity alone', () => {
  const [plain, custom, deleted] = [{ emoji: '😺' }, { emoji: '😺', customEmojiId: '7' }, { emoji: '🍇' }];
  expect(splitSentRecentEmoji([plain, custom, deleted], plainFormattedText('😺'))).toEqual({
    sent: [plain],
    pending: [custom, deleted],
  });
});

it('offers only emoji where media are forbidden, and no custom ones without Premium', async () => {
  bridge.answerTelegram('searchEmojis', { emoji_keywords: [{ emoji: '🦊' }, { emoji: '🦊' }] });
  const { onSelectEmoji } = renderPicker({ canSendMedia: false, initialTab: 'stickers' });
  expect(screen.getAllByRole('tab').map((tab) => tab.textContent)).toEqual(['Emoji']);
  screen.getByLabelText('Custom emoji (Premium)');

  search('Search emoji', ' fox ');
  fireEvent.click(await screen.findByText('🦊'));
  expect(onSelectEmoji).toHaveBeenCalledWith('🦊');
  expect(bridge.telegramCalls('getStickers')).toEqual([]);
});

it("shows a set's covers until the set has come", async () => {
  const sticker = (id: number, emoji: string): Sample<Td.sticker> => ({ emoji, sticker: { id } });
  const set = deferred<Sample<Td.stickerSet>>();
  bridge.answerTelegram('getInstalledStickerSets', {
    sets: [{ id: '5', title: 'Cats', size: 30, covers: [sticker(1, '😺')] }],
  });
  bridge.answer('entity:stickerSet', set.promise);
  const { onSendSticker } = renderPicker({ initialTab: 'stickers' });
  await screen.findByText('+29');

  set.resolve({ stickers: [sticker(1, '😺'), sticker(2, '😿')] });
  fireEvent.click(await screen.findByLabelText('😿'));
  expect(onSendSticker.mock.lastCall?.[0]).toEqual(sticker(2, '😿'));
  expect(screen.queryByText('+29')).toBeNull();
});

it('pages through found GIFs, and drops a page of an earlier search', async () => {
  const page = (name: string): Sample<GifPage> => ({
    results: [{ queryId: 'q', resultId: name, animation: { file_name: name } }],
    nextOffset: `after ${name}`,
  });
  const late = deferred<Sample<GifPage>>();
  bridge.answer('entity:gifs', ({ query, offset }) =>
    offset === 'after cat' ? late.promise : page(offset || query),
  );
  const { onSendInlineResult } = renderPicker({ initialTab: 'gifs' });

  search('Search GIFs', 'cat');
  fireEvent.click(await screen.findByText('Load more'));
  search('Search GIFs', 'dog');
  await act(async () => late.resolve(page('late cat')));
  fireEvent.click(await screen.findByText('Load more'));
  fireEvent.click(await screen.findByLabelText('after dog'));

  expect(onSendInlineResult).toHaveBeenCalledWith('q', 'after dog');
  expect(screen.queryByLabelText(/cat$/)).toBeNull();
});
