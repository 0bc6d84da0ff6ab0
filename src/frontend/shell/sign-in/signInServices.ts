import { systemClock } from '../../../shared/concurrency';
import { pageConfig } from '../../foundation/config';
import { fetchWithin } from '../../foundation/kit';
import {
  type AuthController,
  confirmPasswordReset,
  getIdToken,
  readTokens,
  requestPasswordReset,
  runDeviceCleanup,
} from '../../foundation/session';
import { invokeRaw } from '../../telegram/data';
import { createAuthVerificationClient } from './authVerificationClient';
import type { SignInServices } from './flowContext';

const ANSWER_TIMEOUT_MS = 15_000;

const authVerificationClient = createAuthVerificationClient({
  authInitUrl: pageConfig.authInitUrl,
  authCheckUrl: pageConfig.authCheckUrl,
  fetch: (url, init) => fetchWithin(ANSWER_TIMEOUT_MS, url, init),
  readAccessToken: async () => (await readTokens()).accessToken,
  readDebugInfo: () => window.zulvo.observability.getDebugInfo(),
});

/** Connects the sign-in flow to the bridge, the user pool and the sign-in functions. */
export function createSignInServices({ store, actions }: AuthController): SignInServices {
  return {
    telegram: { invoke: invokeRaw, onUpdate: window.zulvo.chats.legacy.onUpdate },
    functions: authVerificationClient,
    auth: { ...actions, getState: store.getState, subscribe: store.subscribe },
    identity: { readTokens, getIdToken, requestPasswordReset, confirmPasswordReset },
    holdsAccountData: () => window.zulvo.account.holdsData(),
    resetTelegram: () => runDeviceCleanup('confirmed-telegram-reset'),
    authBotUsername: pageConfig.authBotUsername,
    clock: systemClock,
  };
}
