/** The page's way to Telegram: requests, updates, files, and what is kept of them. */
export * from './calls/chatRequests';
export * from './calls/folderRequests';
export * from './calls/invoke';
export * from './calls/lookups';
export * from './calls/messageRequests';
export * from './calls/notificationSettings';
export * from './calls/parseRawJson';
export * from './calls/users';

export * from './files/useTelegramFile';

export * from './updates/projectionChanges';
export * from './updates/telegramUpdates';
