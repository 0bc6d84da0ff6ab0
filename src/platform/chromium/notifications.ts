import { Listeners } from '../listeners';
import type { ShellNotification, ShellNotifications } from '../shell';
import { callDbus, type DbusTarget, dbusText, hasDbus, watchDbus } from './dbus';
import type { PageSignal } from './page-script';
import type { ChromiumWindow } from './window';

type Content = Parameters<ShellNotifications['show']>[0];

interface NotificationEvents {
  click: undefined;
  close: undefined;
  failed: string;
}

/** A way to show notifications. */
interface Presenter {
  /** Answers how to take the notification away again; fails when it cannot be shown. */
  show(content: Content, events: Listeners<NotificationEvents>): Promise<() => void>;
}

const service: DbusTarget = {
  bus: 'session',
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
};

/** Notifications of the Linux desktop, which need no window. Null where the desktop has none. */
async function createDesktopPresenter(appName: string): Promise<Presenter | null> {
  if (!hasDbus()) return null;
  const capabilities = await callDbus(service, `${service.destination}.GetCapabilities`, []);
  if (capabilities === null) return null;
  const readsMarkup = capabilities.includes("'body-markup'");
  const shown = new Map<number, Listeners<NotificationEvents>>();
  watchDbus(service.bus, service.destination, (line) => {
    const [, signal, id] = /\.(ActionInvoked|NotificationClosed) \(uint32 (\d+)/.exec(line) ?? [];
    const events = shown.get(Number(id));
    if (signal === 'ActionInvoked') events?.emit('click', undefined);
    if (signal !== 'NotificationClosed') return;
    shown.delete(Number(id));
    events?.emit('close', undefined);
  });
  return {
    async show({ title, body, silent }, events) {
      const answer = await callDbus(service, `${service.destination}.Notify`, [
        dbusText(appName),
        'uint32 0',
        "''",
        dbusText(title),
        dbusText(readsMarkup ? body.replaceAll('&', '&amp;').replaceAll('<', '&lt;') : body),
        "['default', 'Open']",
        `{'suppress-sound': <${silent}>}`,
        'int32 -1',
      ]);
      const id = Number(/uint32 (\d+)/.exec(answer ?? '')?.[1]);
      if (!id) throw new Error('The desktop refused the notification');
      shown.set(id, events);
      return () => {
        void callDbus(service, `${service.destination}.CloseNotification`, [`uint32 ${id}`]);
      };
    },
  };
}

export interface ChromiumNotifications {
  notifications: ShellNotifications;
  /** What a page tells of a notification that it shows for us. */
  hear(signal: Extract<PageSignal, { type: 'notification' }>): void;
}

/** Notifications of the desktop where it has a service for them, else of the browser through a window. */
export function createNotifications(
  appName: string,
  anyWindow: () => ChromiumWindow | null,
): ChromiumNotifications {
  const shownByPages = new Map<number, Listeners<NotificationEvents>>();
  let lastId = 0;

  const browserPresenter: Presenter = {
    async show(content, events) {
      const window = anyWindow();
      if (!window) throw new Error('Notifications need an open window on this system');
      const id = ++lastId;
      shownByPages.set(id, events);
      await window.notify(id, content);
      return () => {
        window.notify(id, { close: true }).catch(() => {}); // gone with its window
      };
    },
  };

  let presenter: Promise<Presenter> | null = null;
  const findPresenter = () => {
    presenter ??= createDesktopPresenter(appName).then((desktop) => desktop ?? browserPresenter);
    return presenter;
  };

  return {
    notifications: {
      isSupported: () => hasDbus() || anyWindow() !== null,
      show(content): ShellNotification {
        const events = new Listeners<NotificationEvents>();
        const shown = findPresenter().then((found) => found.show(content, events));
        shown.catch((error: Error) => events.emit('failed', error.message));
        return {
          on: ((event: keyof NotificationEvents, listener: (detail: never) => void) =>
            events.on(event, listener as (detail: string | undefined) => void)) as ShellNotification['on'],
          close: () => {
            shown.then((close) => close()).catch(() => {}); // never shown, which `failed` has told
          },
        };
      },
    },
    hear({ id, event }) {
      const events = shownByPages.get(id);
      if (event === 'failed') events?.emit('failed', 'The browser could not show the notification');
      else events?.emit(event, undefined);
      if (event !== 'click') shownByPages.delete(id);
    },
  };
}
