/** What stands before a username in an address that people read. */
export const PUBLIC_LINK_PREFIX = 't.me/';

export const publicAddress = (username: string) => `https://${PUBLIC_LINK_PREFIX}${username}`;

const PASTED_PREFIX = /^(https?:\/\/)?(www\.)?(t|telegram)\.me\//i;

/** The bare name of a pasted public link or at-name. Whether it is a valid name is for Telegram to say. */
export function normalizePublicLink(text: string): string {
  return text.trim().replace(PASTED_PREFIX, '').replace(/^@/, '');
}
