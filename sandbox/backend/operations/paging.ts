import { refusals } from '../errors';

interface Page<Item> {
  items: Item[];
  pageInfo: { nextToken: { list: string; offset: number } | null };
}

/** Returns the next page of a list that does not change; the token contains the list's id. */
export function readPage<Item>(
  items: readonly Item[],
  list: string,
  token: unknown,
  size: number,
): Page<Item> {
  const offset = offsetFrom(token, list);
  const end = offset + size;
  return {
    items: items.slice(offset, end),
    pageInfo: { nextToken: end < items.length ? { list, offset: end } : null },
  };
}

function offsetFrom(token: unknown, list: string): number {
  if (token === null || token === undefined) return 0;
  const { list: tokenList, offset } = token as { list?: unknown; offset?: unknown };
  if (tokenList !== list || typeof offset !== 'number') throw refusals.invalid('Invalid page token');
  return offset;
}
