/*
 * Renders the page that makes a group or channel public or private, edits its public name, and
 * sets join approval and content protection. Edits are laid over values read from the group's
 * records. A changed name goes through a delayed availability check, whose answer decides whether
 * Save is enabled. Saving hands the edits to one workflow and closes the page on success. The
 * group's current link is shown as well, with copy, QR code and revoke actions that share one list
 * of revoked links.
 */
import { QRCodeSVG } from 'qrcode.react';
import { useState } from 'react';
import { errorMessage } from '../../../../shared/error-text';
import { usernameOf } from '../../../foundation/format';
import { Copy, Delete, QrCode, Share } from '../../../foundation/icons';
import {
  Button,
  classNames,
  Dialog,
  FieldInput,
  RadioGroup,
  SettingsCard,
  SwitchRow,
} from '../../../foundation/ui';
import { isChannelChat, workflow } from '../../../telegram/data';
import { useTelegramAction } from '../../../telegram/dialogs';
import { type GroupRecords, normalizePublicLink, PUBLIC_LINK_PREFIX, publicAddress } from '../../group-data';
import { followUpgrade } from '../frame/followUpgrade';
import { SettingsFrame } from '../frame/SettingsFrame';
import { type SettingsViewProps, useGroupEdits } from '../frame/settingsView';
import { LinkCard } from './LinkCard';
import styles from './links.module.css';
import { type LinkActions, useLinkActions } from './useLinkActions';
import { useUsernameCheck } from './useUsernameCheck';

/**
 * The lookup is exact: a key must equal the whole text that `errorMessage` returns, or
 * `describeSaveError` falls back to its general sentence.
 */
const GROUP_SAVE_ERROR_MESSAGES = new Map([
  ['USERNAME_OCCUPIED', 'This username is already taken.'],
  ['USERNAME_INVALID', 'This username is invalid.'],
  ['USERNAME_PURCHASE_AVAILABLE', 'This username is available for purchase on Fragment.'],
  [
    'CHANNELS_ADMIN_PUBLIC_TOO_MUCH',
    'You have too many public groups and channels. Make one of them private first.',
  ],
  ['CHAT_ADMIN_REQUIRED', 'Only the owner can change this.'],
]);

const describeSaveError = (error: unknown) =>
  GROUP_SAVE_ERROR_MESSAGES.get(errorMessage(error)) ?? 'Telegram did not accept the change. Try again.';

/**
 * Takes the form's starting values from the records. Without a supergroup, the chat counts as
 * private, with no name and no approval. The two name fields can disagree: a group that has just a
 * purchased name gets `isPublic` true and `username` ''.
 */
function groupTypeOf({ chat, supergroup }: GroupRecords) {
  return {
    isPublic: usernameOf(supergroup ?? {}) !== '',
    // A group may also have purchased names, which cannot be edited.
    username: supergroup?.usernames?.editable_username ?? '',
    approveNewMembers: supergroup?.join_by_request === true,
    protectedContent: chat.has_protected_content === true,
  };
}

export function GroupTypeView(props: SettingsViewProps) {
  const { group, onClose } = props;
  const { chat } = group;
  const links = useLinkActions(props);
  const { values, change, changed, reading } = useGroupEdits('type', group, groupTypeOf);
  const isChannel = isChannelChat(chat);
  const kind = isChannel ? 'Channel' : 'Group';
  const plural = isChannel ? 'channels' : 'groups';
  const failure = `Couldn't save the ${kind.toLowerCase()} type.`;

  // Values that are not there yet count as private, so the name is not read before they arrive. A
  // private choice also blanks the name here, whatever the field last held.
  const isPublic = values?.isPublic === true;
  const username = isPublic ? values.username.trim() : '';
  // Switching the type counts as a link change even if the name was not touched. Making the public
  // group `news` private gives true here and '' as `username`, so the save sends an empty name.
  // Changing just the approval switch gives false, and the save leaves the name undefined.
  const isLinkChanged = changed?.isPublic !== undefined || changed?.username !== undefined;
  // An unchanged link passes '', which skips the check, so no request is spent on the name the
  // group already has.
  const check = useUsernameCheck(chat, isLinkChanged ? username : '');

  const save = useTelegramAction(
    async () => {
      // `canSave` does not ask whether anything was edited, so Save can be pressed on an untouched
      // page; this return keeps that from starting a workflow.
      if (!changed) return;
      const change = workflow('groupType', {
        chatId: chat.id,
        isPublic,
        username: isLinkChanged ? username : undefined,
        approveNewMembers: isPublic ? changed.approveNewMembers : undefined, // only for public groups
        protectedContent: changed.protectedContent,
      });
      // Awaited inside the action, so that a rejection counts as a failed save and is worded by
      // `describeSaveError`.
      await followUpgrade(change, props);
    },
    { done: `${kind} type saved`, failed: failure, onSuccess: onClose, describeError: describeSaveError },
  );

  // A public address is shown only while it is the saved one: with `news2` typed over `news`, the
  // card disappears, because neither the old nor the new address matches the form. Choosing
  // private shows the invite link from the records at once, before anything is saved.
  const savedUsername = usernameOf(group.supergroup ?? {});
  const shownLink = isPublic
    ? !isLinkChanged && publicAddress(savedUsername)
    : group.fullInfo?.invite_link?.invite_link;

  return (
    <SettingsFrame
      title={`${kind} Type`}
      reading={reading}
      onBack={onClose}
      onSave={save.run}
      saveLabel={save.busy ? 'Saving...' : 'Save'}
      isSaving={save.busy}
      canSave={!isPublic || !isLinkChanged || (username !== '' && !check.message && !check.isChecking)}
      error={save.error && `${failure} ${save.error}`}
    >
      <RadioGroup
        aria-label={`${kind} Type`}
        variant="cards"
        options={[
          {
            value: 'public',
            label: `Public ${kind}`,
            description: `Public ${plural} can be found in search, anyone can join.`,
          },
          {
            value: 'private',
            label: `Private ${kind}`,
            description: `Private ${plural} can only be joined via an invite link.`,
          },
        ]}
        value={isPublic ? 'public' : 'private'}
        onChange={(type) => change({ isPublic: type === 'public' })}
      />
      {isPublic && (
        <SettingsCard title="Link" padded>
          <div className={classNames(styles.line, styles.entry)}>
            {PUBLIC_LINK_PREFIX}
            <FieldInput
              fullWidth
              aria-label="Link"
              placeholder="your_group_link"
              spellCheck={false}
              value={values.username}
              error={check.message}
              hint={check.isChecking && 'Checking availability...'}
              onChange={(event) => change({ username: normalizePublicLink(event.target.value) })}
            />
          </div>
        </SettingsCard>
      )}
      {shownLink && !links.revoked.includes(shownLink) && (
        <GroupLink link={shownLink} isPublic={isPublic} actions={links} />
      )}
      {isPublic && !isChannel && (
        <SettingsCard>
          <SwitchRow
            label="Approve new members"
            checked={values.approveNewMembers}
            onChange={(approveNewMembers) => change({ approveNewMembers })}
          />
        </SettingsCard>
      )}
      <SettingsCard>
        <SwitchRow
          label="Restrict saving content"
          checked={values?.protectedContent === true}
          onChange={(protectedContent) => change({ protectedContent })}
        />
      </SettingsCard>
    </SettingsFrame>
  );
}

/**
 * The state of the QR code dialog lives beside the card, so an open dialog goes away with it when
 * the parent stops rendering this link.
 */
function GroupLink({ link, isPublic, actions }: { link: string; isPublic: boolean; actions: LinkActions }) {
  const [showsCode, setShowsCode] = useState(false);
  const copy = () => actions.copy(link);
  const revoke = {
    label: 'Revoke',
    icon: <Delete />,
    destructive: true,
    // Needs no follow-up here. Once Telegram accepts, the link enters `actions.revoked`, and the
    // parent hides this card until the refreshed records bring a different link.
    onClick: () => actions.revoke(link),
  };
  return (
    <>
      <LinkCard
        label={isPublic ? 'Public Link' : 'Primary Link'}
        link={link}
        menuItems={[
          { label: 'Copy', icon: <Copy />, onClick: copy },
          { label: 'Share', icon: <Share />, onClick: copy },
          { label: 'Get QR Code', icon: <QrCode />, onClick: () => setShowsCode(true) },
          ...(isPublic ? [] : [revoke]),
        ]}
      >
        <Button size="sm" variant="secondary" onClick={copy}>
          Copy Link
        </Button>
        <Button size="sm" variant="secondary" onClick={copy}>
          Share Link
        </Button>
      </LinkCard>
      <Dialog isOpen={showsCode} size="sm" title="QR Code" onClose={() => setShowsCode(false)}>
        <div className={styles.code}>
          <QRCodeSVG
            title="QR code of the link"
            value={link}
            size={200}
            marginSize={3} // scanners need the light edge
          />
          {link}
        </div>
      </Dialog>
    </>
  );
}
