import { open } from 'node:fs/promises';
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

/** Programs, scripts, installers, shortcuts and disk images, by the system that runs them. */
const riskyExtensions = new Set(
  `.sh .bash .zsh .csh .ksh .tcsh .fish .py .pyw .pyc .pyo .pyz .pyzw .pl .rb .rbw .php .jar .jnlp .run .bin .crx .xpi
  .vsix .air .iso .img

  .exe .com .scr .pif .cpl .msc .bat .cmd .lnk .url .hta .chm .hlp .js .jse .vb .vbs .vbe .ws .wsc .wsf .wsh .sct .scf
  .shb .shs .ps1 .ps1xml .ps2 .ps2xml .psc1 .psc2 .psd1 .psm1 .pssc .cdxml .ahk .au3 .reg .inf .ins .isp .job .gadget
  .msi .msp .mst .msu .msix .msixbundle .appx .appxbundle .appinstaller .application .appref-ms .xbap .xll .wll .diagcab
  .library-ms .search-ms .searchconnector-ms .settingcontent-ms .theme .themepack .deskthemepack .vhd .vhdx

  .app .command .terminal .tool .pkg .mpkg .xip .dmg .cdr .smi .toast .sparseimage .sparsebundle .scpt .scptd
  .applescript .osax .workflow .action .shortcut .fileloc .webloc .inetloc .prefpane .saver .qlgenerator .mdimporter
  .kext .bundle .plugin .wdgt .mobileconfig

  .desktop .kdelnk .appimage .elf .out .deb .rpm .apk .snap .flatpak .flatpakref .flatpakrepo`.split(/\s+/),
);

/** Whether opening a file of this name might run it; one without a type can be anything. */
export function isRiskyFileType(path: string): boolean {
  const extension = extname(path.replace(/[. ]+$/, '')); // Windows ignores these at the end of a name
  return !extension || riskyExtensions.has(extension.toLowerCase());
}

const HEAD_BYTES = 64;

/** How programs of Linux and macOS, scripts and packages begin. */
const programHeads = [
  '\x7fELF',
  '#!',
  '\xfe\xed\xfa\xce',
  '\xfe\xed\xfa\xcf',
  '\xce\xfa\xed\xfe',
  '\xcf\xfa\xed\xfe',
  '\xca\xfe\xba\xbe',
  '!<arch>',
  '\xed\xab\xee\xdb',
];

/** Recordings of phones begin like a script (RFC 4867). The line must end there, or it could name a program to run. */
const recordingHead = /^#!AMR(-WB)?(_MC1\.0)?\n/;

/** Whether the file begins like a program. Linux goes by that, whatever the name says. */
export async function beginsLikeProgram(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0);
    const head = buffer.toString('latin1', 0, bytesRead);
    const isWindowsProgram = head.startsWith('MZ') && head.includes('\0'); // not a text that begins with these letters
    if (recordingHead.test(head)) return false;
    return isWindowsProgram || programHeads.some((start) => head.startsWith(start));
  } finally {
    await file.close();
  }
}
