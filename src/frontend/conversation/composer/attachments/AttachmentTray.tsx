/*
 * Lists a draft's files, each with a remove button, and keeps which one is open in the preview. An
 * awaited file gets a chip with a spinner; once it has a path, its `fileType` decides between an
 * audio player, a document chip and a thumbnail. Clicking a thumbnail opens the overlay. The list
 * belongs to the caller, so removals go up through `onRemoveFile`.
 */
import { type ReactNode, useState } from 'react';
import { Close, Document, Play } from '../../../foundation/icons';
import { Spinner } from '../../../foundation/ui';
import type { ComposerAttachment } from '../../../telegram/content';
import { type DraftFile, isAwaited } from '../drafts';
import { AttachmentPreviewOverlay, isPicture, useFreshFileUrl } from './AttachmentPreviewOverlay';
import styles from './AttachmentTray.module.css';
import { AudioAttachmentChip } from './AudioAttachmentChip';

interface AttachmentTrayProps {
  files: readonly DraftFile[];
  /**
   * Receives the entry itself, which may still be awaited, so a file can be removed before its
   * path is known.
   */
  onRemoveFile(file: DraftFile): void;
}

/** The files that are attached but not yet sent. */
export function AttachmentTray({ files, onRemoveFile }: AttachmentTrayProps) {
  const [previewed, setPreviewed] = useState<ComposerAttachment | null>(null);
  // Stays below the hook, since React needs the same hooks in every render.
  if (files.length === 0) return null;
  return (
    <>
      <ul className={styles.tray}>
        {files.map((file, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be attached twice.
          <li key={`${isAwaited(file) ? file.awaitedId : file.path}-${index}`} className={styles.item}>
            {isAwaited(file) ? (
              <Chip file={file} note="Loading…" glyph={<Spinner size={18} />} />
            ) : (
              <Attachment file={file} onPreview={() => setPreviewed(file)} />
            )}
            <button
              type="button"
              className={styles.remove}
              aria-label={`Remove ${file.fileName}`}
              onClick={() => onRemoveFile(file)}
            >
              <Close size={12} strokeWidth={2.2} />
            </button>
          </li>
        ))}
      </ul>
      {previewed && <AttachmentPreviewOverlay file={previewed} onClose={() => setPreviewed(null)} />}
    </>
  );
}

function Attachment({ file, onPreview }: { file: ComposerAttachment; onPreview(): void }) {
  const { fileName, fileType } = file;
  // Called before the branches to keep the hook order, although only thumbnails use this URL; the
  // audio chip makes its own.
  const url = useFreshFileUrl(file.path);
  if (fileType === 'audio') return <AudioAttachmentChip file={file} />;
  if (fileType === 'document') {
    // The text after the last dot: "report.pdf" gives "PDF", "README" gives the whole name, and
    // "notes." leaves nothing, hence "FILE".
    const note = fileName.split('.').at(-1)?.toUpperCase() || 'FILE';
    return <Chip file={file} note={note} glyph={<Document size={20} />} />;
  }
  // The overlay shows whatever is not a video as an image, so audio files and documents must have
  // returned before this point.
  return (
    <button type="button" className={styles.thumbnail} aria-label={`Preview ${fileName}`} onClick={onPreview}>
      {isPicture(file) ? (
        <img src={url} alt="" draggable={false} />
      ) : (
        <video src={url} muted preload="metadata" />
      )}
      {fileType !== 'photo' && (
        <span className={styles.playMark}>
          <Play size={14} />
        </span>
      )}
    </button>
  );
}

/**
 * Reads only `fileName` from the file, which awaited and attached files both have.
 */
function Chip({ file, note, glyph }: { file: DraftFile; note: string; glyph: ReactNode }) {
  return (
    <div className={styles.chip}>
      <span className={styles.glyph}>{glyph}</span>
      <div className={styles.details}>
        <span className={styles.name} title={file.fileName}>
          {file.fileName}
        </span>
        <span className={styles.note}>{note}</span>
      </div>
    </div>
  );
}
