import { type Clock, failAfter } from '../../shared/concurrency';
import type { TelegramClient } from '../port';
import { requestsTo } from '../requests';

/** For each step, in milliseconds. */
const DEFAULT_TIMEOUT_MS = 8_000;

export interface LogOutHooks {
  /** Telegram could not be told of the log-out; the local session is destroyed instead. */
  onLogoutFallback(error: unknown): void;
  onDestroyFailure(error: unknown): void;
}

/** Ends the Telegram session on the server, or at least on this machine. Fails when the client does not close. */
export async function logOutOrDestroyClient(
  client: TelegramClient,
  { onLogoutFallback, onDestroyFailure }: LogOutHooks,
  clock: Clock,
  timeoutMs = DEFAULT_TIMEOUT_MS,
): Promise<'logged_out' | 'locally_destroyed'> {
  const send = requestsTo(client);
  const step = (work: Promise<unknown>, timeoutCode: string) =>
    failAfter(clock, timeoutMs, work, () => new Error(timeoutCode));

  let outcome: 'logged_out' | 'locally_destroyed' = 'logged_out';
  try {
    await step(send('logOut'), 'TDLIB_LOGOUT_TIMEOUT');
  } catch (error) {
    outcome = 'locally_destroyed';
    onLogoutFallback(error);
    await step(send('destroy'), 'TDLIB_DESTROY_TIMEOUT').catch(onDestroyFailure);
  }
  if (!client.isClosed()) await step(client.close(), 'TDLIB_RESET_CLOSE_TIMEOUT');
  return outcome;
}
