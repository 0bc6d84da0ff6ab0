import { stat } from 'node:fs/promises';
import type { AttachmentKind } from '../../shared/attachment-kinds';
import type { MediaMeasures } from '../../shared/telegram-files';

/** The size of a picture or video on this machine. Fails for one that cannot be read. */
export async function measureMedia(path: string, kind: AttachmentKind): Promise<MediaMeasures> {
  const { size } = await stat(path);
  return { size, ...(kind === 'video' ? await measureVideo(path) : await measurePicture(path)) };
}

async function measurePicture(path: string) {
  const { default: sharp } = await import('sharp');
  const { width, height } = await sharp(path, { limitInputPixels: false }).metadata(); // reads no more than the header
  return { width, height, duration: 0 };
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
