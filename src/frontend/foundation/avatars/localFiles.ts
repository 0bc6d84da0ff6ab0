/** The URL under which the page loads a local file, if the main process allows it. */
export function localFileUrl(path: string): string {
  return `local-file://file?path=${encodeURIComponent(path)}`;
}

export function fileUrlToPath(fileUrl: string): string {
  const encodedPath = fileUrl.replace(/^file:\/\//, '');
  const path = decodeOrKeep(encodedPath);
  // File URLs write a Windows path as "/C:/…".
  return /^\/[a-z]:/i.test(path) ? path.slice(1) : path;
}

/** Makes a picture's source loadable: local paths and file URLs are converted, other URLs stay. */
export function toLocalFileUrl(source: string | null | undefined): string | null {
  if (!source) return null;
  if (source.startsWith('local-file://')) return source;
  if (source.startsWith('file://')) return localFileUrl(fileUrlToPath(source));
  const isAbsolutePath = /^(?:\/|[a-z]:[\\/])/i.test(source);
  return isAbsolutePath ? localFileUrl(source) : source;
}

function decodeOrKeep(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text; // a stray "%": the name was never encoded
  }
}
