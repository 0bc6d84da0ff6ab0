import type { ShellPageEnd } from '../../platform/page-end';
import type { IdTokenRequest, IdTokenResult } from './contract/account';
import { classifyTokenRefreshError } from './token-refresh';

/** Returns an ID token of the identity provider, or nothing when nobody is signed in. */
export type TokenProvider = (request: { forceRefresh: boolean }) => Promise<string | null | undefined>;

/** Lets the main process ask this page for identity tokens until the returned function is called. */
export function registerTokenProvider(end: ShellPageEnd, provider: TokenProvider): () => void {
  const responder = async (_event: unknown, payload: unknown) => {
    const request = payload as IdTokenRequest | undefined;
    end.send('auth:idTokenResult', await answerRequest(request, provider));
  };
  end.on('auth:requestIdToken', responder);
  end.send('auth:tokenProviderReady');
  return () => {
    end.removeListener('auth:requestIdToken', responder);
    end.send('auth:tokenProviderUnavailable');
  };
}

async function answerRequest(
  request: IdTokenRequest | undefined,
  provider: TokenProvider,
): Promise<IdTokenResult> {
  const reqId = request?.reqId;
  try {
    const token = await provider({ forceRefresh: request?.forceRefresh === true });
    return { reqId, token: token ?? null };
  } catch (failure) {
    // never empty: the main process would take that for an answer without a token
    const error = String((failure as Error | undefined)?.message || failure);
    return { reqId, token: null, errorCode: classifyTokenRefreshError(failure), error };
  }
}
