import type { OpenChatTarget, ShownChat } from '../../core/bridge/contract/telegram';
import type { DesktopShell, ShellContents, ShellWindow } from '../../platform/shell';
import type { NotificationTone } from '../../shared/preferences';
import { idText } from '../mirror';

/** What the page of one window has reported about itself. */
interface PageState {
  shownChat: ShownChat;
  /** Whether the page can open chats now. */
  routerReady: boolean;
  /** The chat to open as soon as the page can. */
  pendingOpenChat: OpenChatTarget | null;
}

const noChat: ShownChat = { chatId: null, visible: false, focused: false };

export type WindowFactory = () => Promise<ShellWindow | null>;

/** The windows as notifications see them: which chats they show, who plays a tone, and where a click leads. */
export class NotificationWindows {
  private readonly pages = new Map<ShellContents, PageState>();
  private windowFactory: WindowFactory | null = null;

  constructor(private readonly shell: Pick<DesktopShell, 'app' | 'windows'>) {}

  /** Sets the function that opens a window for a click when there is none. */
  setWindowFactory(factory: WindowFactory): void {
    this.windowFactory = factory;
  }

  setActiveChat(contents: ShellContents, { chatId, visible, focused }: Partial<ShownChat>): void {
    this.pageOf(contents).shownChat = {
      chatId: idText(chatId),
      visible: visible === true,
      focused: focused === true,
    };
  }

  setRouterReady(contents: ShellContents, ready: boolean): void {
    this.pageOf(contents).routerReady = ready;
  }

  /**
   * The chat that a click was waiting to open in this window. A page that asks can open chats from now on.
   */
  consumePendingOpenChat(contents: ShellContents): OpenChatTarget | null {
    const page = this.pageOf(contents);
    const target = page.pendingOpenChat;
    page.routerReady = true;
    page.pendingOpenChat = null;
    return target;
  }

  /** Whether the user is looking at the chat in some window. */
  isChatActiveAndFocused(chatId: string): boolean {
    return [...this.pages.values()].some(
      ({ shownChat }) => shownChat.chatId === chatId && shownChat.visible && shownChat.focused,
    );
  }

  /** Brings a window forward and opens the chat in it, at once or when its page is able to. */
  async openChat(target: OpenChatTarget): Promise<void> {
    const { app, windows } = this.shell;
    const window = windows.focused() ?? windows.all()[0] ?? (await this.windowFactory?.());
    if (!window || window.isDestroyed()) {
      app.activate();
      return;
    }
    window.focus();
    const page = this.pageOf(window.contents);
    if (page.routerReady) window.contents.send('notifications:openChat', target);
    else page.pendingOpenChat = target;
  }

  /** Lets a window play one of the program's own tones; false when none can. */
  playTone(tone: NotificationTone): boolean {
    const ready = this.shell.windows.all().filter(({ contents }) => this.pages.get(contents)?.routerReady);
    const window = ready.find((candidate) => candidate.isFocused()) ?? ready[0];
    window?.contents.send('notifications:playTone', { tone });
    return window !== undefined;
  }

  private pageOf(contents: ShellContents): PageState {
    const known = this.pages.get(contents);
    if (known) return known;
    const page: PageState = {
      shownChat: noChat,
      routerReady: false,
      pendingOpenChat: null,
    };
    this.pages.set(contents, page);
    const losePage = () => {
      page.routerReady = false;
      page.shownChat = noChat; // otherwise its notifications would be held back, though nobody sees the chat
    };
    const listeners = [
      contents.on('navigated', losePage),
      this.shell.app.on('renderer-gone', (gone) => {
        if (gone.contents === contents) losePage();
      }),
      contents.on('destroyed', () => {
        for (const stop of listeners) stop();
        this.pages.delete(contents);
      }),
    ];
    return page;
  }
}
