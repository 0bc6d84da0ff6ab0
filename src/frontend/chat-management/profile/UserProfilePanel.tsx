/*
 * Draws a user's profile, and swaps it for a contact form during editing. The data comes in as
 * props and changes go out through callbacks; the panel itself remembers only which view is shown,
 * and the form only what was typed. Saving runs onEditContact and, once that has succeeded,
 * returns to the profile, which then takes the focus.
 */
import { type ReactNode, useState } from 'react';
import type * as Td from 'tdlib-types';
import { AvatarTelegram } from '../../foundation/avatars';
import { fullName, usernameOf } from '../../foundation/format';
import {
  Delete,
  Edit,
  Lock,
  Message,
  MoreVertical,
  Notification,
  NotificationOff,
} from '../../foundation/icons';
import { useAsyncAction } from '../../foundation/kit';
import {
  Awaited,
  BasicMenu,
  type BasicMenuItem,
  Button,
  FieldInput,
  SettingsCard,
  SettingsRow,
} from '../../foundation/ui';
import { formatPhoneInternational } from '../../telegram/phone';
import { PremiumBadge } from '../../telegram/preferences';
import { Panel, PanelButtons, PanelHead, SAMPLE_NAME_PLACEHOLDER } from '../panel';
import { UserInfoSection } from './UserInfoSection';
import { UserStatusLine } from './UserStatusLine';

/**
 * The form closes when this promise resolves, so an implementation that handles its own errors and
 * resolves anyway closes the form too.
 */
type SaveContact = (firstName: string, lastName: string) => Promise<void>;

interface UserProfilePanelProps {
  user: Td.user;
  /** Undefined while it is loading. */
  bio: Td.formattedText | null | undefined;
  isUserBlocked: boolean;
  notificationsEnabled: boolean;
  /** The shared media of the private chat. */
  media: ReactNode;
  /**
   * Receives the wanted state, not the current one: with notifications on, the menu passes false.
   */
  onToggleNotifications(enabled: boolean): void;
  onSendMessage(): void;
  /** Blocks or unblocks the user. If this or one of the next three is missing, its control is hidden. */
  onToggleBlocked?: () => void;
  /**
   * Also a condition for the form: without it the profile is drawn even if editing had begun.
   */
  onEditContact?: SaveContact;
  onDeleteContact?: () => void;
  onClose?: () => void;
}

/**
 * Builds the menu from what the caller allows: the notification item is fixed, while deleting and
 * blocking depend on their callbacks. Labels name the action and not the state, so a blocked user
 * gets "Unblock user".
 */
function menuItems(props: UserProfilePanelProps): BasicMenuItem[] {
  const { notificationsEnabled, isUserBlocked, onDeleteContact, onToggleBlocked } = props;
  return [
    {
      label: notificationsEnabled ? 'Mute notifications' : 'Unmute notifications',
      icon: notificationsEnabled ? <NotificationOff /> : <Notification />,
      onClick: () => props.onToggleNotifications(!notificationsEnabled),
    },
    ...(onDeleteContact
      ? [
          {
            label: 'Delete contact',
            icon: <Delete />,
            destructive: true,
            separatorBefore: true,
            onClick: onDeleteContact,
          },
        ]
      : []),
    ...(onToggleBlocked
      ? [
          {
            label: isUserBlocked ? 'Unblock user' : 'Block user',
            icon: <Lock />,
            separatorBefore: true,
            onClick: onToggleBlocked,
          },
        ]
      : []),
  ];
}

/**
 * The editing state has three values: undefined before the form was first opened, true while it is
 * open, and false after it was left. Only false makes the profile take the focus, so a profile
 * that has just been opened does not. Turning undefined into a plain false at the start would lose
 * that difference.
 */
export function UserProfilePanel(props: UserProfilePanelProps) {
  const { user, onEditContact } = props;
  /** False once the form was left. */
  const [isEditing, setEditing] = useState<boolean>();

  // ContactForm is a component of its own, so leaving it unmounts it and drops the typed names.
  // Opening it again starts from the contact's current names.
  if (isEditing && onEditContact) {
    return (
      <ContactForm
        user={user}
        onSave={onEditContact}
        onDelete={props.onDeleteContact}
        onLeave={() => setEditing(false)}
      />
    );
  }
  return (
    <Panel
      name={fullName(user)}
      followsForm={isEditing === false}
      actions={<BasicMenu icon={<MoreVertical />} menuItems={menuItems(props)} />}
      onClose={props.onClose}
    >
      <UserHead user={user}>
        <UserStatusLine entity={user} />
      </UserHead>
      <Awaited isLoading={props.bio === undefined}>
        <UserInfoSection bio={props.bio} username={usernameOf(user)} phoneNumber={user.phone_number} />
      </Awaited>
      <PanelButtons>
        <Button icon={<Message />} onClick={props.onSendMessage}>
          Message
        </Button>
        {onEditContact && (
          <Button variant="secondary" icon={<Edit />} onClick={() => setEditing(true)}>
            {user.is_contact ? 'Edit Contact' : 'Add to Contacts'}
          </Button>
        )}
      </PanelButtons>
      {props.media}
    </Panel>
  );
}

/**
 * Shared by both views, which differ in the line below the name: the status in the profile, the
 * phone number in the form.
 */
function UserHead({ user, children }: { user: Td.user; children: ReactNode }) {
  return (
    <PanelHead
      picture={<AvatarTelegram user={user} size={104} />}
      name={fullName(user)}
      badge={<PremiumBadge user={user} size={22} />}
    >
      {children}
    </PanelHead>
  );
}

interface ContactFormProps {
  user: Td.user;
  onSave: SaveContact;
  /**
   * If missing, as for somebody who is not a contact yet, the form has no delete row.
   */
  onDelete?: () => void;
  onLeave(): void;
}

function ContactForm({ user, onSave, onDelete, onLeave }: ContactFormProps) {
  // Undefined until the user types: an untouched name follows the contact, which other devices may rename.
  const [typedFirst, setFirstName] = useState<string>();
  const [typedLast, setLastName] = useState<string>();
  // With `??`, a field that the user has cleared stays empty: a typed "" is kept, while undefined
  // falls back to the contact's name. With `||`, the old name would reappear as soon as the field
  // was emptied.
  const firstName = typedFirst ?? user.first_name ?? '';
  const lastName = typedLast ?? user.last_name ?? '';
  // The "Done" button and the panel's Enter handling share this action through the form props, so
  // its busy state covers both.
  const save = useAsyncAction(() => onSave(firstName, lastName), { onSuccess: onLeave });

  // A field is marked as unsaved by comparing values, not by whether it was touched: changing
  // "Bea" to "Be" marks it, and typing the "a" again removes the mark.
  return (
    <Panel
      onClose={onLeave}
      form={{ busy: save.busy, submitLabel: 'Done', onSubmit: () => save.run(), onCancel: onLeave }}
    >
      <UserHead user={user}>{formatPhoneInternational(user.phone_number)}</UserHead>
      <FieldInput
        fullWidth
        autoFocus
        label="First Name"
        placeholder={SAMPLE_NAME_PLACEHOLDER}
        value={firstName}
        data-unsaved={firstName !== (user.first_name ?? '')}
        onChange={(event) => setFirstName(event.target.value)}
      />
      <FieldInput
        fullWidth
        label="Last Name"
        placeholder={SAMPLE_NAME_PLACEHOLDER}
        value={lastName}
        data-unsaved={lastName !== (user.last_name ?? '')}
        onChange={(event) => setLastName(event.target.value)}
      />
      {onDelete && (
        <SettingsCard>
          <SettingsRow destructive icon={<Delete />} label="Delete Contact" onClick={onDelete} />
        </SettingsCard>
      )}
    </Panel>
  );
}
