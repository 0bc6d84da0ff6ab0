/*
 * Lists a chat's media of one kind, loads further pages while scrolling and opens the viewer above
 * the list. Pages from useSharedMedia feed a grid or a list, depending on the tab's layout. A
 * click stores the message's key, from which the viewer's index is worked out on each render. The
 * viewer steps by calling the same select function, and closing it clears the key.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { Dialog, EmptyState, Spinner } from '../../../foundation/ui';
import { messageKey } from '../../data';
import { opensInMediaViewer } from '../messageMedia';
import { MediaViewer } from './MediaViewer';
import styles from './SharedMediaBrowser.module.css';
import { SharedMediaGrid } from './SharedMediaGrid';
import { SharedMediaList } from './SharedMediaList';
import { SHARED_MEDIA_TABS, type SharedMediaKind } from './tabs';
import { useSharedMedia } from './useSharedMedia';

export interface SharedMediaBrowserProps {
  chatId: number;
  chatName: string;
  mediaType: SharedMediaKind;
  /** The count shown until everything is loaded. */
  totalCount?: number;
  /** Presses outside leave the dialog open. */
  disableOutsideClose?: boolean;
  onClose: () => void;
}

const LOAD_AHEAD_PX = 200;

/** The dialog of one kind of a chat's shared media. */
export function SharedMediaBrowser(props: SharedMediaBrowserProps) {
  // The key remounts the browser when the chat or kind changes, so the selected item and scroll
  // position do not carry over.
  return <Browser key={`${props.chatId}:${props.mediaType}`} {...props} />;
}

function Browser({
  chatId,
  chatName,
  mediaType,
  totalCount = 0,
  disableOutsideClose,
  onClose,
}: SharedMediaBrowserProps) {
  const { title, icon, layout } = SHARED_MEDIA_TABS[mediaType];
  const noun = title.toLowerCase();
  const { items, isLoading, hasMore, hasFailed, loadMore } = useSharedMedia(chatId, mediaType);
  // The given count may be out of date, so the loaded items can exceed it: with a count of 50 and
  // 60 loaded, 60 is shown. Once there are no more pages, the loaded number alone counts.
  const total = hasMore ? Math.max(totalCount, items.length) : items.length;

  // A key and not an index, because positions can shift as the list changes.
  const [selectedKey, setSelectedKey] = useState<string>();
  const select = useCallback((message: Td.message) => setSelectedKey(messageKey(message)), []);
  // The viewer steps through these items alone. If some loaded items are left out, its counter
  // uses this list's length, as the chat's total would count items it cannot reach.
  const viewable = items.filter(opensInMediaViewer);
  // Gives -1 when nothing is selected or the selected item has left the list, and the viewer is
  // then not rendered.
  const selectedIndex = viewable.findIndex((item) => messageKey(item) === selectedKey);

  const scroller = useRef<HTMLDivElement>(null);
  const loadIfNearEnd = () => {
    // Scrolling fires many times during one load, so isLoading keeps a page from being requested
    // again.
    if (!scroller.current || !hasMore || isLoading) return;
    const { scrollHeight, scrollTop, clientHeight } = scroller.current;
    // With a content height of 2000 and a view of 600, loading starts at a scroll position of
    // 1200, where 800 is left including the view. Content shorter than the view always passes, so
    // pages follow until it is filled or hasMore is false.
    if (scrollHeight - scrollTop <= clientHeight + LOAD_AHEAD_PX) void loadMore();
  };
  // Also after every render: a page that does not fill the view can't be scrolled.
  useEffect(loadIfNearEnd);

  return (
    <Dialog
      isOpen
      flush
      tall
      title={`${chatName} - ${title}`}
      description={`${total} ${noun}`}
      closeLabel="Close media"
      disableOutsideClose={disableOutsideClose}
      onClose={onClose}
    >
      <div ref={scroller} className={styles.scroller} onScroll={loadIfNearEnd}>
        {items.length > 0 &&
          (layout === 'grid' ? (
            <SharedMediaGrid items={items} title={title} onItemClick={select} />
          ) : (
            <SharedMediaList items={items} mediaType={mediaType} onOpenViewer={select} />
          ))}
        {isLoading && (
          <div className={styles.status}>
            <Spinner />
          </div>
        )}
        {items.length === 0 && !hasMore && (
          <div className={styles.status}>
            {hasFailed ? (
              <EmptyState tone="error" title={`Couldn't load ${noun}`} />
            ) : (
              <EmptyState
                title={`${icon} No ${noun} found`}
                description={`${title} shared in this chat will appear here`}
              />
            )}
          </div>
        )}
      </div>

      {selectedIndex >= 0 && (
        <MediaViewer
          items={viewable}
          index={selectedIndex}
          total={viewable.length === items.length ? total : viewable.length}
          onSelect={select}
          onClose={() => setSelectedKey(undefined)}
        />
      )}
    </Dialog>
  );
}
