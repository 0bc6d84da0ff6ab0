import { Listeners } from '../listeners';
import type { PowerEventType, ShellPower } from '../shell';
import { connectDbus, type DbusSignal } from './dbus';

const LOGIN_SERVICE = 'org.freedesktop.login1';

/** What a signal of the login service of Linux means; null for what is of no concern here. */
export function powerEventOf({ member, body }: Pick<DbusSignal, 'member' | 'body'>): PowerEventType | null {
  const [first, second] = body;
  switch (member) {
    case 'PrepareForSleep':
      return first ? 'suspend' : 'resume';
    case 'PrepareForShutdown':
      return first ? 'shutdown' : null;
    case 'PropertiesChanged': {
      // Each property comes as its name and a value with its type before it.
      const changed = Object.fromEntries(second as Array<[string, [unknown, [unknown]]]>);
      if (!changed.LockedHint) return null;
      return changed.LockedHint[1][0] ? 'lock-screen' : 'unlock-screen';
    }
    default:
      return null;
  }
}

/** Listens to the login service of Linux; elsewhere only programs with native windows get such events. */
export function createPower(): ShellPower {
  const events = new Listeners<Record<PowerEventType, undefined>>();
  let isListening = false;

  async function listen(): Promise<void> {
    const login = connectDbus({
      bus: 'system',
      name: LOGIN_SERVICE,
      path: '/org/freedesktop/login1',
      interface: `${LOGIN_SERVICE}.Manager`,
    });
    if (!login) return;
    // Only this session counts: those of other users lock their screens too.
    const session = await login
      .call('GetSession', 's', process.env.XDG_SESSION_ID ?? 'auto')
      .catch(() => null);
    login.onSignal((signal) => {
      if (signal.member === 'PropertiesChanged' && session !== null && signal.path !== session) return;
      const event = powerEventOf(signal);
      if (event) events.emit(event, undefined);
    });
  }

  return {
    on(event, listener) {
      if (!isListening) {
        isListening = true;
        void listen();
      }
      return events.on(event, listener);
    },
  };
}
