/*
 * Lets the user choose a contact's visibility and, for Limited, the people who are granted access.
 * The effective mode and the ticked people are derived on each render from the contact's current
 * data plus what the user has changed, so updates that arrive while the dialog is open are taken
 * in. From these follow the warnings, whether saving is possible and what `updateAccess` receives.
 * People with access of their own, such as importers, are treated apart from granted ones, since
 * clearing the grants does not remove them.
 */
import { useId, useState } from 'react';
import type { ContactRecord, ContactVisibility } from '../../../shared/contact-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { useAsyncAction } from '../../foundation/kit';
import { Alert, Checkbox, Dialog, MemberRow, Select } from '../../foundation/ui';
import { contactsClient, describeContactError } from '../model';
import { type AccessMember, describeMember, keepsAccess } from './accessMembers';
import styles from './dialogs.module.css';
import { editsBetween, type ListEdits, NO_LIST_EDITS, withEdits } from './drafts';
import { PeopleList } from './PeopleList';

interface ManageContactAccessDialogProps {
  /** Its `includedPeople` must be complete. */
  contact: ContactRecord;
  members: readonly AccessMember[];
  membersReady: boolean;
  onClose(): void;
  /** Null when the change removed the viewer's own access. */
  onChanged(contact: ContactRecord | null): void;
}

/** The people to grant access to: those who have it now, with the user's additions and removals applied. */
function useChosenPeople(granted: readonly { id: string }[]) {
  // Holds the user's changes rather than the resulting list. If a colleague grants access to
  // someone else meanwhile, that person shows up as chosen and the user's own ticks are still
  // applied.
  const [edits, setEdits] = useState<ListEdits<{ id: string }>>(NO_LIST_EDITS);
  const chosen = withEdits(granted, edits);
  const choose = (id: string, isChosen: boolean) => {
    // The person is taken out first in both cases, so ticking someone twice does not add a
    // duplicate. With 2 and 3 granted, unticking 3 compares [2, 3] with [2], and ticking 5
    // compares it with [2, 3, 5].
    const others = chosen.filter((person) => person.id !== id);
    setEdits(editsBetween(granted, isChosen ? [...others, { id }] : others));
  };
  return [chosen.map(({ id }) => id), choose] as const;
}

export function ManageContactAccessDialog({
  contact,
  members,
  membersReady,
  onClose,
  onChanged,
}: ManageContactAccessDialogProps) {
  const modeId = useId();
  const [chosenMode, setMode] = useState<ContactVisibility | null>(null);
  // Until the user picks a mode, the dialog follows the contact's current one.
  const mode = chosenMode ?? contact.visibilityMode;
  // The record owner is left out, as the owner's access is not something to grant or take away
  // here.
  const others = contact.includedPeople.filter((person) => !person.isRecordOwner);
  const granted = others
    .filter((person) => person.hasGrantedAccess)
    .map((person) => ({ id: person.telegramUserId }));
  const [picked, choose] = useChosenPeople(granted);
  const grantable = new Set(
    members.filter((member) => member.membershipState === 'accepted').map((member) => member.telegramUserId),
  );
  // Once memberships are ready, picks without an accepted membership are dropped, so they are
  // neither counted nor sent. Before that the picks are kept as they are, because `grantable` may
  // still be incomplete and would untick people wrongly.
  const chosen = new Set(picked.filter((id) => !membersReady || grantable.has(id)));

  const mayMakePrivate =
    contact.viewerCapabilities.isRecordOwner && contact.viewerCapabilities.canManageVisibility;
  // Private cannot be reached while somebody else keeps access. Saving then sends Limited with no
  // grants, and the warning and the submit label say so beforehand.
  const staysLimited = mode === 'private' && others.some(keepsAccess);
  // Limited needs at least one person besides the owner. Somebody with imported access is enough,
  // even with nobody ticked.
  const lacksPeople =
    mode === 'limited' && chosen.size === 0 && !others.some((person) => person.hasImportedAccess);

  // Going private sends an empty grant list. The other modes send the chosen people together with
  // the contact's present mode and grants as a third argument.
  const save = useAsyncAction(
    () =>
      mode === 'private'
        ? contactsClient.updateAccess(contact, { mode: staysLimited ? 'limited' : mode, grantedUserIds: [] })
        : contactsClient.updateAccess(
            contact,
            { mode, grantedUserIds: [...chosen] },
            { mode: contact.visibilityMode, grantedUserIds: granted.map(({ id }) => id) },
          ),
    {
      done: `Access to ${contact.name} saved`,
      failed: `Access to ${contact.name} could not be changed`,
      describeError: describeContactError,
      // `changed` is passed on as it is, including null when the viewer has lost access, and the
      // owner of the dialog hears of it before the dialog closes.
      onSuccess(changed) {
        onChanged(changed);
        onClose();
      },
    },
  );

  // `describeMember` has the last word on the tick and the lock, so a row's checkbox need not
  // equal its membership in `chosen`. Name and status are both labels of the checkbox, tied to it
  // by an id that starts with `modeId` to keep it unique on the page.
  const renderMember = (member: AccessMember) => {
    const { telegramUserId: id, name } = member;
    const { locked, checked, status } = describeMember(member, chosen.has(id));
    return (
      <MemberRow
        avatar={/^\d+$/.test(id) && <AvatarTelegram user_id={Number(id)} size={48} />}
        name={<label htmlFor={`${modeId}${id}`}>{member.entry?.isRecordOwner ? `${name} 👑` : name}</label>}
        detail={<label htmlFor={`${modeId}${id}`}>{status}</label>}
      >
        <Checkbox
          id={`${modeId}${id}`}
          aria-label={name}
          checked={checked}
          disabled={!membersReady || locked || save.busy}
          onChange={(isChosen) => choose(id, isChosen)}
        />
      </MemberRow>
    );
  };

  // Submitting waits for the memberships, since `chosen` is unfiltered until then. A viewer who
  // may not make the contact private cannot submit while the mode is Private, but can after
  // picking another.
  return (
    <Dialog
      isOpen
      onClose={onClose}
      title={`Manage access to ${contact.name}`}
      description={
        <>
          Choose who can see this workspace contact. <strong>Your Telegram messages are never shared.</strong>
        </>
      }
      error={save.error}
      busy={save.busy}
      holdWhileBusy
      onSubmit={save.run}
      submitLabel={staysLimited ? 'Confirm Limited access' : 'Save changes'}
      busyLabel="Saving…"
      submitDisabled={!membersReady || lacksPeople || (mode === 'private' && !mayMakePrivate)}
    >
      <section className={styles.body} aria-label={`Share ${contact.name}`}>
        <label htmlFor={modeId} className={styles.label}>
          Visibility
        </label>
        <Select
          id={modeId}
          fullWidth
          value={mode}
          onChange={setMode}
          options={[
            { value: 'private', label: 'Private — record owner only', disabled: !mayMakePrivate },
            { value: 'limited', label: 'Limited — included people' },
            { value: 'workspace', label: `Shared — all ${grantable.size} members` },
          ]}
        />
        {!mayMakePrivate && (
          <p className={styles.note}>Only the contact owner can make this contact Private.</p>
        )}
        {staysLimited && (
          <Alert severity="warning">
            This contact will become Limited, not Private. Independent importers keep access; other granted
            people will be removed.
          </Alert>
        )}
        {mode === 'limited' && (
          <>
            <h3 className={styles.label}>Included people</h3>
            {members.length === 0 && (
              <p className={styles.note}>
                {membersReady
                  ? 'No active workspace members are available to include.'
                  : 'Workspace members will appear after synchronization finishes.'}
              </p>
            )}
            <PeopleList people={members} renderRow={renderMember} />
            <div className={styles.hint}>
              {!membersReady && <Alert severity="info">Refreshing workspace memberships…</Alert>}
              {membersReady && lacksPeople && (
                <Alert severity="info">
                  Choose at least one active workspace member for Limited visibility.
                </Alert>
              )}
            </div>
          </>
        )}
      </section>
    </Dialog>
  );
}
