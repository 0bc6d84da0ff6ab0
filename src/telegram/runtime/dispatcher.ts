import { logFailure } from '../../shared/log-record';
import type { TelegramObject } from '../port';
import type { TelegramConnection } from './connection';

export type UpdateObserver = (update: TelegramObject) => void;

export interface AccentColors {
  accentColors: TelegramObject | null;
  profileAccentColors: TelegramObject | null;
}

export interface DispatcherOptions {
  connection: TelegramConnection;
  isAccountActive: () => boolean;
  /** Keeps the update for the projection while that does not listen to the client itself. */
  keepForProjection: UpdateObserver;
  /** Called after Telegram has reported whether the user is signed in. */
  onAuthorizationState: () => void;
  notify: UpdateObserver;
  sendToWindows: UpdateObserver;
}

/** Passes every update to its receivers, in a fixed order, before the projection takes it from the client. */
export class UpdateDispatcher {
  private readonly observers = new Set<UpdateObserver>();
  private colors: AccentColors = { accentColors: null, profileAccentColors: null };

  constructor(private readonly options: DispatcherOptions) {}

  /** Calls the observer with every update, before all other receivers. */
  observe(observer: UpdateObserver): () => void {
    this.observers.add(observer);
    return () => this.observers.delete(observer);
  }

  /** The last updates about accent colours, which Telegram sends once. */
  get accentColors(): AccentColors {
    return { ...this.colors };
  }

  forgetAccentColors(): void {
    this.colors = { accentColors: null, profileAccentColors: null };
  }

  dispatch(update: TelegramObject): void {
    const { connection, isAccountActive } = this.options;
    if (connection.isShuttingDown) return;
    for (const observer of [...this.observers]) tell(observer, update);
    this.options.keepForProjection(update);
    if (update._ === 'updateAuthorizationState') {
      const state = update.authorization_state as TelegramObject | undefined;
      connection.setAuthorized(state?._ === 'authorizationStateReady');
      this.options.onAuthorizationState();
    }
    if (update._ === 'updateAccentColors') this.colors.accentColors = update;
    if (update._ === 'updateProfileAccentColors') this.colors.profileAccentColors = update;
    const isOfNobody = update._ === 'updateConnectionState' || update._ === 'updateOption';
    if (isOfNobody || isAccountActive()) tell(this.options.notify, update);
    const forwarded = filterUpdateForRenderer(update, isAccountActive());
    if (forwarded) this.options.sendToWindows(forwarded);
  }
}

function tell(observer: UpdateObserver, update: TelegramObject): void {
  try {
    observer(update);
  } catch (error) {
    console.error('telegram.update_observer_failed', error); // the others must get the update all the same
    logFailure('telegram.update_observer_failed', error);
  }
}

/** What the page needs to sign in, whichever account is used. */
const openUpdates = new Set(['updateAuthorizationState', 'updateAccentColors', 'updateProfileAccentColors']);

const sendOutcomes = new Set(['updateMessageSendSucceeded', 'updateMessageSendFailed']);

/** The update as the page may see it: everything while the account is active, else nothing of the account's content. */
export function filterUpdateForRenderer(
  update: TelegramObject,
  isAccountActive: boolean,
): TelegramObject | null {
  if (isAccountActive) return update;
  const kind = update._ ?? (update as { '@type'?: string })['@type'];
  if (openUpdates.has(kind)) return update;
  if (!sendOutcomes.has(kind)) return null;
  const { id, chat_id } = (update.message ?? {}) as Record<string, unknown>;
  const { old_message_id } = update;
  if (![old_message_id, id, chat_id].every(Number.isSafeInteger)) return null;
  return { _: kind, old_message_id, message: { id, chat_id } };
}
