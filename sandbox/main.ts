// The real main process with its own window, connected to the world of the process that started it.
import { dirname } from 'node:path';
import tls from 'node:tls';
import { fileURLToPath } from 'node:url';
import { createChromiumShell } from '../src/platform/chromium';
import { Listeners } from '../src/platform/listeners';
import { createScriptedCredentials, createScriptedOpener } from '../src/platform/scripted';
import type {
  DesktopShell,
  ShellDialogs,
  ShellNotificationEvents,
  ShellNotifications,
} from '../src/platform/shell';
import { createLink, type Link } from './link';
import type { Outside } from './outside';
import { createRemoteTelegramPort } from './telegram/remote-port';

interface StartOptions {
  dataFolder: string;
  build: Outside['buildValues'];
  /** The backend's, which serves the pictures. */
  certificate: string;
  browser: Outside['browser'];
  credentialKey: Uint8Array;
  attended: boolean;
}

const link = createLink({
  send: (message) => void process.send?.(message),
  onMessage: (listener) => process.on('message', listener),
  // the parent process has ended: the program must end too
  onClosed: (listener) =>
    process.on('disconnect', () => {
      listener();
      process.exit(1);
    }),
});

link.serve('start', async (options: StartOptions) => {
  const { dataFolder, build, browser, credentialKey, attended } = options;
  trust(options.certificate);
  // The program's modules read these when they load, so they are loaded only afterwards.
  Object.assign(globalThis, { __ZULVO_BUILD__: build.values, __ZULVO_SECRETS__: build.secrets });
  const { startProgram } = await import('../src/program');
  const desktop = createChromiumShell({ dataFolder, debuggingPort: true, ...browser });
  const shell: DesktopShell = {
    ...desktop,
    // if the program restarted itself, it would not be connected to the world
    app: { ...desktop.app, relaunch: () => link.emit('relaunch') },
    credentials: createScriptedCredentials(credentialKey),
    ...(!attended && {
      dialogs: remoteDialogs(link),
      notifications: remoteNotifications(link),
      opener: createScriptedOpener(),
    }),
  };
  // past the program's guard, to measure what that costs: the value given, or when none is, the one before it
  let lastValue: unknown = null;
  shell.messages.handle('sandbox:echo', (_event, ...values) => {
    if (values.length > 0) [lastValue] = values;
    return lastValue;
  });
  shell.messages.on('sandbox:answered', () => link.emit('answered'));
  shell.messages.on('sandbox:heard', (_event, channel, payload) => link.emit('heard', { channel, payload }));
  link.on('quit', () => shell.app.quit());
  shell.app.on('window-created', ({ contents }) => {
    // A driver that connects while the first pages are loading can crash the page's process.
    contents.on('load-finished', async () => {
      const debugAddress = await desktop.debuggingAddress();
      link.emit('window-ready', { profile: shell.app.getPath('userData'), debugAddress });
    });
  });
  const here = dirname(fileURLToPath(import.meta.url));
  await startProgram({
    shell,
    telegramPort: createRemoteTelegramPort(link),
    programFolder: here, // with the sandbox's bridge in it; the page is the program's own
  });
});

/** Has the program trust a certificate besides the usual authorities. */
function trust(certificate: string): void {
  const { createSecureContext } = tls;
  Object.assign(tls, {
    createSecureContext(options?: tls.SecureContextOptions) {
      const secure = createSecureContext(options);
      secure.context.addCACert(certificate);
      return secure;
    },
  });
}

/** Dialogs that are answered by the process that started the sandbox. */
function remoteDialogs({ call }: Link): ShellDialogs {
  const ask =
    (kind: string) =>
    (...args: unknown[]) =>
      call(`dialog:${kind}`, ...args);
  return {
    message: ask('message'),
    error: ask('error'),
    openFile: ask('openFile'),
    openDirectory: ask('openDirectory'),
    saveFile: ask('saveFile'),
  } as ShellDialogs;
}

function remoteNotifications({ emit, on }: Link): ShellNotifications {
  const shown = new Map<number, Listeners<ShellNotificationEvents>>();
  let lastId = -1;
  on('notification:event', ({ id, event }: { id: number; event: 'click' | 'close' }) => {
    shown.get(id)?.emit(event, undefined);
    if (event === 'close') shown.delete(id);
  });
  return {
    isSupported: () => true,
    show(options) {
      const listeners = new Listeners<ShellNotificationEvents>();
      const id = ++lastId;
      shown.set(id, listeners);
      emit('notification:show', { id, ...options });
      return {
        on: (event, listener) => listeners.on(event, listener),
        close: () => emit('notification:close', id),
      };
    },
  };
}
