/*
 * Describes the sandbox's sample media as the objects Telegram's library would return. Most
 * builders take a variant number, register the matching file through files.add under the name of a
 * look, and put the returned file into the object. Durations, MIME types and extensions come from
 * the shared tables of looks and recordings, so a description follows its file when those change.
 * Nothing is kept here between calls.
 */
import { looks } from '../media/looks';
import { durations } from '../media/recordings';
import type { Td } from '../td';
import type { Files } from './files';

/** The files of the sandbox's own media, described as Telegram's objects. */

const photoSizes = {
  wide: [
    ['m', 'photoSmall', 320, 240],
    ['x', 'photo', 800, 600],
    ['y', 'photoLarge', 1280, 960],
  ],
  tall: [
    ['m', 'tallPhotoSmall', 240, 320],
    ['x', 'tallPhoto', 600, 800],
    ['y', 'tallPhotoLarge', 960, 1280],
  ],
} as const;

/** A blurred image of sky and meadow, shown as the preview of every picture until it is loaded. */
const minithumbnail: Td.minithumbnail = {
  _: 'minithumbnail',
  width: 16,
  height: 12,
  data: '/9j/2wBDABsSFBcUERsXFhceHBsgKEIrKCUlKFE6PTBCYFVlZF9VXVtqeJmBanGQc1tdhbWGkJ6jq62rZ4C8ybqmx5moq6T/2wBDARweHigjKE4rK06kbl1upKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKSkpKT/wAARCAAMABADASIAAhEBAxEB/8QAFgABAQEAAAAAAAAAAAAAAAAAAAQF/8QAGRAAAQUAAAAAAAAAAAAAAAAAAAIDE1KR/8QAFQEBAQAAAAAAAAAAAAAAAAAAAgP/xAAWEQEBAQAAAAAAAAAAAAAAAAAAARP/2gAMAwEAAhEDEQA/AK5W7p0St3TpmgWlRf/Z',
};

/**
 * Every third variant is upright: 0, 3 and 6 are tall, 1, 2, 4 and 5 wide. Each of the three
 * sizes, smallest first, has its own file.
 */
export function photoObject(files: Files, variant: number): Td.photo {
  const sizes = variant % 3 === 0 ? photoSizes.tall : photoSizes.wide;
  return {
    _: 'photo',
    has_stickers: false,
    minithumbnail,
    sizes: sizes.map(([type, look, width, height]) => ({
      _: 'photoSize',
      type,
      photo: files.add(look, variant),
      width,
      height,
      progressive_sizes: [],
    })),
  };
}

/** The photo object of a chat or person, made of its two files. */
export function chatPhotoOf(
  { small, big }: { small: Td.file; big: Td.file },
  id: number,
  added_date: number,
): Td.chatPhoto {
  // Chat photos are square, so one number serves as width and height.
  const size = (type: string, side: number, photo: Td.file): Td.photoSize => ({
    _: 'photoSize',
    type,
    photo,
    width: side,
    height: side,
    progressive_sizes: [],
  });
  // The id is a string without a sign: a chat with id -42 gets the photo id "42".
  return {
    _: 'chatPhoto',
    id: String(Math.abs(id)),
    added_date,
    sizes: [size('a', 160, small), size('c', 640, big)],
  };
}

/**
 * The variant doubles as the photo's id, so equal variants describe the same photo.
 */
export function chatPhotoObject(files: Files, variant: number, date: number): Td.chatPhoto {
  return chatPhotoOf(
    { small: files.add('portrait', variant), big: files.add('largePortrait', variant) },
    variant,
    date,
  );
}

/**
 * One flag chooses both the height and the file, so that they agree: 320 by 320 for covers and
 * round videos, otherwise 320 by 180.
 */
function thumbnailObject(files: Files, variant: number, square = false): Td.thumbnail {
  return {
    _: 'thumbnail',
    format: { _: 'thumbnailFormatJpeg' },
    width: 320,
    height: square ? 320 : 180,
    file: files.add(square ? 'squareThumbnail' : 'thumbnail', variant),
  };
}

/**
 * The picture is 640 by 360, the same shape as its 320 by 180 thumbnail.
 */
export function videoObject(files: Files, variant: number): Td.video {
  return {
    _: 'video',
    duration: durations.video,
    width: 640,
    height: 360,
    file_name: `video_${variant}.mp4`,
    mime_type: looks.video.mimeType,
    has_stickers: false,
    supports_streaming: true,
    minithumbnail,
    thumbnail: thumbnailObject(files, variant),
    video: files.add('video', variant),
  };
}

export function animationObject(files: Files, variant: number): Td.animation {
  return {
    _: 'animation',
    duration: durations.animation,
    width: 320,
    height: 240,
    file_name: `animation_${variant}.mp4`,
    mime_type: looks.animation.mimeType,
    has_stickers: false,
    thumbnail: thumbnailObject(files, variant),
    animation: files.add('animation', variant),
  };
}

/**
 * The title also names the file, with the extension taken from the song's look. The cover is a
 * square thumbnail.
 */
export function audioObject(files: Files, variant: number, title: string, performer: string): Td.audio {
  return {
    _: 'audio',
    duration: durations.song,
    title,
    performer,
    file_name: `${title}.${looks.song.extension}`,
    mime_type: looks.song.mimeType,
    album_cover_thumbnail: thumbnailObject(files, variant, true),
    external_album_covers: [],
    audio: files.add('song', variant),
  };
}

/**
 * The waveform is computed from the variant alone, not from the sound, so it is the same on every
 * call.
 */
export function voiceNoteObject(files: Files, variant: number): Td.voiceNote {
  return {
    _: 'voiceNote',
    duration: durations.voiceNote,
    waveform: waveformOf(variant),
    mime_type: looks.voiceNote.mimeType,
    voice: files.add('voiceNote', variant),
  };
}

/**
 * A video note is square: length is its side, and the thumbnail is square to match.
 */
export function videoNoteObject(files: Files, variant: number): Td.videoNote {
  return {
    _: 'videoNote',
    duration: durations.videoNote,
    waveform: waveformOf(variant),
    length: 384,
    thumbnail: thumbnailObject(files, variant, true),
    video: files.add('videoNote', variant),
  };
}

/**
 * Even variants are PDF files, odd ones text. The name is given without an extension, which is
 * added to suit the kind.
 */
export function documentObject(files: Files, variant: number, name: string): Td.document {
  const look = variant % 2 === 0 ? 'pdf' : 'text';
  return {
    _: 'document',
    file_name: `${name}.${looks[look].extension}`,
    mime_type: looks[look].mimeType,
    document: files.add(look, variant),
  };
}

/** 100 loudness values of 5 bits, packed as Telegram packs them. */
function waveformOf(variant: number): string {
  // 100 values of 5 bits make 500 bits, or 62.5 bytes, hence 63; the last 4 bits stay zero.
  const bytes = Buffer.alloc(63);
  for (let place = 0; place < 100; place += 1) {
    // The product of sine and cosine lies between -1 and 1, so the value runs from 0 to 30 and
    // fits into 5 bits, whose largest number is 31.
    const value = Math.round(15 + 15 * Math.sin(place * 0.4 + variant) * Math.cos(place * 0.13));
    for (let bit = 0; bit < 5; bit += 1) {
      // Bits are laid end to end, lowest first. Bit 2 of value 3 is number 17, which is bit 1 of
      // byte 2.
      const at = place * 5 + bit;
      // A value may cross a byte border, so each bit is added to what the byte already holds
      // instead of replacing it.
      if ((value >> bit) & 1) bytes[at >> 3] = bytes[at >> 3]! | (1 << (at & 7));
    }
  }
  return bytes.toString('base64');
}
