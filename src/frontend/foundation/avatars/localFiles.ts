/**
 * The URL under which the page loads a local file, if the main process allows it. The browser shows a picture that it
 * has for the same URL, so a file that the user may have changed needs a new `version`.
 */
export function localFileUrl(path: string, version?: string | number): string {
  const url = `local-file://file?path=${encodeURIComponent(path)}`;
  return version ? `${url}&version=${version}` : url;
}

export function fileUrlToPath(fileUrl: string): string {
  const encodedPath = fileUrl.replace(/^file:\/\//, '');
  const path = decodeOrKeep(encodedPath);
  // File URLs write a Windows path as "/C:/…".
  return /^\/[a-z]:/i.test(path) ? path.slice(1) : path;
}

/** Makes a picture's source loadable: local paths and file URLs are converted, other URLs stay. */
export function toLocalFileUrl(source: string | null | undefined, version?: string | number): string | null {
  if (!source) return null;
  if (source.startsWith('local-file://')) return source;
  if (source.startsWith('file://')) return localFileUrl(fileUrlToPath(source), version);
  const isAbsolutePath = /^(?:\/|[a-z]:[\\/])/i.test(source);
  return isAbsolutePath ? localFileUrl(source, version) : source;
}

function decodeOrKeep(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text; // a stray "%": the name was never encoded
  }
}
