export { FileAccessGuard } from './access-guard';
export { isRiskyFileType, mimeTypeForPath } from './file-types';
export { handleLocalFileRequest, localFileAddress, localFileScheme } from './local-file';
