import { Refusal, refusals } from '../errors';
import { isoTime } from '../times';
import type { DirectoryView } from './view';

/** How long the pages of a snapshot can be requested. */
export const SNAPSHOT_LIFETIME_MS = 15 * 60_000;
const DEFAULT_PAGE_SIZE = 100;
const MAX_PAGE_SIZE = 500;

export interface PageArgs {
  nextToken?: string | null;
  limit?: number | null;
}

export interface SnapshotPageArgs extends PageArgs {
  organizationId: string;
  snapshotId: string;
}

export function pageSize(limit: number | null | undefined): number {
  return Math.min(Math.max(limit ?? DEFAULT_PAGE_SIZE, 1), MAX_PAGE_SIZE);
}

/** The token is the position of the page's first item. */
export function pageOf<Item>(items: readonly Item[], { nextToken, limit }: PageArgs) {
  if (nextToken && !/^\d+$/.test(nextToken)) throw refusals.invalid('Invalid page token');
  const start = Number(nextToken ?? 0);
  const end = start + pageSize(limit);
  return { items: items.slice(start, end), nextToken: end < items.length ? String(end) : null };
}

/** Lists as they were when their snapshot began. Each can be read only by the member who began it. */
export class FrozenLists<Item> {
  private readonly lists = new Map<string, { view: DirectoryView; items: Item[]; expiresAtMs: number }>();

  constructor(private readonly clock: () => number) {}

  freeze(view: DirectoryView, items: Item[]) {
    const startedAtMs = this.clock();
    for (const [key, { expiresAtMs }] of this.lists) if (expiresAtMs <= startedAtMs) this.lists.delete(key);
    const snapshotId = `${view.directory.workspace.id}-${view.directory.newId('snapshot')}`;
    const expiresAtMs = startedAtMs + SNAPSHOT_LIFETIME_MS;
    this.lists.set(snapshotId, { view, items, expiresAtMs });
    return { snapshotId, startedAtMs, expiresAt: isoTime(expiresAtMs) };
  }

  /** A page, with the view for which the snapshot was made. */
  read(reader: DirectoryView, args: SnapshotPageArgs) {
    const list = this.lists.get(args.snapshotId);
    const isOwn = list?.view.directory === reader.directory && list.view.userId === reader.userId;
    if (!isOwn || list.expiresAtMs <= this.clock())
      throw new Refusal('CONTACT_SNAPSHOT_EXPIRED', 'SnapshotError');
    return { ...pageOf(list.items, args), view: list.view };
  }
}
