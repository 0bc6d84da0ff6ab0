import { isReauthRequired, lowerCaseMessage } from '../../shared/reauthentication';
import { isRecord } from '../../shared/records';

/** An error of the backend as it sends it; only what is read here. */
export interface GraphqlError {
  message?: string;
  errorType?: string;
  errorInfo?: Record<string, unknown> | null;
  extensions?: Record<string, unknown> | null;
  /** The path of the field that has failed, from the root down. */
  path?: ReadonlyArray<string | number> | null;
}

interface FailureDetails {
  code?: string | number;
  status?: number;
  graphqlErrors?: GraphqlError[];
  extensions?: Record<string, unknown>;
  errorInfo?: Record<string, unknown>;
  errorType?: string;
  cause?: unknown;
}

/** Why one request to the backend failed. */
export class GraphqlRequestError extends Error {
  /** "INVALID_SERVER_RESPONSE", or the network's code when there was no answer. */
  readonly code?: string | number;
  /** The HTTP status; absent when there was no answer. */
  readonly status?: number;
  /** The backend's errors as received; the next three are those of the first. */
  readonly graphqlErrors?: GraphqlError[];
  readonly extensions?: Record<string, unknown>;
  readonly errorInfo?: Record<string, unknown>;
  readonly errorType?: string;

  constructor(message: string, { cause, ...details }: FailureDetails) {
    super(message, cause === undefined ? undefined : { cause });
    this.name = 'GraphqlRequestError';
    Object.assign(this, details);
  }
}

/** The error that a response describes. */
export function errorOfAnswer(
  status: number,
  graphqlErrors: GraphqlError[] | undefined,
): GraphqlRequestError {
  const first = graphqlErrors?.[0];
  const errorInfo = isRecord(first?.errorInfo) ? first.errorInfo : undefined;
  const reauthentication =
    errorInfo?.reason === 'REAUTH_REQUIRED' ? { code: 'UNAUTHORIZED', details: errorInfo } : {};
  return new GraphqlRequestError(first?.message || `GraphQL error (${status})`, {
    status,
    graphqlErrors,
    extensions: isRecord(first?.extensions) ? first.extensions : reauthentication,
    errorInfo,
    errorType: typeof first?.errorType === 'string' && first.errorType ? first.errorType : undefined,
  });
}

const refusedTokenTypes = ['UnauthorizedException', 'NotAuthorizedException'];
const refusedTokenTexts = ['token has expired', 'token expired', 'not authorized for the beta'];

/** The token was refused; a new one may help. */
export function isAuthFailure(error: unknown): boolean {
  if (isReauthRequired(error)) return false;
  const { status, errorType = '' } = (error ?? {}) as Partial<GraphqlRequestError>;
  const text = lowerCaseMessage(error);
  return (
    status === 401 ||
    refusedTokenTypes.includes(errorType) ||
    refusedTokenTexts.some((sign) => text.includes(sign)) ||
    // The same type also stands for something that the person may not do, whatever their token.
    (errorType === 'Unauthorized' && !isForbidden(error))
  );
}

/** The person may not do that in that workspace. */
export function isForbidden(error: unknown): boolean {
  const { status, errorType, extensions } = (error ?? {}) as Partial<GraphqlRequestError>;
  const text = lowerCaseMessage(error);
  return (
    status === 403 ||
    errorType === 'ForbiddenError' ||
    extensions?.code === 'FORBIDDEN' ||
    ['not authorized', 'permission denied', 'forbidden'].some((sign) => text.includes(sign))
  );
}

/** Whether one record of a list has failed, or a part of it: the others can be used. */
export const concernsRecord = ({ path }: GraphqlError): boolean =>
  path?.some((step) => typeof step === 'number') ?? false;

/**
 * The data, in which what the backend could not give is undefined: it arrives as null, and would be taken for empty. Where
 * a required field has failed, the record around it is null. A list keeps its places.
 */
export function withoutFailedFields<Data>(data: Data, errors: readonly GraphqlError[]): Data {
  for (const { path } of errors) {
    let container: unknown = data;
    for (const key of path ?? []) {
      const value: unknown = (container as never)?.[key];
      if (value === null && isRecord(container)) container[key] = undefined;
      container = value;
    }
  }
  return data;
}

/** The person must accept new terms first, in the page. */
export function needsLegalAcceptance(error: unknown): boolean {
  return lowerCaseMessage(error).includes('legal_acceptance_required');
}
