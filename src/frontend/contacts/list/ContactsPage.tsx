/*
 * Draws a workspace's contacts with a search bar, an import button, an error notice and the
 * overlays for one contact. The outer component remounts the page for each workspace and user; the
 * inner one gets a single model from useContactsPage and passes it to the table and the overlays.
 * Import availability is watched separately and decides whether the button is hidden, disabled
 * with a reason, or ready.
 */
import { useState } from 'react';
import { ContactBook, Search } from '../../foundation/icons';
import { useSelectedWorkspaceStore, useUserStore } from '../../foundation/stores';
import { Alert, Button, EmptyState, SearchBar, SkeletonRows, Tooltip } from '../../foundation/ui';
import { ActionBar } from '../../workspace-kit/action-bar';
import { contactImportGate, ImportContactsDialog, useContactImportAvailability } from '../import';
import { ContactOverlays } from './ContactOverlays';
import { ContactsTable } from './ContactsTable';
import styles from './lists.module.css';
import { NoContacts } from './rowParts';
import { type ContactsPageModel, useContactsPage } from './useContactsPage';

/** The dashboard's Contacts tab. It loads and follows changes only while `active`. */
export function ContactsPage({ active = true }: { active?: boolean }) {
  const organizationId = useSelectedWorkspaceStore((state) => state.organization?.id);
  const userId = useUserStore((state) => state.user_id);
  if (!organizationId) return null;
  // The key drops all state when the workspace or the user changes, so that no rows, search text
  // or open dialog carry over.
  return (
    <WorkspaceContacts key={`${organizationId}:${userId}`} organizationId={organizationId} active={active} />
  );
}

function WorkspaceContacts({ organizationId, active }: { organizationId: string; active: boolean }) {
  const page = useContactsPage(organizationId, active);
  const [importOpen, setImportOpen] = useState(false);
  // The availability check reads every contact, so it starts only after the first rows have loaded.
  const isWatching = (active && page.hasAnswered) || importOpen;
  // An open dialog keeps the watch going even when the tab is no longer active, because the dialog
  // is fed from this snapshot.
  const availability = useContactImportAvailability(organizationId, page.currentUserId, isWatching);
  // The gate reflects the last render. The click handler therefore asks navigator.onLine again,
  // and the dialog stays closed if the connection has gone in between.
  const gate = contactImportGate(availability, page.online);

  return (
    <div className={styles.page}>
      <ActionBar
        actions={
          !gate.hidden && (
            <ImportButton reason={gate.reason} onClick={() => setImportOpen(navigator.onLine)} />
          )
        }
        search={
          <SearchBar
            fullWidth
            showClearButton
            placeholder="Search contacts by name or username..."
            aria-label="Search contacts"
            value={page.search}
            onChange={(event) => page.setSearch(event.target.value)}
            onClear={() => page.setSearch('')}
          />
        }
      />
      {page.error && (
        <Alert
          severity="error"
          action={
            <Button size="sm" variant="secondary" onClick={page.retry}>
              Retry
            </Button>
          }
        >
          {page.error}
        </Alert>
      )}
      <Contacts page={page} />
      {importOpen && (
        <ImportContactsDialog
          organizationId={organizationId}
          presentation={availability}
          onClose={() => setImportOpen(false)}
        />
      )}
      <ContactOverlays list={page} />
    </div>
  );
}

/**
 * Only a null reason enables the button; a string disables it and becomes the tooltip.
 */
function ImportButton({ reason, onClick }: { reason: string | null; onClick(): void }) {
  const button = (
    <Button size="lg" icon={<ContactBook />} disabled={reason !== null} onClick={onClick}>
      Import Contacts
    </Button>
  );
  if (reason === null) return button;
  return (
    <Tooltip content={reason}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a disabled button cannot take the focus that shows its reason */}
      <fieldset tabIndex={0} aria-label="Import Contacts unavailable" className={styles.unavailable}>
        {button}
      </fieldset>
    </Tooltip>
  );
}

/**
 * The order of the checks matters. Loading comes before the rows, because an incomplete first copy
 * can already hold some contacts and the skeleton should stay until it is complete.
 */
function Contacts({ page }: { page: ContactsPageModel }) {
  if (page.hasFailed)
    return (
      <EmptyState
        tone="error"
        title="Could not load the contacts"
        description="They are not known yet. Trying again automatically…"
      />
    );
  if (page.loading) return <SkeletonRows count={3} rowHeight={56} avatarSize={34} label="Loading contacts" />;
  if (page.contacts.length > 0) return <ContactsTable page={page} />;
  // Names the debounced text and not the typed one, since the empty result belongs to that search.
  return page.debouncedSearch ? (
    <EmptyState icon={<Search />} title={`No contacts match “${page.debouncedSearch}”.`} />
  ) : (
    <NoContacts />
  );
}
