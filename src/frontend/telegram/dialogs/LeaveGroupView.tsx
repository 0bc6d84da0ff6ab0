/*
 * Leads a user out of a group or channel, with an optional step in which an owner hands it over
 * first. LeaveGroupView finds out whether the user is the owner, and LeaveQuestion then holds the
 * state of both steps and shows one of two dialogs: the question itself, or AppointOwner. A
 * completed transfer returns to the question and starts leaving at once, so progress and failure
 * of that request appear there. Without a transfer, the text depends on whether a successor is
 * known, awaited or absent.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { ArrowRight, Check } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { closeChat } from '../../foundation/routes';
import { useUserStore } from '../../foundation/stores';
import { Button, classNames, Dialog, FieldInput, Skeleton } from '../../foundation/ui';
import { invokeOrThrow, isChannelChat, leaveGroup, readPossibleOwners, useOwnChatStatus } from '../data';
import shared from './dialogs.module.css';
import styles from './LeaveGroupView.module.css';
import { useOwnershipTransfer } from './useOwnershipTransfer';
import { useTelegramAction } from './useTelegramAction';

export interface LeaveGroupViewProps {
  chat: Td.chat;
  onClose(): void;
  /** Called after the user has left. Without it, the chat is closed. */
  onLeft?: () => void;
  /**
   * The chat is closed after leaving unless this is true, whether or not onLeft is given.
   */
  keepsChatOpen?: boolean;
}

const PAIR_AVATAR_PX = 56;
const ROW_AVATAR_PX = 40;

/** Asks for confirmation before leaving a group or channel; an owner can appoint another owner first. */
export function LeaveGroupView(props: LeaveGroupViewProps) {
  const { status, loading } = useOwnChatStatus(props.chat);
  // Nothing is shown until the status is loaded, so that an owner does not first see the question
  // meant for ordinary members.
  return loading ? null : <LeaveQuestion {...props} isOwner={status?._ === 'chatMemberStatusCreator'} />;
}

function LeaveQuestion({
  chat,
  onClose,
  onLeft,
  keepsChatOpen = false,
  isOwner,
}: LeaveGroupViewProps & { isOwner: boolean }) {
  const kind = isChannelChat(chat) ? 'channel' : 'group';
  const [isAppointing, setAppointing] = useState(false);
  // Remembers the transfer locally, so the wording does not depend on when isOwner catches up.
  // From then on owns is false, and the two reads below get null in place of the chat's id.
  const [hasTransferred, setTransferred] = useState(false);
  const owns = isOwner && !hasTransferred;

  const leaving = useTelegramAction(
    async () => {
      // The steps after this run only once leaving has succeeded; on failure the chat stays open
      // and onLeft is not called.
      await leaveGroup(chat.id);
      // Called here, since the row or panel that opened this may have been removed with the chat.
      onLeft?.();
      if (!keepsChatOpen) closeChat(chat.id);
    },
    { failed: `Couldn't leave the ${kind}`, onSuccess: onClose },
  );

  // Telegram reports no successor for a basic group.
  const isTransferable = owns && chat.type._ === 'chatTypeSupergroup';
  // An empty list stands in until the members are read, so loading and "nobody qualifies" can be
  // told apart only by areMembersAwaited.
  const { value: members = [], loading: areMembersAwaited } = useFollow(isTransferable ? chat.id : null, {
    read: () => readPossibleOwners(chat),
  });
  const { value: successor, loading: isSuccessorAwaited } = useFollow(isTransferable ? chat.id : null, {
    read: () => invokeOrThrow('getChatOwnerAfterLeaving', { chat_id: chat.id }),
  });

  // This return must stay below the hooks above, because React needs them called in the same order
  // in both steps. The state of leaving also lives on while the other dialog is shown.
  if (isAppointing) {
    return (
      <AppointOwner
        chat={chat}
        members={members}
        onBack={() => setAppointing(false)}
        onClose={onClose}
        onAppointed={() => {
          // If leaving fails now, the next attempt is that of an ordinary member.
          setTransferred(true);
          setAppointing(false);
          // Runs without asking again, since the button in AppointOwner already announced both
          // actions.
          leaving.run();
        }}
      />
    );
  }

  // The button to appoint someone is present while the members load and goes away if the list
  // turns out empty.
  const canAppoint = areMembersAwaited || members.length > 0;
  // Assumed until Telegram has answered, since nearly every group has a successor: the buttons then stay in place.
  const isSuccession = isTransferable && (isSuccessorAwaited || successor !== undefined);
  const group = <strong dir="auto">{chat.title}</strong>;
  // The order of the cases matters: after a transfer owns is false too, so testing it first would
  // show the plain question and hide that the new owner is already appointed.
  const consequence = () => {
    if (hasTransferred) return <>The new owner is appointed. You are still a member of {group}.</>;
    if (!owns) return `Are you sure you want to leave this ${kind}?`;
    if (isSuccession)
      return (
        <>
          If you leave and do not return within 7 days,{' '}
          <strong dir="auto">{successor ? fullName(successor) : '…'}</strong> will become the new owner of{' '}
          {group}.
        </>
      );
    // Reached by the owner of a basic group, or when the query has ended without a successor.
    return (
      <>
        You will leave {group}. As the {kind} owner, the {kind} will remain but you will lose ownership.
      </>
    );
  };
  return (
    <Dialog
      isOpen
      size="sm"
      title={kind === 'channel' ? 'Leave Channel?' : 'Leave Group?'}
      onClose={onClose}
      error={leaving.error}
      description={
        <>
          {isSuccession && <Succession successor={successor} />}
          <div className={shared.text}>
            {!owns && !hasTransferred && <p>{group}</p>}
            <p>{consequence()}</p>
          </div>
        </>
      }
      actions={
        canAppoint && (
          <Button
            type="button"
            className={classNames(areMembersAwaited && styles.awaited)}
            disabled={leaving.busy}
            onClick={() => setAppointing(true)}
          >
            Appoint Another Owner
          </Button>
        )
      }
      stacked={canAppoint}
      busy={leaving.busy}
      holdWhileBusy
      submitLabel={`Leave ${kind}`}
      submitVariant="danger"
      onSubmit={() => leaving.run()}
    />
  );
}

/** The user's own picture and that of the next owner, once it is known who that is. */
function Succession({ successor }: { successor: Td.user | undefined }) {
  // Without a stored user the pair stays empty. The successor's place is held by a skeleton of the
  // same size, so the layout does not shift when the picture arrives.
  const me = useUserStore((state) => state.user);
  return (
    <div className={styles.pair} aria-hidden="true">
      {me && (
        <>
          <AvatarTelegram user={me} size={PAIR_AVATAR_PX} />
          <ArrowRight />
          {successor ? (
            <AvatarTelegram user={successor} size={PAIR_AVATAR_PX} />
          ) : (
            <Skeleton width={PAIR_AVATAR_PX} height={PAIR_AVATAR_PX} />
          )}
        </>
      )}
    </div>
  );
}

interface AppointOwnerProps {
  chat: Td.chat;
  members: readonly Td.user[];
  /**
   * Returns to the question, whereas onClose ends the whole view.
   */
  onBack(): void;
  onClose(): void;
  /** Called once Telegram has accepted. */
  onAppointed(): void;
}

function AppointOwner({ chat, members, onBack, onClose, onAppointed }: AppointOwnerProps) {
  const transfer = useOwnershipTransfer(chat.id, onAppointed);
  // Failures come in two kinds: error is shown at the password field and leaves the button
  // enabled, while obstacle is shown by the dialog and disables submitting.
  const { selectedId, password, busy, error, toggle, type } = transfer;
  // While a transfer is running, the cancel button closes the view instead of going back to the
  // question. The password field appears only after a member is chosen, and its key makes React
  // mount a new one for each choice, so autoFocus applies again.
  return (
    <Dialog
      isOpen
      size="sm"
      title="Appoint Another Owner"
      onClose={onClose}
      description={
        <p className={shared.text}>
          Choose a member to become the new owner of <strong dir="auto">{chat.title}</strong>.
        </p>
      }
      error={transfer.obstacle}
      busy={busy}
      holdWhileBusy
      cancelLabel="Back"
      onCancel={busy ? onClose : onBack}
      submitLabel="Transfer & Leave"
      busyLabel="Transferring..."
      submitDisabled={selectedId === undefined || transfer.obstacle !== null}
      onSubmit={transfer.submit}
    >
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
    </Dialog>
  );
}
