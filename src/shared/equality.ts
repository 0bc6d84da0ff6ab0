/**
 * Comparisons that let unchanged values keep their identity, so that components showing them are not rendered
 * again.
 */

/** True for the same value, or when both are present and identical in the named fields. */
export function sameFields<Value extends object>(
  a: Value | null | undefined,
  b: Value | null | undefined,
  fields: readonly (keyof Value)[],
): boolean {
  return a === b || (!!a && !!b && fields.every((field) => a[field] === b[field]));
}

export function sameItems<Item>(
  a: readonly Item[],
  b: readonly Item[],
  same: (a: Item, b: Item) => boolean = Object.is,
): boolean {
  return a.length === b.length && a.every((item, index) => same(item, b[index]!));
}

/** The same keys with identical values. */
export function sameEntries<Value>(a: Record<string, Value>, b: Record<string, Value>): boolean {
  const keys = Object.keys(a);
  return keys.length === Object.keys(b).length && keys.every((key) => key in b && a[key] === b[key]);
}

/** Compares the JSON texts; values that have none are equal only to themselves. */
export function sameJson(a: unknown, b: unknown): boolean {
  try {
    return a === b || JSON.stringify(a) === JSON.stringify(b);
  } catch {
    return false; // circular, or holding a big integer
  }
}
