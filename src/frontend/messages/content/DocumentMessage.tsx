/*
 * Shows a document as a card from which it can be saved and opened. Two sources are combined:
 * useMessageFile tells how far the app's own download is, and useExport keeps the result of the
 * last save to a place that the user picked. Together they give the path to open, the label of the
 * button and the progress bar.
 */
import { useState } from 'react';
import { plainFileName } from '../../../shared/attachment-kinds';
import { Document } from '../../foundation/icons';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { ProgressBar } from '../../foundation/ui';
import { openPath } from '../../telegram/media';
import { useDataStoragePrefs } from '../../telegram/preferences';
import { MessageBubble } from '../bubble';
import styles from './content.module.css';
import type { ContentProps } from './contentProps';
import { formatDocumentSize, useMessageFile } from './mediaFrame';
import { BodyText } from './textParts';

/** Shows that a download has started before its first bytes arrive. */
const STUB_PROGRESS_PERCENT = 8;

/** Saves a copy of a file to a location that the user chooses. */
function useExport(fileId: number, name: string) {
  const { defaultDownloadFolder } = useDataStoragePrefs();
  /** The last attempt; without a path, it failed. */
  const [exported, setExported] = useState<{ fileId: number; path: string | null }>();
  // Kept apart from the result, since during a save there is no result yet.
  const [isExporting, setExporting] = useState(false);

  // The steps are ordered so that the card follows the attempt: the old result is cleared, the
  // export runs, then a path or null is stored. Errors end here, so callers need not catch
  // anything.
  async function saveAs() {
    try {
      const destination = await window.zulvo.files.saveFileDialog({
        defaultDirectory: defaultDownloadFolder || undefined,
        defaultFileName: name,
      });
      // Cancelling the dialog leaves the previous result as it was, including a failure message.
      if (!destination) return;
      // Takes away an earlier failure message while the new attempt runs.
      setExported(undefined);
      setExporting(true);
      setExported({ fileId, path: await window.zulvo.chats.media.exportFile({ fileId, destination }) });
    } catch (error) {
      logFailure('DocumentMessage: save failed', error);
      setExported({ fileId, path: null });
    } finally {
      // Runs after success, failure and cancelling alike, so the button cannot stay disabled.
      setExporting(false);
    }
  }

  // A result that belongs to another file is ignored if the component is given a new document.
  const last = exported?.fileId === fileId ? exported : null;
  // hasFailed needs the strict comparison: with no attempt last?.path is undefined, which is not a
  // failure, while a failed one has null.
  return { exportedPath: last?.path ?? null, hasFailed: last?.path === null, isExporting, saveAs };
}

export function DocumentMessage(props: ContentProps<'messageDocument'>) {
  const { document, caption } = props.content;
  // The fallback also becomes the file name suggested in the save dialog.
  const name = plainFileName(document.file_name) || 'Document';
  const file = useMessageFile(document.document, 'other');
  const { exportedPath, hasFailed, isExporting, saveAs } = useExport(document.document.id, name);
  const isBusy = isExporting || file.isDownloading;
  // The copy that the user saved comes before the app's own file, which counts only when complete.
  // With a path the card offers OPEN and SAVE AS; without one, the same save button reads
  // DOWNLOAD, or DOWNLOADING beside a progress bar that shows 8 percent while the real value is 0.
  const path = exportedPath ?? (file.isDownloadComplete ? file.localPath : null);

  return (
    <MessageBubble {...props}>
      <div className={styles.card}>
        <span className={styles.documentTile}>
          <Document size={28} />
        </span>
        <div className={styles.cardBody}>
          <span className={styles.cardTitle} title={name}>
            {name}
          </span>
          <span className={styles.cardDetail}>{formatDocumentSize(document.document.size)}</span>
          {hasFailed && (
            <span className={styles.cardFailure} role="alert">
              Couldn't save the file
            </span>
          )}
          <div className={styles.links}>
            {path && (
              <button
                type="button"
                className={styles.link}
                onClick={() => void openPath(path).catch(logFailureAs('DocumentMessage: open failed'))}
              >
                OPEN
              </button>
            )}
            <button type="button" className={styles.link} disabled={isBusy} onClick={() => void saveAs()}>
              {path ? 'SAVE AS' : isBusy ? 'DOWNLOADING' : 'DOWNLOAD'}
            </button>
            {isBusy && !path && (
              <ProgressBar
                className={styles.documentTrack}
                label="Download progress"
                value={file.downloadProgress || STUB_PROGRESS_PERCENT}
              />
            )}
          </div>
        </div>
      </div>
      <BodyText text={caption} onMentionClick={props.onMentionClick} />
    </MessageBubble>
  );
}
