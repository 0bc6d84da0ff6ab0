import { stat } from 'node:fs/promises';
import type { AttachmentKind } from '../../shared/attachment-kinds';
import type { MediaMeasures } from '../../shared/telegram-files';

const MEASURED_BY_KIND: {
  [Kind in AttachmentKind]?: (path: string) => Promise<Omit<MediaMeasures, 'size'>>;
} = {
  photo: measurePicture,
  video: measureVideo,
};

/** The size of a file on this machine. Fails for a picture or video that cannot be read, unless it is empty. */
export async function measureMedia(path: string, kind: AttachmentKind): Promise<MediaMeasures> {
  const { size } = await stat(path);
  const measures = size > 0 && (await MEASURED_BY_KIND[kind]?.(path));
  return { width: 0, height: 0, duration: 0, ...measures, size };
}

async function measurePicture(path: string) {
  const { default: sharp } = await import('sharp');
  // Reads no more than the header.
  const { width, height, pages = 1 } = await sharp(path, { limitInputPixels: false }).metadata();
  return { width, height, duration: 0, isAnimated: pages > 1 };
}

async function measureVideo(path: string) {
  const { ALL_FORMATS, FilePathSource, Input } = await import('mediabunny'); // few ever need it
  const input = new Input({ source: new FilePathSource(path), formats: ALL_FORMATS });
  try {
    const track = await input.getPrimaryVideoTrack();
    return {
      width: Math.round((await track?.getDisplayWidth()) ?? 0),
      height: Math.round((await track?.getDisplayHeight()) ?? 0),
      duration: Math.round(await input.computeDuration()), // Telegram takes whole seconds
    };
  } finally {
    input.dispose();
  }
}
