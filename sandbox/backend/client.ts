import type { Backend } from './index';

/** The answer to one request, as it came over the wire. */
export interface RawAnswer {
  status: number;
  data: Record<string, unknown> | null;
  errors: { message: string; errorType: string | null; errorInfo: Record<string, unknown> | null }[];
}

/** Sends a document over HTTP as the person with that Telegram id, or with a token of the caller's own. */
export async function ask(
  backend: Backend,
  sender: { telegramUserId: string | null } | { token: string },
  query: string,
  variables?: Record<string, unknown>,
): Promise<RawAnswer> {
  const token = 'token' in sender ? sender.token : backend.identity.token(sender.telegramUserId);
  const response = await fetch(backend.url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: token },
    body: JSON.stringify({ query, variables }),
  });
  const body = (await response.json()) as Partial<RawAnswer>;
  return { status: response.status, data: body.data ?? null, errors: body.errors ?? [] };
}
