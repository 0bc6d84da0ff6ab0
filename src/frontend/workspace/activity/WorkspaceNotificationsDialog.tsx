/*
 * Lists a workspace's activity together with its local quick link events, and reports how far it
 * has been read. A row tells its parent when it has been seen; the parent collects those cursors,
 * works out the furthest one that can be marked without skipping an unseen entry, and sends it
 * after a short pause. The seen cursors live above the rows, which exist only while the dialog is
 * open, so they outlast closing. Scrolling near the end fetches older entries.
 */
import { type UIEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { Notification } from '../../foundation/icons';
import { logFailureAs } from '../../foundation/observability';
import { Button, Dialog, EmptyState, Spinner } from '../../foundation/ui';
import { watchInView } from '../../telegram/media';
import {
  type ActivityFeedItem,
  computeReadThroughCursor,
  isUnreadActivityItem,
  mergeActivityEntries,
} from './activityItems';
import { type ActivityNames, describeActivityEntry, formatActivityTime } from './activityTexts';
import { useActivityNames } from './useActivityNames';
import { useLocalQuickLinkEntries, useOrganizationActivity } from './useOrganizationActivity';
import styles from './WorkspaceNotificationsDialog.module.css';

/**
 * The wait starts again whenever the furthest cursor changes, so rows seen in quick succession
 * lead to one call.
 */
const MARK_READ_DELAY_MS = 400;
/** An entry counts as seen after it has been in view for this long. */
const SEEN_AFTER_MS = 500;
const LOAD_MORE_PX = 160;

interface WorkspaceNotificationsDialogProps {
  orgId: string;
  orgName?: string;
  isOpen: boolean;
  onClose(): void;
}

/**
 * A workspace's whole feed. Keep it mounted while closed, since seen entries are marked read with a delay.
 */
export function WorkspaceNotificationsDialog(props: WorkspaceNotificationsDialogProps) {
  // The key gives each workspace its own state: cursors seen in one do not count for another, and
  // a report still waiting is dropped on a switch.
  return <Notifications key={props.orgId} {...props} />;
}

function Notifications({ orgId, orgName, isOpen, onClose }: WorkspaceNotificationsDialogProps) {
  const feed = useOrganizationActivity(orgId, isOpen);
  const localItems = useLocalQuickLinkEntries(orgId);
  const items = useMemo(() => mergeActivityEntries(feed.items, localItems), [feed.items, localItems]);
  const names = useActivityNames(orgId, items, orgName);
  const [seenCursors, setSeenCursors] = useState<ReadonlySet<string>>(new Set());
  // Builds on the latest set, since several rows can report before the next render. Adding a
  // cursor twice leaves the content as it was.
  const see = (cursor: string) => setSeenCursors((seen) => new Set([...seen, cursor]));

  const { markReadThrough } = feed;
  // More entries may follow, but they are all read if the loaded ones include every unread entry.
  const hasUnreadBelow = items.filter(isUnreadActivityItem).length < feed.state.unreadCount;
  // With 2 unread entries loaded and an `unreadCount` of 2, older pages do not hold the mark back.
  // With a count of 5 they do, unless the loaded entries reach down to `readPosition`.
  const readThrough = computeReadThroughCursor({
    items,
    seenCursors,
    hasMore: feed.hasMore && hasUnreadBelow,
    readPosition: feed.state.readPosition,
  });
  useEffect(() => {
    if (!readThrough) return;
    const timer = setTimeout(() => {
      markReadThrough(readThrough).catch(logFailureAs('Failed marking notifications read:'));
    }, MARK_READ_DELAY_MS);
    return () => clearTimeout(timer);
  }, [readThrough, markReadThrough]);

  function handleScroll({ currentTarget: body }: UIEvent<HTMLElement>): void {
    // With 1000 px of content, 500 scrolled off and 400 visible, 100 remain, which is under the
    // limit of 160.
    const remainingPx = body.scrollHeight - body.scrollTop - body.clientHeight;
    if (remainingPx < LOAD_MORE_PX) feed.fetchMore();
  }

  const failure = (
    <EmptyState compact tone="error" title={feed.error}>
      <Button size="sm" variant="secondary" onClick={feed.retry}>
        Try again
      </Button>
    </EmptyState>
  );

  function renderBody() {
    // The spinner shows only while there are no rows to keep. The error is tested before the empty
    // state, or a failed first load would read as a workspace without notifications.
    if (feed.isLoading && items.length === 0) return <Spinner className={styles.spinner} />;
    if (items.length === 0 && feed.error) return failure;
    if (items.length === 0)
      return <EmptyState icon={<Notification />} title="No notifications yet for this workspace." />;
    return (
      <>
        <ul>
          {items.map((item) => (
            <NotificationRow
              key={item.cursor}
              item={item}
              names={names}
              isNew={isUnreadActivityItem(item) && !seenCursors.has(item.cursor)}
              onSeen={() => see(item.cursor)}
            />
          ))}
        </ul>
        {feed.error && failure}
      </>
    );
  }

  return (
    <Dialog
      isOpen={isOpen}
      flush
      tall
      size="lg"
      title={
        <>
          <Notification size={20} />
          Workspace Notifications
        </>
      }
      closeLabel="Close notifications"
      onClose={onClose}
    >
      <section
        aria-label="Notifications"
        className={styles.body}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must reach the list to scroll it
        tabIndex={0}
        data-long-list
        onScroll={handleScroll}
      >
        {isOpen && renderBody()}
        {feed.isLoadingMore && <p className={styles.more}>Loading more notifications…</p>}
      </section>
    </Dialog>
  );
}

interface NotificationRowProps {
  item: ActivityFeedItem;
  names: ActivityNames;
  /** Unread, and not yet seen in this dialog. */
  isNew: boolean;
  /**
   * Can be called twice for one row, first by the timer and then when the row is pointed at or
   * scrolled past.
   */
  onSeen(): void;
}

/**
 * Seeing and unmarking are separate: half a second in view reports the row but leaves its mark,
 * while pointing at it or scrolling past it reports and unmarks at once.
 */
function NotificationRow({ item, names, isNew, onSeen }: NotificationRowProps) {
  /** While one reads, the mark stays: until the row is pointed at or scrolled past, or the dialog closes. */
  const [isMarked, setMarked] = useState(isNew);
  const row = useRef<HTMLLIElement>(null);
  // Lets the effect call the latest callback without depending on it. The parent passes a new
  // `onSeen` on each render, which would otherwise restart the timer.
  const see = useEffectEvent(onSeen);
  function pass(): void {
    setMarked(false);
    onSeen();
  }
  const passOnScroll = useEffectEvent(pass);
  useEffect(() => {
    const element = row.current;
    // The scrolling section of the dialog. The row must stand inside a `section`, or it is not
    // watched at all.
    const list = element?.closest('section');
    if (!isMarked || !element || !list) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const unwatch = watchInView(element, (isVisible) => {
      // Each report of visibility cancels the count, so 300 ms in view, a break and 300 ms more do
      // not add up.
      clearTimeout(timer);
      if (isVisible) timer = setTimeout(() => see(), SEEN_AFTER_MS);
    });

    const isAbove = () => element.getBoundingClientRect().bottom <= list.getBoundingClientRect().top;
    let wasReached = !isAbove(); // news may come in above what one reads
    function handleScroll(): void {
      // A row inserted above the visible part starts as not reached, so scrolling on does not pass
      // it. Once it has come down into view, scrolling past it does.
      if (!isAbove()) wasReached = true;
      else if (wasReached) passOnScroll();
    }
    list.addEventListener('scroll', handleScroll);
    // Also runs when the mark is cleared, so an unmarked row keeps no timer, watcher or listener.
    return () => {
      clearTimeout(timer);
      unwatch();
      list.removeEventListener('scroll', handleScroll);
    };
  }, [isMarked]);

  return (
    <li
      ref={row}
      data-unread-cursor={isMarked ? item.cursor : undefined}
      onMouseMove={isMarked ? pass : undefined}
    >
      <span>{describeActivityEntry(item, names)}</span>
      <time>{formatActivityTime(item.tsMs)}</time>
      <small>{item.entityType.replaceAll('_', ' ')}</small>
    </li>
  );
}
