import { join } from 'node:path';

/** Where the profile keeps the account's files beside the database; a reset empties them all. */
export function accountFolders(profileFolder: string) {
  const folder = (name: string) => join(profileFolder, name);
  return {
    /** The database of Telegram's library, with small pictures beside it. */
    telegramDatabase: folder('tdlib-db'),
    /** The files that Telegram has downloaded. */
    telegramFiles: folder('tdlib-files'),
    avatarCache: folder('avatar-cache'),
    faviconCache: folder('favicon-cache'),
    /** What was pasted into the composer, one folder or file each. */
    pastedMedia: folder('pasted-media'),
  };
}
