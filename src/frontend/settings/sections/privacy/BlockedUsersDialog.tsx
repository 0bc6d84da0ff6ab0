/*
 * Lists blocked users page by page and lets the user unblock them. `usePagedList` holds the rows,
 * and its cursor counts positions in the list as it stood before anyone was unblocked here.
 * `unblocked` turns such a position into one that fits the shorter list on the server. Page reads
 * and unblocks both report the remaining number through `onChange`, so the count outside the
 * dialog keeps up.
 */
import { useRef, useState } from 'react';
import { AvatarTelegram } from '../../../foundation/avatars';
import { User } from '../../../foundation/icons';
import { useAsyncAction, usePagedList } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Button, Dialog, EmptyState, LoadMoreButton, MemberRow } from '../../../foundation/ui';
import styles from '../common/sections.module.css';
import { type BlockedRow, readBlocked, unblock } from './requests';

interface BlockedUsersDialogProps {
  /**
   * Gets the number of users still blocked, after a page is read and after a user is unblocked.
   */
  onChange(count: number): void;
  onClose(): void;
}

export function BlockedUsersDialog({ onChange, onClose }: BlockedUsersDialogProps) {
  // Offsets and the total ignore users unblocked here, else the next page would skip people.
  const unblocked = useRef(0);
  const blocked = usePagedList<BlockedRow, number>('blocked', {
    pageSize: 100,
    keyOf: (row) => row.key,
    async readPage(place, limit) {
      // The first page has no cursor and starts at 0.
      const start = place ?? 0;
      // The server's list has moved up by the users unblocked here. With a cursor of 100 and 3
      // unblocked, the read starts at 97; starting at 100 would skip three people.
      const { rows, total } = await logged('BlockedUsersDialog: load failed', () =>
        readBlocked(start - unblocked.current, limit),
      );
      onChange(total);
      const end = start + rows.length;
      // The total just read lacks the users unblocked here, so they are added back to match the
      // cursor. With 247 left and 3 unblocked, `whole` is 250; a page of 100 from 100 ends at 200,
      // so 200 is the next cursor.
      const whole = total + unblocked.current;
      // An empty page ends the list even if the total promises more, since the cursor could not
      // move on from it.
      return { rows, total: whole, nextCursor: rows.length > 0 && end < whole ? end : null };
    },
  });
  const { rows, total = 0 } = blocked;
  const [target, setTarget] = useState<BlockedRow>();
  const unblocking = useAsyncAction(
    async (row: BlockedRow) => {
      // Remembered so that the pressed button alone reads 'Unblocking...', though the others are
      // disabled too.
      setTarget(row);
      await logged('BlockedUsersDialog: unblock failed', () => unblock(row.sender));
      // The counter and the rows change after the awaited request, so a failed unblock leaves the
      // offsets and the list as they were.
      unblocked.current += 1;
      blocked.update((held) => held.filter((other) => other !== row));
      // `total` still includes the users unblocked here: 250 with a second unblock gives 248.
      onChange(total - unblocked.current);
    },
    { done: 'Unblocked', failed: target?.name, describeError: 'Failed to unblock.' },
  );

  return (
    <Dialog
      isOpen
      tall
      title="Blocked Users"
      description="Blocked users can't message or call you."
      onClose={onClose}
      error={blocked.error ? 'Failed to load blocked users.' : unblocking.error}
    >
      {blocked.loading && <EmptyState compact tone="loading" title="Loading..." />}
      {blocked.loaded && !blocked.hasMore && rows.length === 0 && (
        <EmptyState compact icon={<User />} title="No blocked users." />
      )}
      <div className={styles.rows}>
        {rows.map((row) => (
          <MemberRow
            key={row.key}
            name={row.name}
            avatar={
              <AvatarTelegram
                size={40}
                {...('user_id' in row.sender
                  ? { user_id: row.sender.user_id }
                  : { chat_id: row.sender.chat_id })}
              />
            }
          >
            <Button
              size="sm"
              variant="secondary"
              disabled={unblocking.busy}
              onClick={() => unblocking.run(row)}
            >
              {unblocking.busy && row === target ? 'Unblocking...' : 'Unblock'}
            </Button>
          </MemberRow>
        ))}
      </div>
      <LoadMoreButton list={blocked} />
    </Dialog>
  );
}
