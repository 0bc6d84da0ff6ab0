import { UserInfoSection, UserStatusLine } from '../../chat-management/profile';
import { AvatarTelegram } from '../../foundation/avatars';
import { ArrowLeft, Close, Comment, Edit, Message } from '../../foundation/icons';
import {
  Alert,
  Button,
  ConfirmDialog,
  Drawer,
  FieldInput,
  IconButton,
  OverflowMenu,
} from '../../foundation/ui';
import { useTelegramProfileExtras } from '../model';
import styles from './ContactDetailDrawer.module.css';
import { ContactFieldsPanel } from './ContactFieldsPanel';
import { ContactMediaSection } from './ContactMediaSection';
import { ContactNotesPanel } from './ContactNotesPanel';
import { ContactStatePill } from './ContactStatePill';
import { DrawerDialogs } from './DrawerDialogs';
import { type ContactDetail, type ContactDetailProps, useContactDetail } from './useContactDetail';

const ICON_PX = 18;

export function ContactDetailDrawer(props: ContactDetailProps) {
  const controller = useContactDetail(props);
  const { contact, edits, leaving } = controller;
  const close = () => leaving.leave(props.onClose);

  return (
    <Drawer isOpen onClose={close} title={`${contact.name} contact details`} className={styles.drawer}>
      {controller.activeTab === 'notes' ? (
        <>
          <header className={styles.notesHeader}>
            <IconButton
              autoFocus={!controller.capabilities.canAddNote}
              size="sm"
              aria-label="Back to contact"
              onClick={() => controller.setActiveTab('profile')}
            >
              <ArrowLeft size={ICON_PX} />
            </IconButton>
            <h2 className={styles.name}>Notes</h2>
          </header>
          <MessageBanner controller={controller} />
          <ContactNotesPanel controller={controller} />
        </>
      ) : (
        <ProfileView
          controller={controller}
          onClose={close}
          onLeaveEditing={() =>
            edits.editsDirty ? leaving.ask(() => edits.setEditing(false)) : edits.setEditing(false)
          }
        />
      )}
      <DrawerDialogs controller={controller} onChanged={props.onChanged} />
      <ConfirmDialog
        isOpen={leaving.isAsking}
        title="Edits will not be saved"
        heading="Continue anyway?"
        cancelLabel="No"
        confirmLabel="Yes"
        onClose={leaving.stay}
        onConfirm={leaving.confirm}
      />
    </Drawer>
  );
}

function MessageBanner({ controller: { message, labels } }: { controller: ContactDetail }) {
  return message && !labels.optionAction ? <Alert severity="error">{message}</Alert> : null;
}

function ProfileView({
  controller,
  onClose,
  onLeaveEditing,
}: {
  controller: ContactDetail;
  onClose(): void;
  onLeaveEditing(): void;
}) {
  const { contact, capabilities, edits, isLocked, headerMenu } = controller;
  const { bio, phoneNumber } = useTelegramProfileExtras(contact.telegramUserId);
  const userId = Number(contact.telegramUserId);
  const noteCount = controller.notes.items.length;
  const needsConnection = { disabled: capabilities.offline, title: controller.permissionDisabledReason };

  return (
    <>
      <header className={styles.header}>
        <div className={styles.corner}>
          <ContactStatePill state={controller.state} />
          {headerMenu.length > 0 && <OverflowMenu ariaLabel="More actions" menuItems={headerMenu} />}
          <IconButton size="sm" aria-label="Close" onClick={onClose}>
            <Close size={ICON_PX} />
          </IconButton>
        </div>
        <AvatarTelegram user_id={userId} name={contact.name} size={104} />
        {edits.editing ? (
          <div className={styles.nameFields}>
            <FieldInput
              fullWidth
              aria-label="First name"
              placeholder="First Name"
              value={edits.draft.firstName}
              disabled={controller.busy}
              onChange={(event) => edits.edit({ firstName: event.target.value })}
              onKeyDown={(event) => {
                if (event.key === 'Enter' && !event.nativeEvent.isComposing && !isLocked)
                  void edits.saveEdits();
              }}
            />
            <FieldInput
              fullWidth
              aria-label="Last name"
              placeholder="Last Name"
              value={edits.draft.lastName}
              disabled={controller.busy}
              onChange={(event) => edits.edit({ lastName: event.target.value })}
            />
          </div>
        ) : (
          <h2 className={styles.name} dir="auto">
            {contact.name}
          </h2>
        )}
        <UserStatusLine userId={userId} />
      </header>
      <UserInfoSection bio={bio} username={controller.telegramUsername} phoneNumber={phoneNumber} />
      <MessageBanner controller={controller} />
      <div className={styles.actions}>
        {controller.canMessage && (
          <Button
            size="sm"
            icon={<Message size={ICON_PX} />}
            {...needsConnection}
            onClick={() => controller.openMessage()}
          >
            Message
          </Button>
        )}
        {capabilities.canEditFields && (
          <Button
            size="sm"
            variant="secondary"
            icon={<Edit size={ICON_PX} />}
            {...needsConnection}
            selected={edits.editing}
            aria-pressed={edits.editing}
            onClick={edits.editing ? onLeaveEditing : () => edits.setEditing(true)}
          >
            Edit Zulvo Contact
          </Button>
        )}
        <Button
          size="sm"
          variant="secondary"
          icon={<Comment size={ICON_PX} />}
          onClick={() => controller.setActiveTab('notes')}
        >
          {noteCount > 0 ? `Notes (${noteCount})` : 'Notes'}
        </Button>
      </div>
      <section>
        <h3 className={styles.sectionTitle}>Info</h3>
        <ContactFieldsPanel controller={controller} />
      </section>
      <ContactMediaSection contact={contact} dimmed={edits.editing} />
      {edits.editing && (
        <footer className={styles.footer}>
          <Button
            fullWidth
            title={controller.permissionDisabledReason}
            disabled={isLocked || !edits.editsDirty}
            onClick={() => void edits.saveEdits()}
          >
            Save
          </Button>
        </footer>
      )}
    </>
  );
}
