/** External URLs that screens link to. */

const WEB_SITE = 'https://zulvo.invalid';

/**
 * `as const` makes the links readonly and keeps each address as a literal type.
 */
export const legalDocumentLinks = {
  terms: `${WEB_SITE}/legal/terms`,
  eula: `${WEB_SITE}/legal/eula`,
  privacy: `${WEB_SITE}/legal/privacy`,
} as const;

export const supportEmail = 'support@zulvo.invalid';

export const telegramAppsLink = 'https://telegram.org/apps';
