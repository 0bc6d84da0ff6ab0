import { useEffect, useEffectEvent, useMemo, useRef } from 'react';
import { type ListRange, Virtuoso } from 'react-virtuoso';
import { rowListProps } from '../focus/rows';
import { useFocusSuccession } from '../focus/useFocusSuccession';
import { Gap, isGone, useSteadyList } from '../focus/useSteadyList';
import { EmptyMessage, virtualListParts } from './listParts';
import { PickerRow } from './PickerRow';
import type { AvailableRow, ItemKey } from './pickerItems';
import type { TwoColumnPickerProps } from './TwoColumnPicker';
import styles from './TwoColumnPicker.module.css';
import type { EarlyPresses } from './useAwaitedPresses';

/** A list of at most this many rows is not virtualised. */
const MAX_PLAIN_ROWS = 25;
/** The next page is requested this far before the end of a plain list, in pixels. */
const END_DISTANCE_PX = 120;
/** Rows that a virtualised list renders ahead of a scroll. */
const OVERSCAN = 5;

type AvailableListProps<Item> = Pick<
  TwoColumnPickerProps<Item>,
  | 'getItemKey'
  | 'renderItem'
  | 'onAddItem'
  | 'availableEmptyMessage'
  | 'virtualizeAvailableItems'
  | 'hasMoreAvailableItems'
  | 'onAvailableEndReached'
  | 'onAvailableVisibleIdsChanged'
  | 'availableItemSize'
> &
  EarlyPresses & {
    rows: readonly AvailableRow<Item>[];
    isBusy: boolean;
  };

const keyOfRow = ({ key }: { key: string }) => key;

export function AvailableList<Item>({
  rows: currentRows,
  isBusy,
  awaitedKeys,
  onEarlyPress,
  getItemKey,
  renderItem,
  onAddItem,
  availableEmptyMessage = 'No items available',
  virtualizeAvailableItems = false,
  hasMoreAvailableItems = false,
  onAvailableEndReached,
  onAvailableVisibleIdsChanged,
  availableItemSize = 80,
}: AvailableListProps<Item>) {
  const column = useRef<HTMLDivElement>(null);
  useFocusSuccession(column);
  // Only these hold still: what is found may move the existing items down, since those can't be clicked.
  const candidates = useMemo(() => currentRows.filter(({ action }) => action === 'add'), [currentRows]);
  const steady = useSteadyList(candidates, column, keyOfRow, { isLive: isBusy && !onEarlyPress });
  const rows = useMemo(() => {
    const steadyKeys = new Set(steady.map(keyOfRow));
    return [...steady, ...currentRows.filter(({ key, action }) => action === 'none' && !steadyKeys.has(key))];
  }, [steady, currentRows]);
  const isVirtualized = virtualizeAvailableItems && rows.length > MAX_PLAIN_ROWS;

  // A list that does not fill its column can't be scrolled, so nothing else would request more pages.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every new page of rows may still be too short.
  useEffect(() => {
    const list = column.current;
    if (isVirtualized || !hasMoreAvailableItems || !list) return;
    if (list.scrollHeight <= list.clientHeight + 1) onAvailableEndReached?.();
  }, [isVirtualized, hasMoreAvailableItems, rows.length, onAvailableEndReached]);

  // A list that may be virtualised first grows to the length where that begins.
  useEffect(() => {
    if (virtualizeAvailableItems && !isVirtualized && hasMoreAvailableItems) onAvailableEndReached?.();
  }, [virtualizeAvailableItems, isVirtualized, hasMoreAvailableItems, onAvailableEndReached]);

  // Callers may re-render on each report, so reporting the same rows twice could cause an endless loop.
  const toldKeys = useRef<readonly ItemKey[]>([]);
  const tellVisible = (visible: readonly AvailableRow<Item>[]) => {
    if (!onAvailableVisibleIdsChanged) return;
    const keys = visible.map((row) => getItemKey(row.item));
    const told = toldKeys.current;
    if (keys.length === told.length && keys.every((key, index) => key === told[index])) return;
    toldKeys.current = keys;
    onAvailableVisibleIdsChanged(keys);
  };
  // A search or a moved item puts other rows into the same range, which the library does not report.
  const drawnRange = useRef<ListRange | null>(null);
  const tellRange = (range: ListRange) => {
    drawnRange.current = range;
    tellVisible(rows.slice(range.startIndex, range.endIndex + 1));
  };
  const tellDrawn = useEffectEvent(() => {
    if (!isVirtualized) {
      drawnRange.current = null;
      tellVisible(rows);
    } else if (drawnRange.current) tellRange(drawnRange.current);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: told whenever the rows change.
  useEffect(() => tellDrawn(), [isVirtualized, rows]);

  const drawRow = (_index: number, row: AvailableRow<Item>) => {
    const { key, item, action } = row;
    if (isGone(row)) return <Gap key={key}>{renderItem(item, 'none')}</Gap>;
    if (action === 'none')
      return (
        <div key={key} className={styles.existing}>
          {renderItem(item, 'none')}
        </div>
      );
    return (
      <PickerRow
        key={key}
        isInert={isBusy}
        isGreyed={isBusy}
        isAwaited={awaitedKeys.has(key)}
        onPress={() => onAddItem(item)}
        onEarlyPress={() => onEarlyPress?.(key)}
      >
        {renderItem(item, 'add')}
      </PickerRow>
    );
  };

  if (isVirtualized) {
    return (
      <div ref={column} className={styles.virtualList} {...rowListProps}>
        <Virtuoso
          tabIndex={-1}
          components={virtualListParts}
          data={rows}
          computeItemKey={(_, row) => row.key}
          itemContent={drawRow}
          overscan={OVERSCAN}
          increaseViewportBy={availableItemSize}
          endReached={() => onAvailableEndReached?.()}
          rangeChanged={tellRange}
        />
      </div>
    );
  }

  return (
    <div
      ref={column}
      className={styles.list}
      {...rowListProps}
      tabIndex={rows.length > 0 ? 0 : undefined}
      onScroll={({ currentTarget: list }) => {
        const distance = list.scrollHeight - list.scrollTop - list.clientHeight;
        if (hasMoreAvailableItems && distance <= END_DISTANCE_PX) onAvailableEndReached?.();
      }}
    >
      {rows.length === 0 && <EmptyMessage>{availableEmptyMessage}</EmptyMessage>}
      {rows.map((row, index) => drawRow(index, row))}
    </div>
  );
}
