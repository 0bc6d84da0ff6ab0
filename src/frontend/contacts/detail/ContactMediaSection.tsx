import type { ContactRecord } from '../../../shared/contact-records';
import { SharedMediaSection } from '../../chat-management/panel';
import { classNames } from '../../foundation/ui';
import { usePrivateChats } from '../model';
import styles from './ContactDetailDrawer.module.css';

/** The media that the viewer and the contact have exchanged; renders nothing without a private chat. */
export function ContactMediaSection({ contact, dimmed }: { contact: ContactRecord; dimmed: boolean }) {
  const { telegramUserId } = contact;
  if (!usePrivateChats([telegramUserId]).get(telegramUserId)) return null;
  return (
    <div className={classNames(styles.media, dimmed && styles.dimmed)}>
      <SharedMediaSection chatId={Number(telegramUserId)} chatName={contact.name} />
    </div>
  );
}
