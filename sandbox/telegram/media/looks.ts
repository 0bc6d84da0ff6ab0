/*
 * Turns a named kind of file and a variant number into the bytes that the sandbox serves for it.
 * The table pairs what is announced about a file (folder, type, size) with a generator: pictures,
 * papers and stickers are made in memory, recordings by an outside program. A request goes from
 * the name to its entry, then to the generator, and then through cut, which brings the result to
 * the announced size. Results are kept as promises in one map for the whole process, so a repeated
 * request does not generate again.
 */
import { cut } from './padding';
import { makePdf, makeText } from './papers';
import { drawPicture, type PictureKind } from './pictures';
import { encode } from './recordings';
import { makeAnimatedSticker, makeHeavySticker } from './stickers';

/** A kind of file in the sandbox's messages, and how it is generated. */
export interface Look {
  /** The library's folder for such files. */
  folder: string;
  /**
   * Also decides how cut fills the file: 'mp4' and 'm4a' get a box that players skip, the others
   * plain zeros.
   */
  extension: string;
  mimeType: string;
  /**
   * In bytes. Every file is padded to this size without damage to its content, so that messages can contain
   * the size of a file that was not generated yet.
   */
  size: number;
  /** The number of different files of this kind. */
  variants: number;
  /**
   * The result must have exactly the announced size or be at least 8 bytes shorter, otherwise cut
   * throws. Papers and animated stickers use the size to fill themselves exactly; pictures and
   * recordings ignore it and leave the rest to cut.
   */
  make(variant: number, size: number): Promise<Buffer> | Buffer;
}

const jpeg = { extension: 'jpg', mimeType: 'image/jpeg', variants: 24 };
const mp4 = { extension: 'mp4', mimeType: 'video/mp4', variants: 4 };
/**
 * A missing height makes a square: drawn('portrait', 160) draws 160 by 160.
 */
const drawn = (kind: PictureKind, width: number, height = width) => ({
  make: (variant: number) => drawPicture(kind, variant, { width, height }),
});

export const looks = {
  portrait: { ...jpeg, folder: 'profile_photos', size: 12_000, ...drawn('portrait', 160) },
  largePortrait: { ...jpeg, folder: 'profile_photos', size: 48_000, ...drawn('portrait', 640) },
  photoSmall: { ...jpeg, folder: 'photos', size: 24_000, ...drawn('landscape', 320, 240) },
  photo: { ...jpeg, folder: 'photos', size: 80_000, ...drawn('landscape', 800, 600) },
  photoLarge: { ...jpeg, folder: 'photos', size: 160_000, ...drawn('landscape', 1280, 960) },
  tallPhotoSmall: { ...jpeg, folder: 'photos', size: 24_000, ...drawn('landscape', 240, 320) },
  tallPhoto: { ...jpeg, folder: 'photos', size: 80_000, ...drawn('landscape', 600, 800) },
  tallPhotoLarge: { ...jpeg, folder: 'photos', size: 160_000, ...drawn('landscape', 960, 1280) },
  thumbnail: { ...jpeg, folder: 'thumbnails', size: 24_000, ...drawn('landscape', 320, 180) },
  squareThumbnail: { ...jpeg, folder: 'thumbnails', size: 24_000, ...drawn('landscape', 320) },
  video: { ...mp4, folder: 'videos', size: 700_000, make: (variant: number) => encode('video', variant) },
  animation: {
    ...mp4,
    folder: 'animations',
    size: 250_000,
    make: (variant: number) => encode('animation', variant),
  },
  videoNote: {
    ...mp4,
    folder: 'video_notes',
    size: 400_000,
    make: (variant: number) => encode('videoNote', variant),
  },
  voiceNote: {
    folder: 'voice',
    extension: 'oga',
    mimeType: 'audio/ogg',
    size: 60_000,
    variants: 4,
    make: (variant: number) => encode('voiceNote', variant),
  },
  song: {
    folder: 'music',
    extension: 'm4a',
    mimeType: 'audio/mp4',
    size: 350_000,
    variants: 4,
    // The sound is AAC in an MP4 container, so the filling has to be a box here as well.
    make: (variant: number) => encode('song', variant),
  },
  pdf: {
    folder: 'documents',
    extension: 'pdf',
    mimeType: 'application/pdf',
    size: 40_000,
    variants: 8,
    make: makePdf,
  },
  text: {
    folder: 'documents',
    extension: 'txt',
    mimeType: 'text/plain',
    size: 3_000,
    variants: 8,
    make: makeText,
  },
  sticker: {
    folder: 'stickers',
    extension: 'webp',
    mimeType: 'image/webp',
    size: 40_000,
    variants: 24,
    ...drawn('sticker', 512),
  },
  animatedSticker: {
    folder: 'stickers',
    extension: 'tgs',
    mimeType: 'application/x-tgsticker',
    size: 8_000,
    variants: 24,
    make: makeAnimatedSticker,
  },
  heavySticker: {
    folder: 'stickers',
    extension: 'tgs',
    mimeType: 'application/x-tgsticker',
    size: 64_000,
    variants: 2,
    make: makeHeavySticker,
  },
  videoSticker: {
    folder: 'stickers',
    extension: 'webm',
    mimeType: 'video/webm',
    size: 120_000,
    variants: 4,
    make: (variant: number) => encode('videoSticker', variant),
  },
} satisfies Record<string, Look>;

export type LookName = keyof typeof looks;

/**
 * Holds promises and not finished bytes, so that requests arriving during a generation wait for it
 * instead of starting another.
 */
const made = new Map<string, Promise<Buffer>>();

/** The bytes of a file; the same look and variant are generated once per process. */
export function fileBytes(name: LookName, variant: number): Promise<Buffer> {
  const look: Look = looks[name];
  // Any whole number is accepted: with 4 variants, 5 and -5 both lead to place 1.
  const place = Math.abs(variant) % look.variants;
  // Built from the place, not from the variant, so photo 3 and photo 27 of 24 share the entry
  // 'photo-3'.
  const key = `${name}-${place}`;
  let bytes = made.get(key);
  if (!bytes) {
    bytes = Promise.resolve(look.make(place, look.size)).then((content) => cut(content, look));
    // A failed generation is forgotten, so a later request tries again; whoever waits for this one
    // still gets the error.
    bytes.catch(() => made.delete(key));
    made.set(key, bytes);
  }
  // All callers receive the same Buffer, so writing into it would change the file for the others.
  return bytes;
}
