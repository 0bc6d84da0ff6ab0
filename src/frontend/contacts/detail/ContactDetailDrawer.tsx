/*
 * Shows a contact in a drawer with two faces, the profile and the notes, and switches between them
 * by the active tab. One detail hook holds the edits, notes, labels, open dialog and running
 * operation, which the faces and the dialogs share. The contact's access state and the viewer's
 * capabilities decide which actions are offered. Closing the drawer, and ending the editing with
 * unsaved changes, go through `leaving`, whose question is the confirm dialog at the end.
 */
import type { ContactRecord } from '../../../shared/contact-records';
import { UserInfoSection, UserStatusLine } from '../../chat-management/profile';
import { AvatarTelegram } from '../../foundation/avatars';
import { ArrowLeft, Close, Comment, Edit, Message } from '../../foundation/icons';
import {
  Alert,
  Awaited,
  Button,
  ConfirmDialog,
  Drawer,
  FieldInput,
  IconButton,
  NameBar,
  OverflowMenu,
} from '../../foundation/ui';
import {
  contactAccessState,
  isContactUnreachable,
  knownByUserIds,
  permissionLock,
  useTelegramProfileExtras,
  useTelegramUsernames,
  useUserDisplayNames,
} from '../model';
import styles from './ContactDetailDrawer.module.css';
import { ContactFieldsPanel } from './ContactFieldsPanel';
import { ContactMediaSection } from './ContactMediaSection';
import { ContactNotesPanel } from './ContactNotesPanel';
import { ContactStatePill } from './ContactStatePill';
import { DrawerDialogs, LabelQuestion } from './DrawerDialogs';
import { drawerMenuItems } from './rowMenu';
import { type ContactDetailProps, useContactDetail } from './useContactDetail';
import type { ContactEdits } from './useContactEdits';

export function ContactDetailDrawer(props: ContactDetailProps) {
  const { contact, currentUserId, subgroups, onClose, onChanged } = props;
  const detail = useContactDetail(props);
  const { capabilities, operations, setDialog, edits, notes, labels, leaving, openMessage } = detail;
  const { busy, message } = operations;
  // Spread into the action buttons and also checked before saving, so one lock covers the Message
  // and Edit buttons, the Save button and the Enter key.
  const lock = permissionLock(capabilities);
  // onClose is handed over and not called here, so that `leaving` can hold it back until the user
  // has answered.
  const close = () => leaving.leave(onClose);
  // Both faces show the same banner, so a failure stays visible when the user switches between
  // them. It is left out while a label option action is set.
  const banner = message && !labels.optionAction && <Alert severity="error">{message}</Alert>;

  const { telegramUserId, recordOwnerId } = contact;
  const profile = useTelegramProfileExtras(telegramUserId);
  const { displayContact, knownUserIds } = useTelegramUsernames([telegramUserId]);
  // One lookup covers the people who know the contact and those included in it; the access state
  // and the fields panel both use the names.
  const names = useUserDisplayNames([
    ...knownByUserIds(contact),
    ...contact.includedPeople.map((person) => person.telegramUserId),
  ]);
  const state = contactAccessState(contact, currentUserId, names);
  // All three conditions must hold: a reachable contact whose chat may be started still gets no
  // button if its user id is not among the known ones. The lock is separate and leaves the button
  // in place, but disabled.
  const canMessage =
    !isContactUnreachable(state) && capabilities.canStartChat && knownUserIds.has(telegramUserId);
  // A menu item only records the kind of dialog to open. Deleting a note uses the same state and
  // adds the note, so one dialog at most is open from it.
  const menuItems = drawerMenuItems(capabilities, (kind) => setDialog({ kind }));

  function toggleEditing(): void {
    // The callback sets false outright instead of toggling, as it runs only after the user has
    // agreed. Without unsaved changes there is nothing to ask, and the mode flips at once.
    if (edits.editsDirty) leaving.ask(() => edits.setEditing(false));
    else edits.setEditing(!edits.editing);
  }

  // Called as a plain function, like the profile's counterpart. As a component defined in here it
  // would be a new type at every render, and React would mount its inputs afresh and lose the
  // focus. The back button takes the focus only if the viewer cannot add a note.
  const renderNotes = () => (
    <>
      <NameBar className={styles.bar}>
        <IconButton
          autoFocus={!capabilities.canAddNote}
          size="sm"
          aria-label="Back to contact"
          onClick={() => detail.setActiveTab('profile')}
        >
          <ArrowLeft />
        </IconButton>
        <h2 className={styles.title}>Notes</h2>
      </NameBar>
      {banner}
      <ContactNotesPanel
        notes={notes}
        capabilities={capabilities}
        busy={busy}
        onDelete={(note) => setDialog({ kind: 'delete_note', note })}
      />
    </>
  );

  // An undefined bio means that the profile is still loading. The count appears from the first
  // note on, as in "Notes (3)", while a begun note changes only the icon and the tooltip. The
  // fields panel gets no way to message the owner if the viewer is the owner. The Save button
  // exists only while editing and needs unsaved changes.
  const renderProfile = () => (
    <>
      <NameBar name={contact.name} className={styles.bar}>
        <ContactStatePill state={state} />
        {menuItems.length > 0 && <OverflowMenu ariaLabel="More actions" menuItems={menuItems} />}
        <IconButton size="sm" aria-label="Close" onClick={close}>
          <Close />
        </IconButton>
      </NameBar>
      <ProfileHeader contact={contact} edits={edits} busy={busy} canSave={!busy && !lock.disabled} />
      <Awaited isLoading={profile.bio === undefined}>
        <UserInfoSection {...profile} username={displayContact(contact).username} />
      </Awaited>
      {banner}
      <div className={styles.actions}>
        {canMessage && (
          <Button size="sm" icon={<Message />} {...lock} onClick={() => openMessage(telegramUserId)}>
            Message
          </Button>
        )}
        {capabilities.canEditFields && (
          <Button
            size="sm"
            variant="secondary"
            icon={<Edit />}
            {...lock}
            selected={edits.editing}
            aria-pressed={edits.editing}
            onClick={toggleEditing}
          >
            Edit Zulvo Contact
          </Button>
        )}
        <Button
          size="sm"
          variant="secondary"
          icon={notes.hasUnsent ? <Edit /> : <Comment />}
          title={notes.hasUnsent ? 'You have begun a note' : undefined}
          onClick={() => detail.setActiveTab('notes')}
        >
          {notes.items.length > 0 ? `Notes (${notes.items.length})` : 'Notes'}
        </Button>
      </div>
      <section>
        <h3 className={styles.sectionTitle}>Info</h3>
        <ContactFieldsPanel
          contact={contact}
          subgroups={subgroups}
          names={names}
          capabilities={capabilities}
          edits={edits}
          labels={labels}
          busy={busy}
          onMessageOwner={recordOwnerId === currentUserId ? undefined : () => openMessage(recordOwnerId)}
        />
      </section>
      <ContactMediaSection contact={contact} dimmed={edits.editing} />
      {edits.editing && (
        <footer className={styles.footer}>
          <Button
            title={lock.title}
            disabled={busy || lock.disabled || !edits.editsDirty}
            onClick={() => void edits.saveEdits()}
          >
            Save
          </Button>
        </footer>
      )}
    </>
  );

  // On the notes, Escape goes back to the profile; the profile passes no handler of its own. The
  // dialogs stand beside the two faces, so switching between these does not unmount them. Closing
  // the last question counts as "No" and keeps the edits.
  return (
    <Drawer
      isOpen
      onClose={close}
      onEscape={detail.activeTab === 'notes' ? () => detail.setActiveTab('profile') : undefined}
      title={`${contact.name} contact details`}
      className={styles.drawer}
    >
      {detail.activeTab === 'notes' ? renderNotes() : renderProfile()}
      <LabelQuestion labels={labels} operations={operations} />
      <DrawerDialogs
        dialog={detail.dialog}
        contact={contact}
        currentUserId={currentUserId}
        people={detail.people}
        operations={operations}
        deleteNote={notes.deleteNote}
        giveUp={detail.giveUp}
        onClose={() => setDialog(null)}
        onChanged={onChanged}
      />
      <ConfirmDialog
        isOpen={leaving.isAsking}
        title="Edits will not be saved"
        heading="Continue anyway?"
        cancelLabel="No"
        cancelVariant="hover"
        confirmLabel="Yes"
        onClose={leaving.stay}
        onConfirm={leaving.confirm}
      />
    </Drawer>
  );
}

interface ProfileHeaderProps {
  contact: ContactRecord;
  edits: ContactEdits;
  busy: boolean;
  /**
   * Needed besides the disabled Save button, because the Enter key saves without going through it.
   */
  canSave: boolean;
}

/**
 * Has no state of its own: the inputs show the draft in `edits`, which the fields panel shares, so
 * names and fields are saved together.
 */
function ProfileHeader({ contact, edits, busy, canSave }: ProfileHeaderProps) {
  // The record keeps the id as a string, while the avatar and the status line are given a number.
  const userId = Number(contact.telegramUserId);
  const renameHint = (field: 'firstName' | 'lastName') => {
    // Null means that the name was not changed by others. An empty string is a change too, namely
    // a removed last name, so the test is against null and not for a falsy value.
    const name = edits.renamedMeanwhile(field);
    return name !== null && `Changed meanwhile: “${name}”`;
  };
  return (
    <header className={styles.header}>
      <AvatarTelegram user_id={userId} name={contact.name} size={104} />
      {edits.editing ? (
        <div className={styles.nameFields}>
          <FieldInput
            fullWidth
            aria-label="First name"
            hint={renameHint('firstName')}
            dir="auto"
            placeholder="First Name"
            value={edits.draft.firstName}
            disabled={busy}
            onChange={(event) => edits.edit({ firstName: event.target.value })}
            onKeyDown={(event) => {
              // While an input method is composing, Enter confirms the word and must not save. The
              // flag is read from the native event, as React's own keyboard event does not carry
              // it.
              if (event.key === 'Enter' && !event.nativeEvent.isComposing && canSave) void edits.saveEdits();
            }}
          />
          <FieldInput
            fullWidth
            aria-label="Last name"
            hint={renameHint('lastName')}
            dir="auto"
            placeholder="Last Name"
            value={edits.draft.lastName}
            disabled={busy}
            onChange={(event) => edits.edit({ lastName: event.target.value })}
          />
        </div>
      ) : (
        <h2 className={styles.name} dir="auto">
          {contact.name}
        </h2>
      )}
      <div className={styles.status}>
        <UserStatusLine userId={userId} />
      </div>
    </header>
  );
}
