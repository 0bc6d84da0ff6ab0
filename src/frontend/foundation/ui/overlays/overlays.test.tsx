/*
 * Drives the overlays by keyboard and pointer, and checks which layer closes and which element has
 * the focus afterwards. The small components below hold the open state, so that a layer can really
 * go; where a test passes a fixed `isOpen` instead, a close shows only as a call of `onClose`.
 * Since a closed layer moves the focus late, a test that closes one lets a timer turn pass, by
 * `afterClosing` or `press`, before it looks at the focus.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { type ReactNode, useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { BasicMenu, Button, ContextMenu, Dialog, Drawer, Popover, SearchBar, Snackbar } from '..';

afterEach(cleanup);

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
/** The library moves the focus of a closed layer one timer turn later. */
const afterClosing = () => act(() => new Promise((resolve) => setTimeout(resolve)));

/**
 * Keys go to whatever has the focus, so it must be in place before the call.
 */
async function press(keys: string) {
  await userEvent.keyboard(keys);
  await afterClosing();
}

/** A dialog that manages its own state, with its trigger. */
function Opening({ children }: { children: (open: () => void) => ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      {children(() => setOpen(true))}
      <Dialog isOpen={isOpen} title="Question" onClose={() => setOpen(false)} />
    </>
  );
}

it('stands above the layer around it, also when both open at once', async () => {
  const [closeOuter, closeInner] = [vi.fn(), vi.fn()];
  render(
    <Drawer isOpen title="Outer" onClose={closeOuter}>
      <Dialog isOpen title="Inner" onClose={closeInner} />
    </Drawer>,
  );
  const inner = screen.getByRole('dialog', { name: 'Inner' });
  // The open inner dialog hides the outer one from the accessibility tree, so the query needs
  // `hidden` to find it.
  const outer = screen.getByRole('dialog', { name: 'Outer', hidden: true });
  // The mask must be 4 alone: an inner dialog nested in the outer one's element would give 20,
  // since "contained by" (16) is added to "following" (4).
  expect(outer.compareDocumentPosition(inner)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  expect(inner.contains(document.activeElement)).toBe(true);
  await press('{Escape}');
  expect([closeOuter.mock.calls.length, closeInner.mock.calls.length]).toEqual([0, 1]);
});

it('stays open when a press beside it closes a menu or pop-over', async () => {
  // The library refuses to click where `pointer-events` is `none`, a style that an open layer may
  // put on the page; without the check the press gets to the backdrop.
  const user = userEvent.setup({ pointerEventsCheck: 0 });
  const onClose = vi.fn();
  render(
    <Dialog isOpen title="Form" onClose={onClose}>
      <BasicMenu ariaLabel="More" menuItems={[{ label: 'Clear' }]} />
      <Popover label="Icons" trigger={<Button>Icon</Button>} />
    </Dialog>,
  );
  const backdrop = screen.getByRole('dialog', { name: 'Form' }).previousElementSibling!;
  for (const [opener, role] of [
    ['More', 'menu'],
    ['Icon', 'dialog'],
  ] as const) {
    await user.click(button(opener));
    const popUp = screen.getByRole(role, { name: role === 'menu' ? 'More' : 'Icons' });
    await user.click(backdrop);
    await afterClosing();
    // `popUp` was looked up while it was open, so a detached node proves that it went.
    expect([popUp.isConnected, onClose.mock.calls.length]).toEqual([false, 0]);
  }
  // With no pop-over left the same press does close, so the zeros above don't come from a backdrop
  // that ignores presses.
  await user.click(backdrop);
  await afterClosing();
  expect(onClose).toHaveBeenCalledOnce();
});

it('leads the keyboard through the notices beside it, and has it back when one goes', async () => {
  const onClick = vi.fn();
  render(
    <>
      <Dialog isOpen title="Form" onSubmit={() => {}} onClose={() => {}} />
      <Undoable onClick={onClick} />
    </>,
  );
  // The round ends on Cancel, so the two steps back below enter the notice from its far end.
  for (const name of ['Save', 'Close', 'Undo', 'Dismiss notification', 'Cancel']) {
    await userEvent.tab();
    expect(document.activeElement).toBe(button(name));
  }
  for (const name of ['Dismiss notification', 'Undo']) {
    await userEvent.tab({ shift: true });
    expect(document.activeElement).toBe(button(name));
  }
  await press('{Enter}');
  expect(onClick).toHaveBeenCalledOnce();
  // Cancel had the focus last before it went back into the notice, so Cancel gets it, not Close,
  // which comes before the notice in the tab order.
  expect(document.activeElement).toBe(button('Cancel'));
});

function Undoable({ onClick }: { onClick: () => void }) {
  const [isOpen, setOpen] = useState(true);
  return (
    <Snackbar isOpen={isOpen} duration={0} action={{ label: 'Undo', onClick }} onClose={() => setOpen(false)}>
      Removed
    </Snackbar>
  );
}

// A case gives its name, the keys that lead from the opener to the question, and the opener
// itself. In the context menu the arrow goes to Delete and Enter chooses it; in the others the
// first Enter opens a layer and the second presses a button in it.
it.each<[string, string[], (open: () => void) => ReactNode]>([
  [
    'a context menu',
    ['{ArrowDown}', '{Enter}'],
    (open) => (
      <ContextMenu menuItems={[{ label: 'Delete', onClick: open }]}>
        <button type="button">Opener</button>
      </ContextMenu>
    ),
  ],
  [
    'a pop-over that goes',
    ['{Enter}', '{Enter}'],
    (open) => (
      <Popover label="Labels" trigger={<button type="button">Opener</button>}>
        <button type="button" onClick={open}>
          Delete
        </button>
      </Popover>
    ),
  ],
  ['a dialog that it replaces', ['{Enter}', '{Enter}'], (open) => <Replaced onNext={open} />],
])('gives the focus back after %s', async (_, keys, opener) => {
  render(<Opening>{opener}</Opening>);
  button('Opener').focus();
  fireEvent.contextMenu(button('Opener'));
  await afterClosing();
  for (const key of keys) await press(key);
  // Without this check the test would also pass if the question never took the focus and Opener
  // had simply kept it.
  expect(screen.getByRole('dialog', { name: 'Question' }).contains(document.activeElement)).toBe(true);
  await press('{Escape}');
  expect(document.activeElement).toBe(button('Opener'));
});

it('leaves the focus where the user writes by the time a pop-over is gone', async () => {
  render(
    <>
      <Popover label="Labels" trigger={<button type="button">Opener</button>} />
      <textarea />
    </>,
  );
  await userEvent.click(button('Opener'));
  // `press` would wait for the timer turn, but the field must take the focus before that turn
  // comes.
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  const field = screen.getByRole('textbox');
  field.focus();
  await afterClosing();
  expect(document.activeElement).toBe(field);
});

it('gives the focus to the neighbour of what it removed', async () => {
  render(<Removing />);
  button('Second').focus();
  await press('{Enter}');
  await press('{Enter}');
  // Second is gone, so its neighbours are next: what follows comes before what precedes, hence
  // Third and not First.
  expect(document.activeElement).toBe(button('Third'));
});

/**
 * `asked` is both the name in question and the open state. Submitting and closing both remove, so
 * either way of leaving the dialog deletes the button that opened it.
 */
function Removing() {
  const [names, setNames] = useState(['First', 'Second', 'Third']);
  const [asked, setAsked] = useState('');
  const remove = () => {
    setNames(names.filter((name) => name !== asked));
    setAsked('');
  };
  return (
    <>
      {names.map((name) => (
        <button key={name} type="button" onClick={() => setAsked(name)}>
          {name}
        </button>
      ))}
      <Dialog isOpen={asked !== ''} title="Remove?" cancelLabel={null} onSubmit={remove} onClose={remove} />
    </>
  );
}

/** A dialog that closes as it opens the next one. */
function Replaced({ onNext }: { onNext: () => void }) {
  const [isOpen, setOpen] = useState(false);
  const next = () => {
    // Both updates land in one render, so this dialog goes just as the next one comes and takes
    // the focus.
    setOpen(false);
    onNext();
  };
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Opener
      </button>
      <Dialog isOpen={isOpen} title="First" cancelLabel={null} onClose={next} onSubmit={next} />
    </>
  );
}

it('begins a later step in its text field, or on the harmless answer', async () => {
  const steps = [
    <Button key="next">Next</Button>,
    <input key="name" aria-label="Name" />,
    <p key="end">Done?</p>,
  ];
  const show = (step: number) => (
    <Dialog isOpen title="Steps" onClose={() => {}} onSubmit={step > 0 ? () => {} : undefined}>
      {steps[step]}
    </Dialog>
  );
  const { rerender } = render(show(0));
  // The focused button disappears with the next step, so the dialog has to find a new place for
  // the focus.
  act(() => button('Next').focus());
  rerender(show(1));
  await vi.waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('Name')));
  rerender(show(2));
  await vi.waitFor(() => expect(document.activeElement).toBe(button('Cancel')));
});

it('goes on searching after a press on what was found', async () => {
  // Hides the `press` helper within this test.
  const press = vi.fn();
  render(
    <Dialog isOpen title="Add members" onClose={() => {}}>
      <SearchBar />
      <Button onClick={press}>Ada Oak</Button>
      <input aria-label="Role" />
    </Dialog>,
  );
  await userEvent.click(button('Ada Oak'));
  // Types into whatever has the focus, so the text arrives in the search field only if the click
  // handed the focus there.
  await userEvent.keyboard('Ben Elm');
  expect(press).toHaveBeenCalledOnce();
  expect(screen.getByPlaceholderText<HTMLInputElement>('Search').value).toBe('Ben Elm');
  await userEvent.click(screen.getByLabelText('Role'));
  expect(document.activeElement).toBe(screen.getByLabelText('Role'));
});
