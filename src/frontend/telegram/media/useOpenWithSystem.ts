import { useEffect, useEffectEvent, useState } from 'react';
import { useTelegramFile } from '../data';
import type { MediaFileRef } from './messageMedia';
import { useDownloadBrokeOff } from './useDownloadBrokeOff';

export interface SystemOpener {
  /** Opens the file now, or as soon as its download completes, unless the caller has gone by then. */
  open(): void;
  /** A download runs, or an open waits for one. */
  isFetching: boolean;
  /** Percent. */
  progress: number;
}

/** Opens a file of this computer with the operating system; throws when that is refused. */
export async function openPath(path: string): Promise<void> {
  const result = await window.api.openPath(path);
  if ('error' in result) throw new Error(result.error);
}

/** Opens a Telegram file with the operating system. Nothing is downloaded before `open`. */
export function useOpenWithSystem(
  file: MediaFileRef | undefined,
  onError: (error: unknown) => void,
): SystemOpener {
  const fileId = file?.fileId;
  const { localPath, download, isDownloading, downloadProgress } = useTelegramFile(fileId, file?.localPath, {
    mode: 'manual',
    requireComplete: true,
  });
  const [wantedId, setWantedId] = useState<number>();
  const isWanted = fileId !== undefined && wantedId === fileId;

  const openWanted = useEffectEvent((path: string) => {
    setWantedId(undefined);
    openPath(path).catch(onError);
  });
  useEffect(() => {
    if (isWanted && localPath) openWanted(localPath);
  }, [isWanted, localPath]);
  useDownloadBrokeOff(isDownloading, localPath, () => setWantedId(undefined));

  return {
    open() {
      setWantedId(fileId);
      if (localPath) return;
      download().catch((error: unknown) => {
        setWantedId(undefined);
        onError(error);
      });
    },
    isFetching: !localPath && (isDownloading || isWanted),
    progress: downloadProgress,
  };
}
