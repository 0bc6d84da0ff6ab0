import { useEffect, useEffectEvent, useState } from 'react';
import { useTelegramFile } from '../data';
import type { MediaFileRef } from './messageMedia';
import { useDownloadBrokeOff } from './useDownloadBrokeOff';

interface SystemOpener {
  /** Opens the file now or once its download completes, unless the component has been unmounted by then. */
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
