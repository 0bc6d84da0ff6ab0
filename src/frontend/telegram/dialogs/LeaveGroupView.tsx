import { useEffect, useState } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram, type AvatarUser } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { ArrowRight, Check } from '../../foundation/icons';
import { Button, Dialog, FieldInput } from '../../foundation/ui';
import { invokeGetMe } from '../data';
import shared from './dialogs.module.css';
import styles from './LeaveGroupView.module.css';
import { type TransferOwnership, useOwnershipTransfer } from './useOwnershipTransfer';

export interface LeaveGroupViewProps {
  groupName: string;
  isOwner: boolean;
  isChannel: boolean;
  canTransfer?: boolean;
  /** Those who may be appointed; the first is named as the next owner. */
  members: readonly AvatarUser[];
  onTransferOwnership: TransferOwnership;
  /** Leave; also called right after a transfer. */
  onConfirm: () => void;
  /** Stay. */
  onBack: () => void;
  /** The host's request to leave is under way. */
  isLeaving?: boolean;
  /** Why it failed. */
  error?: string | null;
}

const PAIR_AVATAR_PX = 56;
const ROW_AVATAR_PX = 40;

/** The dialog that confirms leaving a group or channel; open for as long as it is mounted. */
export function LeaveGroupView({
  groupName,
  isOwner,
  isChannel,
  canTransfer = true,
  members,
  onTransferOwnership,
  onConfirm,
  onBack,
  isLeaving = false,
  error,
}: LeaveGroupViewProps) {
  const [isAppointing, setAppointing] = useState(false);
  const [hasTransferred, setTransferred] = useState(false);
  const me = useMe();
  const onTransferred = () => {
    // Should the leave fail now, it is tried again as a plain member's.
    setTransferred(true);
    setAppointing(false);
    onConfirm();
  };
  const transfer = useOwnershipTransfer(onTransferOwnership, onTransferred, isAppointing);
  const group = <strong dir="auto">{groupName}</strong>;

  if (isAppointing) {
    return (
      <Dialog
        isOpen
        size="sm"
        title="Appoint Another Owner"
        onClose={onBack}
        description={<p className={shared.text}>Choose a member to become the new owner of {group}.</p>}
        busy={transfer.busy}
        holdWhileBusy
        cancelLabel={null}
        actions={
          <Button
            type="button"
            variant="secondary"
            disabled={transfer.busy}
            onClick={() => setAppointing(false)}
          >
            Back
          </Button>
        }
        submitLabel="Transfer & Leave"
        busyLabel="Transferring..."
        submitDisabled={transfer.selectedId === undefined || transfer.obstacle !== null}
        onSubmit={transfer.submit}
        error={transfer.obstacle}
      >
        <OwnerChoice members={members} transfer={transfer} />
      </Dialog>
    );
  }

  const kind = isChannel ? 'channel' : 'group';
  const owns = isOwner && !hasTransferred;
  const nextOwner = owns && canTransfer ? members[0] : undefined;
  const consequence = () => {
    if (nextOwner)
      return (
        <>
          If you leave, <strong dir="auto">{fullName(nextOwner)}</strong> will immediately become the new
          owner of {group}.
        </>
      );
    if (owns)
      return (
        <>
          You will leave {group}. As the {kind} owner, the {kind} will remain but you will lose ownership.
        </>
      );
    return `Are you sure you want to leave this ${kind}?`;
  };
  const choices = (
    <>
      <Button type="button" variant="secondary" disabled={isLeaving} onClick={() => onBack()}>
        Cancel
      </Button>
      <Button type="button" variant="danger" busy={isLeaving} onClick={() => onConfirm()}>
        {`Leave ${kind}`}
      </Button>
    </>
  );
  return (
    <Dialog
      isOpen
      size="sm"
      title={isChannel ? 'Leave Channel?' : 'Leave Group?'}
      onClose={onBack}
      error={error}
      description={
        <>
          {nextOwner && (
            <div className={styles.pair} aria-hidden="true">
              {me && (
                <>
                  <AvatarTelegram user={me} size={PAIR_AVATAR_PX} />
                  <ArrowRight />
                  <AvatarTelegram user={nextOwner} size={PAIR_AVATAR_PX} />
                </>
              )}
            </div>
          )}
          <p className={shared.text}>{consequence()}</p>
        </>
      }
      actions={
        nextOwner ? (
          <div className={styles.stacked}>
            <Button type="button" disabled={isLeaving} onClick={() => setAppointing(true)}>
              Appoint Another Owner
            </Button>
            {choices}
          </div>
        ) : (
          choices
        )
      }
    />
  );
}

function useMe(): Td.user | undefined {
  const [me, setMe] = useState<Td.user>();
  useEffect(() => {
    invokeGetMe().then(setMe, () => {}); // only the pair of avatars is left out
  }, []);
  return me;
}

interface OwnerChoiceProps {
  members: readonly AvatarUser[];
  transfer: ReturnType<typeof useOwnershipTransfer>;
}

function OwnerChoice({ members, transfer }: OwnerChoiceProps) {
  const { selectedId, password, busy, error, toggle, type } = transfer;
  return (
    <>
      <ul className={styles.members}>
        {members.map((member) => (
          <li key={member.id}>
            <button
              type="button"
              className={styles.member}
              aria-label={fullName(member)}
              aria-pressed={member.id === selectedId}
              disabled={busy}
              onClick={() => toggle(member.id)}
            >
              <AvatarTelegram user={member} size={ROW_AVATAR_PX} />
              <span className={styles.name}>{fullName(member)}</span>
              {member.id === selectedId && <Check size={18} className={styles.check} />}
            </button>
          </li>
        ))}
      </ul>
      {selectedId !== undefined && (
        <FieldInput
          key={selectedId}
          type="password"
          label="Your Telegram 2FA password"
          placeholder="Enter your password"
          autoComplete="off"
          autoFocus
          fullWidth
          value={password}
          error={error ?? undefined}
          onChange={({ target }) => type(target.value)}
        />
      )}
    </>
  );
}
