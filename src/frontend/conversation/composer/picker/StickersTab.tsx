/*
 * Offers the user's favorite, recent and installed stickers, or the results of a search in their
 * place. Selecting a sticker in any of these views calls onSendSticker.
 */
import { useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow, useSearch } from '../../../foundation/kit';
import { ButtonGrid, EmptyState, leadInto, SearchBar } from '../../../foundation/ui';
import styles from './picker.module.css';
import {
  loadFavoriteStickers,
  loadInstalledStickerSets,
  loadRecentStickers,
  searchStickers,
} from './pickerData';
import { Section, StickerGrid, StickerSetSection } from './sections';

export interface StickersTabProps {
  onSendSticker(sticker: Td.sticker): void;
}

const SEARCH_DELAY_MS = 200;

/**
 * Waits for all three lists, so the sections appear together, and one failed load fails the whole.
 * The order must match the destructuring in content.
 */
const loadLibrary = () =>
  Promise.all([loadFavoriteStickers(), loadRecentStickers(), loadInstalledStickerSets('regular')]);

export function StickersTab({ onSendSticker }: StickersTabProps) {
  const { value: library } = useFollow('library', { read: loadLibrary });
  const [text, setText] = useState('');
  const list = useRef<HTMLDivElement>(null);
  // Blank text gives null, which means no search and brings the library back.
  const found = useSearch(text.trim() || null, SEARCH_DELAY_MS, (query) => searchStickers('regular', query));

  // The order of the checks matters: search results come before the library's state, so a search
  // can show its results while the library is still loading.
  function content() {
    if (found?.length === 0) return <EmptyState compact title="No stickers found." />;
    if (found) return <StickerGrid stickers={found} onSelect={onSendSticker} />;
    if (!library) return <EmptyState compact tone="loading" title="Loading stickers…" />;
    // True only if favorites, recent stickers and sets are all empty; any one of them is enough to
    // show the sections.
    if (library.every((list) => list.length === 0)) {
      return (
        <EmptyState compact title="No sticker packs installed yet. Add some in Telegram to use them here." />
      );
    }
    const [favorites, recent, sets] = library;
    // Leaves out the title along with an empty list.
    const section = (title: string, stickers: Td.sticker[]) =>
      stickers.length > 0 && (
        <Section title={title}>
          <StickerGrid stickers={stickers} onSelect={onSendSticker} />
        </Section>
      );
    return (
      <>
        {section('Favorites', favorites)}
        {section('Recently used', recent)}
        {sets.map((info) => (
          <StickerSetSection key={info.id} info={info} onSelect={onSendSticker} />
        ))}
      </>
    );
  }

  return (
    <>
      <div className={styles.search}>
        <SearchBar
          fullWidth
          placeholder="Search stickers by emoji or name"
          aria-label="Search stickers"
          value={text}
          onSearch={setText}
          onKeyDown={leadInto(list)}
        />
      </div>
      <ButtonGrid ref={list} aria-label="Stickers" className={styles.list}>
        {content()}
      </ButtonGrid>
    </>
  );
}
