import { useTelegramFileUrl } from '../../foundation/avatars';
import type { MediaFileRef } from './messageMedia';

/** Downloads a file and returns its URL once it is complete. Does nothing without a file. */
export function useCompleteFileUrl(file: MediaFileRef | undefined): string | null {
  return useTelegramFileUrl(file?.fileId ?? 0, file?.localPath, { requireComplete: true });
}
