import { refusals } from '../errors';

interface Page<Item> {
  items: Item[];
  pageInfo: { nextToken: { list: string; offset: number } | null };
}

/** Cuts the next page out of a list that does not change; the token says which list it belongs to. */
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
