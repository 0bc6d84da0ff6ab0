import { useCallback, useEffect, useState } from 'react';
import type { DownloadIntent, FileSnapshot } from '../../../../shared/telegram-files';
import { type TelegramFileOptions, toLocalFileUrl } from '../../../foundation/avatars';
import { EventRouter } from '../updates/eventRouter';

export interface TelegramFileState {
  /** The address under which the page can load `localPath`. */
  url: string | null;
  localPath: string | null;
  /** Starts a download; resolves to the file's path, or null when none came. */
  download(): Promise<string | null>;
  isDownloading: boolean;
  /** The file is known, and neither complete nor on its way. */
  canDownload: boolean;
  /** Percent. */
  downloadProgress: number;
  isDownloadComplete: boolean;
}

const snapshots = new EventRouter<{ subscriptionId: string; snapshot: FileSnapshot }>(
  (listener) => window.zulvo.chats.media.onSnapshot(listener),
  ({ subscriptionId }) => [subscriptionId],
);

/** Reports ever newer snapshots of a file, which the intent may download; returns a function that ends the watch. */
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
  // Without a watch the caller goes on showing what it knows of the file.
  media.watch({ subscriptionId, fileId, intent }).catch(() => {});
  return () => {
    unsubscribe();
    media.unwatch(subscriptionId).catch(() => {}); // a watch also ends with its session
  };
}

/** Follows one Telegram file. Until its first snapshot, and without a file id, the given path is all that is known. */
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
  return {
    url: toLocalFileUrl(localPath),
    localPath,
    download,
    isDownloading: snapshot?.downloading ?? false,
    canDownload: Boolean(snapshot && !snapshot.complete && !snapshot.downloading),
    downloadProgress: snapshot?.progress ?? (isDownloadComplete ? 100 : 0),
    isDownloadComplete,
  };
}
