import { Listeners } from '../listeners';
import type { ShellNotificationEvents, ShellNotifications } from '../shell';
import { connectDbus, type DbusService } from './dbus';
import type { PageSignal } from './in-page/messages';
import type { ChromiumWindow } from './window';

type Content = Parameters<ShellNotifications['show']>[0];

/** A way to show notifications. */
interface Presenter {
  /** Resolves to a function that removes the notification; fails when it cannot be shown. */
  show(content: Content, events: Listeners<ShellNotificationEvents>): Promise<() => void>;
}

const connectDesktop = () =>
  connectDbus({
    bus: 'session',
    name: 'org.freedesktop.Notifications',
    path: '/org/freedesktop/Notifications',
  });

/** Notifications of the Linux desktop, which need no window. Null where the desktop has none. */
async function createDesktopPresenter(appName: string): Promise<Presenter | null> {
  const desktop: DbusService | null = connectDesktop();
  const capabilities = await desktop?.call('GetCapabilities').catch(() => null);
  if (!desktop || !Array.isArray(capabilities)) return null;
  const readsMarkup = capabilities.includes('body-markup');
  const shown = new Map<unknown, Listeners<ShellNotificationEvents>>();
  desktop.onSignal(({ member, body: [id] }) => {
    const events = shown.get(id);
    if (member === 'ActionInvoked') events?.emit('click', undefined);
    if (member !== 'NotificationClosed') return;
    shown.delete(id);
    events?.emit('close', undefined);
  });
  return {
    async show({ title, body, silent }, events) {
      const text = readsMarkup ? body.replaceAll('&', '&amp;').replaceAll('<', '&lt;') : body;
      const id = await desktop.call(
        'Notify',
        'susssasa{sv}i',
        appName,
        0, // replaces none
        '', // the icon is that of the program
        title,
        text,
        ['default', 'Open'],
        [['suppress-sound', ['b', silent]]],
        -1, // stays as long as the desktop finds right
      );
      shown.set(id, events);
      return () => {
        desktop.call('CloseNotification', 'u', id).catch(() => {}); // closed already
      };
    },
  };
}

export interface ChromiumNotifications {
  notifications: ShellNotifications;
  /** Handles a page's report about a notification that it shows for us. */
  hear(signal: Extract<PageSignal, { type: 'notification' }>): void;
}

/** Notifications of the desktop where it has a service for them, else of the browser through a window. */
export function createNotifications(
  appName: string,
  anyWindow: () => ChromiumWindow | null,
): ChromiumNotifications {
  const shownByPages = new Map<number, Listeners<ShellNotificationEvents>>();
  let lastId = 0;

  const browserPresenter: Presenter = {
    async show(content, events) {
      const window = anyWindow();
      if (!window) throw new Error('Notifications need an open window on this system');
      const id = ++lastId;
      shownByPages.set(id, events);
      await window.notify(id, content);
      return () => {
        window.notify(id, { close: true }).catch(() => {}); // the window is closed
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
      isSupported: () => anyWindow() !== null || connectDesktop() !== null,
      show(content) {
        const events = new Listeners<ShellNotificationEvents>();
        const shown = findPresenter().then((found) => found.show(content, events));
        shown.catch((error: Error) => events.emit('failed', error.message));
        return {
          on: (event, listener) => events.on(event, listener),
          close: () => {
            shown.then((close) => close()).catch(() => {}); // never shown, as `failed` has reported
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
