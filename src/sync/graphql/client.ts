import type { AccountLifecycle } from '../../core/account';
import { codedError } from '../../shared/coded-error';
import { type Clock, delay, failWhenAborted } from '../../shared/concurrency';
import { graphqlOperationName, logEvent, logOperation } from '../../shared/log-record';
import { isReauthRequired } from '../../shared/reauthentication';
import { isRecord } from '../../shared/records';
import { tokenExpiryMs } from '../../shared/token-claims';
import { retryDelayMs } from '../retry-delay';
import { withDeadline } from '../timers';
import {
  concernsRecord,
  errorOfAnswer,
  type GraphqlError,
  GraphqlRequestError,
  isAuthFailure,
  isForbidden,
  needsLegalAcceptance,
  withoutFailedFields,
} from './request-error';

/** A token is only used without asking when it is valid for longer than this. */
const TOKEN_REUSE_MARGIN_MS = 60_000;
/** The longest time for one HTTP exchange; the backend itself gives up after 30 s. */
const REQUEST_TIMEOUT_MS = 45_000;
const TOO_MANY_REQUESTS = 429;
/** Sent every few seconds: not worth more than a debug line. */
const quietOperations = new Set(['SyncOrganization', 'IntegrityStart']);

export type TokenProvider = (request: { forceRefresh: boolean }) => Promise<string | null | undefined>;
export type Variables = Record<string, unknown>;

export interface GraphqlClientOptions {
  /** The backend's GraphQL endpoint. */
  endpoint: string;
  accountLifecycle: AccountLifecycle;
  clock: Clock;
}

/** Sends all queries and mutations to the backend: supplies the token, and classifies failures. */
export class GraphqlClient {
  readonly endpoint: string;
  private tokenProvider: TokenProvider | null = null;
  private authorizationFailureHandler: ((organizationId: string) => void) | null = null;
  private cachedToken: string | null = null;
  /** When the cached token expires, in ms since the epoch; 0 when it does not say. */
  private cachedExpMs = 0;
  private refreshInFlight: Promise<string | null> | null = null;
  /** Raised with every session, so that a renewal begun for an earlier one leaves no token behind. */
  private tokenGeneration = 0;
  /** Aborted when the session ends. */
  private session = new AbortController();

  constructor(private readonly options: GraphqlClientOptions) {
    this.endpoint = options.endpoint;
  }

  setTokenProvider(provider: TokenProvider): void {
    this.tokenProvider = provider;
  }

  /** Sets the handler that is called when the backend has refused something in a workspace. */
  setAuthorizationFailureHandler(handler: (organizationId: string) => void): void {
    this.authorizationFailureHandler = handler;
  }

  /** Begins a session with its token. */
  setIdToken(token: string): void {
    this.startTokenGeneration();
    this.cacheToken(token);
  }

  /**
   * Ends the session and aborts its queries, whose results are not needed any more. A mutation runs to its
   * end: had it been aborted, it would be unknown whether the change was made.
   */
  clearIdToken(): void {
    this.startTokenGeneration();
    this.cachedToken = null;
    this.cachedExpMs = 0;
    this.session.abort(codedError('ACCOUNT_IDENTITY_PENDING'));
    this.session = new AbortController();
  }

  hasToken(): boolean {
    return this.cachedToken !== null;
  }

  /**
   * Sends a document and returns its data, by root field. What the backend could not tell of a record is
   * undefined in it; a whole record may be null. Sent once more, with a new token, when the token was
   * refused, and after a pause when the backend was too busy: in both cases it has done nothing yet.
   */
  async request<Data = Record<string, unknown>>(query: string, variables?: Variables): Promise<Data> {
    const { accountLifecycle, clock } = this.options;
    const { signal } = this.session;
    const wasActive = accountLifecycle.isAccountActive();
    const attempt = async (token: string): Promise<Data> => {
      const data = await this.executeRequest(query, variables, token);
      if (wasActive) accountLifecycle.assertActive(); // the account may have signed out meanwhile
      return data as Data;
    };

    const token = await this.getFreshToken(false);
    try {
      return await attempt(token);
    } catch (error) {
      if (needsLegalAcceptance(error)) throw error;
      const wasThrottled = (error as GraphqlRequestError).status === TOO_MANY_REQUESTS;
      if (!wasThrottled && !isAuthFailure(error)) {
        this.reportAuthorizationFailure(error, variables);
        throw error;
      }
      if (wasThrottled) await delay(clock, retryDelayMs(1), signal);
      if (signal.aborted) throw error;
      const nextToken = await this.getFreshToken(!wasThrottled);
      if (!wasThrottled && nextToken === token) throw error;
      return attempt(nextToken).catch((secondError) => {
        if (!needsLegalAcceptance(secondError)) this.reportAuthorizationFailure(secondError, variables);
        throw secondError;
      });
    }
  }

  /** A token that the backend should accept, renewed when it is about to expire or when forced. */
  async getFreshToken(forceRefresh: boolean): Promise<string> {
    const now = this.options.clock.now();
    const remainingMs = () => this.cachedExpMs - now;
    if (!forceRefresh && this.cachedToken && remainingMs() > TOKEN_REUSE_MARGIN_MS) return this.cachedToken;
    const renewed = await this.refreshToken();
    if (renewed) return renewed;
    if (this.cachedToken && remainingMs() > 0) return this.cachedToken;
    throw new Error('NO_AUTH_TOKEN');
  }

  /** Asks the provider for a new token; callers that ask meanwhile share the result. */
  refreshToken(): Promise<string | null> {
    if (this.refreshInFlight) return this.refreshInFlight;
    if (!this.tokenProvider) return Promise.resolve(this.cachedToken);
    const renewal = this.renew(this.tokenProvider).finally(() => {
      if (this.refreshInFlight === renewal) this.refreshInFlight = null;
    });
    this.refreshInFlight = renewal;
    return renewal;
  }

  /** Calls the handler when the backend has refused something in a workspace that the request named. */
  reportAuthorizationFailure(error: unknown, variables: Variables | undefined): void {
    if (isReauthRequired(error) || !isForbidden(error)) return;
    const input = variables?.input as { organizationId?: unknown } | undefined;
    const organizationId = variables?.organizationId ?? input?.organizationId;
    if (typeof organizationId === 'string') this.authorizationFailureHandler?.(organizationId);
  }

  private async renew(provider: TokenProvider): Promise<string | null> {
    const generation = this.tokenGeneration;
    const isReplaced = () => generation !== this.tokenGeneration;
    let token: string | null;
    try {
      token = (await failWhenAborted(this.session.signal, provider({ forceRefresh: true }))) ?? null;
    } catch (error) {
      throw isReplaced() ? replacedTokenError() : error;
    }
    if (isReplaced()) throw replacedTokenError();
    if (token) this.cacheToken(token);
    return token;
  }

  private startTokenGeneration(): void {
    this.tokenGeneration += 1;
    this.refreshInFlight = null;
  }

  private cacheToken(token: string): void {
    if (token === this.cachedToken) return;
    this.cachedToken = token;
    this.cachedExpMs = tokenExpiryMs(token, this.options.clock.now());
  }

  /** One HTTP exchange. */
  private async executeRequest(query: string, variables: Variables | undefined, token: string) {
    const name = graphqlOperationName(query);
    const operation = logOperation(
      'graphql',
      name,
      { operation: name, variable_keys: Object.keys(variables ?? {}).sort() },
      quietOperations.has(name) ? 'debug' : 'info',
    );
    try {
      const untilSessionEnds = isRead(query) ? this.session.signal : null;
      const { status, body } = await this.exchange(
        JSON.stringify({ query, variables }),
        token,
        untilSessionEnds,
      );
      const errors = body?.errors?.length ? body.errors : undefined;
      // A mutation that has data was made, and would be made twice if it were reported as failed.
      const isTaken =
        !errors || (hasRootField(body?.data) && (!isRead(query) || errors.every(concernsRecord)));
      if (status < 200 || status > 299 || !isTaken) throw errorOfAnswer(status, errors);
      operation.success({ status });
      if (!errors) return body?.data;
      logEvent('warn', 'graphql.answer_with_gaps', { operation: name, error: errorOfAnswer(status, errors) });
      return withoutFailedFields(body?.data, errors);
    } catch (error) {
      operation.error(error);
      throw error;
    }
  }

  private async exchange(
    body: string,
    token: string,
    outer: AbortSignal | null,
  ): Promise<{ status: number; body: AnswerBody | null }> {
    let status: number;
    let text: string;
    const post = async (signal: AbortSignal) => {
      const response = await fetch(this.endpoint, {
        method: 'POST',
        headers: { 'content-type': 'application/json', authorization: token },
        body,
        signal,
      });
      return { status: response.status, text: await response.text() };
    };
    try {
      ({ status, text } = await withDeadline(this.options.clock, REQUEST_TIMEOUT_MS, post, outer));
    } catch (error) {
      throw outer?.aborted ? outer.reason : networkError(error);
    }
    try {
      return { status, body: JSON.parse(text) as AnswerBody | null };
    } catch {
      throw new GraphqlRequestError(`Invalid JSON response (status ${status})`, {
        status,
        code: 'INVALID_SERVER_RESPONSE',
      });
    }
  }
}

interface AnswerBody {
  data?: unknown;
  errors?: GraphqlError[];
}

/** Whether the operation was carried out: a field that failed as a whole is null. */
const hasRootField = (data: unknown) =>
  isRecord(data) && Object.values(data).some((value) => value !== null && value !== undefined);

/** Documents begin with their operation. */
const isRead = (document: string) => document.trimStart().startsWith('query');

const replacedTokenError = () =>
  Object.assign(new Error('Token request was replaced by a newer auth session'), {
    code: 'TOKEN_PROVIDER_UNAVAILABLE',
  });

/** `fetch` says only "fetch failed"; what happened stands in its cause. */
function networkError(error: unknown): GraphqlRequestError {
  const { message, cause } = error as Error & { cause?: { code?: string | number; message?: string } };
  const code = cause?.code ?? (error as { code?: string | number }).code;
  const details = cause?.message ? `${message}: ${cause.message}` : message;
  return new GraphqlRequestError(`NetworkError: ${details}`, { code, cause: error });
}
