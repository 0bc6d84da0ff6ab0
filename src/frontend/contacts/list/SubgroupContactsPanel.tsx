/*
 * Shows one subgroup's contacts as a virtualized list of rows or grid of cards, together with a
 * message, the add dialog and the overlays for one contact. The outer component remounts
 * everything for another subgroup, and the inner one takes data and actions from
 * useSubgroupContacts. The parent decides whether adding is wanted, but the dialog appears only
 * once the hook supplies candidates.
 */
import { useRef } from 'react';
import { Virtuoso, VirtuosoGrid } from 'react-virtuoso';
import type { ContactRecord } from '../../../shared/contact-records';
import { Alert, classNames, EmptyState, Gap, isGone, useSteadyList } from '../../foundation/ui';
import { AddSubgroupContactsDialog } from './AddSubgroupContactsDialog';
import { ContactCard, ContactRow } from './ContactCard';
import { ContactOverlays } from './ContactOverlays';
import styles from './lists.module.css';
import { NoContacts } from './rowParts';
import { type ContactSubgroup, useSubgroupContacts } from './useSubgroupContacts';

export interface SubgroupContactsPanelProps {
  subgroup: ContactSubgroup;
  /** Shows cards instead of rows. */
  expanded?: boolean;
  /** Whether the add dialog is open. The side panel controls this, since it has the "Add Contacts" button. */
  externalAddOpen?: boolean;
  /**
   * Asks the parent to clear externalAddOpen. Both the dialog and the hook get it, as the panel
   * keeps no copy of that flag.
   */
  onExternalAddClose?(): void;
  canManage?: boolean;
}

export function SubgroupContactsPanel(props: SubgroupContactsPanelProps) {
  return <SubgroupContacts key={props.subgroup.id} {...props} />;
}

function SubgroupContacts({
  subgroup,
  expanded = false,
  externalAddOpen = false,
  onExternalAddClose = () => {},
  canManage = true,
}: SubgroupContactsPanelProps) {
  const list = useSubgroupContacts(subgroup, externalAddOpen, onExternalAddClose);
  const panel = useRef<HTMLDivElement>(null);
  const contacts = useSteadyList(list.contacts, panel, ({ id }) => id);
  const Item = expanded ? ContactCard : ContactRow;
  // Common to both virtualizers, so that rows and cards keep the same keys and menus.
  const items = {
    className: styles.scroller,
    tabIndex: -1,
    data: contacts,
    computeItemKey: (_: number, contact: ContactRecord) => contact.id,
    itemContent(_: number, contact: ContactRecord) {
      const menuItems = list.menuOf(contact, { onRemove: () => list.removeFromSubgroup(contact) });
      const item = <Item contact={contact} list={list} menuItems={menuItems} />;
      // A contact that is gone is still drawn, inside a Gap, so that the items after it keep their
      // index.
      return isGone(contact) ? <Gap>{item}</Gap> : item;
    },
  };

  function renderContacts() {
    if (list.loading) return <EmptyState tone="loading" title="Loading contacts…" />;
    // Counts the steady list, so the empty notice waits as long as that list still holds gone
    // rows.
    if (contacts.length === 0)
      return (
        <NoContacts
          description={canManage ? undefined : 'You are unable to manage contacts in this subgroup'}
        />
      );
    return expanded ? <VirtuosoGrid {...items} listClassName={styles.grid} /> : <Virtuoso {...items} />;
  }

  return (
    <div ref={panel} className={classNames(styles.page, styles.inPanel)}>
      {list.message && <Alert severity="error">{list.message}</Alert>}
      {renderContacts()}
      {list.addCandidates && (
        <AddSubgroupContactsDialog
          subgroupName={subgroup.name}
          candidates={list.addCandidates}
          subgroupNames={list.subgroupNames}
          adding={list.adding}
          onClose={onExternalAddClose}
        />
      )}
      <ContactOverlays list={list} />
    </div>
  );
}
