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

/** Documents, pictures, sound and video whose programs run nothing that is in them. */
const harmlessExtensions = new Set(
  `.txt .log .md .csv .tsv .json .pdf .rtf .epub .djvu .doc .docx .xls .xlsx .ppt .pptx .odt .ods .odp .pages .numbers
  .key .ics .vcf .jpg .jpeg .jfif .png .gif .webp .bmp .tif .tiff .heic .heif .avif .ico .psd .mp3 .m4a .aac .ogg .oga
  .opus .wav .flac .wma .aif .aiff .amr .mid .midi .mp4 .m4v .mov .webm .mkv .avi .wmv .mpg .mpeg .3gp .flv .ogv
  .srt .vtt`.split(/\s+/),
);

/** True for every file that a double click might run: whatever is not known to be harmless. */
export function isRiskyFileType(path: string): boolean {
  return !harmlessExtensions.has(extname(path).toLowerCase());
}
