/*
 * Drives `BasicMenu` through the DOM with pointer, keyboard and rerenders, and checks what its
 * owner is told, where the focus goes and which entries run. Menus are found by role and
 * accessible name, so the tests also depend on those. The register of the open menu and the point
 * of the last press live in modules and are shared by all tests here, so each test has to unmount
 * its menus.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { BasicMenu, type BasicMenuProps } from './BasicMenu';

// Unmounting an open menu also unregisters it; otherwise the next test would begin with a stale
// open menu.
afterEach(cleanup);

const items = [{ label: 'Open' }, { label: 'Close' }];

/**
 * The name goes to both the trigger and the menu, so the role tells them apart.
 */
function menu(name: string, props: Partial<BasicMenuProps> = {}) {
  return <BasicMenu ariaLabel={name} menuItems={items} {...props} />;
}

/**
 * Works while a menu is open too, because a menu that is not modal leaves the page accessible.
 */
const trigger = (name: string) => screen.getByRole('button', { name });
/** The library moves the focus of a closed menu one timer turn later. */
const afterClosing = () => act(() => new Promise((resolve) => setTimeout(resolve)));

describe('BasicMenu', () => {
  it('is the only open one: each way of opening closes the menu before, which tells its owner once', async () => {
    const user = userEvent.setup();
    const told = { first: vi.fn(), second: vi.fn(), owned: vi.fn() };
    const view = (owned: boolean, anchored: boolean) => (
      <>
        {menu('First', { onOpenChange: told.first })}
        {menu('Second', { onOpenChange: told.second })}
        {menu('Owned', { open: owned, onOpenChange: told.owned })}
        {anchored && menu('Anchored', { anchorPoint: { x: 10, y: 10 } })}
      </>
    );
    const { rerender } = render(view(false, false));

    await user.click(trigger('First'));
    await user.click(trigger('Second'));
    await afterClosing();
    // The press on the second trigger is not treated as an outside press by the first menu. Only
    // registering the second one closes it, hence a single `false`.
    expect(told.first.mock.calls).toEqual([[true], [false]]);
    expect(told.second.mock.calls).toEqual([[true]]);
    // The closing menu must not return the focus while another is open, or the second would lose
    // it and close.
    expect(document.activeElement).toBe(screen.getByRole('menu', { name: 'Second' }));

    rerender(view(true, false));
    await afterClosing();
    expect(told.second.mock.calls).toEqual([[true], [false]]);
    // The owner opened this menu itself, so registering it tells only the menu that it replaces.
    expect(told.owned).not.toHaveBeenCalled();

    rerender(view(true, true));
    // An anchored menu starts open and registers on mounting, which asks the controlled one to
    // close.
    expect(told.owned.mock.calls).toEqual([[false]]);
    screen.getByRole('menu', { name: 'Anchored' });
    // The menu is controlled, so it stays open until its owner closes it.
    expect(screen.getAllByRole('menu')).toHaveLength(2);
    rerender(view(false, true));
    expect(screen.getAllByRole('menu')).toHaveLength(1);
  });

  it('closes with its trigger, and tells it once', async () => {
    const user = userEvent.setup();
    const onOpenChange = vi.fn();
    render(menu('First', { onOpenChange }));
    await user.click(trigger('First'));
    await user.click(trigger('First'));
    expect(onOpenChange.mock.calls).toEqual([[true], [false]]);
    expect(screen.queryByRole('menu')).toBeNull();
  });

  it('lets the button that has opened it be released on an entry only after a drag to it', async () => {
    const onClick = vi.fn();
    render(menu('Row actions', { menuItems: [{ label: 'Remove', onClick }] }));
    fireEvent.pointerDown(trigger('Row actions'), { button: 0, clientX: 100, clientY: 100 });
    const entry = await screen.findByRole('menuitem', { name: 'Remove' });
    // The slip from (100, 100) is 4 by 6 px, about 7.2 in all and within the limit of 10, so the
    // release never reaches the entry. The next one is 4 by 30 px away, about 30.3, and counts as
    // a drag.
    fireEvent.pointerUp(entry, { clientX: 104, clientY: 106 });
    expect(onClick).not.toHaveBeenCalled();
    fireEvent.pointerUp(entry, { clientX: 104, clientY: 130 });
    expect(onClick).toHaveBeenCalledOnce();
  });

  it('keeps presses and keys from the row that holds it', async () => {
    const user = userEvent.setup();
    const onRow = vi.fn();
    const onClick = vi.fn();
    render(
      // biome-ignore lint/a11y/noStaticElementInteractions: stands for a pressable row.
      <div onClick={onRow} onKeyDown={onRow}>
        {menu('Row actions', { menuItems: [{ label: 'Remove', onClick }] })}
      </div>,
    );
    // React events bubble from a portal to the React parent, so the row would hear these clicks
    // and keys although the menu is elsewhere in the DOM.
    await user.click(trigger('Row actions'));
    await user.click(screen.getByRole('menuitem', { name: 'Remove' }));
    trigger('Row actions').focus();
    await user.keyboard('{Enter}');
    await user.keyboard('{ArrowDown}{Enter}');
    expect(onClick).toHaveBeenCalledTimes(2);
    expect(onRow).not.toHaveBeenCalled();
  });

  it('draws its items as they are described', async () => {
    const user = userEvent.setup();
    const chosen = vi.fn();
    // `rest` comes last, so it can replace the default `onClick`.
    const entry = (label: string, rest = {}) => ({ label, onClick: () => chosen(label), ...rest });
    render(
      menu('More', {
        menuItems: [
          entry('Plain', { children: [] }),
          entry('Clear', { description: 'For everyone', separatorBefore: true }),
          entry('Twin'),
          { label: 'Twin', onClick: () => chosen('second twin') },
          entry('Off', { disabled: true }),
          entry('Sub off', { disabled: true, children: [{ label: 'Hidden' }] }),
          entry('Sub', { children: [entry('Inner')] }),
        ],
      }),
    );
    // Choosing an entry closes the menu, so it is opened again when needed; `index` picks between
    // entries of the same name.
    const choose = async (name: string, index = 0) => {
      if (screen.queryAllByRole('menu').length === 0) await user.click(trigger('More'));
      await user.click(screen.getAllByRole('menuitem', { name })[index]!);
    };

    await user.click(trigger('More'));
    // The name is the label alone; the description would be part of it without the `aria-label`.
    expect(screen.getByRole('menuitem', { name: 'Clear' }).title).toBe('For everyone');
    expect(screen.getAllByRole('separator')).toHaveLength(1);

    await choose('Plain');
    await choose('Twin', 1);
    // user-event may refuse to click a disabled entry, so a rejection is accepted; the list of
    // calls below is what counts.
    await choose('Off').catch(() => {});
    await choose('Sub off').catch(() => {});
    expect(screen.queryByRole('menuitem', { name: 'Hidden' })).toBeNull();
    // Relies on the menu still being open, since disabled entries do not close it.
    screen.getByRole('menuitem', { name: 'Sub' }).focus();
    await user.keyboard('{ArrowRight}');
    await waitFor(() => screen.getByRole('menuitem', { name: 'Inner' }));
    await user.keyboard('{Enter}');
    expect(chosen.mock.calls.flat()).toEqual(['Plain', 'second twin', 'Inner']);
    expect(screen.queryByRole('menu')).toBeNull();
  });

  it('keeps its entries in place while it is open', async () => {
    const user = userEvent.setup();
    const chosen = vi.fn();
    // Label and action together form the key: `Friends:add` and `Friends:remove` are different
    // entries under one label.
    const entry = (label: string, action = label) => ({ label, action, onClick: () => chosen(action) });
    const { rerender } = render(
      menu('More', { menuItems: [entry('Roles'), entry('Friends', 'add'), entry('Leave')] }),
    );
    await user.click(trigger('More'));
    const labels = () => screen.getAllByRole('menuitem').map(({ textContent }) => textContent);
    const later = [entry('New'), entry('Friends', 'remove'), entry('Leave')];
    rerender(menu('More', { menuItems: later }));
    // A new array with the same entries must change nothing: those already gone stay disabled and
    // none is added twice.
    rerender(menu('More', { menuItems: [...later] }));
    expect(labels()).toEqual(['Roles', 'Friends', 'Leave', 'New', 'Friends']);
    const [roles, friends] = screen.getAllByRole('menuitem');
    await user.click(roles!).catch(() => {});
    await user.click(friends!).catch(() => {});
    expect(chosen).not.toHaveBeenCalled();
    await user.click(screen.getByRole('menuitem', { name: 'Leave' }));
    expect(chosen.mock.calls).toEqual([['Leave']]);

    // Opening mounts the entries afresh, so the order starts again from the current items.
    await user.click(trigger('More'));
    expect(labels()).toEqual(['New', 'Friends', 'Leave']);
  });

  it('leads typed text on to the field where the user was writing, and closes', async () => {
    const user = userEvent.setup();
    const onClick = vi.fn();
    render(
      <>
        <input />
        {menu('More', { menuItems: [{ label: 'Delete', onClick }] })}
      </>,
    );
    const field = screen.getByRole<HTMLInputElement>('textbox');
    await user.type(field, 'I do');
    // As in a conversation, where a press on a button leaves the focus in the field.
    fireEvent.pointerDown(trigger('More'), { button: 0, ctrlKey: false });
    await screen.findByRole('menu');
    // The leading space is the delicate key: it counts as text here because the focus is on the
    // menu itself, not on an entry that the keyboard has reached.
    await user.keyboard(' not know.');
    expect(field.value).toBe('I do not know.');
    expect(screen.queryByRole('menu')).toBeNull();
    expect(onClick).not.toHaveBeenCalled();
  });

  it('lets no typed text press an entry', async () => {
    const user = userEvent.setup();
    const onClick = vi.fn();
    render(menu('More', { menuItems: [{ label: 'Reply' }, { label: 'Delete', onClick }] }));
    await user.click(trigger('More'));
    // `End` first moves to Delete, so any key let through would run it. The letters mark the menu
    // as typed over, after which Enter and Space are swallowed.
    await user.keyboard('{End}Dinner at six?{Enter} ');
    expect(onClick).not.toHaveBeenCalled();
    // A navigation key such as `End` clears that mark, so Enter presses the entry again.
    await user.keyboard('{End}{Enter}');
    expect(onClick).toHaveBeenCalledOnce();
  });
});
