import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useAsyncAction } from '../../../foundation/kit';
import { FieldInput, RadioGroup, SettingsCard, SwitchRow } from '../../../foundation/ui';
import { Switches } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import {
  ALL_ALLOWED,
  CHAT_PERMISSION_ITEMS,
  CUSTOM_DURATION,
  RESTRICTION_DURATIONS,
  restrictionEnd,
  restrictMember,
} from './restrictions';
import { UserList } from './userRows';

const DATE_RULE = 'Choose a date in the future, at most a year from now.';

interface RestrictUserDialogProps {
  chat: Td.chat;
  user: Td.user;
  /** The last step of adding an exception: it leads back, and offers a date of one's own. */
  isException?: boolean;
  /** Telegram has accepted the restriction. */
  onSaved(): void;
  onCancel(): void;
}

/** Chooses what one member may still do and for how long. A refusal leaves the choices as they are. */
export function RestrictUserDialog({
  chat,
  user,
  isException = false,
  onSaved,
  onCancel,
}: RestrictUserDialogProps) {
  const [permissions, setPermissions] = useState(ALL_ALLOWED);
  const [duration, setDuration] = useState(0);
  const [customDate, setCustomDate] = useState('');
  const endFromNow = () => restrictionEnd(duration, customDate, Date.now());

  const save = useAsyncAction(
    () => {
      const end = endFromNow();
      if (end === null) throw new Error(DATE_RULE); // the date has passed while the dialog stood open
      return restrictMember(chat, user.id, permissions, end);
    },
    { onSuccess: onSaved },
  );
  const durations = RESTRICTION_DURATIONS.filter(({ seconds }) => isException || seconds !== CUSTOM_DURATION);

  return (
    <SettingsFrame
      title={isException ? 'Set Permissions' : 'Restrict User'}
      cancelLabel={isException ? 'Back' : 'Cancel'}
      tall
      onBack={onCancel}
      onSave={save.run}
      canSave={endFromNow() !== null}
      isSaving={save.busy}
      error={save.error}
    >
      <UserList users={[user]} />
      <SettingsCard title="User Permissions">
        <Switches
          labels={CHAT_PERMISSION_ITEMS}
          values={permissions}
          onChange={(changes) => setPermissions({ ...permissions, ...changes })}
        />
      </SettingsCard>
      <SettingsCard title="Restricted Until" padded={isException}>
        {isException ? (
          <RadioGroup
            aria-label="Restricted Until"
            options={durations.map(({ label, seconds }) => ({ label, value: seconds }))}
            value={duration}
            onChange={setDuration}
          />
        ) : (
          durations.map(({ label, seconds }) => (
            <SwitchRow
              key={seconds}
              label={label}
              checked={seconds === duration}
              onChange={() => setDuration(seconds)}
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
    </SettingsFrame>
  );
}
