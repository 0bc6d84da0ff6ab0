import { isReauthRequired } from '../../../shared/reauthentication';
import { type PrivilegedSessionRequest, SERVER_UNREACHABLE_TEXT } from '../../../shared/workspace-commands';
import {
  arePasswordsPaused,
  establishAccountSession,
  isServerUnreachable,
  PasswordRefusedError,
  passwordAttemptsMessage,
  replaceIdToken,
  requestIdTokenWithPassword,
} from '../../foundation/session';
import { guardSession } from '../../foundation/stores';
import { beginPrivilegedSession } from '../client';

export const PASSWORD_CONFIRMATION_EXPIRED_TEXT =
  'Your password confirmation expired. Please enter your password again.';

/** Signs in again with the password, so that the next backend requests carry a fresh token. */
export async function reauthenticateWithPassword(password: string): Promise<{ idToken: string }> {
  const inSession = guardSession();
  const idToken = await requestIdTokenWithPassword(password);
  if (!inSession()) throw new Error('The account was signed out');
  await replaceIdToken(idToken);
  await establishAccountSession(idToken);
  return { idToken };
}

/** The user's permissions, or the item to delete, changed while a privileged step was waiting. */
class PermissionsChangedError extends Error {
  override readonly name = 'PermissionsChangedError';
}

/** The user has closed the prompt before anything was sent. */
class CancelledError extends Error {
  override readonly name = 'CancelledError';
}

interface Conditions {
  /** False once the user has cancelled, about which `privilegedFailureText` says nothing. */
  isWanted(): boolean;
  isAllowed(): boolean;
}

/**
 * Exchanges the password for the id of a privileged session. The conditions are checked at the start and after every
 * wait; when one is false, the call rejects.
 */
export async function openPrivilegedSession(
  password: string,
  request: PrivilegedSessionRequest,
  { isWanted, isAllowed }: Conditions,
): Promise<string> {
  const check = () => {
    if (!isWanted()) throw new CancelledError();
    if (!isAllowed()) throw new PermissionsChangedError();
  };
  check();
  await reauthenticateWithPassword(password).finally(check);
  const session = await beginPrivilegedSession(request).finally(check);
  if (!session?.id) throw new Error('Privileged session unavailable');
  return session.id;
}

/** The message for a failed privileged step. Only a refusal by the identity provider blames the password. */
export function privilegedFailureText(error: unknown, generalText: string): string {
  if (error instanceof CancelledError) return '';
  if (error instanceof PasswordRefusedError) {
    return arePasswordsPaused(error) ? passwordAttemptsMessage : 'Incorrect password. Please try again.';
  }
  if (error instanceof PermissionsChangedError) return 'Workspace permissions changed. Please try again.';
  if (isServerUnreachable(error)) return SERVER_UNREACHABLE_TEXT;
  return isReauthRequired(error) ? PASSWORD_CONFIRMATION_EXPIRED_TEXT : generalText;
}
