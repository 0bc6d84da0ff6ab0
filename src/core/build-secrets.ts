/** Build values that only the main process may carry. */
export interface BuildSecrets {
  /** The Telegram application id and hash, one pair for every release channel. */
  telegramApiId: number;
  telegramApiHash: string;
  /** Application identifiers (reverse-domain), also the Windows application-model ids. */
  appIds: { beta: string; stable: string };
}

// Replaced by the build (scripts/build.mjs) and by the test runner's configuration.
declare const __ZULVO_SECRETS__: BuildSecrets;

export const buildSecrets: BuildSecrets = __ZULVO_SECRETS__;
