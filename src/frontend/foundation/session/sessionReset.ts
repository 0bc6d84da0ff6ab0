/** Removes an account's data from the page, alone or together with the main process. */
import type { ResetIntent } from '../../../shared/account-records';
import { logFailure } from '../observability';
import { clearAccountSwitchBlock, runResets } from '../stores';
import { signOutOfIdentityProvider } from './identityProvider';
import { clearIdTokenCache } from './idToken';
import { reportOpenSessions } from './openSessions';
import { AWAITED_RECOVERY_EMAIL_KEY } from './recoveryEmail';
import { clearSecureAuthStorage } from './secureAuthStorage';
import { clearWorkspaceLocalStorage } from './webStorage';

/** Web storage key of the selected workspace. */
export const SELECTED_WORKSPACE_KEY = 'selectedOrganization';

const workspaceLocalKeys = new Set([
  SELECTED_WORKSPACE_KEY,
  AWAITED_RECOVERY_EMAIL_KEY,
  'zulvo.overview.quickLinkEvents',
]);
const workspaceLocalPrefixes = ['zulvo.orgChats.expanded.'];
const workspaceSessionPrefixes = ['orgChats:'];

interface ResetOptions {
  /** Keeps the data of the Telegram account: its user, chats, folders and drafts. */
  preserveTelegram?: boolean;
  /** Keeps the workspaces' keys in web storage. */
  preservePersistentAccountCache?: boolean;
}

/** Returns the page's stores to their initial state. */
export function resetRendererSession(options: ResetOptions = {}): void {
  if (!options.preservePersistentAccountCache) {
    clearWorkspaceLocalStorage(localStorage, workspaceLocalKeys, workspaceLocalPrefixes);
    clearWorkspaceLocalStorage(sessionStorage, new Set(), workspaceSessionPrefixes);
  }
  if (options.preserveTelegram) runResets('account');
  else runResets('account', 'telegram');
}

export function resetSessionCaches(): void {
  runResets('cache');
}

/**
 * The page's part of a device reset: tokens, stores, caches and web storage. Returns false if the Zulvo session
 * may still be open on the server.
 */
export async function forgetAccount(): Promise<boolean> {
  clearIdTokenCache();
  const isSessionEnded = await signOutOfIdentityProvider(); // needs the tokens, to revoke them
  await clearSecureAuthStorage();
  resetRendererSession();
  resetSessionCaches();
  clearAccountSwitchBlock();
  return isSessionEnded;
}

/** Removes the account from this device. Afterwards the program quits, or restarts after a Telegram reset. */
export async function runDeviceCleanup(
  intent: ResetIntent,
): Promise<{ ok: true; action: 'relaunch' | 'quit' }> {
  const { account, auth } = window.zulvo;
  const isDeletion = intent === 'confirmed-account-deletion';
  const result = await (isDeletion ? auth.finalizeDeletedAccount() : account.reset({ intent }));
  if (!result.ok) throw new Error(`${result.message}. Please retry the device cleanup.`);
  const isSessionEnded = await forgetAccount();
  try {
    await auth.consumeCompletedAccountReset({ acknowledge: true });
  } catch (error) {
    if (isDeletion) throw error;
    logFailure('Renderer reset acknowledgement will be retried next launch:', error);
  }
  // With the account its sessions are gone, too.
  if (!isDeletion) {
    await reportOpenSessions({
      zulvo: !isSessionEnded,
      telegram: result.telegramReset === 'locally_destroyed',
    });
  }
  return account.completeReset();
}
