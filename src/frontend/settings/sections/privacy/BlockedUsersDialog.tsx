import { useState } from 'react';
import { AvatarTelegram } from '../../../foundation/avatars';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Button, Dialog, MemberRow } from '../../../foundation/ui';
import { ListStatus } from '../common/ListStatus';
import { useReading } from '../common/reading';
import { type BlockedRow, readBlocked, unblock } from './requests';

export function BlockedUsersDialog({
  onChange,
  onClose,
}: {
  onChange(count: number): void;
  onClose(): void;
}) {
  const blocked = useReading('BlockedUsersDialog: load failed', async () => {
    const list = await readBlocked();
    onChange(list.total);
    return list;
  });
  const { rows = [], total = 0 } = blocked.value ?? {};
  const [target, setTarget] = useState<BlockedRow>();
  const unblocking = useAsyncAction(
    async (row: BlockedRow) => {
      setTarget(row);
      await logged('BlockedUsersDialog: unblock failed', () => unblock(row.sender));
      blocked.set({ rows: rows.filter((other) => other !== row), total: total - 1 });
      onChange(total - 1);
    },
    { describeError: 'Failed to unblock.' },
  );
  return (
    <Dialog
      isOpen
      title="Blocked Users"
      description="Blocked users can't message or call you."
      onClose={onClose}
      error={blocked.error ? 'Failed to load blocked users.' : unblocking.error}
    >
      <ListStatus reading={blocked} isEmpty={rows.length === 0} emptyText="No blocked users." />
      <div>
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
    </Dialog>
  );
}
