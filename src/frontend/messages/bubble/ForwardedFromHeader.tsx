/*
 * Shows the line that says where a forwarded message came from, and nothing for a message that was
 * not forwarded. A hidden sender comes with a name but no account, so that name is shown as plain
 * text. For other origins KnownOrigin looks the name up and turns the line into a button once it
 * has one.
 */
import type * as Td from 'tdlib-types';
import { fullName } from '../../foundation/format';
import { Forward } from '../../foundation/icons';
import { useFollow } from '../../foundation/kit';
import { always, openChat } from '../../foundation/routes';
import { invokeOrThrow } from '../../telegram/data';
import { useOptionalMessageActions } from './contexts';
import styles from './MessageBubble.module.css';

export function ForwardedFromHeader({ message }: { message: Td.message }) {
  const origin = message.forward_info?.origin;
  if (!origin) return null;
  if (origin._ !== 'messageOriginHiddenUser') return <KnownOrigin origin={origin} />;
  return (
    <div className={styles.forwarded} title="This sender's account is hidden by their privacy settings">
      <Label name={origin.sender_name} />
    </div>
  );
}

function KnownOrigin({ origin }: { origin: Exclude<Td.MessageOrigin, Td.messageOriginHiddenUser> }) {
  const actions = useOptionalMessageActions();
  const isUser = origin._ === 'messageOriginUser';
  const id = isUser
    ? origin.sender_user_id
    : origin._ === 'messageOriginChat'
      ? origin.sender_chat_id
      : origin.chat_id;
  // The name is undefined while it loads and empty after a failure; both show a plain Forwarded
  // that can't be clicked.
  const { value: name } = useFollow(id, {
    read: () =>
      (isUser
        ? invokeOrThrow('getUser', { user_id: id }).then(fullName)
        : invokeOrThrow('getChat', { chat_id: id }).then((chat) => chat.title)
      ).catch(() => ''), // the origin may be a chat that the user cannot see
  });
  // A chat without a name can't be opened either.
  if (!name) {
    return (
      <div className={styles.forwarded}>
        <Label name={name} />
      </div>
    );
  }
  return (
    <button
      type="button"
      className={styles.forwarded}
      onClick={(event) => {
        // Keeps the click from also reaching handlers on the elements around the button. Without
        // message actions in the context, a click on a user does nothing, while a chat still
        // opens.
        event.stopPropagation();
        if (isUser) actions?.onOpenUser(id);
        else openChat(id, always);
      }}
    >
      <Label name={name} />
    </button>
  );
}

function Label({ name }: { name: string | undefined }) {
  return (
    <>
      <Forward size={12} />
      <span className={styles.oneLine}>{name ? `Forwarded from ${name}` : 'Forwarded'}</span>
    </>
  );
}
