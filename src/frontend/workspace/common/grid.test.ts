/*
 * Tests the grid's layout functions with plain numbers, and the hook that loads further pages at
 * the end of a list.
 */
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { anchoredScrollTop, columnCount, HEADER_HEIGHT_PX, placeCells, rangeBetween } from './gridLayout';
import { useEndReachedLoader } from './useEndReachedLoader';

const keys = Array.from({ length: 60 }, (_, index) => `chat-${index}`);
/**
 * With one column and rows of 100 px, `chat-29` starts at 2900.
 */
const place = (order: string[], columns = 1) =>
  placeCells(
    order.map((key) => ({ key })),
    columns,
    100,
  );

test('fills as many columns as fit, and starts a new row at a header', () => {
  expect([1000, 369].map((width) => columnCount(width, 370))).toEqual([2, 1]);
  const places = placeCells(
    [{ key: 'a' }, { key: 'h', isHeader: true }, { key: 'b' }, { key: 'c' }, { key: 'd' }],
    2,
    100,
  );
  const below = 100 + HEADER_HEIGHT_PX;
  expect(places.map(({ top, column }) => [top, column])).toEqual([
    [0, 0],
    [100, 0],
    [below, 0],
    [below, 1],
    [below + 100, 0],
  ]);
  // The lower limit is exclusive: the last card starts exactly there and is left out.
  expect(rangeBetween(places, below, below + 100)).toEqual({ startIndex: 2, endIndex: 3 });
});

// At 2930 the view of 500 px shows `chat-29` to `chat-34`. Two chats above shift them all by 200,
// to 3130. When `chat-29` itself jumps to the top, its shift of -2900 is far from the usual 0, so
// the view stays with the others.
test.each([
  ['two chats come above', ['x', 'y', ...keys], 2930, 3130],
  ['a chat above goes', keys.slice(1), 2930, 2830],
  [
    'the first chat in view jumps to the top',
    ['chat-29', ...keys.filter((key) => key !== 'chat-29')],
    2930,
    2930,
  ],
  ['everything in view is gone', keys.slice(0, 20), 2930, 2930],
  ['the list is at its top', ['x', ...keys], 0, 0],
])('keeps the view in place when %s', (_case, after, scrollTop, expected) => {
  expect(anchoredScrollTop(place(keys), place(after), scrollTop, 500)).toBe(expected);
});

test('a signal at the end loads one page, waits for a running read, and does not repeat a failed one', () => {
  const loadMore = vi.fn();
  const list = { scopeKey: 'a', itemCount: 60, hasMore: true, loading: false, loadMore };
  const { result, rerender } = renderHook(useEndReachedLoader, { initialProps: list });
  result.current({ startIndex: 0, endIndex: 20 });
  rerender({ ...list, loading: true });
  result.current({ startIndex: 40, endIndex: 59 });
  expect(loadMore).not.toHaveBeenCalled();
  // The signal that came during the read takes effect now. The next read ends with still 60 items,
  // which counts as failed and is not repeated.
  rerender(list);
  rerender({ ...list, loading: true });
  rerender(list);
  expect(loadMore).toHaveBeenCalledOnce();
});
