/** The largest image file that is accepted anywhere: 5 MiB. */
export const maxAvatarImageBytes = 5 * 1024 * 1024;
export const MAX_PIXELS = 25_000_000;
const MAX_SIDE = 8_192; // pixels

export interface ImageSize {
  width: number;
  height: number;
}

export function assertImageSize(bytes: number): void {
  // NaN has to be refused here, since it would pass the comparison below.
  if (!Number.isSafeInteger(bytes) || bytes < 1) throw new Error('Choose a non-empty image.');
  if (bytes > maxAvatarImageBytes) throw new Error('Image must be 5 MiB or smaller.');
}

export function isWithinLimits({ width, height }: ImageSize): boolean {
  // Both bounds matter: 8,192 × 3,051 is 24,993,792 pixels and passes, while 8,192 × 3,052 is
  // 25,001,984 and fails.
  return width <= MAX_SIDE && height <= MAX_SIDE && width * height <= MAX_PIXELS;
}
