/*
 * Drives one browser window and its page over the DevTools protocol, and gives the program two
 * plain objects, `window` and `contents`, whose functions work on the private state kept here. The
 * constructor builds them and subscribes to the session; `load` then sends the rules laid down so
 * far and navigates last. A key filter or edit menu therefore has to be set before `load`. Browser
 * events and signals from the page come back through `hear`, `loaded`, `navigated` and `crashed`,
 * and leave as events to listeners. `wasClosed` ends it all by setting the final state and telling
 * the surroundings.
 */
import { readFile } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import { Listeners } from '../listeners';
import type { MessageRouter } from '../message-router';
import type {
  ShellAppEvents,
  ShellContents,
  ShellContentsEvents,
  ShellEditContext,
  ShellKeyPress,
  ShellMenuItem,
  ShellWindow,
  ShellWindowOptions,
} from '../shell';
import type { BrowserExit } from './browser';
import type { BrowsingTraces } from './browsing-traces';
import { installEditMenu } from './edit-menu';
import type { PageSignal } from './in-page/messages';
import { buildPageScript } from './in-page/page-script';
import { browserKeys, droppedKeys } from './keys';
import { PageChannel } from './page-channel';
import type { BrowserPage } from './pages';
import { SessionClosedError } from './protocol';
import { RequestGate } from './requests';
import { aliasOf, type SessionRules } from './session-rules';

/** How long a resize must have paused before a window that became too small springs back. */
const RESIZE_PAUSE_MS = 150;

/** A page that crashes again so soon is left as it is: it would crash for ever. */
const CRASH_LOOP_MS = 60_000;

/**
 * Numbers for the error texts of a failed navigation. Any other text, including the message of an
 * exception in `load`, is reported as `ERR_FAILED`.
 */
const netErrorCodes: Record<string, number> = {
  'net::ERR_ABORTED': -3,
  'net::ERR_FILE_NOT_FOUND': -6,
  'net::ERR_ACCESS_DENIED': -10,
};
const ERR_FAILED = -2;

interface WindowEvents {
  focus: undefined;
  blur: undefined;
  closed: undefined;
  'session-end': undefined;
}

export interface WindowSurroundings {
  router: MessageRouter;
  rules: SessionRules;
  traces: BrowsingTraces;
  appEvents: Listeners<ShellAppEvents>;
  pageMemoryKb(): Promise<number>;
  onNotification(signal: Extract<PageSignal, { type: 'notification' }>): void;
  /** After the window's own `closed`. */
  onClosed(window: ChromiumWindow): void;
}

/** A window with its page. */
export class ChromiumWindow {
  private readonly events = new Listeners<WindowEvents>();
  private readonly pageEvents = new Listeners<ShellContentsEvents>();
  private readonly channel: PageChannel;
  private readonly pageUrl: string;
  private destroyed = false;
  /**
   * Starts as true, so a first signal that the page has the focus emits no event, while a first
   * loss emits `blur`.
   */
  private focused = true;
  /**
   * The last known state: it is read from the browser after a `visibility` signal, so it can lag a
   * little behind the window.
   */
  private minimized = false;
  private zoomFactor = 1;
  private resizePause: NodeJS.Timeout | undefined;
  /**
   * Minus infinity makes the time since the last reload infinite, so the first crash leads to a
   * reload however early it comes.
   */
  private reloadedAtMs = Number.NEGATIVE_INFINITY;
  private mayNavigate: (url: string) => boolean = () => false;
  private newWindow: (url: string) => void = () => {};
  /**
   * Read once, when `load` builds the page script. A filter set afterwards does not change a
   * script that was already sent.
   */
  private dropKey: (key: ShellKeyPress) => boolean = () => false;
  private buildEditMenu: (context: ShellEditContext) => ShellMenuItem[] = () => [];

  readonly contents: ShellContents;
  /** The part that the program sees. */
  readonly window: ShellWindow;

  constructor(
    id: number,
    private readonly page: BrowserPage,
    private readonly options: ShellWindowOptions,
    private readonly surroundings: WindowSurroundings,
  ) {
    this.pageUrl = pathToFileURL(options.page).href;
    // Must come before the next two steps, which both take `this.contents`. The functions inside
    // it use the channel only when called, so the channel may be created last.
    this.contents = this.createContents(id);
    this.window = this.createWindow(id);
    this.channel = new PageChannel(page.session, page.targetId, this.contents, {
      router: surroundings.router,
      onSignal: (signal) => this.hear(signal),
      pageMemoryKb: surroundings.pageMemoryKb,
    });
    void page.closed.then((exit) => this.wasClosed(exit));
    page.session.on('Inspector.targetCrashed', () => this.crashed());
    page.session.on('Page.loadEventFired', () => this.loaded());
    page.session.on('Page.frameNavigated', ({ frame }) => this.navigated(frame));
    page.session.on('Page.windowOpen', ({ url }) => this.newWindow(url));
    page.session.on('Page.javascriptDialogOpening', ({ type }) => {
      if (type !== 'beforeunload') return;
      // The program decides whether its windows close, not a question of the page.
      page.session.send('Page.handleJavaScriptDialog', { accept: true }).catch(() => {}); // answered already
    });
  }

  /** Shows the page, with everything in force that the program has laid down so far. */
  load(): void {
    // Callers get no promise; a failure reaches them as `load-failed`. A session that closed
    // during the load is not reported, since the window is then gone anyway.
    this.beginLoad().catch((error: Error) => {
      if (!(error instanceof SessionClosedError)) this.reportFailure(error.message, this.pageUrl);
    });
  }

  private async beginLoad(): Promise<void> {
    const { session, browser } = this.page;
    const { rules } = this.surroundings;
    const script = buildPageScript(
      {
        ...this.channel.names,
        fetchable: rules.fetchableSchemes.map((scheme) => ({ scheme, alias: aliasOf(scheme) })),
        droppedKeys: droppedKeys(this.dropKey),
        browserKeys: browserKeys(process.platform, this.options.developerTools),
      },
      await readFile(this.options.bridgeScript, 'utf8'),
    );
    // The gate gets functions instead of the current values, so a navigation rule that the program
    // sets later still counts. The main frame is recognised by its id, which equals that of the
    // page's target.
    const requests = new RequestGate(session, rules, {
      pagePath: this.options.page,
      isMainFrame: (frameId) => frameId === this.page.targetId,
      mayNavigate: (url) => this.mayNavigate(url),
    });
    // These start in the order of the list without waiting for one another, so the scripts are
    // sent before the target is told to run. If one of them rejects, the page is not navigated and
    // `load` reports the failure.
    await Promise.all([
      session.send('Page.enable'),
      this.channel.open(),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
      installEditMenu(session, this.buildEditMenu({ misspelledWord: '', suggestions: [] })),
      session.send('Emulation.setDefaultBackgroundColorOverride', {
        color: parseColor(this.options.backgroundColor),
      }),
      requests.open(),
      this.restoreLocalStorage(),
      session.send('Runtime.runIfWaitingForDebugger'),
      rules.applyPermissions(browser.connection.browser, this.pageUrl),
      this.setSize(this.options.width, this.options.height),
    ]);
    // Last, since a page that is loading does not wait for rules that are still being set.
    const { errorText } = await session.send('Page.navigate', { url: this.pageUrl });
    // The browser answers a failed navigation with a text instead of an error, so the `catch` in
    // `load` would not see it.
    if (errorText) this.reportFailure(errorText, this.pageUrl);
  }

  /** Restores what was kept across an erasure, once, before the page's first script runs. */
  private async restoreLocalStorage(): Promise<void> {
    const { session } = this.page;
    const { traces } = this.surroundings;
    const source = traces.restoringScript();
    if (source === null) return;
    const { identifier } = await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    // The script would run again in every new document and put old entries over newer ones after a
    // reload. It is removed after the first finished load, and only then do the traces count as
    // restored; a load that fails leaves them pending.
    const stop = this.pageEvents.on('load-finished', () => {
      stop();
      traces.restored();
      session.send('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {}); // closed meanwhile
    });
  }

  /** Its entries as JSON, or only those with the given keys. */
  async readLocalStorage(keys?: readonly string[]): Promise<string> {
    // Without keys the second argument becomes the word `undefined`, and `JSON.stringify` takes
    // all entries. With `['a']` it becomes `["a"]`, a list of the properties to keep.
    const { result } = await this.page.session.send('Runtime.evaluate', {
      expression: `JSON.stringify({ ...localStorage }, ${JSON.stringify(keys)})`,
    });
    // If reading the storage throws in the page, the answer describes the exception and has no
    // string as its value.
    if (typeof result.value !== 'string') throw new Error('The page has no local storage');
    return result.value;
  }

  get allowsDeveloperTools(): boolean {
    return this.options.developerTools;
  }

  /**
   * The attribute belongs to the current document and is lost with it, so `loaded` sets it again
   * when checking is off.
   */
  applySpellChecker(): void {
    this.evaluate(`document.documentElement.spellcheck = ${this.surroundings.rules.checksSpelling}`);
  }

  applyPermissions(): void {
    void this.surroundings.rules.applyPermissions(this.page.browser.connection.browser, this.pageUrl);
  }

  /** Shows or closes a notification for the program. */
  notify(id: number, content: object): Promise<void> {
    return this.channel.command('notification', String(id), content);
  }

  /** Fills the clipboard for the program, which needs neither the focus nor the page's permission for it. */
  async writeClipboard(content: { text: string } | { png: Uint8Array }): Promise<void> {
    const { session, browser } = this.page;
    const { rules } = this.surroundings;
    // Noted before the first wait, because the focus can change meanwhile and the `finally` block
    // must undo exactly what was switched on here.
    const emulateFocus = !this.focused;
    await rules.allowClipboard(browser.connection.browser, this.pageUrl);
    if (emulateFocus) await session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    try {
      await this.channel.command('clipboard', '', content);
    } finally {
      if (emulateFocus) await session.send('Emulation.setFocusEmulationEnabled', { enabled: false });
      // `allowClipboard` grants writing whatever the program's rules say. Applying the rules again
      // ends that grant, also when the command failed.
      await rules.applyPermissions(browser.connection.browser, this.pageUrl);
    }
  }

  // ------------------------------------------------------------------------------------- the program's view

  private createWindow(id: number): ShellWindow {
    return {
      id,
      contents: this.contents,
      isDestroyed: () => this.destroyed,
      isFocused: () => !this.destroyed && this.focused,
      // Only minimizing makes a window invisible here; one that is covered by others still counts
      // as visible.
      isVisible: () => !this.destroyed && !this.minimized,
      isMinimized: () => this.minimized,
      focus: () => {
        if (this.minimized) this.window.restore();
        this.page.session.send('Page.bringToFront').catch(() => {}); // closed meanwhile
      },
      restore: () => {
        // Set before the browser answers, so `isMinimized` is already false when this returns. The
        // next `visibility` signal reads the real state.
        this.minimized = false;
        this.setBounds({ windowState: 'normal' }).catch(() => {}); // closed meanwhile
      },
      close: () => this.page.close(),
      on: (event, listener) => this.events.on(event, listener),
      setContentProtection: () => 'unsupported',
    };
  }

  private createContents(id: number): ShellContents {
    return {
      id,
      isDestroyed: () => this.destroyed,
      url: () => this.channel.url(),
      send: (channel, payload) => {
        if (this.destroyed) throw new Error('The page is gone');
        this.channel.push(channel, payload);
      },
      wasGivenFile: (path) => this.channel.givenFiles.has(path),
      setZoomFactor: (factor) => {
        // Kept as well as applied, because the zoom is a style of the document and `loaded` has to
        // set it again on a new one.
        this.zoomFactor = factor;
        this.applyZoom();
      },
      prepareToClose: async () => {
        // Sends the page the event that it would get when left, so its handlers can save their
        // state. The answer comes after they have run, but does not wait for asynchronous work
        // that they start.
        const expression = "dispatchEvent(new PageTransitionEvent('pagehide'))";
        await this.page.session.send('Runtime.evaluate', { expression, silent: true });
      },
      on: (event, listener) => this.pageEvents.on(event, listener),
      setNavigationRule: (allow) => {
        this.mayNavigate = allow;
      },
      setNewWindowHandler: (handler) => {
        this.newWindow = handler;
      },
      setKeyFilter: (drop) => {
        this.dropKey = drop;
      },
      setEditMenu: (build) => {
        this.buildEditMenu = build;
      },
      replaceMisspelling: () => {}, // the browser does not share its suggestions
    };
  }

  // ----------------------------------------------------------------------------------- what the page reports

  private hear(signal: PageSignal): void {
    switch (signal.type) {
      case 'focus':
        // A repeated signal is dropped, so listeners see `focus` and `blur` in turn.
        if (signal.focused === this.focused) break;
        this.focused = signal.focused;
        this.events.emit(signal.focused ? 'focus' : 'blur', undefined);
        break;
      case 'visibility':
        // The signal only prompts a look at the window, since a page can be hidden without being
        // minimized. A window that is gone has no bounds and counts as not minimized.
        void this.readBounds().then((bounds) => {
          this.minimized = bounds?.windowState === 'minimized';
        });
        break;
      case 'resized':
        clearTimeout(this.resizePause);
        // Each signal restarts the wait, so the size is checked once after the user stops
        // dragging. The correction may cause another signal, but that check finds the size
        // sufficient and ends there.
        this.resizePause = setTimeout(() => void this.keepMinimumSize(), RESIZE_PAUSE_MS);
        break;
      case 'new-window':
        this.newWindow(String(signal.url)); // any script of the page can send a signal
        break;
      case 'notification':
        this.surroundings.onNotification(signal);
        break;
    }
  }

  private loaded(): void {
    // The empty page at the start fires this event too, and must not pass for a finished load.
    if (!this.isOwnPage(this.channel.url())) return;
    // There is no way back to the empty page with which the window began.
    this.page.session.send('Page.resetNavigationHistory').catch(() => {}); // on its way to a reload, or closed
    this.applyZoom();
    if (!this.surroundings.rules.checksSpelling) this.applySpellChecker();
    void this.showIcon();
    this.pageEvents.emit('load-finished', undefined);
  }

  private navigated({ id, url, unreachableUrl }: Protocol.Page.Frame): void {
    // Frames inside the page come through here as well; only the main one shares its id with the
    // target.
    if (id !== this.page.targetId) return;
    this.pageEvents.emit('navigated', undefined);
    // An address that could not be reached has left an error page. Navigating back from it could
    // fail in the same way and repeat without end, so it stays.
    if (unreachableUrl || url.startsWith('file:') || this.mayNavigate(url)) return;
    // Addresses without a request, such as `about:blank`, can be refused only after the fact.
    this.page.session.send('Page.navigate', { url: this.pageUrl }).catch(() => {}); // closed meanwhile
  }

  private isOwnPage(url: string): boolean {
    return url.split(/[?#]/, 1)[0] === this.pageUrl;
  }

  /**
   * For example, `net::ERR_FILE_NOT_FOUND` is reported with code -6 and the description
   * `ERR_FILE_NOT_FOUND`.
   */
  private reportFailure(errorText: string, url: string): void {
    this.pageEvents.emit('load-failed', {
      code: netErrorCodes[errorText] ?? ERR_FAILED,
      description: errorText.replace(/^net::/, ''),
      url,
    });
  }

  private crashed(): void {
    // The browser's crash event carries no exit code, so 0 stands in for it.
    this.reportGone('crashed', 0);
    const now = performance.now();
    // Time counts from the last reload made here, not from the last crash. After a reload at
    // 10,000 ms, a crash at 50,000 ms leaves the page as it is, while one at 75,000 ms reloads it.
    if (now - this.reloadedAtMs < CRASH_LOOP_MS) return;
    this.reloadedAtMs = now;
    this.page.session.send('Page.reload').catch(() => {}); // closed meanwhile
  }

  private reportGone(reason: string, exitCode: number): void {
    this.surroundings.appEvents.emit('renderer-gone', { contents: this.contents, reason, exitCode });
  }

  private wasClosed(exit: BrowserExit | null): void {
    clearTimeout(this.resizePause);
    // There is an exit only if the browser itself ended; an ordinary close passes null and reports
    // nothing. Listeners to this event still find the contents not destroyed.
    if (exit) this.reportGone(exit.signal ? 'killed' : 'crashed', exit.code ?? 0);
    // The state changes before the events go out, so their listeners already get true from
    // `isDestroyed` and false from `isFocused`.
    this.destroyed = true;
    this.focused = false;
    this.pageEvents.emit('destroyed', undefined);
    this.events.emit('closed', undefined);
    this.surroundings.onClosed(this);
  }

  // -------------------------------------------------------------------------------------------- the window

  /** A window of the browser shows the icon that its page names. */
  private async showIcon(): Promise<void> {
    const { icon } = this.options;
    const content = icon && (await readFile(icon, 'base64').catch(() => null)); // a window without one will do
    if (!content) return;
    // A page that names an icon itself keeps it. Base64 contains no quotes or backslashes, so the
    // content can stand inside the quoted string.
    this.evaluate(
      `document.querySelector('link[rel=icon]') ?? document.head.append(Object.assign(document.createElement('link'),
        { rel: 'icon', href: 'data:image/x-icon;base64,${content}' }))`,
    );
  }

  private applyZoom(): void {
    // An empty string removes the inline style, so a factor of 1 leaves the zoom to the page's own
    // styles.
    this.evaluate(`document.documentElement.style.zoom = ${this.zoomFactor === 1 ? '""' : this.zoomFactor}`);
  }

  /**
   * Neither waits nor reports a failure, so it suits only changes whose result nobody needs;
   * `readLocalStorage` sends its own command for that reason.
   */
  private evaluate(expression: string): void {
    this.page.session.send('Runtime.evaluate', { expression, silent: true }).catch(() => {}); // closed meanwhile
  }

  private async setSize(width: number, height: number): Promise<void> {
    await this.setBounds({ width, height });
  }

  private async keepMinimumSize(): Promise<void> {
    const bounds = await this.readBounds();
    // The minimum applies to normal windows only; a maximized, minimized or full-screen one has a
    // size that must not be corrected.
    if (bounds?.windowState !== 'normal') return;
    const { minWidth, minHeight } = this.options;
    const { width = minWidth, height = minHeight } = bounds;
    if (width >= minWidth && height >= minHeight) return;
    // Each side is raised on its own: with a minimum of 800 by 600, a window of 500 by 700 becomes
    // 800 by 700.
    await this.setSize(Math.max(width, minWidth), Math.max(height, minHeight)).catch(() => {}); // closed meanwhile
  }

  /** Null for a window that is gone. */
  private async readBounds(): Promise<Protocol.Browser.Bounds | null> {
    try {
      return (await this.place()).bounds;
    } catch {
      return null;
    }
  }

  private async setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    // The id is asked for at each use instead of being kept, so the command goes to the window
    // that holds the page now. A failure is left to the caller: it stops a load, while `restore`
    // and `keepMinimumSize` ignore it.
    const { windowId } = await this.place();
    await this.page.browser.connection.browser.send('Browser.setWindowBounds', { windowId, bounds });
  }

  private place(): Promise<Protocol.Browser.GetWindowForTargetResponse> {
    return this.page.browser.connection.browser.send('Browser.getWindowForTarget', {
      targetId: this.page.targetId,
    });
  }
}

/** `#rrggbb` as the browser takes it. */
function parseColor(color: string): Protocol.DOM.RGBA {
  // `#1e90ff` becomes 0x1e90ff, which gives r 30, g 144 and b 255. All six digits are needed:
  // `#fff` would be read as 0x000fff, a blue.
  const value = Number.parseInt(color.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}
