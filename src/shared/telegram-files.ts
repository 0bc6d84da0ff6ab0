/** A Telegram file as the page knows it: by its number, whether or not it is on this machine yet. */
export interface FileSnapshot {
  fileId: number;
  /** Rises with every snapshot of any file; only a higher one replaces what is shown. */
  revision: number;
  localPath: string | null;
  /** Whether the whole file is on this machine. */
  complete: boolean;
  downloading: boolean;
  /** Percent, a whole number. */
  progress: number;
  /** Why the last attempt to read or download the file failed. */
  error: string | null;
}

/**
 * What the page shows the file as, which decides whether it is downloaded by itself: `manual` never, `auto` always,
 * the others as the user's settings allow.
 */
export type DownloadIntent = 'manual' | 'auto' | 'photo' | 'video' | 'animation' | 'other';
