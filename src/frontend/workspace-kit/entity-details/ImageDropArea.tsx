/*
 * Hands a single image file to the caller, whether it was dropped on the button or picked in the
 * hidden file input that the button opens. While `isBusy` is set, neither way gives a new file.
 */
import { type DragEvent, useRef, useState } from 'react';
import { Upload } from '../../foundation/icons';
import { IMAGE_UPLOAD_HINT } from '../../foundation/kit';
import { Spinner } from '../../foundation/ui';
import styles from './EntityFields.module.css';

/** Accepts an image from the file chooser or by drag and drop. */
export function ImageDropArea({ isBusy, onFile }: { isBusy: boolean; onFile(file: File): void }) {
  const input = useRef<HTMLInputElement>(null);
  // Moving over an inner element fires another enter and leave event, so they are counted.
  const [depth, setDepth] = useState(0);

  const onFileDrag = (handle: (transfer: DataTransfer) => void) => (event: DragEvent) => {
    // Dragged text or links keep the browser's own behaviour.
    if (!event.dataTransfer.types.includes('Files')) return;
    // Without this, the browser would not accept the drop here and could open the file instead.
    event.preventDefault();
    handle(event.dataTransfer);
  };
  // Closing the chooser without a choice can leave the list empty, and then nothing is reported.
  const takeFirst = (files: FileList | null) => files?.[0] && onFile(files[0]);

  return (
    <>
      <button
        type="button"
        className={styles.dropArea}
        aria-disabled={isBusy}
        data-dragging={depth > 0}
        onClick={() => isBusy || input.current?.click()}
        onDragEnter={onFileDrag(() => setDepth((held) => held + 1))}
        onDragLeave={onFileDrag(() => setDepth((held) => Math.max(0, held - 1)))}
        onDragOver={onFileDrag((transfer) => {
          // With "none" the browser refuses the drop, so no drop event comes while an image is
          // being prepared.
          transfer.dropEffect = isBusy ? 'none' : 'copy';
        })}
        onDrop={onFileDrag(({ files }) => {
          // A drop fires no leave event, so the count would otherwise stay above zero and the
          // highlight would remain.
          setDepth(0);
          takeFirst(files);
        })}
      >
        {isBusy ? <Spinner size={22} /> : <Upload size={22} />}
        <span>Click to upload or drag and drop</span>
        <small>{IMAGE_UPLOAD_HINT}</small>
      </button>
      <input
        ref={input}
        type="file"
        hidden
        accept="image/png,image/jpeg,image/webp"
        disabled={isBusy}
        onChange={({ target }) => {
          takeFirst(target.files);
          target.value = ''; // so that the same file can be chosen again
        }}
      />
    </>
  );
}
