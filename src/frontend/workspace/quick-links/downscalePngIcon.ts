/**
 * Checks, decodes and redraws a PNG on a 64-pixel canvas, so an uploaded icon is kept as a small
 * data URL instead of the full file.
 */
const ICON_SIDE_PX = 64;
const MAX_FILE_BYTES = 2 * 1024 * 1024;

/** Scales a PNG file down to a small square, as a data URL. Rejects with a message for the user. */
export async function downscalePngIcon(file: File): Promise<string> {
  if (file.type !== 'image/png') throw new Error('Please choose a .png file');
  // A file of exactly 2 MiB still passes.
  if (file.size > MAX_FILE_BYTES) throw new Error('Image must be smaller than 2 MB');
  const image = await createImageBitmap(file).catch((cause: unknown) => {
    throw new Error('Failed to read image', { cause });
  });
  try {
    const canvas = Object.assign(document.createElement('canvas'), {
      width: ICON_SIDE_PX,
      height: ICON_SIDE_PX,
    });
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Failed to process image');
    // Fits the longer side and centres the other: 200 × 100 becomes 64 × 32, drawn 16 pixels from
    // the top. Smaller images are enlarged.
    const scale = ICON_SIDE_PX / Math.max(image.width, image.height);
    // Very narrow images could round to 0, so one pixel is the least.
    const width = Math.max(1, Math.round(image.width * scale));
    const height = Math.max(1, Math.round(image.height * scale));
    context.imageSmoothingQuality = 'high';
    context.drawImage(image, (ICON_SIDE_PX - width) / 2, (ICON_SIDE_PX - height) / 2, width, height);
    return canvas.toDataURL('image/png');
  } finally {
    // Releases the decoded bitmap even when drawing fails.
    image.close();
  }
}
