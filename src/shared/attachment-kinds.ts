/** How a file is sent to Telegram. */
export type AttachmentKind = 'photo' | 'video' | 'animation' | 'audio' | 'document';

const extensionsByKind: ReadonlyArray<readonly [AttachmentKind, readonly string[]]> = [
  ['photo', ['jpg', 'jpeg', 'png', 'webp']],
  ['video', ['m4v', 'mov', 'mp4', 'webm']],
  ['animation', ['gif']],
  ['audio', ['mp3', 'm4a', 'aac', 'ogg', 'opus', 'wav', 'flac']],
];

/** The last part of a path of any system. */
export function fileNameOf(path: string): string {
  return path.split(/[\\/]/).at(-1)!;
}

/**
 * A file's name without characters that turn the direction of text or control it: with one, `invoice_exe.pdf` may be a
 * program.
 */
export function plainFileName(name: string | null | undefined): string {
  return name?.replace(/[\p{Cc}\p{Bidi_Control}\u2028\u2029]/gu, '') ?? '';
}

/** Chosen by the file's extension; a file with an unknown one is sent as a document. */
export function fileKindFromPath(path: string): AttachmentKind {
  const extension = fileNameOf(path).split('.').at(-1)!.toLowerCase();
  return extensionsByKind.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'document';
}
