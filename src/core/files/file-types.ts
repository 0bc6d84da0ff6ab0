import { extname } from 'node:path';

const localFileMimeTypes: ReadonlyMap<string, string> = new Map(
  Object.entries({
    'video/mp4': ['.mp4', '.m4v'],
    'video/quicktime': ['.mov'],
    'video/webm': ['.webm'],
    'video/x-matroska': ['.mkv'],
    'audio/mpeg': ['.mp3'],
    'audio/mp4': ['.m4a'],
    'audio/aac': ['.aac'],
    'audio/ogg': ['.ogg', '.oga', '.opus'],
    'audio/wav': ['.wav'],
    'audio/flac': ['.flac'],
    'image/jpeg': ['.jpg', '.jpeg'],
    'image/png': ['.png'],
    'image/gif': ['.gif'],
    'image/webp': ['.webp'],
    'image/svg+xml': ['.svg'],
    'image/bmp': ['.bmp'],
    'application/gzip': ['.tgs'],
    'application/json': ['.json'],
    'application/pdf': ['.pdf'],
    'text/plain; charset=utf-8': ['.txt'],
  }).flatMap(([type, extensions]) => extensions.map((extension) => [extension, type] as const)),
);

export function mimeTypeForPath(path: string): string {
  return localFileMimeTypes.get(extname(path).toLowerCase()) ?? 'application/octet-stream';
}

const riskyExtensions = new Set(
  `.app .command .terminal .tool .sh .bash .zsh .csh .ksh .pkg .mpkg .dmg .jar .scpt .scptd .applescript
  .workflow .action .fileloc .webloc .inetloc .url .desktop .appimage .exe .bat .cmd .com .scr .pif .lnk .hta .js
  .jse .vbs .vbe .wsf .wsh .ps1 .psm1 .msi .msp .reg .cpl .msc .appref-ms .py .pl .rb .php .run .bin .deb
  .rpm`.split(/\s+/),
);

/** True for files that a double click would run: programs, scripts, installers and shortcuts. */
export function isRiskyFileType(path: string): boolean {
  return riskyExtensions.has(extname(path).toLowerCase());
}
