// Telegram's files on their way to this machine, and from there to where the user wants them.

export { FileActions, type FileActionsOptions } from './file-actions';
export { TelegramFileManager, type TelegramFileManagerOptions } from './file-manager';
