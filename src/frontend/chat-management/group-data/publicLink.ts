/** Shown before a username in a public link. */
export const PUBLIC_LINK_PREFIX = 't.me/';

export const publicAddress = (username: string) => `https://${PUBLIC_LINK_PREFIX}${username}`;

const PASTED_PREFIX = /^(https?:\/\/)?(www\.)?(t|telegram)\.me\//i;

/** Extracts the username from a pasted public link or @name. Telegram decides whether it is valid. */
export function normalizePublicLink(text: string): string {
  return text.trim().replace(PASTED_PREFIX, '').replace(/^@/, '');
}
