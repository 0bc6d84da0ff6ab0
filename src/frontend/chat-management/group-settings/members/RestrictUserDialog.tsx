/*
 * Shows one member's permissions and the end of their restriction, and saves the changes made to
 * them. The member's status is read from Telegram and reduced to a standing; only the standing
 * 'member' yields a current restriction to edit, and other standings get an explanation instead of
 * the controls. Edits are held apart from what was read: the switches touched, the duration picked
 * and the custom date. Saving turns the duration into an end time and passes it with the touched
 * switches to restrictMember, which lays them over the member's status.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { formatDate, fromUnixTime } from '../../../foundation/format';
import { useFollow } from '../../../foundation/kit';
import { Alert, FieldInput, RadioGroup, SettingsCard, SwitchRow } from '../../../foundation/ui';
import { invokeGetChatMember, toTelegramTime } from '../../../telegram/data';
import { useTelegramAction } from '../../../telegram/dialogs';
import { describeStanding, standingOf } from '../../group-data';
import { Switches } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf } from '../frame/settingsView';
import {
  CHAT_PERMISSION_ITEMS,
  CUSTOM_DURATION,
  KEPT_DURATION,
  RESTRICTION_DURATIONS,
  restrictionEnd,
  restrictionOf,
  restrictMember,
} from './restrictions';
import { UserList } from './userRows';

/**
 * Serves both as the hint below the date field and as the error when saving. The exact bounds are
 * those of restrictionEnd: more than 30 seconds ahead and at most 366 days.
 */
const DATE_RULE = 'Choose a date in the future, at most a year from now.';

interface RestrictUserDialogProps {
  chat: Td.chat;
  user: Td.user;
  /** Whether this is the last step of adding an exception, with a way back and a custom date. */
  isException?: boolean;
  /** Called when Telegram has accepted the restriction, or when there was nothing to change. */
  onSaved(): void;
  onCancel(): void;
}

/** Changes what a member may do, and for how long. If Telegram refuses, the choices stay. */
export function RestrictUserDialog({
  chat,
  user,
  isException = false,
  onSaved,
  onCancel,
}: RestrictUserDialogProps) {
  const read = useFollow(user.id, { read: () => invokeGetChatMember(chat, user.id) });
  // Stays empty until the status has been read, so that neither the alert nor the controls are
  // rendered before then.
  const standing = read.value && standingOf(read.value.status);
  // Undefined for everybody who can't be restricted from here, which also disables saving. A
  // member without a restriction still gets a value, with everything allowed and the end at 0.
  const current = read.value && standing === 'member' ? restrictionOf(read.value.status) : undefined;
  // Holds only the switches that were touched. Anything absent keeps the value that the member has
  // when the change is made.
  const [switched, setSwitched] = useState<Partial<Td.chatPermissions>>({});
  // Undefined until the user picks something, so that the selection can follow the restriction's
  // end once it has been read.
  const [chosenDuration, setDuration] = useState<number>();
  const [customDate, setCustomDate] = useState('');
  const keptEnd = current?.restricted_until_date ?? 0;
  // An existing end selects the "Until" option; otherwise 0 selects "Forever".
  const duration = chosenDuration ?? (keptEnd ? KEPT_DURATION : 0);
  // Null only for a custom date that is empty, unreadable or out of bounds. The kept duration
  // gives a meaningless but non-null number, which passes the check in canSave and is dropped when
  // saving.
  const endFromNow = () => restrictionEnd(duration, customDate, Date.now());
  // Permissions switched off for the whole group. They are spread last into the shown values and
  // locked, but never enter the edits, so the member's own setting for them is not overwritten.
  const offForAll = Object.fromEntries(
    Object.entries(chat.permissions ?? {}).filter(([, isAllowed]) => isAllowed === false),
  );

  const save = useTelegramAction(
    async () => {
      // Computed anew here, because a duration counts from the moment of saving: one week saved at
      // second 1,000,000 ends at 1,604,800.
      const end = endFromNow();
      if (end === null) throw new Error(DATE_RULE); // the date passed while the dialog was open
      const keepsEnd = chosenDuration === undefined || chosenDuration === KEPT_DURATION;
      // Undefined leaves the present end alone, while 0 means forever and must get through as 0,
      // without being converted as a point in time.
      const untilDate = keepsEnd ? undefined : end && (await toTelegramTime(end));
      await restrictMember(chat, user, { permissions: switched, untilDate });
    },
    { done: 'Restriction saved', failed: "Couldn't save the restriction", onSuccess: onSaved },
  );
  // The present end comes first and is offered only if there is one. The custom entry is left out
  // unless this is an exception, so the date field can't appear in the plain dialog.
  const durations = [
    ...(keptEnd
      ? [{ label: `Until ${formatDate(fromUnixTime(keptEnd), 'dayMonthTime')}`, value: KEPT_DURATION }]
      : []),
    ...RESTRICTION_DURATIONS.filter(({ value }) => isException || value !== CUSTOM_DURATION),
  ];

  return (
    <SettingsFrame
      title={isException ? 'Set Permissions' : 'Restrict User'}
      cancelLabel={isException ? 'Back' : 'Cancel'}
      tall
      reading={readingOf(read)}
      onBack={onCancel}
      onSave={save.run}
      canSave={current !== undefined && endFromNow() !== null}
      isSaving={save.busy}
      error={save.error}
    >
      <UserList users={[user]} />
      {standing && !current && (
        <Alert>
          {standing === 'administrator' || standing === 'owner'
            ? "Administrators can't be restricted."
            : describeStanding(user, standing)}
        </Alert>
      )}
      {current && (
        <>
          <SettingsCard title="User Permissions">
            <Switches
              labels={CHAT_PERMISSION_ITEMS}
              values={{ ...current.permissions, ...switched, ...offForAll }}
              isLocked={(key) => key in offForAll}
              lockedText="Off for everybody"
              onChange={(changes) => setSwitched({ ...switched, ...changes })}
            />
          </SettingsCard>
          <SettingsCard title="Restricted Until" padded={isException}>
            {isException ? (
              <RadioGroup
                aria-label="Restricted Until"
                options={durations}
                value={duration}
                onChange={setDuration}
              />
            ) : (
              durations.map(({ label, value }) => (
                <SwitchRow
                  key={value}
                  label={label}
                  checked={value === duration}
                  onChange={() => setDuration(value)}
                />
              ))
            )}
            {duration === CUSTOM_DURATION && (
              <FieldInput
                fullWidth
                autoFocus // it appears at the very end of the dialog, out of sight
                type="datetime-local"
                aria-label="End of the restriction"
                hint={DATE_RULE}
                value={customDate}
                onChange={(event) => setCustomDate(event.target.value)}
              />
            )}
          </SettingsCard>
        </>
      )}
    </SettingsFrame>
  );
}
