// Telegram's files on their way to this machine, and from there to where the user wants them.

export { FileActions } from './file-actions';
export { TelegramFileManager } from './file-manager';
