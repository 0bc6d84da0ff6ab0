/*
 * Makes sound and video by running ffmpeg on its built-in test sources, so no sample files are
 * needed. A recipe lists the inputs and codecs for a kind of recording, the shared duration limits
 * it, and the result is read back from a temporary folder.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';

export type Recording = 'video' | 'animation' | 'videoNote' | 'voiceNote' | 'song' | 'videoSticker';

/** In seconds, for all recordings of a kind. */
export const durations: Record<Recording, number> = {
  video: 8,
  animation: 3,
  videoNote: 5,
  voiceNote: 7,
  song: 20,
  videoSticker: 2,
};

/**
 * Variant 3 sounds at 220 + 3 * 55 = 385 Hz.
 */
const tone = (variant: number) => ['-f', 'lavfi', '-i', `sine=frequency=${220 + variant * 55}:beep_factor=3`];
/**
 * A fixed seed keeps the gradient from changing between runs.
 */
const scene = (size: string, variant: number) => [
  '-f',
  'lavfi',
  '-i',
  `gradients=size=${size}:rate=24:seed=${variant + 1}:nb_colors=4:speed=0.03`,
];
const h264 = ['-c:v', 'libx264', '-pix_fmt', 'yuv420p', '-b:v', '300k', '-movflags', '+faststart'];

/**
 * The ending of the file name tells ffmpeg which container to write.
 */
const recipes: Record<Recording, { file: string; options: (variant: number) => string[] }> = {
  video: {
    file: 'made.mp4',
    options: (variant) => [
      ...scene('640x360', variant),
      ...tone(variant),
      ...h264,
      '-c:a',
      'aac',
      '-b:a',
      '64k',
    ],
  },
  animation: { file: 'made.mp4', options: (variant) => [...scene('320x240', variant), ...h264] },
  videoNote: {
    file: 'made.mp4',
    options: (variant) => [
      ...scene('384x384', variant),
      ...tone(variant),
      ...h264,
      '-c:a',
      'aac',
      '-b:a',
      '48k',
    ],
  },
  voiceNote: { file: 'made.ogg', options: (variant) => [...tone(variant), '-c:a', 'libopus', '-b:a', '24k'] },
  song: { file: 'made.m4a', options: (variant) => [...tone(variant), '-c:a', 'aac', '-b:a', '96k'] },
  videoSticker: {
    file: 'made.webm',
    options: (variant) => [
      ...scene('512x512', variant),
      '-c:v',
      'libvpx-vp9',
      '-b:v',
      '200k',
      '-deadline',
      'realtime',
      '-cpu-used',
      '8',
    ],
  },
};

/** Audio and video are generated with ffmpeg, which must be installed to download them. */
export async function encode(recording: Recording, variant: number): Promise<Buffer> {
  // A folder for each call keeps parallel runs apart, although their files have the same names.
  const folder = await mkdtemp(join(tmpdir(), 'sandbox-media-'));
  try {
    const { file, options } = recipes[recording];
    const path = join(folder, file);
    // The sources never end by themselves, so without this limit ffmpeg would not finish. It
    // stands after the inputs to apply to the output.
    const length = ['-t', String(durations[recording])];
    await promisify(execFile)('ffmpeg', ['-v', 'error', ...options(variant), ...length, path]);
    // The await matters: without it the folder would be removed before the file is read.
    return await readFile(path);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
