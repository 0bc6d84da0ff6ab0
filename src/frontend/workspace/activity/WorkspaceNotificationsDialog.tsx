import { type UIEvent, useEffect, useMemo, useState } from 'react';
import { Close, Notification } from '../../foundation/icons';
import { EmptyState, IconButton, ModalDialog, Spinner } from '../../foundation/ui';
import { computeReadThroughCursor, isUnreadActivityItem, mergeActivityEntries } from './activityItems';
import { describeActivityEntry, formatActivityTime } from './activityTexts';
import { useActivityNames } from './useActivityNames';
import { useLocalQuickLinkEntries, useOrganizationActivity } from './useOrganizationActivity';
import styles from './WorkspaceNotificationsDialog.module.css';

const TITLE = 'Workspace Notifications';
const MARK_READ_DELAY_MS = 400;
const AT_END_PX = 4;
const LOAD_MORE_PX = 160;

interface WorkspaceNotificationsDialogProps {
  orgId: string;
  orgName?: string;
  isOpen: boolean;
  onClose(): void;
}

/** The unread rows that have scrolled past the top; at the end of the list, also those in view. */
function cursorsPassed(body: HTMLElement, isAtEnd: boolean): string[] {
  const frame = body.getBoundingClientRect();
  return [...body.querySelectorAll<HTMLElement>('[data-unread-cursor]')].flatMap((row) => {
    const { top, bottom } = row.getBoundingClientRect();
    return bottom <= frame.top || (isAtEnd && top < frame.bottom) ? (row.dataset.unreadCursor ?? []) : [];
  });
}

/** A workspace's whole feed, marked read as the user sees it. Keep it mounted while closed: marking takes a moment. */
export function WorkspaceNotificationsDialog(props: WorkspaceNotificationsDialogProps) {
  return <Notifications key={props.orgId} {...props} />;
}

function Notifications({ orgId, orgName, isOpen, onClose }: WorkspaceNotificationsDialogProps) {
  const feed = useOrganizationActivity(orgId, isOpen);
  const localItems = useLocalQuickLinkEntries(orgId);
  const items = useMemo(() => mergeActivityEntries(feed.items, localItems), [feed.items, localItems]);
  const names = useActivityNames(orgId, items, orgName);
  const [seenCursors, setSeenCursors] = useState<ReadonlySet<string>>(new Set());
  const see = (cursors: string[]) => setSeenCursors((seen) => new Set([...seen, ...cursors]));

  const { markReadThrough } = feed;
  // Below the entries that are loaded there may be many more, but seldom any that is unread.
  const hasUnreadBelow = items.filter(isUnreadActivityItem).length < feed.state.unreadCount;
  const readThrough = computeReadThroughCursor({
    items,
    seenCursors,
    hasMore: feed.hasMore && hasUnreadBelow,
    readPosition: feed.state.readPosition,
  });
  useEffect(() => {
    if (!readThrough) return;
    const timer = setTimeout(() => {
      markReadThrough(readThrough).catch((error) =>
        console.error('Failed marking notifications read:', error),
      );
    }, MARK_READ_DELAY_MS);
    return () => clearTimeout(timer);
  }, [readThrough, markReadThrough]);

  function handleScroll({ currentTarget: body }: UIEvent<HTMLElement>): void {
    const remainingPx = body.scrollHeight - body.scrollTop - body.clientHeight;
    const passed = cursorsPassed(body, remainingPx < AT_END_PX);
    if (passed.length > 0) see(passed);
    if (remainingPx < LOAD_MORE_PX) feed.fetchMore();
  }

  function renderBody() {
    if (feed.isLoading && items.length === 0) return <Spinner className={styles.spinner} />;
    if (feed.error) return <EmptyState compact tone="error" title={feed.error} />;
    if (items.length === 0) return <EmptyState compact title="No notifications yet for this workspace." />;
    return (
      <ul>
        {items.map((item) => {
          const isNew = isUnreadActivityItem(item) && !seenCursors.has(item.cursor);
          return (
            <li
              key={item.cursor}
              data-unread-cursor={isNew ? item.cursor : undefined}
              onMouseEnter={isNew ? () => see([item.cursor]) : undefined}
            >
              <span>{describeActivityEntry(item, names)}</span>
              <time>{formatActivityTime(item.tsMs)}</time>
              <small>{item.entityType.replaceAll('_', ' ')}</small>
            </li>
          );
        })}
      </ul>
    );
  }

  return (
    <ModalDialog
      isOpen={isOpen}
      title={TITLE}
      description={`What has changed in ${names.orgName}`}
      onClose={onClose}
    >
      <div className={styles.panel}>
        <div className={styles.heading}>
          <Notification size={20} />
          <h2>{TITLE}</h2>
          <IconButton size="sm" aria-label="Close notifications" onClick={onClose}>
            <Close size={18} />
          </IconButton>
        </div>
        {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must reach the list to scroll it */}
        <div className={styles.body} tabIndex={0} data-long-list onScroll={handleScroll}>
          {isOpen && renderBody()}
          {feed.isLoadingMore && <p className={styles.more}>Loading more notifications…</p>}
        </div>
      </div>
    </ModalDialog>
  );
}
