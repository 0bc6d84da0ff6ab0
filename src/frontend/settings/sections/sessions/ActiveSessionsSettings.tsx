/*
 * Lists the devices that are logged in, lets the user end one or all of the others, and sets the
 * period after which inactive sessions end. One reading supplies both the sessions and the period.
 * Clicking a session or the terminate row only stores a target in `ending`, which brings up
 * `EndingQuestion`; the request is sent when that is confirmed. After a success, `drop` or
 * `change` edits the held reading, so the screen is right without another load.
 */
import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { Phone } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { Alert, Awaited, Badge, ConfirmDialog, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { DurationPicker } from '../common/DurationPicker';
import { ListStatus } from '../common/ListStatus';
import { formatTtlDays } from '../common/periods';
import { showKnown, useReading } from '../common/reading';
import styles from '../common/sections.module.css';
import {
  deviceName,
  endingErrorText,
  endSessions,
  formatSessionDate,
  readSessions,
  saveSessionTtl,
  sessionDetails,
  sessionTtlOptions,
} from './sessions';

const textsOf = (session: Td.session) => ({
  label: deviceName(session),
  description: <span className={styles.lines}>{sessionDetails(session)}</span>,
});

/**
 * Either one session, or 'others' for all sessions except the current one.
 */
type Target = Td.session | 'others';

export function ActiveSessionsSettings() {
  const reading = useReading('ActiveSessionsSettings: load failed', readSessions);
  const [ending, setEnding] = useState<Target | null>(null);
  const [isPickingPeriod, setIsPickingPeriod] = useState(false);
  // `sessions` falls back to an empty list while nothing is loaded, so an empty list alone does
  // not prove that there are no sessions; `ListStatus` therefore gets the reading too. `ttlDays`
  // has no such default: undefined marks it as unknown and disables its row.
  const { sessions = [], inactive_session_ttl_days: ttlDays } = reading.value ?? {};
  const current = sessions.find((session) => session.is_current);
  const others = sessions.filter((session) => !session.is_current);

  // Merges into the held value, so saving the period leaves the session list alone.
  const change = (fields: Partial<Td.sessions>) => reading.patch((held) => ({ ...held, ...fields }));
  // Removes what has been ended from the held list. With sessions 1 (current), 2 and 3, the target
  // 'others' leaves 1, while session 2 as the target leaves 1 and 3.
  const drop = (target: Target) =>
    reading.patch((held) => ({
      ...held,
      sessions: held.sessions.filter(({ is_current, id }) =>
        target === 'others' ? is_current : id !== target.id,
      ),
    }));

  return (
    <>
      {Boolean(reading.error) && <Alert severity="error">Failed to load sessions.</Alert>}
      {current && (
        <SettingsCard title="This Device" footnote="Logs out all devices except this one.">
          <SettingsRow {...textsOf(current)}>
            <Badge variant="success" size="sm">
              online
            </Badge>
          </SettingsRow>
          <SettingsRow
            destructive
            label="Terminate all other sessions"
            disabled={others.length === 0}
            onClick={() => setEnding('others')}
          />
        </SettingsCard>
      )}
      {others.length > 0 && (
        <SettingsCard title="Active Sessions">
          {others.map((session) => (
            <SettingsRow
              key={session.id}
              {...textsOf(session)}
              value={formatSessionDate(session.last_active_date)}
              onClick={() => setEnding(session)}
            />
          ))}
        </SettingsCard>
      )}
      <ListStatus
        reading={reading}
        isEmpty={others.length === 0}
        icon={<Phone />}
        emptyText="No other active sessions."
      />
      <Awaited isLoading={reading.loading} />
      <SettingsCard title="Automatically Terminate Old Sessions">
        <SettingsRow
          label="If Inactive For"
          value={showKnown(ttlDays, formatTtlDays)}
          disabled={ttlDays === undefined}
          onClick={() => {
            // Not awaited: the picker opens at once with the held period, and a newer one replaces
            // it when it arrives.
            void reading.refresh();
            setIsPickingPeriod(true);
          }}
        />
      </SettingsCard>
      <DurationPicker
        isOpen={isPickingPeriod}
        title="If Inactive For"
        description="Sessions inactive longer than this will be terminated automatically."
        options={sessionTtlOptions}
        currentValue={ttlDays ?? 0}
        onSave={(days) => saveSessionTtl(days).then(() => change({ inactive_session_ttl_days: days }))}
        onClose={() => setIsPickingPeriod(false)}
      />
      {ending && (
        <EndingQuestion target={ending} onEnded={() => drop(ending)} onClose={() => setEnding(null)} />
      )}
    </>
  );
}

interface EndingQuestionProps {
  target: Target;
  onEnded(): void;
  onClose(): void;
}

/**
 * Asks for confirmation and ends the target. It is mounted only while a target is set, so each
 * question starts without the error or busy state of an earlier one.
 */
function EndingQuestion({ target, onEnded, onClose }: EndingQuestionProps) {
  // `onEnded` is chained to the request, so the sessions leave the list only if Telegram has ended
  // them. After a failure they stay listed, `onClose` is not called as a success, and the error
  // appears in the open dialog.
  const ending = useAsyncAction(() => endSessions(target).then(onEnded), {
    done: target === 'others' ? 'Sessions terminated' : 'Session terminated',
    failed:
      target === 'others' ? "Couldn't terminate the sessions" : `Couldn't terminate ${deviceName(target)}`,
    describeError: endingErrorText,
    onSuccess: onClose,
  });
  return (
    <ConfirmDialog
      isOpen
      heading={target === 'others' ? 'Terminate all other sessions?' : 'Terminate this session?'}
      message={
        target === 'others' ? 'You will be logged out everywhere except this device.' : deviceName(target)
      }
      confirmLabel={ending.busy ? 'Terminating...' : 'Terminate'}
      confirmVariant="danger"
      isConfirming={ending.busy}
      error={ending.error}
      onConfirm={ending.run}
      holdWhileBusy
      onClose={onClose}
    />
  );
}
