/*
 * Asks the user what to do about a secure session that does not open, and repeats the question
 * until a choice can be carried out. Retry closes Telegram and relaunches; a reset also
 * invalidates the session before that. A step that fails leads back to the first dialog.
 */
import type { ShellApp, ShellDialogs } from '../../platform/shell';
import { SecureStorageError } from './errors';

/**
 * These are positions in the `buttons` list of `ask`, so they must change together with its order;
 * Quit lies between them at 1.
 */
const RETRY = 0;
const RESET = 2;

/** The dialogs that lead a user out of a secure session that cannot be opened; they end in a relaunch or a quit. */
export class SecureSessionRecovery {
  private running: Promise<void> | null = null;

  constructor(
    private readonly app: Pick<ShellApp, 'quit' | 'relaunch'>,
    private readonly dialogs: ShellDialogs,
    /** Makes the next start begin a new session. */
    private readonly invalidateSession: () => Promise<void>,
  ) {}

  /** Shows the dialogs, or joins those that are already shown. `shutDownTelegram` must fail unless Telegram is closed. */
  showSecureSessionRecoveryDialog(error: unknown, shutDownTelegram: () => unknown = () => {}): Promise<void> {
    // A caller that joins has its own `error` and `shutDownTelegram` ignored. Clearing the field
    // at the end lets a later failure open the dialogs again.
    this.running ??= this.run(error, shutDownTelegram).finally(() => {
      this.running = null;
    });
    return this.running;
  }

  private async run(firstError: unknown, shutDownTelegram: () => unknown): Promise<void> {
    let error = firstError;
    for (;;) {
      const choice = await this.ask(error);
      if (choice === 'quit') break;
      if (choice === 'reset') {
        // The order matters: Telegram is closed only after the user confirms, and the session is
        // invalidated only once it has closed.
        if (!(await this.confirmReset()) || !(await succeeds(shutDownTelegram))) continue;
        try {
          await this.invalidateSession();
        } catch (failure) {
          // The next dialog describes this failure, and its code decides whether a reset is
          // offered again.
          error = failure;
          continue;
        }
      }
      // After a reset this is the second call of `shutDownTelegram`, so it must succeed when
      // Telegram is already closed.
      if (await succeeds(shutDownTelegram)) {
        this.app.relaunch();
        break;
      }
      await this.dialogs.message({
        type: 'warning',
        message:
          'Telegram has not closed yet. No files were changed. Retry or quit Zulvo before opening it again.',
        buttons: ['OK'],
      });
    }
    this.app.quit();
  }

  private async ask(error: unknown): Promise<'retry' | 'reset' | 'quit'> {
    const known = error instanceof SecureStorageError;
    // Only stored data that is unusable justifies a reset; with `unavailable` or `io` the dialog
    // has just Retry and Quit.
    const mayReset = known && error.code === 'unreadable';
    const answer = await this.dialogs.message({
      type: 'warning',
      title: 'Secure session unavailable',
      message: 'Zulvo could not open your secure session. Your saved files have been preserved.',
      detail: known ? error.message : 'Unlock your system credential store and retry.',
      buttons: ['Retry', 'Quit', ...(mayReset ? ['Reset session…'] : [])],
      defaultId: RETRY,
      cancelId: 1,
    });
    if (answer === RETRY) return 'retry';
    return mayReset && answer === RESET ? 'reset' : 'quit';
  }

  private async confirmReset(): Promise<boolean> {
    const answer = await this.dialogs.message({
      type: 'warning',
      title: 'Reset local session?',
      message: 'You will need to sign in to Zulvo and Telegram again.',
      detail:
        'Account caches will be cleared. Preferences, downloaded media and exported files will be kept.',
      buttons: ['Cancel', 'Reset session'],
      defaultId: 0,
      cancelId: 0,
    });
    // Both the default and the cancel button are 0, so dismissing the dialog resets nothing.
    return answer === 1;
  }
}

async function succeeds(action: () => unknown): Promise<boolean> {
  try {
    // Awaiting inside the `try` catches a synchronous throw as well as a rejected promise.
    await action();
    return true;
  } catch {
    return false; // the user is asked again
  }
}
