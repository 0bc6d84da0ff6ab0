import { useState } from 'react';
import { localFileUrl } from '../../../foundation/avatars';
import { Close, Document, Play } from '../../../foundation/icons';
import type { ComposerAttachment } from '../../../telegram/content';
import { AttachmentPreviewOverlay, isPicture } from './AttachmentPreviewOverlay';
import styles from './AttachmentTray.module.css';
import { AudioAttachmentChip } from './AudioAttachmentChip';

export interface AttachmentTrayProps {
  files: readonly ComposerAttachment[];
  onRemoveFile(index: number): void;
}

/** The files that are attached but not yet sent. */
export function AttachmentTray({ files, onRemoveFile }: AttachmentTrayProps) {
  const [previewed, setPreviewed] = useState<ComposerAttachment | null>(null);
  if (files.length === 0) return null;
  return (
    <>
      <ul className={styles.tray}>
        {files.map((file, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be attached twice.
          <li key={`${file.path}-${index}`} className={styles.item}>
            <Attachment file={file} onPreview={() => setPreviewed(file)} />
            <button
              type="button"
              className={styles.remove}
              aria-label={`Remove ${file.fileName}`}
              onClick={() => onRemoveFile(index)}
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
  if (fileType === 'audio') return <AudioAttachmentChip file={file} />;
  if (fileType === 'document') {
    return (
      <div className={styles.chip}>
        <span className={styles.glyph}>
          <Document size={20} />
        </span>
        <div className={styles.details}>
          <span className={styles.name} title={fileName}>
            {fileName}
          </span>
          <span className={styles.note}>{fileName.split('.').at(-1)?.toUpperCase() || 'FILE'}</span>
        </div>
      </div>
    );
  }
  const url = localFileUrl(file.path);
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
