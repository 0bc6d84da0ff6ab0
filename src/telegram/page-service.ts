import type { AccountStoreGuard } from '../core/account';
import type { ChannelRegistry } from '../core/ipc';
import { codedError } from '../shared/coded-error';
import { isRecord } from '../shared/records';
import { checked, type SendRequest } from './requests';

/** The error with which work of an earlier session fails. */
export const accountChanged = () => codedError('ACCOUNT_CHANGED');

/** Serves some of the page's channels. It is made once and forgets everything whenever the account's session ends. */
export abstract class PageService {
  private removeHandlers: Array<() => void> = [];

  /** Serves the channels until the service is disposed of. */
  register(registry: ChannelRegistry): void {
    this.removeHandlers.push(...this.handleChannels(registry));
  }

  /** Ends the session: its late results are dropped or fail with ACCOUNT_CHANGED. */
  abstract reset(): void;

  dispose(): void {
    this.reset();
    for (const remove of this.removeHandlers.splice(0)) remove();
  }

  /** Returns the functions that remove the handlers again. */
  protected abstract handleChannels(registry: ChannelRegistry): Array<() => void>;
}

/** Sends requests only while the account is active; `onAnswer` sees every answer before the caller does. */
export function requestsOfAccount(
  send: SendRequest,
  account: Pick<AccountStoreGuard, 'assertActive'>,
  onAnswer: (answer: unknown) => void = () => {},
): SendRequest {
  return checked(async (method, fields) => {
    account.assertActive();
    const answer: unknown = await send(method, fields);
    const refusal = refusalIn(answer);
    if (refusal !== null) throw new Error(refusal);
    onAnswer(answer);
    return answer;
  });
}

/** The message of a refusal that was returned as a result; null for any other result. */
function refusalIn(answer: unknown): string | null {
  if (!isRecord(answer)) return null;
  if (answer._ === 'error') return String(answer.message);
  if (answer.error === undefined || answer.error === null) return null;
  return isRecord(answer.error) ? String(answer.error.message) : String(answer.error);
}
