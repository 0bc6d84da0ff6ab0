import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { useAsyncAction, useLatest } from '../../../foundation/kit';
import { Alert, Badge, ConfirmDialog, SettingsCard, SettingsRow } from '../../../foundation/ui';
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

export function ActiveSessionsSettings() {
  const reading = useReading('ActiveSessionsSettings: load failed', readSessions);
  const latest = useLatest(reading.value);
  const [target, setTarget] = useState<Td.session | 'others'>('others');
  const [dialog, setDialog] = useState<'confirm' | 'period' | null>(null);
  const { sessions = [], inactive_session_ttl_days: ttlDays } = reading.value ?? {};
  const current = sessions.find((session) => session.is_current);
  const others = sessions.filter((session) => !session.is_current);

  const change = (fields: Partial<Td.sessions>) =>
    latest.current && reading.set({ ...latest.current, ...fields });
  const ending = useAsyncAction(
    async () => {
      setDialog(null);
      await endSessions(target);
      change({
        sessions: sessions.filter((session) =>
          target === 'others' ? session.is_current : session !== target,
        ),
      });
    },
    { describeError: endingErrorText },
  );
  const askToEnd = (chosen: typeof target) => {
    setTarget(chosen);
    setDialog('confirm');
  };
  const error = reading.error ? 'Failed to load sessions.' : ending.error;

  return (
    <>
      {error && <Alert severity="error">{error}</Alert>}
      {current && (
        <SettingsCard title="This Device" footnote="Logs out all devices except this one.">
          <SettingsRow {...textsOf(current)}>
            <Badge variant="success" size="sm">
              online
            </Badge>
          </SettingsRow>
          <SettingsRow
            destructive
            label={ending.busy && target === 'others' ? 'Terminating...' : 'Terminate all other sessions'}
            disabled={ending.busy || others.length === 0}
            onClick={() => askToEnd('others')}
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
              disabled={ending.busy}
              onClick={() => askToEnd(session)}
            />
          ))}
        </SettingsCard>
      )}
      <ListStatus reading={reading} isEmpty={others.length === 0} emptyText="No other active sessions." />
      <SettingsCard title="Automatically Terminate Old Sessions">
        <SettingsRow
          label="If Inactive For"
          value={showKnown(ttlDays, formatTtlDays)}
          disabled={ttlDays === undefined}
          onClick={() => setDialog('period')}
        />
      </SettingsCard>
      <DurationPicker
        isOpen={dialog === 'period'}
        title="If Inactive For"
        description="Sessions inactive longer than this will be terminated automatically."
        options={sessionTtlOptions}
        currentValue={ttlDays ?? 0}
        onSave={(days) => saveSessionTtl(days).then(() => change({ inactive_session_ttl_days: days }))}
        onClose={() => setDialog(null)}
      />
      <ConfirmDialog
        isOpen={dialog === 'confirm'}
        heading={target === 'others' ? 'Terminate all other sessions?' : 'Terminate this session?'}
        message={
          target === 'others' ? 'You will be logged out everywhere except this device.' : deviceName(target)
        }
        confirmLabel="Terminate"
        confirmVariant="danger"
        onConfirm={ending.run}
        onClose={() => setDialog(null)}
      />
    </>
  );
}
