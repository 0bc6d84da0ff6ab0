/*
 * Shows the saved GIFs while the search field is blank, and otherwise pages of found ones. The tab
 * holds the text and tells GifResults the query only once typing has paused; until then it passes
 * null. A saved GIF is sent as its animation, a found one by the ids of its inline query and
 * result. Both kinds are drawn by GifThumb.
 */
import { useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { GifPage } from '../../../../shared/telegram-conversations';
import { useDebouncedValue, useFollow, usePagedList } from '../../../foundation/kit';
import { Button, ButtonGrid, EmptyState, leadInto, SearchBar } from '../../../foundation/ui';
import styles from './picker.module.css';
import { loadSavedAnimations, searchGifsPage } from './pickerData';
import { imageThumbnail, useFileUrl } from './stickerPreview';

export interface GifsTabProps {
  chatId: number;
  onSendAnimation(animation: Td.animation): void;
  onSendInlineResult(queryId: string, resultId: string): void;
}

const SEARCH_DELAY_MS = 300;

type FoundGif = GifPage['results'][number];
/**
 * Joins both ids, since a result id identifies a result only within its own inline query.
 */
const keyOfGif = ({ queryId, resultId }: FoundGif) => `${queryId}:${resultId}`;

export function GifsTab({ chatId, onSendAnimation, onSendInlineResult }: GifsTabProps) {
  // Followed by the tab and not by SavedGifs, so the list is still there when the user clears a
  // search.
  const { value: saved } = useFollow('saved', { read: loadSavedAnimations });
  const [text, setText] = useState('');
  const list = useRef<HTMLDivElement>(null);
  const query = text.trim();
  // False while the debounced value lags behind: after typing 't' to make 'cat', it is still 'ca'
  // until 300 ms have passed. Clearing the field needs no wait, because the choice between saved
  // and found GIFs uses the query itself.
  const isSettled = useDebouncedValue(query, SEARCH_DELAY_MS) === query;

  return (
    <>
      <div className={styles.search}>
        <SearchBar
          fullWidth
          placeholder="Search GIFs"
          aria-label="Search GIFs"
          value={text}
          onSearch={setText}
          onKeyDown={leadInto(list)}
        />
      </div>
      <ButtonGrid ref={list} aria-label="GIFs" className={styles.list}>
        {query ? (
          <GifResults
            chatId={chatId}
            query={isSettled ? query : null}
            onSendInlineResult={onSendInlineResult}
          />
        ) : (
          <SavedGifs saved={saved} onSendAnimation={onSendAnimation} />
        )}
      </ButtonGrid>
    </>
  );
}

function SavedGifs({
  saved,
  onSendAnimation,
}: { saved?: Td.animation[] } & Pick<GifsTabProps, 'onSendAnimation'>) {
  // Undefined means still loading, an empty array that nothing is saved; the two must stay
  // distinct.
  if (!saved) return <EmptyState compact tone="loading" title="Loading GIFs…" />;
  if (saved.length === 0) return <EmptyState compact title="No saved GIFs. Search above to find one." />;
  return (
    <div className={styles.gifGrid}>
      {saved.map((animation) => (
        <GifThumb
          key={animation.animation.id}
          animation={animation}
          onSelect={() => onSendAnimation(animation)}
        />
      ))}
    </div>
  );
}

function GifResults({
  chatId,
  query,
  onSendInlineResult,
}: { query: string | null } & Omit<GifsTabProps, 'onSendAnimation'>) {
  // A null query makes the key null, so the loading message shows while the user types. The chat
  // is part of the key because the search is made for that chat. A new key starts a new list, and
  // a late page of the earlier search is dropped.
  const gifs = usePagedList<FoundGif>(query && `${chatId}:${query}`, {
    async readPage(offset) {
      // The query is set whenever a page is read, because a null one gives no key. The first page
      // has no offset yet and asks with an empty string.
      const { results, nextOffset } = await searchGifsPage(chatId, query!, offset ?? '');
      // An empty nextOffset marks the last page and becomes null, which ends the paging.
      return { rows: results, nextCursor: nextOffset || null };
    },
    keyOf: keyOfGif,
    pageSize: 1, // only a lower limit: Telegram decides how many it returns
  });
  if (!gifs.loaded) return <EmptyState compact tone="loading" title="Loading GIFs…" />;

  // Disables the button while a page is on its way, so a second click cannot ask for it again.
  const isLoadingMore = gifs.pending !== null;
  return (
    <>
      {gifs.rows.length === 0 && <EmptyState compact title="No GIFs found." />}
      <div className={styles.gifGrid}>
        {gifs.rows.map((found) => (
          <GifThumb
            key={keyOfGif(found)}
            animation={found.animation}
            onSelect={() => onSendInlineResult(found.queryId, found.resultId)}
          />
        ))}
      </div>
      {gifs.hasMore && (
        <Button
          type="button"
          variant="secondary"
          size="sm"
          fullWidth
          className={styles.loadMore}
          disabled={isLoadingMore}
          onClick={gifs.loadMore}
        >
          {isLoadingMore ? 'Loading…' : 'Load more'}
        </Button>
      )}
    </>
  );
}

/** Shows a still picture; the animation is downloaded only when hovered or focused. */
function GifThumb({ animation, onSelect }: { animation: Td.animation; onSelect(): void }) {
  const [isActive, setIsActive] = useState(false);
  const { minithumbnail } = animation;
  // Prefers the thumbnail file and falls back to the tiny JPEG embedded in the animation, which
  // needs no download. With neither, the button shows the text 'GIF'.
  const poster =
    useFileUrl(imageThumbnail(animation)) ??
    (minithumbnail && `data:image/jpeg;base64,${minithumbnail.data}`);
  // Undefined while inactive, so no file is requested. After activation the still picture stays
  // until the URL is there.
  const url = useFileUrl(isActive ? animation.animation : undefined);
  const still = poster ? <img src={poster} alt="" draggable={false} /> : 'GIF';
  return (
    <button
      type="button"
      tabIndex={-1}
      className={styles.gif}
      aria-label={animation.file_name || 'GIF'}
      onClick={onSelect}
      onMouseEnter={() => setIsActive(true)}
      onMouseLeave={() => setIsActive(false)}
      onFocus={() => setIsActive(true)}
      onBlur={() => setIsActive(false)}
    >
      {isActive && url ? <video src={url} poster={poster} muted loop autoPlay playsInline /> : still}
    </button>
  );
}
