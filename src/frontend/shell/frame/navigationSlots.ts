/** The positions of the navigation rail's entries, and which of them is active. */
import type { ReactNode } from 'react';
import { paths } from '../../foundation/routes';

// The rail's dimensions; keep them in line with its style sheet.
const TOP_SPACE_PX = 4;
const GAP_PX = 6;
const SLOT_HEIGHTS_PX = { item: 48, separator: 1 };

export interface NavigationItem {
  key: string;
  /** The tooltip and the accessible name. */
  title: string;
  /** The route that the entry links to; the entry is active on this route. */
  path?: string;
  /** Shown instead of the icon. */
  label?: string;
  icon?: ReactNode;
  /** Shown instead of the label and the icon. */
  avatarNode?: ReactNode;
  badge?: number;
  warningBadge?: boolean;
  /** For the bottom entries, which have no indicator. */
  isActive?: boolean;
  onClick(): void;
}

export type NavigationSlot = { type: 'item'; itemIndex: number } | { type: 'separator'; key: string };

/** The top entries in order, with a separator after the first. */
export function buildTopSlots(itemCount: number): NavigationSlot[] {
  const slots = Array.from(
    { length: itemCount },
    (_, itemIndex): NavigationSlot => ({ type: 'item', itemIndex }),
  );
  if (itemCount > 1) slots.splice(1, 0, { type: 'separator', key: 'top-divider' });
  return slots;
}

/** The index of the entry whose path the route starts with, or -1. "/" must match exactly. */
export function findActiveIndex(items: readonly NavigationItem[], route: string): number {
  return items.findIndex(({ path }) =>
    path === paths.chats ? route === path : path && route.startsWith(path),
  );
}

/** The distance of the active entry from the rail's top, in pixels; null without one. */
export function indicatorOffsetOf(slots: readonly NavigationSlot[], activeIndex: number): number | null {
  const position = slots.findIndex((slot) => slot.type === 'item' && slot.itemIndex === activeIndex);
  if (position < 0) return null;
  return slots
    .slice(0, position)
    .reduce((offset, { type }) => offset + SLOT_HEIGHTS_PX[type] + GAP_PX, TOP_SPACE_PX);
}
