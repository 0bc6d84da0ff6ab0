import { useEffect, useEffectEvent, useState } from 'react';
import { type UserStays, whileUserWaits } from '../../foundation/routes';
import { useTelegramFile } from '../data';
import type { MediaFileRef } from './messageMedia';
import { useDownloadBrokeOff } from './useDownloadBrokeOff';

interface SystemOpener {
  /** Opens the file now, or once its download completes if the user still waits for it. */
  open(): void;
  /** The file is being downloaded, or will open after its download. */
  isFetching: boolean;
  /** Percent. */
  progress: number;
}

/** Opens a local file with the operating system; throws if that is refused. */
export async function openPath(path: string): Promise<void> {
  const result = await window.zulvo.files.openPath(path);
  if ('error' in result) throw new Error(result.error);
}

/** Opens a Telegram file with the operating system. It is not downloaded before `open` is called. */
export function useOpenWithSystem(
  file: MediaFileRef | undefined,
  onError: (error: unknown) => void,
): SystemOpener {
  const fileId = file?.fileId;
  const { localPath, download, isDownloading, downloadProgress } = useTelegramFile(fileId, file?.localPath, {
    mode: 'manual',
    requireComplete: true,
  });
  const [wanted, setWanted] = useState<{ fileId?: number; isAwaited: UserStays }>();
  const isWanted = fileId !== undefined && wanted?.fileId === fileId;

  const openWanted = useEffectEvent((path: string) => {
    setWanted(undefined);
    if (wanted?.isAwaited()) openPath(path).catch(onError);
  });
  useEffect(() => {
    if (isWanted && localPath) openWanted(localPath);
  }, [isWanted, localPath]);
  useDownloadBrokeOff(isDownloading, localPath, () => setWanted(undefined));

  return {
    open() {
      setWanted({ fileId, isAwaited: whileUserWaits() });
      if (localPath) return;
      download().catch((error: unknown) => {
        setWanted(undefined);
        onError(error);
      });
    },
    isFetching: !localPath && (isDownloading || isWanted),
    progress: downloadProgress,
  };
}
