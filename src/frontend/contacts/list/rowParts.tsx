/** The parts that a contact's table row, list row and card share. */
import type { ContactRecord } from '../../../shared/contact-records';
import { AvatarStack } from '../../foundation/avatars';
import { Message } from '../../foundation/icons';
import { type BasicMenuItem, EmptyState, IconButton, OverflowMenu } from '../../foundation/ui';
import {
  getContactCapabilities,
  isContactUnreachable,
  knownByUserIds,
  type NamedItem,
  permissionLock,
  WORKSPACE_MEMBER,
} from '../model';
import styles from './lists.module.css';
import type { ContactList } from './useContactList';

export interface RowProps {
  contact: ContactRecord;
  list: ContactList;
}

export function NoContacts({
  description = 'Import contacts to manage direct messages',
}: {
  description?: string;
}) {
  return <EmptyState icon="👤" title="No contacts found" description={description} />;
}

/** The first label's name and the number of the others, which stays visible however long the name is. */
export function LabelSummary({
  labels,
  empty = 'Not set',
}: {
  labels: readonly NamedItem[];
  empty?: string;
}) {
  // `map` makes a new array, so sorting leaves the caller's `labels` untouched. The name shown is
  // the first in alphabetical order, not the first in the list: VIP, Lead and Partner give Lead
  // and +2, with all three in the tooltip.
  const names = labels.map(({ name }) => name).sort((a, b) => a.localeCompare(b));
  return (
    <span className={styles.summary} title={names.join(', ')}>
      <bdi>{names[0] ?? empty}</bdi>
      {names.length > 1 && <span>+{names.length - 1}</span>}
    </span>
  );
}

export function KnownBy({ contact, list }: RowProps) {
  const ids = knownByUserIds(contact);
  // `max` limits the avatars, but the label names every person; an id that has no entry in
  // `nameByUserId` is read out as `WORKSPACE_MEMBER`.
  const names = ids.map((id) => list.nameByUserId.get(id) ?? WORKSPACE_MEMBER).join(', ');
  return <AvatarStack userIds={ids} size={22} max={3} aria-label={`Known by ${names}`} />;
}

export function MessageButton({ contact, list, onClick }: RowProps & { onClick(): void }) {
  // There are two kinds of refusal. A contact who cannot be messaged gets no button at all, while
  // a lost connection or capabilities that are being refreshed only disable it through
  // `permissionLock`: the record's `canStartChat` still counts then, so the button does not vanish
  // and return.
  const capabilities = getContactCapabilities(contact, list.online);
  if (
    isContactUnreachable(list.stateOf(contact)) ||
    !capabilities.canStartChat ||
    !list.knownUserIds.has(contact.telegramUserId)
  )
    return null;
  return (
    <IconButton
      size="sm"
      aria-label={`Message ${contact.name}`}
      {...permissionLock(capabilities, 'Reconnect to message this contact')}
      onClick={onClick}
    >
      <Message />
    </IconButton>
  );
}

export function RowMenu({ contact, items }: { contact: ContactRecord; items: readonly BasicMenuItem[] }) {
  // The comparison yields `false` for no items, which React skips; a bare `items.length &&` would
  // print 0.
  return items.length > 0 && <OverflowMenu ariaLabel={`Actions for ${contact.name}`} menuItems={items} />;
}
