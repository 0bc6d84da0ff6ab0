import { useCallback, useState } from 'react';
import type { TelegramFileOptions } from '../../foundation/avatars';
import { type TelegramFileState, useTelegramFile } from '../data';

/** The file of a video or animation, together with the state of its media element. */
interface MediaElementState
  extends Pick<TelegramFileState, 'url' | 'download' | 'canDownload' | 'isDownloading'> {
  isLoaded: boolean;
  hasError: boolean;
  /** 0 to 100. */
  downloadProgress: number;
  handleLoadedData(): void;
  handleError(): void;
}

export function useMediaElementState(
  fileId: number | null | undefined,
  localPath: string | null | undefined,
  mode: TelegramFileOptions['mode'] = 'auto',
  options: Omit<TelegramFileOptions, 'mode'> = {},
): MediaElementState {
  const { url, download, canDownload, isDownloading, downloadProgress } = useTelegramFile(fileId, localPath, {
    ...options,
    mode,
  });
  // The element's reports apply only to the URL that it had at the time.
  const [loadedUrl, setLoadedUrl] = useState<string | null>();
  const [failedUrl, setFailedUrl] = useState<string | null>();
  const handleLoadedData = useCallback(() => {
    setLoadedUrl(url);
    setFailedUrl(undefined);
  }, [url]);
  const handleError = useCallback(() => setFailedUrl(url), [url]);

  const wasOnDisk = Boolean(localPath) && options.initialIsDownloaded !== false;
  return {
    url,
    download,
    canDownload,
    isDownloading,
    isLoaded: wasOnDisk || loadedUrl === url,
    hasError: failedUrl === url,
    downloadProgress: loadedUrl === url ? 100 : downloadProgress,
    handleLoadedData,
    handleError,
  };
}
