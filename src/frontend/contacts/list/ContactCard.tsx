/** A subgroup's contact, as a row or as a card. The name's button covers the whole row or card. */
import type { ContactRecord } from '../../../shared/contact-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { Badge, type BasicMenuItem } from '../../foundation/ui';
import { summaryLastMessagePreview } from '../../telegram/content';
import { ContactStatePill } from '../detail';
import { formatShortDate, formatUsername, knownByUserIds, usePrivateChats } from '../model';
import styles from './lists.module.css';
import { KnownBy, LabelSummary, MessageButton, RowMenu, type RowProps } from './rowParts';
import type { SubgroupContactList } from './useSubgroupContacts';

/**
 * Both layouts take the same props, so that the panel can swap one for the other.
 */
interface ItemProps extends RowProps {
  list: SubgroupContactList;
  menuItems: readonly BasicMenuItem[];
}

/**
 * The bdi isolates the direction of the name, so that a right-to-left name does not reorder the
 * text beside it. The button holds only the name, which keeps the state pill out of its accessible
 * label.
 */
function Name({ contact, list, compact }: RowProps & { compact?: boolean }) {
  return (
    <div className={styles.line}>
      <button type="button" className={styles.opener} onClick={() => list.openContact(contact)}>
        <bdi>{contact.name}</bdi>
      </button>
      <ContactStatePill state={list.stateOf(contact)} compact={compact} />
    </div>
  );
}

/**
 * The length is compared with 0 because React draws nothing for false but would print a bare 0.
 */
function KnownByLine({ contact, list }: RowProps) {
  return (
    knownByUserIds(contact).length > 0 && (
      <span className={styles.knownBy}>
        Known by <KnownBy contact={contact} list={list} />
      </span>
    )
  );
}

/**
 * Shows less than the card: no positions, last message, unread count or message button. It prints
 * whatever formatUsername returns, also for a missing username, where the card leaves that line
 * out.
 */
export function ContactRow({ contact, list, menuItems }: ItemProps) {
  return (
    <div className={styles.row}>
      <AvatarTelegram user_id={Number(contact.telegramUserId)} name={contact.name} size={40} />
      <div className={styles.texts}>
        <Name contact={contact} list={list} compact />
        <div className={styles.details}>
          <span>{formatUsername(contact.username)}</span>
          {contact.companies.length > 0 && <LabelSummary labels={contact.companies} />}
          <KnownByLine contact={contact} list={list} />
        </div>
      </div>
      <span className={styles.controls}>
        <RowMenu contact={contact} items={menuItems} />
      </span>
    </div>
  );
}

/**
 * Uses the first included person whose telegramState is blocked, even if others are blocked too. A
 * date of “3 May” gives “Can't send messages · blocked 3 May”; without such a person or date, the
 * part after the dot is left out.
 */
function describeBlock({ includedPeople }: ContactRecord): string {
  const date = formatShortDate(
    includedPeople.find((person) => person.telegramState === 'blocked')?.blockedAt,
  );
  return date ? `Can't send messages · blocked ${date}` : "Can't send messages";
}

/**
 * Each mounted card looks up the chat of its own user, so the panel does not have to pass chats
 * down. For a blocked contact the bottom line explains the block instead of showing the last
 * message, and a fixed text stands in when there is no preview. The unread badge is left out both
 * for a count of 0 and for a chat that is not known; the explicit null keeps the 0 itself from
 * being printed.
 */
export function ContactCard({ contact, list, menuItems }: ItemProps) {
  const { telegramUserId } = contact;
  const chat = usePrivateChats([telegramUserId]).get(telegramUserId);
  return (
    <div className={styles.card}>
      <div className={styles.line}>
        <AvatarTelegram user_id={Number(contact.telegramUserId)} name={contact.name} size={48} />
        <div className={styles.texts}>
          <Name contact={contact} list={list} />
          {contact.username && <div className={styles.details}>@{contact.username}</div>}
        </div>
        <span className={styles.controls}>
          <RowMenu contact={contact} items={menuItems} />
        </span>
      </div>
      <div className={styles.details}>
        <LabelSummary labels={contact.companies} empty="Company not set" />
        {contact.positions.length > 0 && <LabelSummary labels={contact.positions} />}
        <KnownByLine contact={contact} list={list} />
      </div>
      <div className={styles.details}>
        <span className={styles.texts}>
          {list.stateOf(contact).kind === 'blocked'
            ? describeBlock(contact)
            : (summaryLastMessagePreview(chat) ?? 'No messages yet')}
        </span>
        <span className={styles.controls}>
          {chat?.unreadCount ? <Badge size="sm">{chat.unreadCount}</Badge> : null}
          <MessageButton contact={contact} list={list} onClick={() => list.openMessage(contact)} />
        </span>
      </div>
    </div>
  );
}
