import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Protocol } from 'devtools-protocol';
import { type BrowserExit, type BrowserOptions, BrowserProcess } from './browser';
import type { ProtocolSession } from './protocol';

const OPEN_TIMEOUT_MS = 20_000;

/** A new window with nothing in it, held before its first script. */
export interface BrowserPage {
  readonly browser: BrowserProcess;
  readonly session: ProtocolSession;
  readonly targetId: string;
  /** Settles when the window is closed; with the browser's exit when that was the cause. */
  readonly closed: Promise<BrowserExit | null>;
  close(): void;
}

interface OpenPage {
  targetId: string;
  settleClosed(exit: BrowserExit | null): void;
}

/** The browser and its windows: starts it when it is first needed, and lets no window open but ours. */
export class BrowserPages {
  private starting: Promise<BrowserProcess> | null = null;
  private running: BrowserProcess | null = null;
  private readonly open = new Map<string, OpenPage>();
  private awaited: ((page: BrowserPage) => void) | null = null;
  private lastOpening: Promise<unknown> = Promise.resolve();
  private blankUrl = '';

  constructor(
    private readonly surroundings: {
      options(): BrowserOptions;
      /** The browser ended although nobody asked it to. */
      onLost(exit: BrowserExit): void;
      developerToolsAllowed(): boolean;
    },
  ) {}

  start(): Promise<BrowserProcess> {
    this.starting ??= this.launch().catch((error: unknown) => {
      this.starting = null;
      throw error;
    });
    return this.starting;
  }

  /** The browser, if it runs now. */
  current(): BrowserProcess | null {
    return this.running;
  }

  /** Opens a window. One at a time, so that the page that shows up is known to be the one asked for. */
  openPage(): Promise<BrowserPage> {
    const opening = this.lastOpening.then(async () => {
      const browser = await this.start();
      return new Promise<BrowserPage>((resolve, reject) => {
        const overdue = setTimeout(() => {
          this.awaited = null;
          reject(new Error('The browser opened no window'));
        }, OPEN_TIMEOUT_MS);
        this.awaited = (page) => {
          clearTimeout(overdue);
          resolve(page);
        };
        browser.openWindow(this.blankUrl).catch(reject);
      });
    });
    this.lastOpening = opening.catch(() => {}); // the next one does not depend on it
    return opening;
  }

  /** Ends the browser in an orderly way, without reporting it as lost. */
  async close(): Promise<void> {
    const browser = this.running;
    this.running = null;
    this.starting = null;
    await browser?.close();
  }

  /** Ends the browser at once, for a process that is about to end itself. */
  kill(): void {
    this.running?.kill();
  }

  private async launch(): Promise<BrowserProcess> {
    const options = this.surroundings.options();
    this.blankUrl = writeBlankPage(options.profileFolder);
    const browser = await BrowserProcess.start(options);
    this.running = browser;
    void browser.exited.then((exit) => this.browserEnded(browser, exit));
    const { browser: session } = browser.connection;
    session.on('Target.attachedToTarget', (event) => this.pageAppeared(browser, event));
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      browser.connection.endSession(sessionId);
      this.open.get(sessionId)?.settleClosed(null);
      this.open.delete(sessionId);
    });
    await session.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { type: 'other' }],
    });
    return browser;
  }

  private pageAppeared(
    browser: BrowserProcess,
    { sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent,
  ): void {
    const { targetId, url } = targetInfo;
    const session = browser.connection.session(sessionId);
    const close = () => {
      browser.connection.browser.send('Target.closeTarget', { targetId }).catch(() => {}); // closed already
    };
    if (url === this.blankUrl && this.awaited) {
      const closed = new Promise<BrowserExit | null>((settleClosed) => {
        this.open.set(sessionId, { targetId, settleClosed });
      });
      this.awaited({ browser, session, targetId, closed, close });
      this.awaited = null;
      return;
    }
    const isDeveloperTools = url.startsWith('devtools://');
    const isAllowed = isDeveloperTools && this.surroundings.developerToolsAllowed();
    if (!isAllowed && (isDeveloperTools || targetInfo.type === 'page')) {
      close();
      return;
    }
    session.send('Runtime.runIfWaitingForDebugger').catch(() => {}); // gone before it began
  }

  private browserEnded(browser: BrowserProcess, exit: BrowserExit): void {
    const wasLost = this.running === browser;
    if (wasLost) {
      this.running = null;
      this.starting = null;
      this.surroundings.onLost(exit);
    }
    for (const page of this.open.values()) page.settleClosed(exit);
    this.open.clear();
  }
}

/**
 * A window begins with an empty page of ours, so that everything the program has to say about its real page is
 * in force before that page is asked for.
 */
function writeBlankPage(profileFolder: string): string {
  mkdirSync(profileFolder, { recursive: true });
  const path = join(profileFolder, 'blank.html');
  writeFileSync(path, '<!doctype html><meta name="color-scheme" content="dark light"><title>Zulvo</title>');
  return pathToFileURL(path).href;
}
