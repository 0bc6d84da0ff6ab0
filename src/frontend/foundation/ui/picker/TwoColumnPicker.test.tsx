/*
 * Checks first how the three item lists are arranged into columns, as a plain function, and then
 * the rendered picker. `renderItem` writes the action and the id as text, so a query such as "add
 * 1" finds a row and also tells what a click on it does. The picker doesn't change its own lists:
 * a test plays the caller, recording the callbacks and rendering again with new lists to show
 * their effect.
 */
import { cleanup, render, screen, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { VirtuosoMockContext } from 'react-virtuoso';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { arrangePickerItems } from './pickerItems';
import { TwoColumnPicker, type TwoColumnPickerProps } from './TwoColumnPicker';

afterEach(cleanup);

type Item = { id: number | string };
const items = (...ids: (number | string)[]): Item[] => ids.map((id) => ({ id }));
const getItemKey = (item: Item) => item.id;

describe('arrangePickerItems', () => {
  // The third case in full: '5' repeats the key of 5 and is dropped, and 6 has the same key as the
  // selected '6', so "add 5" is all that remains on the left.
  it.each([
    ['keeps a selected item on the right only', [1, 2], [2], [], 'add 1', '2'],
    ['lists an existing item once, after the others', [1, 2, 3], [], [1], 'add 2, add 3, none 1', ''],
    ['takes a number and its text as one key', [5, '5', 6], ['6'], [], 'add 5', '6'],
    ['drops repeated keys everywhere', [1, 1], [2, 2], [3, 3], 'add 1, none 3', '2'],
  ])('%s', (_, available, chosen, existing, rows, selected) => {
    const arranged = arrangePickerItems(
      items(...available),
      items(...chosen),
      items(...existing),
      getItemKey,
    );
    // Joined into one text, so that the order of the rows is compared too.
    expect(arranged.rows.map(({ action, key }) => `${action} ${key}`).join(', ')).toBe(rows);
    expect(arranged.selected.map(getItemKey).join(', ')).toBe(selected);
    // Existing rows don't count: "add 2, add 3, none 1" has three rows but a count of 2.
    expect(arranged.availableCount).toBe(arranged.rows.filter(({ action }) => action === 'add').length);
  });
});

/**
 * By default 1 and 2 are available, 8 is selected and 9 exists already. The props are spread last,
 * so they replace these values.
 */
function picker(props: Partial<TwoColumnPickerProps<Item>> = {}) {
  return (
    <TwoColumnPicker
      availableItems={items(1, 2)}
      selectedItems={items(8)}
      existingItems={items(9)}
      getItemKey={getItemKey}
      getItemName={(item) => `Item ${item.id}`}
      renderItem={(item, action) => `${action} ${item.id}`}
      searchQuery=""
      onSearchChange={() => {}}
      onAddItem={() => {}}
      onRemoveItem={() => {}}
      onSubmit={() => {}}
      submitButtonLabel="Save"
      {...props}
    />
  );
}

/**
 * Gives null for a missing button instead of throwing, so that tests can also check that one is
 * absent.
 */
const button = (name: string) => screen.queryByRole<HTMLButtonElement>('button', { name });

describe('TwoColumnPicker', () => {
  it('moves an item with one press and leaves what the target has alone', async () => {
    const user = userEvent.setup();
    const told = vi.fn();
    render(
      picker({ onAddItem: (item) => told('add', item.id), onRemoveItem: (item) => told('remove', item.id) }),
    );
    await user.click(screen.getByText('add 1'));
    await user.click(screen.getByText('remove 8'));
    await user.click(screen.getByText('none 9'));
    // The rows are no tab stops of their own, so the test focuses one directly. The element found
    // by its text is the row itself, since `renderItem` returns plain text.
    screen.getByText('add 2').focus();
    await user.keyboard('{Enter}');
    // Four presses but three calls: the one on the existing item 9 leaves no trace.
    expect(told.mock.calls).toEqual([
      ['add', 1],
      ['remove', 8],
      ['add', 2],
    ]);
  });

  // The mock context supplies the heights, because the test DOM has no layout. With 100 candidates
  // the list is above the 25 rows up to which it is drawn in full, so it is virtualised.
  it('keeps the focus in a long list, and tells which rows have come on screen', async () => {
    const user = userEvent.setup();
    const onAvailableVisibleIdsChanged = vi.fn();
    const list = (selectedItems: Item[]) => (
      <VirtuosoMockContext value={{ viewportHeight: 300, itemHeight: 50 }}>
        {picker({
          availableItems: items(...Array.from({ length: 100 }, (_, index) => index + 100)),
          selectedItems,
          virtualizeAvailableItems: true,
          onAvailableVisibleIdsChanged,
        })}
      </VirtuosoMockContext>
    );
    const { rerender } = render(list([]));
    screen.getByText('add 101').focus();
    await user.keyboard(' ');
    rerender(list(items(101)));
    await expect.poll(() => document.activeElement).toBe(screen.getByText('add 102'));
    // Moving 101 away puts another row into the same index range, so the last report matches the
    // screen only if the list reports again after its rows change.
    expect(onAvailableVisibleIdsChanged.mock.lastCall?.[0].map((key: number) => `add ${key}`)).toEqual(
      screen.getAllByText(/^add/).map((row) => row.textContent),
    );
  });

  // The following row comes first: with 2 gone from 1, 2, 3 the focus goes to 3. Once 3 is gone as
  // well, just the existing item 9 follows, which can't be pressed, so the focus goes back to 1.
  it('hands the focus to the row that takes the place of the moved one', async () => {
    const user = userEvent.setup();
    const { rerender } = render(picker({ availableItems: items(1, 2, 3) }));
    screen.getByText('add 2').focus();
    await user.keyboard(' ');
    rerender(picker({ availableItems: items(1, 3) }));
    await expect.poll(() => document.activeElement?.textContent).toBe('add 3');
    await user.keyboard(' ');
    rerender(picker({ availableItems: items(1) }));
    await expect.poll(() => document.activeElement?.textContent).toBe('add 1');
  });

  it('goes on with the search once the only match is chosen, and says who it was', async () => {
    const found = { availableItems: items(1), searchQuery: 'one', availableEmptyMessage: 'Nobody found' };
    const { rerender } = render(picker({ ...found, selectedItems: [] }));
    screen.getByText('add 1').focus();
    await userEvent.keyboard('{Enter}');
    // The count of candidates falls to 0 here, which sends the lost focus to the search, although
    // the existing item 9 is still listed.
    rerender(picker({ ...found, selectedItems: items(1) }));
    const field = screen.getByPlaceholderText<HTMLInputElement>('Search');
    expect(document.activeElement).toBe(field);
    // The old search text is selected, so typing the next name replaces it.
    expect(field.value.slice(field.selectionStart!, field.selectionEnd!)).toBe('one');
    // The query throws if nothing matches, so it is a check in itself.
    screen.getByText('Item 1 selected');
  });

  // The last two cases differ only in `hasMoreAvailableItems`: with nothing listed, "Add All" is
  // disabled unless further pages may still bring items. An empty selection blocks Save but not
  // Back.
  it.each([
    ['is frozen', { isSelectionDisabled: true }, { add: true, remove: true, back: true, save: true }],
    ['adds all', { isAddingAll: true }, { add: true, remove: true, back: true, save: true }],
    ['has nothing selected', { selectedItems: [] }, { add: false, remove: true, back: false, save: true }],
    [
      'may submit nothing',
      { selectedItems: [], allowEmptySubmit: true },
      { add: false, remove: true, back: false, save: false },
    ],
    ['has nothing available', { availableItems: [] }, { add: true, remove: false, back: false, save: false }],
    [
      'can load more',
      { availableItems: [], hasMoreAvailableItems: true },
      { add: false, remove: false, back: false, save: false },
    ],
  ])('disables its buttons while it %s', async (_, props, disabled) => {
    const user = userEvent.setup();
    const told = vi.fn();
    // One mock stands behind all the callbacks, so a single check shows that none of them ran.
    const all = { onAddAll: told, onRemoveAll: told, onBack: told, onSubmit: told, onAddItem: told };
    render(picker({ ...all, ...props }));
    const isDisabled = (name: string) => button(name)!.disabled;
    expect({
      add: isDisabled('isAddingAll' in props ? 'Adding…' : 'Add All'),
      remove: isDisabled('Remove All'),
      back: isDisabled('Back'),
      save: isDisabled('Save'),
    }).toEqual(disabled);
    // Back is disabled just while the picker is busy, which makes it the sign that the rows must
    // be inert too. They are marked by `aria-disabled` and still receive the click, so the handler
    // has to ignore it.
    if (disabled.back) {
      const row = screen.getByText('add 1');
      expect(row.getAttribute('aria-disabled')).toBe('true');
      await user.click(row);
      expect(told).not.toHaveBeenCalled();
    }
  });

  it('shows what is found at once, though the pointer is in the list and existing items move down', async () => {
    const { rerender } = render(picker());
    await userEvent.hover(screen.getByText('add 1'));
    rerender(picker({ availableItems: items(1, 2, 3) }));
    // Item 9 moves from third to fourth place at once; only rows that can be clicked are held
    // still under the pointer.
    expect(screen.getAllByText(/^(add|none)/).map((row) => row.textContent)).toEqual([
      'add 1',
      'add 2',
      'add 3',
      'none 9',
    ]);
  });

  it('carries out the clicks of a search when it has ended, but not for rows that have gone', async () => {
    const user = userEvent.setup();
    const told = vi.fn();
    const list = (isSearching: boolean, ...available: number[]) =>
      picker({
        availableItems: items(...available),
        isSearching,
        searchQuery: 'a',
        onAddItem: (item) => told('add', item.id),
        onRemoveItem: (item) => told('remove', item.id),
      });
    const { rerender } = render(list(true, 1, 2, 3));
    const row = (text: string) => screen.getByText(text);
    await user.click(row('add 3'));
    // Two clicks on one row make one request: the row is still awaited afterwards, and its item is
    // added once.
    await user.dblClick(row('add 1'));
    row('add 2').focus();
    await user.keyboard('{Enter}');
    await user.click(row('remove 8'));
    expect(['add 3', 'add 1', 'add 2', 'remove 8'].map((text) => row(text).ariaBusy)).toEqual(
      Array(4).fill('true'),
    );
    expect(row('add 1').ariaDisabled).toBe('true');
    expect(told).not.toHaveBeenCalled();

    // The presses are carried out in the order they were made, 3, 1, 8, not in that of the new
    // list. Item 2 was pressed as well but is no longer found, so its press is dropped.
    rerender(list(false, 4, 3, 1));
    expect(told.mock.calls).toEqual([
      ['add', 3],
      ['add', 1],
      ['remove', 8],
    ]);
    rerender(list(true, 4, 3, 1));
    await user.click(row('add 4'));
    // A new search text forgets the waiting presses, so the end of this search adds nothing and
    // the count stays at 3.
    await user.type(screen.getByPlaceholderText('Search'), 'b');
    expect(row('add 4').ariaBusy).toBeNull();
    rerender(list(false, 4, 3, 1));
    expect(told).toHaveBeenCalledTimes(3);
  });

  it('goes on with the search once everything is removed', async () => {
    const onRemoveAll = vi.fn();
    render(picker({ onRemoveAll }));
    button('Remove All')!.focus();
    await userEvent.keyboard('{Enter}');
    expect(onRemoveAll).toHaveBeenCalledOnce();
    // The selection is never rendered empty here, so the focus comes from the button's own click
    // handler, not from the reaction to an empty column.
    expect(document.activeElement).toBe(screen.getByPlaceholderText('Search'));
  });

  it('offers to add all only while something is searched for, when told so', () => {
    const props = { onAddAll: () => {}, addAllRequiresSearch: true };
    const { rerender } = render(picker({ ...props, searchQuery: '  ' }));
    expect(button('Add All')).toBeNull();
    rerender(picker({ ...props, searchQuery: 'a' }));
    expect(button('Add All')).not.toBeNull();
    expect(button('Remove All')).toBeNull();
    expect(button('Back')).toBeNull();
  });

  it('names its step, its counts and the result that replaces the list', async () => {
    const user = userEvent.setup();
    const onAction = vi.fn();
    render(
      picker({
        stepInfo: { current: 2, total: 2, suffix: '(optional)' },
        availableCountIncomplete: true,
        successState: { show: true, title: 'Done', actionLabel: 'Add more', onAction },
      }),
    );
    expect(screen.getByText('Step 2 of 2 (optional)')).toBeTruthy();
    // The plus sign is an element of its own, so the whole count is read from its parent. The 2
    // stands for items 1 and 2, without the existing one.
    expect(screen.getByTitle('More matching items may be available').parentElement?.textContent).toBe('2+');
    expect(screen.queryByText('add 1')).toBeNull();
    await user.click(button('Add more')!);
    expect(onAction).toHaveBeenCalledOnce();
  });

  it('asks for further pages until it is long enough to draw only what is on screen', () => {
    const onAvailableEndReached = vi.fn();
    const onAvailableVisibleIdsChanged = vi.fn();
    const list = (length: number) => (
      <VirtuosoMockContext value={{ viewportHeight: 300, itemHeight: 50 }}>
        {picker({
          availableItems: items(...Array.from({ length }, (_, index) => index + 100)),
          existingItems: [],
          virtualizeAvailableItems: true,
          hasMoreAvailableItems: true,
          onAvailableEndReached,
          onAvailableVisibleIdsChanged,
        })}
      </VirtuosoMockContext>
    );
    const drawn = (container: HTMLElement) => within(container).getAllByText(/^add/).length;

    const { container, rerender } = render(list(20));
    // How often is left open, because two effects of the list may ask for a page after the same
    // render.
    expect(onAvailableEndReached).toHaveBeenCalled();
    // 20 rows are within the limit of 25, so all are drawn although virtualising is allowed.
    expect(drawn(container)).toBe(20);
    expect(onAvailableVisibleIdsChanged.mock.lastCall?.[0]).toHaveLength(20);

    rerender(list(400));
    // The viewport fits 300 / 50 = 6 rows, and some more are drawn around it; the bound only has
    // to tell this from drawing all 400.
    expect(drawn(container)).toBeLessThan(30);
    expect(onAvailableVisibleIdsChanged.mock.lastCall?.[0]).toHaveLength(drawn(container));
  });
});
