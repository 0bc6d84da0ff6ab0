import type { FileFilter } from '../shared/file-filter';

export type { FileFilter };

/**
 * The desktop under the program, as the program sees it: application life, windows, the page's security,
 * messages between the halves, dialogs and the services of the operating system.
 *
 * Implementations make no decisions for the program: they do what it asks and report what happens.
 * For what a system cannot do they return "unsupported"; nothing is faked.
 */
export interface DesktopShell {
  app: ShellApp;
  windows: ShellWindows;
  session: ShellSession;
  messages: ShellMessages;
  dialogs: ShellDialogs;
  menus: ShellMenus;
  clipboard: ShellClipboard;
  notifications: ShellNotifications;
  attention: ShellAttention;
  power: ShellPower;
  credentials: ShellCredentials;
  opener: ShellOpener;
  updater: ShellUpdater;
}

/** Ends what the call that returned it has started; a second call does nothing. */
export type Undo = () => void;

/** Whether the system could do what was asked. */
export type Support = 'done' | 'unsupported';

// ---------------------------------------------------------------------------------------------- application

export type ShellPath =
  'appData' | 'userData' | 'sessionData' | 'logs' | 'downloads' | 'temp' | 'resources' | 'app';

export interface ShellApp {
  readonly version: string;
  /** True for an installed program, false for a run from a development tree. */
  readonly isPackaged: boolean;
  readonly platform: NodeJS.Platform;
  readonly arch: string;
  /** The path of the running executable. */
  readonly executablePath: string;
  /** Resolves when windows and dialogs can be shown. */
  whenReady(): Promise<void>;
  /** The folder of that name; throws when the system has none. */
  getPath(name: ShellPath): string;
  /** Moves one of the two data folders; takes effect only before the shell is ready. */
  setPath(name: 'userData' | 'sessionData', path: string): void;
  /**
   * Claims the profile folder for this process. Returns false when another process holds it; that process
   * has then been notified (`second-instance`) and this one must end without touching the profile.
   */
  claimProfile(): Promise<boolean>;
  /** Handles an installer's event given on the command line; true when this run was started for one. */
  handleInstallerEvent(): boolean;
  /** The taskbar identity of the program on Windows; nothing elsewhere. */
  setUserModelId(id: string): void;
  /** Whether the system starts the program at login; null when that is unknown. */
  loginItem(): { openedAtLogin: boolean; openAtLogin: boolean } | null;
  /** Memory figures of the system in KiB; a figure that is not known is absent. */
  systemMemory(): { total: number; free: number; swapTotal?: number; swapFree?: number };
  /** The processes of the program with their memory in KiB and their share of one processor in percent. */
  processMetrics(): Promise<ShellProcessMetric[]>;
  on<E extends keyof ShellAppEvents>(event: E, listener: (detail: ShellAppEvents[E]) => void): Undo;
  /** Raises `activate`, as if the user had called the running program up. */
  activate(): void;
  /** Asks the program to quit: `before-quit`, then the windows close, `will-quit`, `quit`, and the process ends. */
  quit(): void;
  /** Starts the program again once this process has ended. */
  relaunch(): void;
  /**
   * At the next quit, wipes what the page has removed from web storage, and its history, off the disk. With
   * `keepOnly` all other entries of web storage go too, and the next start completes what a power cut prevents.
   */
  eraseTracesAtQuit(options?: { keepOnly?: readonly string[] }): void;
  /** Ends the process at once, without the events of a quit. */
  exit(code: number): void;
}

export interface ShellProcessMetric {
  pid: number;
  type: 'main' | 'renderer' | 'gpu' | 'utility';
  privateKb: number;
  cpuPercent: number;
}

export interface ShellAppEvents {
  'window-all-closed': undefined;
  /** A quit was asked for; `preventDefault` holds it back. */
  'before-quit': { preventDefault(): void };
  /** Every window is closed and the process is about to end. */
  'will-quit': undefined;
  quit: { exitCode: number };
  /** The user called the running program up, for example from the dock. */
  activate: undefined;
  /** The program was started again on the same profile. */
  'second-instance': undefined;
  'renderer-gone': { contents: ShellContents; reason: string; exitCode: number };
  'child-gone': { type: string; reason: string; exitCode: number; name?: string; serviceName?: string };
  'window-created': ShellWindow;
}

// -------------------------------------------------------------------------------------------------- windows

export interface ShellWindowOptions {
  /** The HTML file that the window shows; it is the window's only page. */
  page: string;
  /** The script that runs before the page's own, with the page's end of the message channel. */
  bridgeScript: string;
  icon?: string;
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  backgroundColor: string;
  /** Colours and height of the system buttons over a hidden title bar, where the system can draw them so. */
  titleBarOverlay?: { color: string; symbolColor: string; height: number };
  developerTools: boolean;
}

export interface ShellWindows {
  /**
   * Opens a window, and resolves without waiting for its page. The load begins in the next turn of the event
   * loop, so that the rules set on the new window hold from its first request.
   */
  create(options: ShellWindowOptions): Promise<ShellWindow>;
  /** The open windows, oldest first. */
  all(): ShellWindow[];
  focused(): ShellWindow | null;
}

export interface ShellWindow {
  readonly id: number;
  readonly contents: ShellContents;
  isDestroyed(): boolean;
  isFocused(): boolean;
  isVisible(): boolean;
  isMinimized(): boolean;
  /** Brings the window forward, restoring it first when it is minimised. */
  focus(): void;
  restore(): void;
  close(): void;
  on(event: 'focus' | 'blur' | 'closed' | 'session-end', listener: () => void): Undo;
  /** Keeps the window's content out of screenshots and recordings. */
  setContentProtection(on: boolean): Support;
}

/** The page in a window. */
export interface ShellContents {
  readonly id: number;
  isDestroyed(): boolean;
  url(): string;
  /** Pushes a message to the page; throws when the page is gone. */
  send(channel: string, payload: unknown): void;
  /** Whether the user has dropped or picked this file in the window. The system says so, not the page. */
  wasGivenFile(path: string): boolean;
  setZoomFactor(factor: number): void;
  /** Gives the page the event of its end, `pagehide`, while its messages are still heard; resolves once it has reacted. */
  prepareToClose(): Promise<void>;
  on<E extends keyof ShellContentsEvents>(event: E, listener: (detail: ShellContentsEvents[E]) => void): Undo;
  /** Decides whether the page may navigate to a URL; without a rule it may not. */
  setNavigationRule(allow: (url: string) => boolean): void;
  /** Called for every request for a new window; none is ever opened. */
  setNewWindowHandler(handler: (url: string) => void): void;
  /**
   * Decides which key presses are kept from the page. It is asked ahead for every key and every combination,
   * when the page begins to load, and so must decide by the key alone.
   */
  setKeyFilter(drop: (key: ShellKeyPress) => boolean): void;
  /**
   * Makes the editing menu for a right click on editable content. A system that does not share its
   * suggestions asks only once, when the page begins to load.
   */
  setEditMenu(build: (context: ShellEditContext) => ShellMenuItem[]): void;
  replaceMisspelling(word: string): void;
}

export interface ShellContentsEvents {
  destroyed: undefined;
  /** The page's document is being replaced, by a reload too; moves within the document do not count. */
  navigated: undefined;
  'load-finished': undefined;
  'load-failed': { code: number; description: string; url: string };
}

export interface ShellKeyPress {
  key: string;
  control: boolean;
  shift: boolean;
  alt: boolean;
  meta: boolean;
}

export interface ShellEditContext {
  misspelledWord: string;
  suggestions: string[];
}

// -------------------------------------------------------------------------------------------------- session

export interface ShellSession {
  /** Announces a URL scheme of the program's own, served by `handleScheme`; only before the shell is ready. */
  registerScheme(
    scheme: string,
    privileges: {
      standard: boolean;
      secure: boolean;
      corsEnabled: boolean;
      supportFetch: boolean;
      stream: boolean;
    },
  ): void;
  handleScheme(scheme: string, handler: (request: SchemeRequest) => Promise<SchemeResponse>): Undo;
  /** Rewrites the headers of every response that a page's document comes with. */
  rewriteResponseHeaders(rewrite: (headers: Record<string, string[]>) => Record<string, string[]>): void;
  setPermissionRules(rules: ShellPermissionRules): void;
  setSpellChecker(enabled: boolean): Support;
  addToDictionary(word: string): Support;
}

export interface SchemeRequest {
  url: string;
  method?: string;
  /** Header names in lower case. */
  headers: Record<string, string>;
}

export interface SchemeResponse {
  status: number;
  headers: Record<string, string>;
  /** Text, or a stream that is destroyed when the page stops reading; null for no body. */
  body: string | import('node:stream').Readable | null;
}

export interface ShellPermissionRequest {
  permission: string;
  /** The URL given with the request, else that of the page; absent when neither is known. */
  url?: string;
  /** For `media`: what is to be recorded. */
  mediaTypes?: Array<'audio' | 'video'>;
  /** For `openExternal`: the address to open. */
  externalUrl?: string;
}

export interface ShellPermissionRules {
  request(request: ShellPermissionRequest): boolean;
  /** A silent check whether something is allowed, without a user's request. */
  check(check: { permission: string; url: string; mediaType?: 'audio' | 'video' }): boolean;
  /** Access to USB, serial and like devices. */
  device(): boolean;
}

// ------------------------------------------------------------------------------------------------- messages

export interface ShellFrame {
  url: string;
  /** The frame around it; null for a top-level frame. */
  parent: ShellFrame | null;
}

export interface ShellMessageEvent {
  sender: ShellContents;
  /** The frame that sent the message; null when it is gone. */
  frame: ShellFrame | null;
}

export type InvokeListener = (event: ShellMessageEvent, ...args: unknown[]) => unknown;

export interface ShellMessages {
  /** Handles the page's requests on a channel; a channel has one handler, a second one throws. */
  handle(channel: string, listener: InvokeListener): void;
  removeHandler(channel: string): void;
  /** Listens to one-way messages of the page. */
  on(channel: string, listener: (event: ShellMessageEvent, ...args: unknown[]) => void): Undo;
}

// -------------------------------------------------------------------------------------------------- dialogs

export interface MessageBoxOptions {
  type: 'info' | 'warning' | 'error' | 'question';
  title?: string;
  message: string;
  detail?: string;
  /** Plain buttons, in order; at least one. */
  buttons: string[];
  defaultId?: number;
  /** The answer when the box is closed without a choice. */
  cancelId?: number;
}

export interface ShellDialogs {
  /** The index of the chosen button. */
  message(options: MessageBoxOptions): Promise<number>;
  /** An error box that can be shown at any time; resolves when it was dismissed. */
  error(title: string, text: string): Promise<void>;
  openFile(options: { filters?: FileFilter[] }): Promise<string | null>;
  openDirectory(): Promise<string | null>;
  saveFile(options: { title?: string; defaultPath?: string; filters?: FileFilter[] }): Promise<string | null>;
}

// ---------------------------------------------------------------------------------- menus, clipboard, system

/** A standard item of the system's menus, done by the system itself. */
export type ShellMenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'pasteAndMatchStyle'
  | 'delete'
  | 'selectAll'
  | 'showSubstitutions'
  | 'toggleTextReplacement'
  | 'toggleSmartQuotes'
  | 'toggleSmartDashes'
  | 'appMenu'
  | 'fileMenu'
  | 'editMenu'
  | 'windowMenu'
  | 'resetZoom'
  | 'zoomIn'
  | 'zoomOut'
  | 'togglefullscreen';

export type ShellMenuItem =
  | { kind: 'separator' }
  | { kind: 'role'; role: ShellMenuRole }
  | { kind: 'item'; label: string; click(): void }
  | { kind: 'submenu'; label: string; items: ShellMenuItem[] };

export interface ShellMenus {
  setApplicationMenu(items: ShellMenuItem[]): Support;
}

export interface ShellClipboard {
  writeText(text: string): Promise<void>;
  /** Puts a PNG image on the clipboard. */
  writePng(image: Uint8Array): Promise<void>;
}

export interface ShellNotificationEvents {
  click: undefined;
  close: undefined;
  /** Why it could not be shown. */
  failed: string;
}

export interface ShellNotification {
  on<E extends keyof ShellNotificationEvents>(
    event: E,
    listener: (detail: ShellNotificationEvents[E]) => void,
  ): Undo;
  close(): void;
}

export interface ShellNotifications {
  isSupported(): boolean;
  show(options: { title: string; body: string; silent: boolean }): ShellNotification;
}

export interface ShellAttention {
  /** The number on the program's icon; 0 removes it. */
  setBadge(count: number): Support;
  /** A mark over the taskbar button with its description; null removes it. */
  setTaskbarOverlay(window: ShellWindow, description: string | null): Support;
  bounceDock(): Support;
  flashFrame(window: ShellWindow, on: boolean): Support;
}

export type PowerEventType = 'suspend' | 'resume' | 'shutdown' | 'lock-screen' | 'unlock-screen';

export interface ShellPower {
  /** Listens to the system's power and session events; systems that offer none never call. */
  on(event: PowerEventType, listener: () => void): Undo;
}

export interface ShellCredentials {
  /** True when small texts can be sealed with the system's credential store; a plain-text fallback does not count. */
  isAvailable(): Promise<boolean>;
  encrypt(text: string): Promise<Uint8Array>;
  decrypt(sealed: Uint8Array): Promise<string>;
}

export interface ShellOpener {
  /** Opens an address with the system's handler for it. */
  openExternal(url: string): Promise<void>;
  /** Opens a file with its default application; resolves to an error text, which is empty on success. */
  openPath(path: string): Promise<string>;
  /** Shows a file in the file manager. */
  revealFile(path: string): Promise<void>;
}

// -------------------------------------------------------------------------------------------------- updates

export interface ShellUpdaterEvents {
  checking: undefined;
  available: undefined;
  'not-available': undefined;
  /** The new version is ready to be put in place. */
  downloaded: { releaseName?: string };
  error: Error;
}

/** What replacing the program by a newer version needs of the system. */
export interface ShellUpdater {
  /** Whether the system has an updater of its own, as macOS does; the next three need one. */
  isSupported(): boolean;
  /** Lets that updater read a feed and download what it offers; the events report the progress. */
  checkFeed(url: string): void;
  /** Ends the program, puts the downloaded version in its place and starts it. */
  quitAndInstall(): void;
  on<E extends keyof ShellUpdaterEvents>(event: E, listener: (detail: ShellUpdaterEvents[E]) => void): Undo;
  /** Whether a file carries a valid code signature of the program's publisher. */
  isSignedByPublisher(path: string): Promise<boolean | 'unsupported'>;
  /** Starts a program that outlives this one, its output discarded; fails when it cannot be started. */
  startDetached(command: string, args: string[]): Promise<void>;
}
