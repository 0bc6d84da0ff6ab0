import { createContext, useContext } from 'react';
import { toLocalFileUrl } from './localFiles';

export interface TelegramFileOptions {
  /** When to download: "auto" unless given. */
  mode?: 'manual' | 'auto' | 'photo' | 'video' | 'animation' | 'other';
  /** Returns no URL until the whole file is on disk. */
  requireComplete?: boolean;
  initialIsDownloaded?: boolean;
}

/** A hook that follows one Telegram file while it is used; file id 0 follows nothing. */
type UseTelegramFile = (
  fileId: number | null | undefined,
  localPath: string | null | undefined,
  options?: TelegramFileOptions,
) => { url: string | null };

/** Without a provider, only files that are known to be on disk are shown. */
const useKnownFile: UseTelegramFile = (_fileId, localPath, options = {}) => {
  const isComplete = options.initialIsDownloaded ?? Boolean(localPath);
  return { url: options.requireComplete && !isComplete ? null : toLocalFileUrl(localPath) };
};

/** Passes the page's hook for Telegram files to avatars. The value must never change. */
export const TelegramFileContext = createContext<UseTelegramFile>(useKnownFile);

/** The URL of a Telegram file as soon as it can be shown. */
export const useTelegramFileUrl = (...file: Parameters<UseTelegramFile>): string | null => {
  const useTelegramFile = useContext(TelegramFileContext);
  return useTelegramFile(...file).url;
};
