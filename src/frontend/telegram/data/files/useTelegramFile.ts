import { useCallback, useEffect, useMemo, useState } from 'react';
import type { DownloadIntent, FileSnapshot } from '../../../../shared/telegram-files';
import { type TelegramFileOptions, toLocalFileUrl } from '../../../foundation/avatars';
import { EventRouter } from '../updates/eventRouter';

export interface TelegramFileState {
  /** The URL under which the page can load `localPath`. */
  url: string | null;
  localPath: string | null;
  /** Starts a download; resolves to the file's path, or null if it failed. */
  download(): Promise<string | null>;
  isDownloading: boolean;
  /** The file is known, not complete and not being downloaded. */
  canDownload: boolean;
  /** Percent. */
  downloadProgress: number;
  isDownloadComplete: boolean;
}

const snapshots = new EventRouter<{ subscriptionId: string; snapshot: FileSnapshot }>(
  (listener) => window.zulvo.chats.media.onSnapshot(listener),
  ({ subscriptionId }) => [subscriptionId],
);

/** Reports each new snapshot of a file, and may download it for the intent. Returns a function to stop. */
function watchTelegramFile(
  fileId: number,
  intent: DownloadIntent,
  onSnapshot: (snapshot: FileSnapshot) => void,
): () => void {
  const { media } = window.zulvo.chats;
  const subscriptionId = crypto.randomUUID();
  let revision = Number.NEGATIVE_INFINITY;
  const unsubscribe = snapshots.subscribe([subscriptionId], ({ snapshot }) => {
    if (snapshot.revision <= revision) return;
    revision = snapshot.revision;
    onSnapshot(snapshot);
  });
  // If the watch fails, the caller keeps showing what it knows of the file.
  media.watch({ subscriptionId, fileId, intent }).catch(() => {});
  return () => {
    unsubscribe();
    media.unwatch(subscriptionId).catch(() => {}); // signing out ends a watch as well
  };
}

/** Follows a Telegram file. Until the first snapshot, and without a file id, only the given path is known. */
export function useTelegramFile(
  fileId: number | null | undefined,
  initialPath?: string | null,
  { mode = 'auto', requireComplete = false, initialIsDownloaded }: TelegramFileOptions = {},
): TelegramFileState {
  const [latest, setLatest] = useState<FileSnapshot | null>(null);
  useEffect(() => {
    setLatest(null);
    return fileId ? watchTelegramFile(fileId, mode, setLatest) : undefined;
  }, [fileId, mode]);

  const download = useCallback(
    async () => (fileId ? window.zulvo.chats.media.download(fileId) : null),
    [fileId],
  );

  const snapshot = latest?.fileId === fileId ? latest : null;
  const isDownloadComplete = snapshot?.complete ?? initialIsDownloaded ?? Boolean(initialPath);
  const knownPath = snapshot ? snapshot.localPath : initialPath || null;
  const localPath = requireComplete && !isDownloadComplete ? null : knownPath;
  // A file that the user has sent lies where it was, and may have been changed and sent again since. The id that it gets
  // once it is sent makes no difference: a new URL would restart a video.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above.
  const url = useMemo(() => toLocalFileUrl(localPath, fileId ?? undefined), [localPath]);
  return {
    url,
    localPath,
    download,
    isDownloading: snapshot?.downloading ?? false,
    canDownload: Boolean(snapshot && !snapshot.complete && !snapshot.downloading),
    downloadProgress: snapshot?.progress ?? (isDownloadComplete ? 100 : 0),
    isDownloadComplete,
  };
}
