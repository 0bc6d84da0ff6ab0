/** Removes the keys of a web storage area that are in the set or begin with one of the prefixes. */
export function clearWorkspaceLocalStorage(
  area: Storage,
  exactKeys: ReadonlySet<string>,
  prefixes: readonly string[],
): void {
  // Collected first, since each removal shifts the indexes.
  const keys = Array.from({ length: area.length }, (_, index) => area.key(index));
  for (const key of keys) {
    if (key !== null && (exactKeys.has(key) || prefixes.some((prefix) => key.startsWith(prefix)))) {
      area.removeItem(key);
    }
  }
}
