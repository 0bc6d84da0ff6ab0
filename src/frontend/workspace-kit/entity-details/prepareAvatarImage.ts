/*
 * Turns a chosen file into a small square avatar, ready for upload, with a preview URL. The file
 * is checked, decoded, cropped on a canvas and encoded again, so the bytes sent are those of the
 * canvas and not of the file.
 */
import { assertImageSize, inspectImageHeader } from '../../../shared/images';
import type { AvatarUpload } from '../../../shared/workspace-commands';

export interface PreparedAvatar extends Required<AvatarUpload> {
  /** An object URL of the encoded image; the caller must revoke it. */
  previewUrl: string;
}

const AVATAR_SIDE_PX = 512;
const WEBP_QUALITY = 0.82;
const JPEG_QUALITY = 0.86;

/** Crops an image to a square around its centre. Rejects with a message for the user. */
export async function prepareAvatarImage(file: File): Promise<PreparedAvatar> {
  // The size is checked before the file is read into memory, and the header before the pixels are
  // decoded.
  assertImageSize(file.size);
  inspectImageHeader(new Uint8Array(await file.arrayBuffer()));
  const canvas = await drawCentreSquare(file);

  let blob = await encode(canvas, 'image/webp', WEBP_QUALITY);
  // A browser that cannot encode WebP gives a PNG instead of failing, so the type of the result
  // decides whether JPEG is tried.
  const isWebp = blob?.type === 'image/webp';
  if (!isWebp) blob = await encode(canvas, 'image/jpeg', JPEG_QUALITY);
  if (!blob) throw new Error('Failed to process the selected image');
  assertImageSize(blob.size);

  // "team.photo.png" gives "team.photo", while ".png" leaves nothing and becomes "avatar".
  const baseName = file.name.replace(/\.[^.]*$/, '').trim() || 'avatar';
  return {
    bytes: new Uint8Array(await blob.arrayBuffer()),
    contentType: blob.type,
    fileName: `${baseName}.${isWebp ? 'webp' : 'jpg'}`,
    fileSizeBytes: blob.size,
    previewUrl: URL.createObjectURL(blob),
  };
}

async function drawCentreSquare(file: File): Promise<HTMLCanvasElement> {
  const image = await createImageBitmap(file).catch((cause: unknown) => {
    throw new Error('Failed to load the selected image', { cause });
  });
  try {
    const canvas = document.createElement('canvas');
    canvas.width = AVATAR_SIDE_PX;
    canvas.height = AVATAR_SIDE_PX;
    const context = canvas.getContext('2d');
    if (!context) throw new Error('Image processing is not available in this environment');
    const { width, height } = image;
    const side = Math.min(width, height);
    context.imageSmoothingQuality = 'high';
    // A 1200×800 image has a side of 800, so the square from x = 200, y = 0 is scaled to 512×512.
    // Smaller images are scaled up.
    context.drawImage(
      image,
      (width - side) / 2,
      (height - side) / 2,
      side,
      side,
      0,
      0,
      AVATAR_SIDE_PX,
      AVATAR_SIDE_PX,
    );
    return canvas;
  } finally {
    // Frees the decoded pixels even when drawing fails.
    image.close();
  }
}

function encode(canvas: HTMLCanvasElement, type: string, quality: number): Promise<Blob | null> {
  return new Promise((resolve) => canvas.toBlob(resolve, type, quality));
}
