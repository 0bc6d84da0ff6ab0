import { useMemo } from 'react';
import { localFileUrl } from '../../../foundation/avatars';
import { Close } from '../../../foundation/icons';
import { ModalDialog } from '../../../foundation/ui';
import type { ComposerAttachment } from '../../../telegram/content';
import styles from './AttachmentPreviewOverlay.module.css';

/** Includes animations: an attached animation is a GIF file, which only an image element can play. */
export function isPicture({ fileType }: ComposerAttachment): boolean {
  return fileType !== 'video';
}

/** The URL of the file as it is now, whatever was attached from the same path before. */
export function useFreshFileUrl(path: string): string {
  return useMemo(() => localFileUrl(path, crypto.randomUUID()), [path]);
}

export function AttachmentPreviewOverlay({ file, onClose }: { file: ComposerAttachment; onClose(): void }) {
  const url = useFreshFileUrl(file.path);
  return (
    <ModalDialog isOpen onClose={onClose} title={file.fileName} description="Preview of the attached file">
      <figure className={styles.preview}>
        <button type="button" className={styles.close} aria-label="Close preview" onClick={onClose}>
          <Close size={18} />
        </button>
        {isPicture(file) ? (
          <img className={styles.media} src={url} alt={file.fileName} />
        ) : (
          // biome-ignore lint/a11y/useMediaCaption: the user's own file, which comes without captions.
          <video className={styles.media} src={url} controls controlsList="nodownload" autoPlay />
        )}
        <figcaption className={styles.name}>{file.fileName}</figcaption>
      </figure>
    </ModalDialog>
  );
}
