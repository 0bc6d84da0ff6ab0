/*
 * Shows the user's own profile and lets its parts be edited. The names and the bio are saved when
 * their field is left, a photo as soon as it is chosen, and the color, channel and birthday
 * through dialogs. Names, phone number and color come from the user store, while bio, birthday and
 * channel come from a separate reading of the full info. That reading is kept current by
 * Telegram's updates, by a refresh when the birthday or channel dialog is opened, and by `change`
 * after a save. Until it has a value, the controls that depend on it are disabled.
 */
import { type KeyboardEvent, useRef, useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../../shared/error-text';
import { AvatarTelegram } from '../../../foundation/avatars';
import { fullName, usernameOf } from '../../../foundation/format';
import { EditPhoto } from '../../../foundation/icons';
import { IMAGE_UPLOAD_HINT, useAsyncAction, useFollow } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { always, navigate, settingsPath } from '../../../foundation/routes';
import { useUserStore } from '../../../foundation/stores';
import {
  Alert,
  acceptTyped,
  EmptyState,
  FieldInput,
  IconButton,
  SettingsCard,
  SettingsRow,
  TextArea,
} from '../../../foundation/ui';
import { lookupChat, lookupUserFullInfo, useTelegramUpdate } from '../../../telegram/data';
import { formatPhoneInternational } from '../../../telegram/phone';
import { usePremiumLimit, usePremiumPromptStore } from '../../../telegram/preferences';
import { showKnown, UNKNOWN, useReading } from '../common/reading';
import common from '../common/sections.module.css';
import { birthdayAudience } from '../privacy/privacyRules';
import { useRules } from '../privacy/useRules';
import { BirthdayDialog, formatBirthday } from './BirthdayDialog';
import { NameProfileColorSettings } from './NameProfileColorSettings';
import { PersonalChannelDialog } from './PersonalChannelDialog';
import styles from './profile.module.css';
import { type Names, saveBio, saveName, uploadPhoto } from './requests';
import { useSavedField } from './useSavedField';

/**
 * Reduces the full info to what this section shows. The first read and the later updates both pass
 * through here, so the reading has one shape. A missing bio becomes '', which means a known, empty
 * bio; an undefined bio occurs only while no details are held, and `BioField` is disabled then.
 */
const detailsOf = (info: Td.userFullInfo) => ({
  bio: info.bio?.text ?? '',
  birthdate: info.birthdate,
  channelId: info.personal_chat_id,
});

/**
 * The key gives another user a fresh `Profile`, so that component state such as an open dialog
 * does not carry over from one account to the next.
 */
export function ProfileSettings() {
  const user = useUserStore((state) => state.user);
  return user ? (
    <Profile key={user.id} user={user} />
  ) : (
    <EmptyState tone="loading" title="Loading profile..." />
  );
}

function Profile({ user }: { user: Td.user }) {
  const first = useNameField(user, 'first_name');
  const last = useNameField(user, 'last_name');
  const [dialog, setDialog] = useState<'birthday' | 'channel' | null>(null);
  const reading = useReading('ProfileSettings: failed to load user full info', async () =>
    detailsOf(await lookupUserFullInfo(user.id)),
  );
  // An update carries the complete full info and therefore replaces the held details, unlike
  // `change`, which merges single fields.
  useTelegramUpdate('updateUserFullInfo', { userId: user.id }, (update) =>
    reading.push(detailsOf(update.user_full_info)),
  );
  const { value: audience } = useRules('userPrivacySettingShowBirthdate');
  const details = reading.value;
  // Merges a field that was just saved into the held details, so the rows show it without another
  // read. For example, `change({ channelId: 0 })` removes the channel and leaves bio and birthday
  // as they are.
  const change = (fields: Partial<typeof details>) => reading.patch((held) => ({ ...held, ...fields }));
  // 0 both when there is no channel and while the details are still unknown. The row tells these
  // apart by passing `details` to `showKnown`; only known details without a channel give "Add".
  const channelId = details?.channelId ?? 0;
  const channel = useFollow(channelId || null, {
    read: () => logged('ProfileSettings: failed to load personal chat', () => lookupChat(channelId)),
  });
  const username = usernameOf(user);
  const close = () => setDialog(null);
  // The refresh is not awaited, so the dialog opens at once with the held details and newer ones
  // arrive while it is open.
  function open(name: typeof dialog): void {
    void reading.refresh();
    setDialog(name);
  }

  // The heading is built from the field values and not from `user`, so it follows the typing
  // before anything is saved. With both fields empty it falls back to "You".
  return (
    <>
      <Identity user={user} name={fullName({ first_name: first.value, last_name: last.value }) || 'You'} />
      <SettingsCard padded>
        <div className={styles.names}>
          <FieldInput fullWidth label="First name" placeholder="Set a first name" {...first} />
          <FieldInput fullWidth label="Last name" placeholder="Set a last name" {...last} />
        </div>
        <BioField saved={details?.bio} onSaved={(bio) => change({ bio })} />
      </SettingsCard>
      <SettingsCard footnote="Username lets people contact you on Telegram without needing your phone number.">
        <SettingsRow
          label="Phone number"
          value={user.phone_number ? formatPhoneInternational(user.phone_number) : UNKNOWN}
        />
        <SettingsRow label="Username" value={username ? `@${username}` : UNKNOWN} />
      </SettingsCard>
      <SettingsCard
        footnote={
          <>
            {audience && birthdayAudience(audience)}
            <button
              type="button"
              className={common.accent}
              onClick={() => navigate(settingsPath('privacy'), always)}
            >
              {'Change >'}
            </button>
          </>
        }
      >
        <SettingsRow
          label="Personal channel"
          value={showKnown(details, () => (channelId ? (channel.value?.title ?? UNKNOWN) : 'Add'))}
          disabled={!details}
          onClick={() => open('channel')}
        />
        <NameProfileColorSettings user={user} />
        <SettingsRow
          label="Birthday"
          value={showKnown(details, ({ birthdate }) => (birthdate ? formatBirthday(birthdate) : 'Add'))}
          disabled={!details}
          onClick={() => open('birthday')}
        />
      </SettingsCard>
      {dialog === 'birthday' && (
        <BirthdayDialog
          initial={details?.birthdate}
          onSaved={(birthdate) => change({ birthdate })}
          onClose={close}
        />
      )}
      {dialog === 'channel' && (
        <PersonalChannelDialog
          currentChatId={channelId}
          onSaved={(id) => change({ channelId: id })}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * `trim` matters when the error has no text of its own: "Failed to upload photo. " then loses its
 * trailing space.
 */
const describeUploadError = (error: unknown) => `Failed to upload photo. ${errorMessage(error)}`.trim();

/**
 * The file input is hidden, so the camera button opens the file chooser by clicking the input
 * through the ref. The avatar itself is drawn from `user`, not from the chosen file, so it changes
 * when the user does.
 */
function Identity({ user, name }: { user: Td.user; name: string }) {
  const chooser = useRef<HTMLInputElement>(null);
  const upload = useAsyncAction(
    (file: File) => logged('ProfileSettings: setProfilePhoto failed', () => uploadPhoto(file)),
    { done: 'Photo changed', describeError: describeUploadError },
  );
  return (
    <div className={common.hero}>
      <div className={styles.photo}>
        <AvatarTelegram user={user} size={128} />
        <IconButton
          size="md"
          aria-label="Change photo"
          className={styles.camera}
          disabled={upload.busy}
          onClick={() => chooser.current?.click()}
        >
          <EditPhoto />
        </IconButton>
      </div>
      <input
        ref={chooser}
        hidden
        type="file"
        accept="image/jpeg,image/jpg,image/png,image/webp"
        onChange={({ target }) => {
          // Taken before the value is cleared, because clearing it also empties the input's file
          // list. It is undefined when nothing was chosen, and then no upload starts.
          const file = target.files?.[0];
          target.value = ''; // so that the same file can be chosen again
          if (file) upload.run(file);
        }}
      />
      <bdi className={styles.name}>{name}</bdi>
      <span className={common.accent}>{upload.busy ? 'Uploading photo…' : 'online'}</span>
      <span className={common.note}>{IMAGE_UPLOAD_HINT}</span>
      {upload.error && <Alert severity="error">{upload.error}</Alert>}
    </div>
  );
}

/**
 * Binds one name to a saved field and adds saving on Enter. `saveName` tidies the text and skips
 * the request when the name is unchanged or the first name is empty, so this hook does not check
 * for either.
 */
function useNameField(user: Td.user, field: keyof Names) {
  const saved = useSavedField({
    name: field,
    stored: user[field],
    save: (text) => logged('ProfileSettings: failed to save name', () => saveName(field, text)),
  });
  return {
    ...saved,
    onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
      // While an input method is composing, Enter confirms the composed characters, so it must not
      // end the editing.
      if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
      event.preventDefault();
      // Leaving the field is what saves it, through `onBlur`. Calling a save here as well would
      // send the text twice.
      event.currentTarget.blur();
    },
  };
}

/**
 * The `g` flag lets `replace` drop all line breaks of a pasted text instead of the first one
 * alone.
 */
const LINE_BREAKS = /[\r\n]/g;

/**
 * `saved` is undefined until the full info is known, which disables the field. Otherwise a user
 * could type over a bio that has not been shown yet.
 */
function BioField({ saved, onSaved }: { saved: string | undefined; onSaved(bio: string): void }) {
  const { max, isPremium } = usePremiumLimit('bio');
  const field = useSavedField({
    name: 'bio',
    stored: saved ?? '',
    // `onSaved` brings the parent's details, and with them `stored`, up to the saved text. It
    // follows the request so that a refused bio is not taken for the stored one.
    async save(bio) {
      await logged('ProfileSettings: failed to save bio', () => saveBio(bio));
      onSaved(bio);
    },
    accept(area, before) {
      // Spreading counts code points, so 🎈 is one character here although its `length` is 2; the
      // counter below counts the same way. Line breaks are left out because they are refused
      // anyway, so a pasted break alone does not bring up the Premium prompt. Users who already
      // have Premium get no prompt, and their text is still held to `max`.
      const isTooLong = [...area.value.replace(LINE_BREAKS, '')].length > max;
      if (isTooLong && !isPremium) usePremiumPromptStore.getState().show('bio');
      return acceptTyped(area, before, { maxCharacters: max, refused: LINE_BREAKS });
    },
  });
  return (
    <TextArea
      fullWidth
      label="Bio"
      rows={4}
      placeholder="Tell people a little about yourself"
      disabled={saved === undefined}
      counter={String(max - [...field.value].length)}
      hint={
        <>
          Any details such as age, occupation or city.
          <br />
          Example: 23 y.o. designer from San Francisco
        </>
      }
      {...field}
    />
  );
}
