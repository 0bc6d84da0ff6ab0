import type { GraphqlError } from '../graphql/request-error';

/** One stream of changes that somebody wants. */
export interface SubscriptionRequest<Batch = unknown> {
  /** What the stream is about; a request of the same scope takes over the standing connection. */
  scopeId: string;
  /** The GraphQL text of one subscription with its fragments. */
  query: string;
  variables: Record<string, unknown>;
  /** The root field that the batches arrive under. */
  responseField: string;
  /** Values that fail the test are dropped. */
  isBatch(value: unknown): value is Batch;
  onBatch(batch: Batch): void;
  onStatus?(status: SubscriptionStatus): void;
  /** The stream is open from now on; earlier changes have to be fetched. */
  onStanding?(): void;
}

export type SubscriptionState = 'connecting' | 'connected' | 'error' | 'disconnected';

export interface SubscriptionStatus {
  state: SubscriptionState;
  detail?: StatusDetail;
}

/** Why a stream has failed or ended. Never holds the connection's address, which carries the token. */
export interface StatusDetail {
  message: string;
  code?: string | number;
  /** The number of the backend's errors behind it. */
  errorCount?: number;
}

export function statusDetail(cause: unknown): StatusDetail {
  const { message, code, graphqlErrors } = (cause ?? {}) as {
    message?: unknown;
    code?: string | number;
    graphqlErrors?: GraphqlError[] | GraphqlError;
  };
  if (graphqlErrors) {
    const errors = [graphqlErrors].flat();
    const first = errors[0];
    return { message: String(first?.message ?? ''), code: first?.errorType, errorCount: errors.length };
  }
  return { message: String(message ?? cause), ...(code === undefined ? {} : { code }) };
}
