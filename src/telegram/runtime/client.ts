/*
 * Prepares the account's folders under the user data path and creates a Telegram client on them
 * through the port. The client is handed out wrapped by `explainRefusals`, so callers never get
 * the bare one from here.
 */
import { mkdirSync } from 'node:fs';
import { release, type as systemType } from 'node:os';
import { accountFolders } from '../../core/account';
import type { BuildSecrets } from '../../core/build-secrets';
import type { ShellApp } from '../../platform/shell';
import type { TelegramClient, TelegramPort } from '../port';
import { explainRefusals } from './explained-refusals';

export interface ClientOptions {
  port: TelegramPort;
  app: Pick<ShellApp, 'getPath' | 'platform' | 'version'>;
  secrets: Pick<BuildSecrets, 'telegramApiId' | 'telegramApiHash'>;
  /** The application's language, such as "de-DE"; empty when unknown. */
  locale: string;
  /** Fails while the key of the local database is not prepared. */
  getTelegramDatabaseKey: () => string;
}

export function createTdlibClient(options: ClientOptions): TelegramClient {
  const { port, app, secrets, locale, getTelegramDatabaseKey } = options;
  const { telegramDatabase, telegramFiles } = accountFolders(app.getPath('userData'));
  // Both folders are made before the client is given their paths; `recursive` also makes this
  // harmless when they already exist.
  mkdirSync(telegramDatabase, { recursive: true });
  mkdirSync(telegramFiles, { recursive: true });
  // The key is fetched while these options are built, so if that fails, no client is created.
  const client = port.createClient({
    apiId: secrets.telegramApiId,
    apiHash: secrets.telegramApiHash,
    databaseDirectory: telegramDatabase,
    filesDirectory: telegramFiles,
    databaseEncryptionKey: getTelegramDatabaseKey(),
    systemLanguageCode: locale || 'en-US',
    applicationVersion: app.version,
    deviceModel: 'Zulvo Desktop',
    systemVersion: tdlibSystemVersion(app.platform),
  });
  return explainRefusals(client);
}

const systemNames: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'macOS',
  win32: 'Windows',
  linux: 'Linux',
};

/**
 * Joins name and kernel release; platforms missing above use the system's own name.
 */
function tdlibSystemVersion(platform: NodeJS.Platform): string {
  return `${systemNames[platform] ?? systemType()} ${release()}`;
}
