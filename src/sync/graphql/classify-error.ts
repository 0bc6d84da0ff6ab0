import { type GraphqlError, GraphqlRequestError } from './request-error';

export type SyncErrorCode =
  | 'OFFLINE'
  | 'CLIENT_UNAVAILABLE'
  | 'TIMEOUT'
  | 'NETWORK'
  | 'UNAUTHORIZED'
  | 'NO_AUTH_TOKEN'
  | 'CURSOR_TOO_OLD'
  | 'SNAPSHOT_EXPIRED'
  | 'ORG_NOT_FOUND'
  | 'SQLITE'
  | 'INVALID_SERVER_RESPONSE'
  | 'UNKNOWN';

/** An error as the rules see it, its texts in lower case. */
interface Symptoms {
  message: string;
  code: string;
  /** The backend's name for the kind of failure. */
  type: string;
  status: number | undefined;
  fromSqlite: boolean;
}

const containsAny = (text: string, ...signs: string[]) => signs.some((sign) => text.includes(sign));
const isCode =
  (...codes: string[]) =>
  ({ code }: Symptoms) =>
    codes.includes(code);

/** The first that applies names the failure. Codes come before texts, and words of the backend before the network's. */
const rules: ReadonlyArray<[applies: (symptoms: Symptoms) => boolean, code: SyncErrorCode]> = [
  [isCode('offline'), 'OFFLINE'],
  [isCode('token_provider_unavailable'), 'CLIENT_UNAVAILABLE'],
  [isCode('token_request_timeout', 'token_refresh_timeout'), 'TIMEOUT'],
  [isCode('token_refresh_network'), 'NETWORK'],
  [isCode('token_refresh_unauthorized'), 'UNAUTHORIZED'],
  [isCode('invalid_server_response'), 'INVALID_SERVER_RESPONSE'],
  [
    ({ message, type }) =>
      containsAny(message, 'no_auth_token', 'unauthorized') || type.includes('unauthorized'),
    'NO_AUTH_TOKEN',
  ],
  [
    ({ message, type }) => type.includes('forbidden') || containsAny(message, 'forbidden', 'access denied'),
    'UNAUTHORIZED',
  ],
  [({ message, type }) => message.includes('cursor_too_old') || type.includes('cursor'), 'CURSOR_TOO_OLD'],
  [
    ({ message, type }) =>
      containsAny(message, 'snapshot_cursor_missing', 'snapshot_not_found', 'snapshot_expired') ||
      type.includes('snapshot'),
    'SNAPSHOT_EXPIRED',
  ],
  [({ message, type }) => message.includes('org_not_found') || type.includes('not_found'), 'ORG_NOT_FOUND'],
  [({ message, code }) => message.includes('timeout') || code.includes('timeout'), 'TIMEOUT'],
  [
    ({ message, code }) =>
      /networkerror|network request failed|failed to fetch|econn|etimedout|\benotfound|socket|epipe/.test(
        message,
      ) || containsAny(code, 'econnrefused', 'econnreset'),
    'NETWORK',
  ],
  [
    ({ message, fromSqlite }) => fromSqlite && containsAny(message, 'sqlite', 'database', 'disk', 'wal'),
    'SQLITE',
  ],
  [({ status }) => status === 401 || status === 403, 'UNAUTHORIZED'],
  [({ status }) => status !== undefined && status >= 500 && status <= 599, 'NETWORK'],
];

interface ErrorFields {
  message?: unknown;
  code?: unknown;
  status?: unknown;
  name?: unknown;
  stack?: unknown;
  errorType?: unknown;
  graphqlErrors?: GraphqlError[];
}

const lower = (value: unknown) => String(value ?? '').toLowerCase();

/** Names a failure of the work with the backend; the name alone decides what is done about it. */
export function classifySyncError(error: unknown): SyncErrorCode {
  const fields = (error ?? {}) as ErrorFields;
  const first = fields.graphqlErrors?.[0];
  const symptoms: Symptoms = {
    message: lower(fields.message),
    code: lower(fields.code),
    type: lower(fields.errorType ?? first?.errorType ?? first?.extensions?.errorType),
    status: typeof fields.status === 'number' ? fields.status : undefined,
    fromSqlite: isSqliteError(error),
  };
  if (!symptoms.message && !symptoms.type) {
    console.warn('[classifySyncError] Empty error:', JSON.stringify(error, null, 2));
  }
  const code = rules.find(([applies]) => applies(symptoms))?.[1];
  if (code) return code;
  console.warn('[classifySyncError] UNKNOWN error:', {
    message: fields.message,
    code: fields.code,
    name: fields.name,
    status: fields.status,
    gqlErrorType: symptoms.type,
    gqlMsg: lower(first?.message),
    stack: String(fields.stack ?? '')
      .split('\n')
      .slice(0, 3)
      .join('\n'),
  });
  return 'UNKNOWN';
}

/** Other errors mention databases and disks too; only SQLite's own are about the local database. */
function isSqliteError(error: unknown): boolean {
  const { name, code } = (error ?? {}) as ErrorFields;
  return name === 'SqliteError' || String(code ?? '').startsWith('SQLITE_');
}

const transientCodes: ReadonlySet<SyncErrorCode> = new Set([
  'NETWORK',
  'TIMEOUT',
  'CLIENT_UNAVAILABLE',
  'OFFLINE',
]);

/** True for conditions that pass by themselves. */
export function isTransientSyncError(code: SyncErrorCode): boolean {
  return transientCodes.has(code);
}

const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** The network, or a backend that is busy or broken for the moment; anything else is a refusal. */
export function isTransientFailure(error: unknown): boolean {
  const status = error instanceof GraphqlRequestError ? (error.status ?? 0) : 0;
  if (status === 429 || status >= 500) return true;
  const code = classifySyncError(error);
  return code === 'INVALID_SERVER_RESPONSE' || isTransientSyncError(code);
}

/** There was no connection on which the request could have left. */
const unsentCodes: ReadonlySet<unknown> = new Set(['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN']);

/**
 * Whether a change may have been made although its request failed: the answer was lost on the way, or the backend could
 * not put it together, which it begins only after the change. Other kinds of errors come before anything is sent.
 */
export function hasLostAnswer(error: unknown): boolean {
  if (!(error instanceof GraphqlRequestError) || unsentCodes.has(error.code)) return false;
  return isTransientFailure(error) || wasMade(error);
}

/** Whether a mutation that failed was made all the same: the errors are about what it answers, not about itself. */
export function wasMade(error: unknown): boolean {
  const errors = error instanceof GraphqlRequestError ? (error.graphqlErrors ?? []) : [];
  return errors.length > 0 && errors.every(({ path }) => (path?.length ?? 0) > 1);
}

/** The backend's own words for a failure, to be shown beside its code. */
export function extractGraphqlErrorInfo(error: unknown): { errorType?: string; errorMessage?: string } {
  const { message, graphqlErrors } = (error ?? {}) as ErrorFields;
  const first = graphqlErrors?.[0];
  if (!first) return { errorMessage: textOrNothing(message) };
  return {
    errorType: textOrNothing(first.errorType) ?? textOrNothing(first.extensions?.errorType),
    errorMessage: textOrNothing(first.message) ?? textOrNothing(message),
  };
}
