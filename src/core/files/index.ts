export { FileAccessGuard } from './access-guard';
export { registerFileIpc } from './channels';
export type { TelegramInvoke } from './chat-export';
export { markDownloadedFile } from './download-marker';
export { isRiskyFileType, mimeTypeForPath } from './file-types';
export { handleLocalFileRequest, localFileAddress, localFileScheme } from './local-file';
