import type { ShellContents, ShellWindows } from '../../platform/shell';
import type { Clock } from '../../shared/concurrency';
import { logEvent } from '../../shared/log-record';
import type { SendRequest } from '../requests';

/** A chat that a window shows. */
export interface ChatView {
  contents: ShellContents;
  chatId: number;
  /** Whether the window wants its content kept out of screenshots while a protected chat is shown. */
  protect: boolean;
  /** Only a part of the chat is shown, such as the comments on one post. */
  isPart: boolean;
}

export interface ContentProtectionOptions {
  /** Sends a request in the account's name. */
  send: SendRequest;
  windows: Pick<ShellWindows, 'all'>;
  /** Every chat that is shown now. */
  views: () => Iterable<ChatView>;
  clock: Clock;
}

/** Keeps the content of protected chats out of screenshots, where the system can do so. */
export class ContentProtection {
  /** What Telegram has reported; a chat without an entry counts as protected. */
  private readonly protectedChats = new Map<number, boolean>();
  /** The requests under way; one whose entry is gone has been overtaken by an update. */
  private readonly questions = new Map<number, symbol>();
  /** The setting that each window got last. */
  private readonly applied = new Map<ShellContents, boolean>();
  private readonly pendingSwitchOffs = new Map<ShellContents, () => void>();
  private hasReportedFailure = false;

  constructor(private readonly options: ContentProtectionOptions) {}

  /**
   * Follows a change of what the window shows. Protection goes on at once and off a turn later, so that it does
   * not drop while one protected chat takes the place of another.
   */
  follow(contents: ShellContents): void {
    if (this.isNeeded(contents)) {
      this.cancelSwitchOff(contents);
      this.apply(contents, true);
    } else if (!this.pendingSwitchOffs.has(contents)) {
      const cancel = this.options.clock.after(0, () => {
        this.pendingSwitchOffs.delete(contents);
        this.apply(contents, this.isNeeded(contents));
      });
      this.pendingSwitchOffs.set(contents, cancel);
    }
  }

  /** Asks Telegram whether the chat is protected, unless that is being asked already. */
  async check(chatId: number): Promise<void> {
    if (this.questions.has(chatId)) return;
    const question = Symbol();
    this.questions.set(chatId, question);
    const chat = await this.options.send('getChat', { chat_id: chatId }).catch(() => null); // stays unknown
    if (this.questions.get(chatId) !== question) return;
    this.questions.delete(chatId);
    if (chat) this.learn(chatId, chat.has_protected_content);
  }

  /** Takes an update by which a chat is, or is no longer, protected. */
  learn(chatId: number, isProtected: unknown): void {
    this.questions.delete(chatId);
    this.protectedChats.set(chatId, isProtected === true);
    const showing = [...this.options.views()].filter((view) => view.chatId === chatId);
    for (const contents of new Set(showing.map((view) => view.contents))) this.follow(contents);
  }

  /** Forgets a window that is gone. */
  forget(contents: ShellContents): void {
    this.cancelSwitchOff(contents);
    this.applied.delete(contents);
  }

  /** Ends all work; windows stay as they are. */
  end(): void {
    this.questions.clear();
    for (const contents of [...this.pendingSwitchOffs.keys()]) this.cancelSwitchOff(contents);
  }

  private isNeeded(contents: ShellContents): boolean {
    for (const view of this.options.views()) {
      const wantsProtection = view.contents === contents && view.protect;
      if (wantsProtection && this.protectedChats.get(view.chatId) !== false) return true;
    }
    return false;
  }

  private apply(contents: ShellContents, on: boolean): void {
    if (this.applied.get(contents) === on) return;
    const window = this.options.windows.all().find((candidate) => candidate.contents === contents);
    if (!window || window.isDestroyed()) return;
    const support = window.setContentProtection(on);
    this.applied.set(contents, on);
    if (on && support === 'unsupported' && !this.hasReportedFailure) {
      this.hasReportedFailure = true;
      logEvent('warn', 'view.content_protection.unsupported');
    }
  }

  private cancelSwitchOff(contents: ShellContents): void {
    this.pendingSwitchOffs.get(contents)?.();
    this.pendingSwitchOffs.delete(contents);
  }
}
