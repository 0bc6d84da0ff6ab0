/*
 * Drives TagPicker through a rendered DOM by keys, clicks and raw events, and checks what its
 * callbacks receive and whether its list is open. openPicker renders a picker with mock callbacks
 * and opens it by a click; its values stay fixed, since the mocks don't feed changes back.
 * SearchingPicker instead swaps its options when the picker asks for a text, which covers names
 * that are not loaded yet. The remaining tests rerender with other options or use fake timers,
 * where the change or the timing is itself the subject.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { TagPicker, type TagPickerProps } from './TagPicker';
import type { TagPickerOption } from './tagOptions';

// The queries go over the whole document, so a picker left from the previous test would be found
// as well.
afterEach(cleanup);

/**
 * The id follows from the name, so two calls with the same name give equal objects and toEqual can
 * compare them by value.
 */
const option = (name: string, status = 'active'): TagPickerOption => ({
  id: name.toLowerCase(),
  name,
  status,
});
const [alpha, beta, gamma, gone] = [
  option('Alpha'),
  option('Beta'),
  option('Gamma'),
  option('Gone', 'archived'),
];

/**
 * The props are spread last and override the defaults. A test that passes its own onChange or
 * onCreate must watch that one, since the returned mock is then not connected.
 */
async function openPicker(props: Partial<TagPickerProps> = {}) {
  const user = userEvent.setup();
  const onChange = vi.fn();
  const onCreate = vi.fn();
  const escaped = vi.fn();
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a drawer that closes on Escape.
    <div onKeyDown={(event) => event.key === 'Escape' && escaped()}>
      <TagPicker
        aria-label="Company"
        noun="company"
        values={[]}
        options={[gone, gamma, beta, alpha]}
        onChange={onChange}
        onCreate={onCreate}
        {...props}
      />
    </div>,
  );
  // The search field is rendered only in the open pop-over, so the click must be awaited before
  // the combobox is looked up.
  await user.click(screen.getByRole('button', { name: 'Company' }));
  return { user, onChange, onCreate, escaped, input: screen.getByRole('combobox') };
}

/** Loads only what is searched for. */
function SearchingPicker({
  found,
  ...props
}: Pick<TagPickerProps, 'onChange' | 'onCreate'> & { found: Record<string, TagPickerOption[]> }) {
  // Starts empty and is replaced, not extended, by each search, so options from an earlier text
  // disappear.
  const [options, setOptions] = useState<TagPickerOption[]>([]);
  // A text without an entry in `found` gives an empty list, which tells the picker that the name
  // does not exist.
  const search = async (text: string) => setOptions(found[text] ?? []);
  return <TagPicker values={[]} options={options} onQueryChange={search} {...props} />;
}

const isOpen = () => screen.queryByRole('combobox') !== null;
/**
 * Gives one string per row, such as "true Beta", so that a single comparison covers order, choice
 * and text.
 */
const rows = () =>
  screen.getAllByRole('option').map((row) => `${row.getAttribute('aria-selected')} ${row.textContent}`);

describe('TagPicker', () => {
  it('opens with the focus in its search field and the options in order', async () => {
    const { input } = await openPicker({ values: [beta] });
    expect(document.activeElement).toBe(input);
    // The options were passed as Gone, Gamma, Beta, Alpha, so this order comes from the picker's
    // sorting. There is no row for creating, because the search is empty.
    expect(rows()).toEqual(['false Alpha', 'true Beta', 'false Gamma', 'false Gone · Archived']);
    expect(screen.getByText('Select or create an option')).toBeTruthy();
  });

  // Beta is chosen and the rows are Alpha, Beta, Gamma, Gone, with no mark at first. ArrowDown
  // then goes to index 0 and ArrowUp to index 3, the archived Gone, which Enter leaves alone. From
  // there ArrowDown gives (3 + 1 + 4) % 4 = 0, Alpha again. Backspace removes a value only while
  // the search is exactly empty, so a typed blank protects the choice.
  it.each([
    ['chooses nothing before anything was searched for', '{Enter}', null],
    ['chooses the first match', 'a{Enter}', [beta, alpha]],
    ['removes a chosen one', '{ArrowDown}{ArrowDown}{Enter}', []],
    ['goes round upwards and leaves an archived one alone', '{ArrowUp}{Enter}', null],
    ['comes back to the first', '{ArrowUp}{ArrowDown}{Enter}', [beta, alpha]],
    ['removes the last chosen name', '{Backspace}', []],
    ['keeps what is chosen while there are blanks to delete', ' {Backspace}', null],
  ])('by keys, %s', async (_, keys, changed) => {
    const { user, onChange } = await openPicker({ values: [beta] });
    await user.keyboard(keys);
    // Null stands for no call at all. An empty array is truthy, so the rows with [] expect one
    // call with an empty list.
    expect(onChange.mock.calls).toEqual(changed ? [[changed]] : []);
  });

  it('creates what has no match with Enter, and what has one through its own row', async () => {
    const { user, onCreate, onChange, input } = await openPicker();
    await user.keyboard('  Delta {Enter}');
    expect(onCreate.mock.calls).toEqual([['Delta']]);
    await waitFor(() => expect((input as HTMLInputElement).value).toBe(''));
    // "alph" finds Alpha but is not its exact name, so there are two rows: the mark starts on
    // Alpha, and one ArrowDown moves it to the row that creates.
    await user.keyboard('alph{ArrowDown}{Enter}');
    expect(onCreate.mock.calls).toEqual([['Delta'], ['alph']]);
    expect(onChange).not.toHaveBeenCalled();
  });

  // The pop-over prevents the default of a mouse press outside an input. Without that the press
  // would take the focus from the search field, and the keys typed next would not reach it.
  it.each(['Alpha', 'Select or create an option'])('still hears keys after a press on "%s"', async (text) => {
    const { user, onCreate } = await openPicker();
    await user.click(screen.getByText(text));
    await user.keyboard('Delta{Enter}{Escape}');
    expect(onCreate.mock.calls).toEqual([['Delta']]);
    expect(isOpen()).toBe(false);
  });

  // Enter comes before the pause in typing is over, so the picker has to remember it, search at
  // once and decide when the answer is there. "Zeta" then finds Zeta Works, which is chosen
  // instead of created; "Brandnew Ltd" finds nothing and is created.
  it('creates nothing before it is certain that the name does not exist, and empties the field', async () => {
    const found: Record<string, TagPickerOption[]> = { Zeta: [option('Zeta Works')] };
    const onChange = vi.fn();
    const onCreate = vi.fn();
    render(<SearchingPicker {...{ found, onChange, onCreate }} />);
    const user = userEvent.setup();
    await user.click(screen.getByRole('button'));
    const input = screen.getByRole<HTMLInputElement>('combobox');
    await user.keyboard('Zeta{Enter}');
    await waitFor(() => expect(onChange.mock.calls).toEqual([[found.Zeta]]));
    expect(input.value).toBe('');
    await user.keyboard('Brandnew Ltd{Enter}');
    await waitFor(() => expect(onCreate.mock.calls).toEqual([['Brandnew Ltd']]));
  });

  it('keeps its mark on an option while others are added and deleted', async () => {
    const onChange = vi.fn();
    // Renders the same component at the same place each time, so rerender changes its options but
    // keeps the typed text and the mark.
    const picker = (...names: string[]) => (
      <TagPicker
        values={[]}
        options={names.map((name) => option(name))}
        onChange={onChange}
        onCreate={vi.fn()}
      />
    );
    const { rerender } = render(picker('Cedar Books', 'Cedar Works'));
    const user = userEvent.setup();
    await user.click(screen.getByRole('button'));
    await user.keyboard('ced{ArrowDown}');
    // Cedar Works moves from index 1 to index 2. A mark kept as a position would now choose Cedar
    // Books.
    rerender(picker('Cedar Apples', 'Cedar Books', 'Cedar Works'));
    await user.keyboard('{Enter}');
    expect(onChange.mock.calls).toEqual([[[option('Cedar Works')]]]);
    await user.keyboard('ced{ArrowDown}');
    // The marked Cedar Books is gone. Enter must then do nothing, neither choose a neighbour nor
    // create "ced", so the count stays at one.
    rerender(picker('Cedar Apples', 'Cedar Works'));
    await user.keyboard('{Enter}');
    expect(onChange).toHaveBeenCalledTimes(1);
  });

  // The field is emptied before onCreate is called; the rejection puts the text back, because
  // nothing else was typed meanwhile.
  it('keeps the typed text when creating fails', async () => {
    const { user, input } = await openPicker({ onCreate: () => Promise.reject(new Error('offline')) });
    await user.keyboard('Delta{Enter}');
    expect((input as HTMLInputElement).value).toBe('Delta');
  });

  it('lets nothing more be chosen at its limit', async () => {
    const { user, onChange } = await openPicker({ values: [beta, gamma], maxValues: 2 });
    expect(screen.getByText('Select or create an option (2/2)')).toBeTruthy();
    await user.keyboard('{Enter}');
    // Alpha is not chosen and two of two values are, so its row is shown but a click on it changes
    // nothing.
    await user.click(screen.getByRole('option', { name: 'Alpha' }));
    await user.keyboard('Delta');
    expect(screen.queryByText('Create:')).toBeNull();
    expect(onChange).not.toHaveBeenCalled();
  });

  // The columns are the case, the keys typed into the editor, the answer of onRename, its expected
  // calls and the state afterwards. An undefined answer leaves the picker open, false closes it.
  it.each([
    ['a new name', 'Omega{Enter}', undefined, [[alpha, 'Omega']], { open: true, editing: false }],
    ['the same name', '{Enter}', undefined, [], { open: true, editing: false }],
    ['blanks', '  {Enter}', undefined, [], { open: true, editing: false }],
    ['a refused name', 'Omega{Enter}', false, [[alpha, 'Omega']], { open: false, editing: false }],
    ['Escape', 'Omega{Escape}', undefined, [], { open: true, editing: false }],
  ])('renames an option: %s', async (name, keys, answer, calls, state) => {
    const onRename = vi.fn(async () => answer);
    const { user, escaped } = await openPicker({ canManage: true, onRename });
    await user.click(screen.getByRole('button', { name: 'Rename Alpha' }));
    const editor = screen.getByRole<HTMLInputElement>('textbox', { name: 'Rename Alpha' });
    expect(document.activeElement).toBe(editor);
    // The editor starts with the current name, so this one case presses Enter on it unchanged
    // while the others replace it.
    if (name !== 'the same name') await user.clear(editor);
    await user.keyboard(keys);
    expect(onRename.mock.calls).toEqual(calls);
    // The answer of onRename arrives asynchronously, so the state of the picker has to be waited
    // for.
    await waitFor(() => expect(isOpen()).toBe(state.open));
    expect(screen.queryByRole('textbox', { name: 'Rename Alpha' })).toBeNull();
    // The button that opened the editor is back in its place.
    if (state.open) expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Rename Alpha' }));
    expect(escaped).not.toHaveBeenCalled();
  });

  it('closes before it deletes, and stays open to archive and restore', async () => {
    const onDelete = vi.fn(() => expect(isOpen()).toBe(true));
    const onSetArchived = vi.fn();
    const { user } = await openPicker({ canManage: true, onSetArchived });
    await user.click(screen.getByRole('button', { name: 'Restore Gone' }));
    await user.click(screen.getByRole('button', { name: 'Delete Beta' }));
    // The second argument is the wanted state: false restores Gone, true archives Beta. Without an
    // onDelete, the button named Delete archives.
    expect(onSetArchived.mock.calls).toEqual([
      [gone, false],
      [beta, true],
    ]);
    expect(isOpen()).toBe(true);
    // The first picker is still open and has buttons of the same names, so it must go before the
    // second is rendered.
    cleanup();

    const { user: other } = await openPicker({ canManage: true, onDelete });
    await other.click(screen.getByRole('button', { name: 'Delete Beta' }));
    expect(onDelete).toHaveBeenCalledWith(beta);
    expect(isOpen()).toBe(false);
  });

  it('closes for itself alone on Escape, and on a press, a scroll or a resize outside', async () => {
    const { user, escaped } = await openPicker();
    const reopen = () => fireEvent.click(screen.getByRole('button', { name: 'Company' }));
    fireEvent.scroll(screen.getByRole('listbox'));
    fireEvent.mouseDown(screen.getByRole('listbox'));
    expect(isOpen()).toBe(true);
    await user.keyboard('{Escape}');
    expect(isOpen()).toBe(false);
    expect(escaped).not.toHaveBeenCalled();
    for (const leave of [
      () => fireEvent.mouseDown(document.body),
      () => fireEvent.scroll(document),
      () => fireEvent(window, new Event('resize')),
    ]) {
      reopen();
      // The picker listens for scrolling only from the next frame on, so this event must not close
      // it.
      fireEvent.scroll(document); // was made before the press
      // The picker requested its frame while reopening, before this one, and callbacks run in the
      // order of their requests. The scroll listener is therefore in place when this resolves.
      await new Promise(requestAnimationFrame);
      expect(isOpen()).toBe(true);
      leave();
      expect(isOpen()).toBe(false);
    }
  });

  it('tells the query after a pause in typing, never after closing', async () => {
    // Must come before the render, so that the picker's timers are the fake ones from the start.
    vi.useFakeTimers();
    try {
      const onQueryChange = vi.fn();
      render(
        <TagPicker
          values={[]}
          options={[]}
          onChange={() => {}}
          onCreate={() => {}}
          onQueryChange={onQueryChange}
        />,
      );
      fireEvent.click(screen.getByRole('button'));
      const pause = (ms: number) => act(() => vi.advanceTimersByTime(ms));
      const type = (value: string) => fireEvent.change(screen.getByRole('combobox'), { target: { value } });
      // Opening alone asks for the empty text after 225 ms. " a" gets only 224 ms before " ab "
      // restarts the pause, so it is never told, and " ab " is told trimmed. Escape drops the
      // timer for "abc".
      pause(225);
      type(' a');
      pause(224);
      type(' ab ');
      pause(225);
      type('abc');
      fireEvent.keyDown(screen.getByRole('combobox'), { key: 'Escape' });
      pause(1000);
      expect(onQueryChange.mock.calls).toEqual([[''], ['ab']]);
    } finally {
      vi.useRealTimers();
    }
  });
});
