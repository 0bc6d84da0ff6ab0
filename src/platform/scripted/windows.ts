import { pathToFileURL } from 'node:url';
import { errorMessage } from '../../shared/error-text';
import { Listeners } from '../listeners';
import type { MessageRouter } from '../message-router';
import type {
  ShellAppEvents,
  ShellContents,
  ShellContentsEvents,
  ShellEditContext,
  ShellFrame,
  ShellKeyPress,
  ShellMenuItem,
  ShellWindow,
  ShellWindowOptions,
  ShellWindows,
} from '../shell';
import { nodeValues } from '../values';

export interface SentMessage {
  channel: string;
  payload: unknown;
}

/** A window with a test's controls over its page. */
export interface ScriptedWindow extends ShellWindow {
  readonly contents: ScriptedContents;
  readonly options: ShellWindowOptions;
  readonly contentProtected: boolean;
  /** How often the program asked for the window's focus. */
  readonly focusRequests: number;
  /** Takes the focus away, as another program's window does. */
  blur(): void;
  minimize(): void;
  /** The end of the user's session, as Windows reports it. */
  endSession(): void;
}

export interface ScriptedContents extends ShellContents {
  /** Every message pushed to the page, oldest first. */
  readonly sent: SentMessage[];
  /** The payloads pushed on one channel. */
  received(channel: string): unknown[];
  /** Asks the main process as the page would; fails with the handler's message alone, as it does there. */
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Sends a one-way message as the page would. */
  emit(channel: string, ...args: unknown[]): void;
  /** The same two from another frame; null stands for a frame that is gone. */
  from(frame: ShellFrame | null): Pick<ScriptedContents, 'invoke' | 'emit'>;
  readonly zoomFactor: number;
  /** Corrected words, in order. */
  readonly replacedWords: string[];
  finishLoad(): void;
  failLoad(detail: ShellContentsEvents['load-failed']): void;
  /** Whether the page got to that address. */
  navigate(url: string): boolean;
  reload(): void;
  /** The user drops a file on the window. */
  dropFile(path: string): void;
  /** The page asks for a new window. */
  openWindow(url: string): void;
  /** Whether the key press reached the page. */
  pressKey(key: Partial<ShellKeyPress> & { key: string }): boolean;
  /** A right click on editable content; returns the menu shown. */
  openEditMenu(context?: Partial<ShellEditContext>): ShellMenuItem[];
  /** The page's process ends by itself. */
  crash(reason?: string, exitCode?: number): void;
}

export interface ScriptedWindows extends ShellWindows {
  create(options: ShellWindowOptions): Promise<ScriptedWindow>;
  all(): ScriptedWindow[];
  focused(): ScriptedWindow | null;
}

interface Surroundings {
  router: MessageRouter;
  appEvents: Listeners<ShellAppEvents>;
  windowClosed(windowsLeft: number): void;
}

interface WindowEvents {
  focus: undefined;
  blur: undefined;
  closed: undefined;
  'session-end': undefined;
}

/** What the other half would receive: a copy by the rules of the real channel. */
const crossing = (value: unknown) => nodeValues.decode(nodeValues.encode(value));

const documentOf = (url: string) => url.split('#', 1)[0];

export function createScriptedWindows(surroundings: Surroundings): ScriptedWindows {
  const windows: ScriptedWindow[] = [];
  let focused: ScriptedWindow | null = null;
  let lastId = 0;

  function createContents(id: number, page: string, isGone: () => boolean) {
    const events = new Listeners<ShellContentsEvents>();
    const sent: SentMessage[] = [];
    const replacedWords: string[] = [];
    let url = pathToFileURL(page).href;
    const givenFiles = new Set<string>();
    let zoomFactor = 1;
    let mayNavigate: (url: string) => boolean = () => false;
    let newWindow: (url: string) => void = () => {};
    let dropKey: (key: ShellKeyPress) => boolean = () => false;
    let editMenu: (context: ShellEditContext) => ShellMenuItem[] = () => [];

    const from = (frame: ShellFrame | null): Pick<ScriptedContents, 'invoke' | 'emit'> => ({
      async invoke(channel, ...args) {
        const sentArgs = crossing(args) as unknown[];
        let answer: unknown;
        try {
          answer = await surroundings.router.invoke({ sender: contents, frame }, channel, sentArgs);
        } catch (error) {
          throw new Error(errorMessage(error));
        }
        return crossing(answer);
      },
      emit(channel, ...args) {
        surroundings.router.deliver({ sender: contents, frame }, channel, crossing(args) as unknown[]);
      },
    });

    const contents: ScriptedContents = {
      id,
      isDestroyed: isGone,
      url: () => url,
      send(channel, payload) {
        if (isGone()) throw new Error('The page is gone');
        sent.push({ channel, payload: crossing(payload) });
      },
      wasGivenFile: (path) => givenFiles.has(path),
      setZoomFactor(factor) {
        zoomFactor = factor;
      },
      async prepareToClose() {},
      on: (event, listener) => events.on(event, listener),
      setNavigationRule(allow) {
        mayNavigate = allow;
      },
      setNewWindowHandler(handler) {
        newWindow = handler;
      },
      setKeyFilter(drop) {
        dropKey = drop;
      },
      setEditMenu(build) {
        editMenu = build;
      },
      replaceMisspelling(word) {
        replacedWords.push(word);
      },

      sent,
      received: (channel) => sent.filter((message) => message.channel === channel).map((m) => m.payload),
      invoke: (channel, ...args) => from({ url, parent: null }).invoke(channel, ...args),
      emit: (channel, ...args) => from({ url, parent: null }).emit(channel, ...args),
      from,
      get zoomFactor() {
        return zoomFactor;
      },
      replacedWords,
      finishLoad: () => events.emit('load-finished', undefined),
      failLoad: (detail) => events.emit('load-failed', detail),
      navigate(target) {
        if (!mayNavigate(target)) return false;
        const isSameDocument = documentOf(target) === documentOf(url);
        url = target;
        if (!isSameDocument) events.emit('navigated', undefined);
        return true;
      },
      reload: () => events.emit('navigated', undefined),
      dropFile: (path) => void givenFiles.add(path),
      openWindow: (target) => newWindow(target),
      pressKey: (key) => !dropKey({ control: false, shift: false, alt: false, meta: false, ...key }),
      openEditMenu: (context) => editMenu({ misspelledWord: '', suggestions: [], ...context }),
      crash: (reason = 'crashed', exitCode = 1) =>
        surroundings.appEvents.emit('renderer-gone', { contents, reason, exitCode }),
    };
    return { contents, destroyed: () => events.emit('destroyed', undefined) };
  }

  function focus(window: ScriptedWindow | null, events: (window: ScriptedWindow) => Listeners<WindowEvents>) {
    if (focused === window) return;
    const before = focused;
    focused = window;
    if (before && !before.isDestroyed()) events(before).emit('blur', undefined);
    if (window) events(window).emit('focus', undefined);
  }

  const eventsOf = new Map<ScriptedWindow, Listeners<WindowEvents>>();
  const listenersOf = (window: ScriptedWindow) => eventsOf.get(window)!;

  return {
    async create(options) {
      const id = ++lastId;
      const events = new Listeners<WindowEvents>();
      let destroyed = false;
      let minimized = false;
      let contentProtected = false;
      let focusRequests = 0;
      const page = createContents(id, options.page, () => destroyed);

      const window: ScriptedWindow = {
        id,
        options,
        contents: page.contents,
        isDestroyed: () => destroyed,
        isFocused: () => focused === window,
        isVisible: () => !destroyed && !minimized,
        isMinimized: () => minimized,
        focus() {
          if (destroyed) return;
          focusRequests++;
          minimized = false;
          focus(window, listenersOf);
        },
        restore() {
          minimized = false;
        },
        close() {
          if (destroyed) return;
          destroyed = true;
          windows.splice(windows.indexOf(window), 1);
          if (focused === window) focused = null;
          page.destroyed();
          events.emit('closed', undefined);
          surroundings.windowClosed(windows.length);
        },
        on: (event, listener) => events.on(event, listener),
        setContentProtection(on) {
          contentProtected = on;
          return 'done';
        },

        get contentProtected() {
          return contentProtected;
        },
        get focusRequests() {
          return focusRequests;
        },
        blur: () => {
          if (focused === window) focus(null, listenersOf);
        },
        minimize() {
          minimized = true;
          if (focused === window) focus(null, listenersOf);
        },
        endSession: () => events.emit('session-end', undefined),
      };
      eventsOf.set(window, events);
      windows.push(window);
      focus(window, listenersOf);
      surroundings.appEvents.emit('window-created', window);
      return window;
    },
    all: () => [...windows],
    focused: () => focused,
  };
}
