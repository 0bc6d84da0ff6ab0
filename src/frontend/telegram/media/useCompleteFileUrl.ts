import { useTelegramFileUrl } from '../../foundation/avatars';
import type { MediaFileRef } from './messageMedia';

/** Downloads a file and gives its address once all of it is there. No file asks for nothing. */
export function useCompleteFileUrl(file: MediaFileRef | undefined): string | null {
  return useTelegramFileUrl(file?.fileId ?? 0, file?.localPath, { requireComplete: true });
}
