import { Epoch } from '../../shared/concurrency';

/** Who is signed in and whether the network is there, as far as the sync engine is concerned. */
export class SyncSession {
  /** The identity token that the session was opened or renewed with; null without a session. */
  idToken: string | null = null;
  /** The signed-in person's Telegram user id, when the token names one. */
  telegramUserId: string | null = null;
  isOnline = true;
  private readonly epoch = new Epoch();

  get isOpen(): boolean {
    return this.idToken !== null;
  }

  end(): void {
    this.idToken = null;
    this.telegramUserId = null;
    this.epoch.raise();
  }

  /** A test for work that begins now: true until the session ends. */
  begin(): () => boolean {
    return this.epoch.begin();
  }
}
