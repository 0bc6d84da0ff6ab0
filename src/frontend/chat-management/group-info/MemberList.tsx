/*
 * Draws a group's members as a virtualized list that scrolls with the panel, and asks for the next
 * page as the end comes near. Rows go from the paged source through the steady list to Virtuoso,
 * which mounts those near the view. An observer on an empty element below the rows triggers the
 * loading, and is absent while a page is pending, an error stands or nothing is left to read. A
 * click or context menu on a row goes back to the parent together with its member.
 */
import { memo, useEffect, useRef } from 'react';
import { Virtuoso } from 'react-virtuoso';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName, usernameOf } from '../../foundation/format';
import type { PagedRows } from '../../foundation/kit';
import { isGone, MemberRow, RoleTag, SkeletonRows, useSteadyList } from '../../foundation/ui';
import { PremiumBadge } from '../../telegram/preferences';
import type { GroupAdministrator, GroupMember } from '../group-data';
import { ReadFailure } from '../panel';
import styles from './groupInfo.module.css';

/** Must match the row's style. */
const ROW_HEIGHT_PX = 60;
const AVATAR_SIZE_PX = 48;
/** Rows are rendered, and the next page is loaded, this far outside the view. */
const LOOK_AHEAD_PX = 200;

interface RowActions {
  /** Both functions must be stable, so that a row re-renders only when its member changes. */
  onOpen(member: GroupMember): void;
  onMenu(member: GroupMember, row: HTMLElement): void;
}

interface MemberListProps extends RowActions {
  members: PagedRows<GroupMember>;
  administrators: ReadonlyMap<number, GroupAdministrator>;
  /** The panel's body, whose scrolling the list follows. */
  scroller: HTMLElement;
}

/** The visible members; the next page loads near the end. */
export function MemberList({ members, administrators, scroller, ...actions }: MemberListProps) {
  const { loadMore, pending } = members;
  const list = useRef<HTMLDivElement>(null);
  const rows = useSteadyList(members.rows, list, ({ user }) => user.id);
  const sentinel = useRef<HTMLDivElement>(null);
  // After a failure the end is still in view, so loading again would repeat without pause.
  const wantsMore = members.hasMore && pending === null && members.error === undefined;

  // A new IntersectionObserver reports its target once right after observe(). Since the effect
  // runs again when a page has arrived, a sentinel that is still within 200 px of the view
  // requests the next page without any scrolling.
  useEffect(() => {
    if (!wantsMore || !sentinel.current) return;
    const watcher = new IntersectionObserver(
      (entries) => entries.some((entry) => entry.isIntersecting) && void loadMore(),
      {
        root: scroller,
        rootMargin: `${LOOK_AHEAD_PX}px 0px`,
      },
    );
    watcher.observe(sentinel.current);
    return () => watcher.disconnect();
  }, [wantsMore, loadMore, scroller]);

  // The wrapper reserves the full height, for example 50 rows × 60 px = 3000 px. A row that is
  // gone keeps an empty box of the same height, because Virtuoso is told that the height is fixed.
  return (
    <div ref={list} className={styles.members} data-long-list>
      <div style={{ minHeight: rows.length * ROW_HEIGHT_PX }}>
        <Virtuoso
          customScrollParent={scroller}
          data={rows}
          fixedItemHeight={ROW_HEIGHT_PX}
          increaseViewportBy={LOOK_AHEAD_PX}
          overscan={LOOK_AHEAD_PX}
          computeItemKey={(_, { user }) => user.id}
          itemContent={(_, member) =>
            isGone(member) ? (
              <div style={{ height: ROW_HEIGHT_PX }} />
            ) : (
              <Row member={member} administrator={administrators.get(member.user.id)} {...actions} />
            )
          }
        />
      </div>
      {(members.loading || pending === 'more') && (
        <SkeletonRows count={3} rowHeight={ROW_HEIGHT_PX} avatarSize={AVATAR_SIZE_PX} />
      )}
      {members.error !== undefined && pending === null && (
        <ReadFailure onRetry={members.loaded ? loadMore : members.reload} />
      )}
      <div ref={sentinel} />
    </div>
  );
}

interface RowProps extends RowActions {
  member: GroupMember;
  administrator: GroupAdministrator | undefined;
}

/**
 * An entry in the administrators map wins over the member's own tag. An empty title becomes
 * undefined, and a member without a tag gets nothing.
 */
function memberRoleTag({ member, administrator }: Pick<RowProps, 'member' | 'administrator'>) {
  if (!administrator) return member.tag && <RoleTag variant="member" label={member.tag} />;
  return (
    <RoleTag variant={administrator.isOwner ? 'owner' : 'admin'} label={administrator.title || undefined} />
  );
}

/**
 * The memo compares props by identity, so a new member or administrator object redraws this row
 * alone.
 */
const Row = memo(function Row({ member, administrator, onOpen, onMenu }: RowProps) {
  const { user } = member;
  return (
    <MemberRow
      className={styles.member}
      avatar={<AvatarTelegram user={user} size={AVATAR_SIZE_PX} />}
      name={fullName(user)}
      badges={<PremiumBadge user={user} size={16} />}
      detail={`@${usernameOf(user) || 'user'}`}
      onClick={() => onOpen(member)}
      onContextMenu={(event) => {
        // Without this the browser's own context menu would open over the list's menu.
        event.preventDefault();
        onMenu(member, event.currentTarget);
      }}
    >
      {memberRoleTag({ member, administrator })}
    </MemberRow>
  );
});
