/** Opens the account's session in the main process. */
import { isAccountSwitchRequired } from '../clients';
import { logFailureAs } from '../observability';
import { ACCOUNT_SWITCH_BLOCKED_MESSAGE, setAccountSwitchBlock } from '../stores';
import { signOutOfIdentityProvider } from './identityProvider';
import { clearIdTokenCache } from './idToken';
import { resetRendererSession, resetSessionCaches } from './sessionReset';

/** Binds the token's Zulvo account to the main process's session. */
export async function establishAccountSession(idToken: string): Promise<void> {
  try {
    await window.zulvo.account.establish({ idToken });
  } catch (error) {
    await handleAccountSwitchError(error);
    throw error;
  }
}

/** If the error means that the device holds another account: blocks the page, signs out and returns true. */
async function handleAccountSwitchError(error: unknown): Promise<boolean> {
  if (!isAccountSwitchRequired(error)) return false;
  setAccountSwitchBlock(ACCOUNT_SWITCH_BLOCKED_MESSAGE);
  clearIdTokenCache();
  resetRendererSession({ preserveTelegram: true, preservePersistentAccountCache: true });
  resetSessionCaches();
  await signOutOfIdentityProvider().catch(logFailureAs('[account-switch] sign-out failed'));
  return true;
}
