import { useState } from 'react';
import type * as Td from 'tdlib-types';
import type { GifPage } from '../../../../shared/telegram-conversations';
import { useAsyncAction, useFollow } from '../../../foundation/kit';
import { Button, SearchBar } from '../../../foundation/ui';
import styles from './picker.module.css';
import { loadSavedAnimations, searchGifsPage } from './pickerData';
import { Hint } from './sections';
import { imageThumbnail, useFileUrl } from './stickerPreview';
import { useSearch } from './useSearch';

export interface GifsTabProps {
  chatId: number;
  onSendAnimation(animation: Td.animation): void;
  onSendInlineResult(queryId: string, resultId: string): void;
}

const SEARCH_DELAY_MS = 300;

export function GifsTab({ chatId, onSendAnimation, onSendInlineResult }: GifsTabProps) {
  const { value: saved } = useFollow('saved', { read: loadSavedAnimations });
  const [text, setText] = useState('');
  const query = text.trim();

  return (
    <>
      <div className={styles.search}>
        <SearchBar
          fullWidth
          placeholder="Search GIFs"
          aria-label="Search GIFs"
          value={text}
          onSearch={setText}
        />
      </div>
      <div className={styles.list}>
        {query ? (
          // The key discards the pages and pending responses of the previous search.
          <GifResults
            key={`${chatId}:${query}`}
            chatId={chatId}
            query={query}
            onSendInlineResult={onSendInlineResult}
          />
        ) : (
          <SavedGifs saved={saved} onSendAnimation={onSendAnimation} />
        )}
      </div>
    </>
  );
}

function SavedGifs({
  saved,
  onSendAnimation,
}: { saved?: Td.animation[] } & Pick<GifsTabProps, 'onSendAnimation'>) {
  if (!saved) return <Hint>Loading GIFs…</Hint>;
  if (saved.length === 0) return <Hint>No saved GIFs. Search above to find one.</Hint>;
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
}: { query: string } & Omit<GifsTabProps, 'onSendAnimation'>) {
  const firstPage = useSearch(query, SEARCH_DELAY_MS, () => searchGifsPage(chatId, query));
  const [laterPages, setLaterPages] = useState<GifPage[]>([]);
  const more = useAsyncAction((offset: string) => searchGifsPage(chatId, query, offset), {
    onSuccess: (page) => setLaterPages((pages) => [...pages, page]),
  });
  if (!firstPage) return <Hint>Loading GIFs…</Hint>;

  const results = [firstPage, ...laterPages].flatMap((page) => page.results);
  const { nextOffset } = laterPages.at(-1) ?? firstPage;
  return (
    <>
      {results.length === 0 && <Hint>No GIFs found.</Hint>}
      <div className={styles.gifGrid}>
        {results.map(({ queryId, resultId, animation }) => (
          <GifThumb
            key={`${queryId}:${resultId}`}
            animation={animation}
            onSelect={() => onSendInlineResult(queryId, resultId)}
          />
        ))}
      </div>
      {nextOffset && (
        <Button
          type="button"
          variant="secondary"
          size="sm"
          fullWidth
          className={styles.loadMore}
          disabled={more.busy}
          onClick={() => more.run(nextOffset)}
        >
          {more.busy ? 'Loading…' : 'Load more'}
        </Button>
      )}
    </>
  );
}

/** Shows a still picture; the animation is downloaded only when hovered or focused. */
function GifThumb({ animation, onSelect }: { animation: Td.animation; onSelect(): void }) {
  const [isActive, setIsActive] = useState(false);
  const { minithumbnail } = animation;
  const poster =
    useFileUrl(imageThumbnail(animation)) ??
    (minithumbnail && `data:image/jpeg;base64,${minithumbnail.data}`);
  const url = useFileUrl(isActive ? animation.animation : undefined);
  const still = poster ? <img src={poster} alt="" draggable={false} /> : 'GIF';
  return (
    <button
      type="button"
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
