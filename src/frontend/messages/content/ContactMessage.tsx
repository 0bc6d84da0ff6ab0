/*
 * Shows a shared contact as a card with initials, name and phone number, and a button that opens
 * the person's profile through the surrounding message actions.
 */
import { avatarColors, avatarText } from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { Button, classNames } from '../../foundation/ui';
import { MessageBubble, useOptionalMessageActions } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';

export function ContactMessage(props: ContentProps<'messageContact'>) {
  const { contact } = props.content;
  const actions = useOptionalMessageActions();
  // The fallback name also feeds the initials and the avatar's colours.
  const name = fullName(contact) || 'Unknown Contact';
  // A user_id of 0 becomes null here and disables the button below, as does a screen that provides
  // no message actions.
  const { background, color } = avatarColors({ id: contact.user_id || null, name });
  // Loaded on demand: the numbering plans are large, and few chats contain a contact.
  const { value: phone = contact.phone_number } = useFollow(contact.phone_number, {
    // Until the module has loaded and formatted the number, the card shows it as it came with the
    // message.
    read: async () => (await import('../../telegram/phone')).formatPhoneInternational(contact.phone_number),
  });

  return (
    <MessageBubble {...props}>
      <div className={classNames(styles.card, styles.contact)}>
        <span className={styles.contactAvatar} style={{ background, color }} aria-hidden="true">
          {avatarText(name)}
        </span>
        <div className={styles.cardBody}>
          <bdi className={styles.cardTitle}>{name}</bdi>
          <span className={styles.cardDetail}>{phone}</span>
        </div>
        <Button
          size="sm"
          variant="primary"
          disabled={!contact.user_id || !actions}
          onClick={() => actions?.onOpenUser(contact.user_id)}
        >
          MESSAGE
        </Button>
      </div>
    </MessageBubble>
  );
}
