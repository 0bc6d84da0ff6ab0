import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { Listeners } from '../listeners';
import type {
  FileFilter,
  MessageBoxOptions,
  PowerEventType,
  ShellAttention,
  ShellClipboard,
  ShellCredentials,
  ShellDialogs,
  ShellMenuItem,
  ShellMenus,
  ShellNotificationEvents,
  ShellNotifications,
  ShellOpener,
  ShellPermissionRules,
  ShellPower,
  ShellSession,
  ShellUpdater,
  ShellUpdaterEvents,
  ShellWindow,
} from '../shell';

// Each of these works alone, so that a shell with a real window can use it too.

// -------------------------------------------------------------------------------------------------- dialogs

/** The answer to one dialog: a button, a chosen path, or null for a dialog closed without a choice. */
export type DialogAnswer = { button: number } | { path: string } | null;

export type ShownDialog =
  | ({ kind: 'message' } & MessageBoxOptions)
  | { kind: 'error'; title: string; text: string }
  | { kind: 'openFile'; filters?: FileFilter[] }
  | { kind: 'openDirectory' }
  | { kind: 'saveFile'; defaultPath?: string; filters?: FileFilter[] };

export interface ScriptedDialogs extends ShellDialogs {
  /** Every dialog so far, oldest first. */
  readonly shown: ShownDialog[];
  /**
   * The answer to the next dialog that waits for one; answers are used up in order. Without one a dialog
   * counts as closed without a choice: `cancelId`, else the last button, or no path.
   */
  next(answer: DialogAnswer): void;
}

export function createScriptedDialogs(): ScriptedDialogs {
  const shown: ShownDialog[] = [];
  const answers: DialogAnswer[] = [];

  const choosePath = async (dialog: ShownDialog) => {
    shown.push(dialog);
    const answer = answers.shift() ?? null;
    if (answer && !('path' in answer)) throw new Error(`A ${dialog.kind} dialog needs a path as its answer`);
    return answer?.path ?? null;
  };

  return {
    shown,
    next: (answer) => answers.push(answer),
    async message(options) {
      shown.push({ kind: 'message', ...options });
      const answer = answers.shift() ?? null;
      if (!answer) return options.cancelId ?? options.buttons.length - 1;
      if (!('button' in answer)) throw new Error('A message box needs a button as its answer');
      return answer.button;
    },
    async error(title, text) {
      shown.push({ kind: 'error', title, text });
    },
    openFile: (options) => choosePath({ kind: 'openFile', ...options }),
    openDirectory: () => choosePath({ kind: 'openDirectory' }),
    saveFile: (options) => choosePath({ kind: 'saveFile', ...options }),
  };
}

// -------------------------------------------------------------------------------------------- notifications

export interface ShownNotification {
  title: string;
  body: string;
  silent: boolean;
  closed: boolean;
}

export interface ScriptedNotifications extends ShellNotifications {
  /** Every notification so far, oldest first. */
  readonly shown: ShownNotification[];
  /** Whether the system has notifications at all; true at first. */
  supported: boolean;
  click(index: number): void;
  /** The user or the system takes the notification away. */
  dismiss(index: number): void;
  fail(index: number, reason: string): void;
}

export function createScriptedNotifications(): ScriptedNotifications {
  const shown: ShownNotification[] = [];
  const events: Array<Listeners<ShellNotificationEvents>> = [];

  const close = (index: number) => {
    const entry = shown[index]!;
    if (entry.closed) return;
    entry.closed = true;
    events[index]!.emit('close', undefined);
  };

  const notifications: ScriptedNotifications = {
    shown,
    supported: true,
    isSupported() {
      return notifications.supported;
    },
    show(options) {
      const index = shown.push({ ...options, closed: false }) - 1;
      const listeners = new Listeners<ShellNotificationEvents>();
      events.push(listeners);
      return { on: (event, listener) => listeners.on(event, listener), close: () => close(index) };
    },
    click: (index) => events[index]!.emit('click', undefined),
    dismiss: close,
    fail: (index, reason) => events[index]!.emit('failed', reason),
  };
  return notifications;
}

// ---------------------------------------------------------------------------------------- credential store

export interface ScriptedCredentials extends ShellCredentials {
  /**
   * `available` at first; `unavailable` is a system without a credential store; `undecryptable` one whose key
   * has changed, so that nothing sealed before can be opened.
   */
  state: 'available' | 'unavailable' | 'undecryptable';
}

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Seals for real, under a key that lives in memory; hand the same `key` to a second one to play a restart. */
export function createScriptedCredentials(key: Uint8Array = randomBytes(32)): ScriptedCredentials {
  const credentials: ScriptedCredentials = {
    state: 'available',
    async isAvailable() {
      return credentials.state !== 'unavailable';
    },
    async encrypt(text) {
      if (credentials.state === 'unavailable') throw new Error('The credential store is not available');
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]);
    },
    async decrypt(sealed) {
      if (credentials.state === 'unavailable') throw new Error('The credential store is not available');
      if (credentials.state === 'undecryptable') throw new Error('The text was sealed with another key');
      const nonce = sealed.subarray(0, NONCE_BYTES);
      const decipher = createDecipheriv('aes-256-gcm', key, nonce, { authTagLength: TAG_BYTES });
      decipher.setAuthTag(sealed.subarray(sealed.length - TAG_BYTES));
      const content = sealed.subarray(NONCE_BYTES, sealed.length - TAG_BYTES);
      return Buffer.concat([decipher.update(content), decipher.final()]).toString('utf8');
    },
  };
  return credentials;
}

// -------------------------------------------------------------------------------- power, clipboard, opener

export interface ScriptedPower extends ShellPower {
  fire(event: PowerEventType): void;
}

export function createScriptedPower(): ScriptedPower {
  const events = new Listeners<Record<PowerEventType, undefined>>();
  return {
    on: (event, listener) => events.on(event, listener),
    fire: (event) => events.emit(event, undefined),
  };
}

export interface ScriptedClipboard extends ShellClipboard {
  readonly text: string | null;
  readonly png: Uint8Array | null;
}

export function createScriptedClipboard(): ScriptedClipboard {
  let text: string | null = null;
  let png: Uint8Array | null = null;
  return {
    async writeText(value) {
      [text, png] = [value, null];
    },
    async writePng(image) {
      [text, png] = [null, image];
    },
    get text() {
      return text;
    },
    get png() {
      return png;
    },
  };
}

export interface ScriptedOpener extends ShellOpener {
  /** Everything opened so far, oldest first. */
  readonly opened: Array<{ kind: 'external' | 'path' | 'reveal'; target: string }>;
  /** The result of `openPath`: an error text, or empty for success. */
  pathError: string;
}

export function createScriptedOpener(): ScriptedOpener {
  const opened: ScriptedOpener['opened'] = [];
  const opener: ScriptedOpener = {
    opened,
    pathError: '',
    async openExternal(url) {
      opened.push({ kind: 'external', target: url });
    },
    async openPath(path) {
      opened.push({ kind: 'path', target: path });
      return opener.pathError;
    },
    async revealFile(path) {
      opened.push({ kind: 'reveal', target: path });
    },
  };
  return opener;
}

// -------------------------------------------------------------------------------------------------- updates

export interface ScriptedUpdater extends ShellUpdater {
  /** The feeds that the system's updater was sent to, oldest first. */
  readonly feeds: string[];
  /** The programs started to outlive this one. */
  readonly started: Array<{ command: string; args: string[] }>;
  /** How often the downloaded version was to be installed. */
  readonly installs: number;
  /** What the signature check returns; true at first. */
  signed: boolean | 'unsupported';
  /** Whether the system has an updater of its own; true at first. */
  supported: boolean;
  /** The system's updater reports. */
  report<E extends keyof ShellUpdaterEvents>(event: E, detail: ShellUpdaterEvents[E]): void;
}

export function createScriptedUpdater(): ScriptedUpdater {
  const events = new Listeners<ShellUpdaterEvents>();
  const feeds: string[] = [];
  const started: ScriptedUpdater['started'] = [];
  let installs = 0;
  const updater: ScriptedUpdater = {
    feeds,
    started,
    get installs() {
      return installs;
    },
    signed: true,
    supported: true,
    isSupported: () => updater.supported,
    checkFeed(url) {
      feeds.push(url);
    },
    quitAndInstall() {
      installs++;
    },
    on: (event, listener) => events.on(event, listener),
    isSignedByPublisher: async () => updater.signed,
    async startDetached(command, args) {
      started.push({ command, args });
    },
    report: (event, detail) => events.emit(event, detail),
  };
  return updater;
}

// -------------------------------------------------------------------------------------- menus and attention

export interface ScriptedMenus extends ShellMenus {
  readonly applicationMenu: ShellMenuItem[] | null;
}

export function createScriptedMenus(): ScriptedMenus {
  let applicationMenu: ShellMenuItem[] | null = null;
  return {
    setApplicationMenu(items) {
      applicationMenu = items;
      return 'done';
    },
    get applicationMenu() {
      return applicationMenu;
    },
  };
}

export interface ScriptedAttention extends ShellAttention {
  readonly badge: number;
  readonly overlay: string | null;
  readonly bounces: number;
  readonly flashing: ReadonlySet<ShellWindow>;
}

export function createScriptedAttention(): ScriptedAttention {
  let badge = 0;
  let overlay: string | null = null;
  let bounces = 0;
  const flashing = new Set<ShellWindow>();
  return {
    flashing,
    get badge() {
      return badge;
    },
    get overlay() {
      return overlay;
    },
    get bounces() {
      return bounces;
    },
    setBadge(count) {
      badge = count;
      return 'done';
    },
    setTaskbarOverlay(_window, description) {
      overlay = description;
      return 'done';
    },
    bounceDock() {
      bounces++;
      return 'done';
    },
    flashFrame(window, on) {
      if (on) flashing.add(window);
      else flashing.delete(window);
      return 'done';
    },
  };
}

// -------------------------------------------------------------------------------------------------- session

type SchemeHandler = Parameters<ShellSession['handleScheme']>[1];
type HeaderRewrite = Parameters<ShellSession['rewriteResponseHeaders']>[0];

export interface ScriptedSession extends ShellSession {
  /** Asks the program's handler of a scheme, as the page does by an address; headers in lower case. */
  request(
    url: string,
    options?: { method?: string; headers?: Record<string, string> },
  ): ReturnType<SchemeHandler>;
  /** The headers with which the page's document would arrive. */
  rewrittenHeaders(headers: Record<string, string[]>): Record<string, string[]>;
  readonly schemes: ReadonlyMap<string, Parameters<ShellSession['registerScheme']>[1]>;
  readonly permissions: ShellPermissionRules | null;
  readonly spellChecker: boolean | null;
  readonly dictionary: string[];
}

export function createScriptedSession(): ScriptedSession {
  const schemes = new Map<string, Parameters<ShellSession['registerScheme']>[1]>();
  const handlers = new Map<string, SchemeHandler>();
  const dictionary: string[] = [];
  let rewrite: HeaderRewrite = (headers) => headers;
  let permissions: ShellPermissionRules | null = null;
  let spellChecker: boolean | null = null;
  return {
    schemes,
    dictionary,
    get permissions() {
      return permissions;
    },
    get spellChecker() {
      return spellChecker;
    },
    registerScheme(scheme, privileges) {
      schemes.set(scheme, privileges);
    },
    handleScheme(scheme, handler) {
      handlers.set(scheme, handler);
      return () => {
        if (handlers.get(scheme) === handler) handlers.delete(scheme);
      };
    },
    rewriteResponseHeaders(next) {
      rewrite = next;
    },
    setPermissionRules(rules) {
      permissions = rules;
    },
    setSpellChecker(enabled) {
      spellChecker = enabled;
      return 'done';
    },
    addToDictionary(word) {
      dictionary.push(word);
      return 'done';
    },
    async request(url, options = {}) {
      const scheme = url.slice(0, url.indexOf(':'));
      const handler = handlers.get(scheme);
      if (!handler) throw new Error(`Nothing serves ${scheme}: addresses`);
      return handler({ url, method: options.method ?? 'GET', headers: options.headers ?? {} });
    },
    rewrittenHeaders: (headers) => rewrite(headers),
  };
}
