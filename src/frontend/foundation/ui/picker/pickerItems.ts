export type ItemKey = string | number;

export type ItemAction = 'add' | 'remove' | 'none';

/** One row of the column of available items. */
export interface AvailableRow<Item> {
  key: string;
  item: Item;
  action: Extract<ItemAction, 'add' | 'none'>;
}

interface PickerItems<Item> {
  selected: Item[];
  /** How many of the rows can be added. */
  availableCount: number;
  /** The items that can be added, then those that the target already has. */
  rows: AvailableRow<Item>[];
}

/** Sorts the items into the two columns. One in several lists is shown once: as selected, or as existing. */
export function arrangePickerItems<Item>(
  availableItems: readonly Item[],
  selectedItems: readonly Item[],
  existingItems: readonly Item[],
  getItemKey: (item: Item) => ItemKey,
): PickerItems<Item> {
  const selected = new Map<string, Item>();
  const existing = new Map<string, Item>();
  const available = new Map<string, Item>();
  const keep = (into: Map<string, Item>, item: Item) => {
    const key = String(getItemKey(item));
    if (!into.has(key)) into.set(key, item);
  };
  for (const item of selectedItems) keep(selected, item);
  for (const item of existingItems) keep(existing, item);
  for (const item of availableItems) keep(available, item);
  for (const key of [...selected.keys(), ...existing.keys()]) available.delete(key);

  const toRows = (items: Map<string, Item>, action: AvailableRow<Item>['action']) =>
    Array.from(items, ([key, item]) => ({ key, item, action }));
  return {
    selected: [...selected.values()],
    availableCount: available.size,
    rows: [...toRows(available, 'add'), ...toRows(existing, 'none')],
  };
}
