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

/** A file's size in bytes, and a picture's or video's in pixels and whole seconds. */
export interface MediaMeasures {
  size: number;
  width: number;
  height: number;
  duration: number;
  /** The picture moves, of which Telegram would keep only the first frame in a photo. */
  isAnimated?: boolean;
}

const MAX_PHOTO_BYTES = 10_000_000;
const MAX_PHOTO_SIDES = 10_000; // pixels, width and height together
const MAX_PHOTO_RATIO = 20;

/** Whether Telegram takes the whole picture as a photo; it takes any as a file. */
export function isWithinPhotoLimits({ size, width, height, isAnimated }: MediaMeasures): boolean {
  return (
    !isAnimated &&
    size <= MAX_PHOTO_BYTES &&
    width + height <= MAX_PHOTO_SIDES &&
    Math.max(width, height) <= MAX_PHOTO_RATIO * Math.min(width, height)
  );
}
