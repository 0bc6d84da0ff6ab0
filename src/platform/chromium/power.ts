import { Listeners } from '../listeners';
import type { PowerEventType, ShellPower } from '../shell';
import { type Bus, hasDbus, watchDbus } from './dbus';

const LOGIN_SERVICE = 'org.freedesktop.login1';

/** How the services of a Linux desktop tell each event. */
const signals: Array<{ pattern: RegExp; event: PowerEventType }> = [
  { pattern: /\.PrepareForSleep \(true,\)/, event: 'suspend' },
  { pattern: /\.PrepareForSleep \(false,\)/, event: 'resume' },
  { pattern: /\.PrepareForShutdown(WithMetadata)? \(true\b/, event: 'shutdown' },
  { pattern: /'LockedHint': <true>/, event: 'lock-screen' },
  { pattern: /'LockedHint': <false>/, event: 'unlock-screen' },
];

export const powerEventOf = (line: string): PowerEventType | null =>
  signals.find(({ pattern }) => pattern.test(line))?.event ?? null;

/** Hears the login service of Linux; elsewhere nothing tells a program without a window system of its own. */
export function createPower(
  watch: (bus: Bus, service: string, onLine: (line: string) => void) => void = watchDbus,
): ShellPower {
  const events = new Listeners<Record<PowerEventType, undefined>>();
  let watching = false;
  return {
    on(event, listener) {
      if (!watching && hasDbus()) {
        watching = true;
        watch('system', LOGIN_SERVICE, (line) => {
          const heard = powerEventOf(line);
          if (heard) events.emit(heard, undefined);
        });
      }
      return events.on(event, listener);
    },
  };
}
