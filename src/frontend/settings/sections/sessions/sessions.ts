/*
 * Wraps the Telegram requests that list sessions, end them and set their time limit, and turns a
 * session into text for display. A failed request rejects, and endingErrorText makes a readable
 * message from such a rejection. The text helpers depend only on their arguments, apart from the
 * default clock of formatSessionDate.
 */
import type * as Td from 'tdlib-types';
import { errorMessage } from '../../../../shared/error-text';
import { WEEK_MS } from '../../../../shared/time-units';
import { formatDate, fromUnixTime, isSameDay } from '../../../foundation/format';
import { logged } from '../../../foundation/observability';
import { invokeOrThrow } from '../../../telegram/data';

/**
 * Activity less than this long ago counts as being online.
 */
const ONLINE_MS = 60_000;

export const sessionTtlOptions = [
  { value: 7, label: '1 week' },
  { value: 30, label: '1 month' },
  { value: 90, label: '3 months' },
  { value: 180, label: '6 months' },
  { value: 365, label: '1 year' },
];

export const readSessions = () => invokeOrThrow('getActiveSessions');

export const saveSessionTtl = (days: number) =>
  invokeOrThrow('setInactiveSessionTtl', { inactive_session_ttl_days: days });

/**
 * A session object ends just that session, by its id; the word 'others' ends every session but the
 * current one in a single request.
 */
export function endSessions(target: Td.session | 'others'): Promise<Td.ok> {
  return target === 'others'
    ? logged('ActiveSessionsSettings: terminateAllOtherSessions failed', () =>
        invokeOrThrow('terminateAllOtherSessions'),
      )
    : logged('ActiveSessionsSettings: terminateSession failed', () =>
        invokeOrThrow('terminateSession', { session_id: target.id }),
      );
}

export function endingErrorText(error: unknown): string {
  const message = errorMessage(error);
  // Matches part of the message, so text around the code does no harm. An empty message falls back
  // to the general sentence.
  if (!message.includes('FRESH_RESET_AUTHORISATION_FORBIDDEN'))
    return message || 'Failed to terminate session.';
  return "You can't terminate other sessions yet. Your current Zulvo session must be at least 24 hours old.";
}

/** "online", or when the session was last active. */
export function formatSessionDate(lastActiveSeconds: number, nowMs = Date.now()): string {
  // A time of 0 would otherwise be shown as a date in 1970.
  if (!lastActiveSeconds) return '';
  const date = fromUnixTime(lastActiveSeconds);
  const ageMs = nowMs - date.getTime();
  // A clock that runs behind the server gives a negative age, which also counts as online.
  if (ageMs < ONLINE_MS) return 'online';
  // The calendar day decides here, not the age: at 01:00, activity at 23:00 is two hours old but
  // shows the weekday.
  if (isSameDay(date, nowMs)) return formatDate(date, 'time');
  return formatDate(date, ageMs < WEEK_MS ? 'shortWeekday' : 'shortNumeric');
}

export const deviceName = (session: Td.session) =>
  session.device_model || session.application_name || 'Unknown device';

const joinPresent = (separator: string, ...parts: string[]) => parts.filter(Boolean).join(separator);

/** The program and the system, with the location on a separate line. */
export function sessionDetails(session: Td.session): string {
  const program =
    session.application_name && joinPresent(' ', session.application_name, session.application_version);
  // Avoids naming the system twice: 'Windows' with 'Windows 11' gives 'Windows 11', while 'macOS'
  // with '14.2' gives 'macOS 14.2'.
  const system = session.system_version?.startsWith(session.platform)
    ? session.system_version // some programs, this one too, name the system in its version
    : joinPresent(' ', session.platform, session.system_version);
  return joinPresent('\n', joinPresent(', ', program, system), session.location);
}
