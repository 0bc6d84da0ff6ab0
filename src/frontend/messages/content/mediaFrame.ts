import { type CSSProperties, type SyntheticEvent, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { TelegramFileOptions } from '../../foundation/avatars';
import { useTelegramFile } from '../../telegram/data';

export interface Size {
  width: number;
  height: number;
}

/** The space reserved for a picture before it has loaded. */
interface MediaFrameLayout extends Size {
  style: CSSProperties;
}

export const MEDIA_BOX_MAX_WIDTH = 420; // px
const MEDIA_BOX_MAX_HEIGHT = 400; // px
const CAPTION_BUBBLE_MIN_WIDTH = 200; // px
export const PHOTO_FALLBACK_SIZE: Size = { width: 320, height: 240 };
export const VIDEO_FALLBACK_SIZE: Size = { width: 320, height: 180 };
const MIB = 1024 * 1024;

const isPositiveDimension = (value: number) => Number.isFinite(value) && value > 0;

export const hasArea = (size: Size | undefined): size is Size =>
  size !== undefined && isPositiveDimension(size.width) && isPositiveDimension(size.height);

/** Scales a picture down, never up, into the media box. */
export function fitMediaBox(source: Size | undefined, fallback: Size): MediaFrameLayout {
  const size = hasArea(source) ? source : fallback;
  const scale = Math.min(MEDIA_BOX_MAX_WIDTH / size.width, MEDIA_BOX_MAX_HEIGHT / size.height, 1);
  const width = Math.max(1, Math.round(size.width * scale));
  const height = Math.max(1, Math.round(size.height * scale));
  return { width, height, style: { width, maxWidth: '100%', aspectRatio: `${size.width} / ${size.height}` } };
}

export const captionBubbleWidth = (layout: MediaFrameLayout) =>
  Math.max(layout.width, CAPTION_BUBBLE_MIN_WIDTH);

/** The first of the largest sizes; if none has dimensions, the last. */
export function largestPhotoSize(sizes: readonly Td.photoSize[]): Td.photoSize | undefined {
  const area = ({ width, height }: Size) => width * height;
  return sizes.filter((size) => hasArea(size)).toSorted((a, b) => area(b) - area(a))[0] ?? sizes.at(-1);
}

export function minithumbnailUrl(minithumbnail: Td.minithumbnail | undefined): string | undefined {
  return minithumbnail?.data ? `data:image/jpeg;base64,${minithumbnail.data}` : undefined;
}

export const isUnderWay = (percent: number) => percent >= 1 && percent <= 99;

export function formatDownloadSize(bytes: number | undefined): string {
  if (!bytes || bytes <= 0) return '';
  return bytes >= MIB ? `${(bytes / MIB).toFixed(1)} MB` : `${Math.ceil(bytes / 1024)} KB`;
}

export function formatDocumentSize(bytes: number): string {
  return bytes >= MIB ? formatDownloadSize(bytes) : `${(bytes / 1024).toFixed(1)} KB`;
}

/** The options that make the file hooks follow a message's file until it is complete. */
export const wholeFile = (file: Td.file | undefined) => ({
  requireComplete: true,
  initialIsDownloaded: file?.local.is_downloading_completed ?? false,
});

/** A file of a message. `url` is that of the complete file, `partUrl` that of the part downloaded so far. */
export function useMessageFile(file: Td.file | undefined, mode: TelegramFileOptions['mode'] = 'auto') {
  const state = useTelegramFile(file?.id, file?.local.path, {
    ...wholeFile(file),
    mode,
    requireComplete: false,
  });
  if (state.isDownloadComplete) return { ...state, partUrl: null };
  return { ...state, url: null, localPath: null, partUrl: state.isDownloading ? state.url : null };
}

/** The actual size of the picture or video at `url`, which may differ from Telegram's figures. */
export function useDecodedMediaSize(url: string | null) {
  const [decoded, setDecoded] = useState<Size & { url: string }>();
  const record = (size: Size) => url && hasArea(size) && setDecoded({ ...size, url });
  return {
    decodedSize: decoded?.url === url ? decoded : undefined,
    onImageLoad: ({ currentTarget: image }: SyntheticEvent<HTMLImageElement>) =>
      record({ width: image.naturalWidth, height: image.naturalHeight }),
    onVideoMetadata: ({ currentTarget: video }: SyntheticEvent<HTMLVideoElement>) =>
      record({ width: video.videoWidth, height: video.videoHeight }),
  };
}
