/*
 * Checks the controls as a user meets them: they are found by role, label or placeholder, worked
 * by mouse and keyboard, and judged by what they report or show. The components hold to values
 * that the tests pass in, so a test plays the owner and calls `rerender` to change them.
 */
import { cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { Button } from './Button';
import { Checkbox } from './Checkbox';
import { FieldInput } from './FieldInput';
import { IconButton } from './IconButton';
import { PasswordInput } from './PasswordInput';
import { SearchBar } from './SearchBar';
import { Toggle } from './Toggle';

// `screen` searches the whole document, so a control left over from one test would give the next
// one two matches.
afterEach(cleanup);

describe.each([
  ['Checkbox', Checkbox, 'checkbox'],
  ['Toggle', Toggle, 'switch'],
] as const)('%s', (_, Control, role) => {
  // Each action is a function because its control can be looked up only after the test has
  // rendered it.
  it.each([
    ['a press', (user: ReturnType<typeof userEvent.setup>) => user.click(screen.getByRole(role))],
    ['Space', (user: ReturnType<typeof userEvent.setup>) => user.keyboard(' ')],
    ['Enter', (user: ReturnType<typeof userEvent.setup>) => user.keyboard('{Enter}')],
  ])('changes once for %s, and not while disabled', async (_name, act) => {
    const user = userEvent.setup();
    const onChange = vi.fn();
    const { rerender } = render(<Control checked aria-label="Sounds" onChange={onChange} />);
    // The two key cases type into whatever has the focus.
    screen.getByRole(role).focus();
    await act(user);
    // `checked` stays true, so a key that also caused a click would show up here as a second
    // `[false]`.
    expect(onChange.mock.calls).toEqual([[false]]);

    rerender(<Control checked disabled aria-label="Sounds" onChange={onChange} />);
    await act(user);
    // The mock is the same as before, so the total stays at the one call made while enabled.
    expect(onChange).toHaveBeenCalledTimes(1);
  });
});

describe('Checkbox', () => {
  it('reports a mixed state though it is checked', () => {
    render(<Checkbox checked indeterminate label="All" onChange={() => {}} />);
    expect(screen.getByRole('checkbox', { name: 'All' }).getAttribute('aria-checked')).toBe('mixed');
  });
});

describe('IconButton', () => {
  // Zero and below show nothing, 999 is the last exact count, and from 1000 on the text stays
  // "1K+", even for 25,000.
  it.each([
    [-1, ''],
    [0, ''],
    [999, '999'],
    [1000, '1K+'],
    [25_000, '1K+'],
  ])('shows the count %d as "%s"', (badge, text) => {
    render(<IconButton badge={badge} aria-label="Chats" />);
    expect(screen.getByRole('button').textContent).toBe(text);
  });

  it('shows one content: the image before the avatar, the label and the icon', () => {
    const content = { avatarSrc: 'a.png', avatarNode: <i>node</i>, label: 'label' };
    const { rerender, container } = render(<IconButton {...content}>icon</IconButton>);
    // Reads the image's address as written, or the text where there is no image.
    const shown = () => container.querySelector('img')?.getAttribute('src') ?? container.textContent;
    expect(shown()).toBe('a.png');
    // The later `avatarSrc` overrides the one from `content`, which leaves the node to win over
    // the label.
    rerender(
      <IconButton {...content} avatarSrc={undefined}>
        icon
      </IconButton>,
    );
    expect(shown()).toBe('node');
    rerender(<IconButton label="label">icon</IconButton>);
    expect(shown()).toBe('label');
    rerender(<IconButton>icon</IconButton>);
    expect(shown()).toBe('icon');
  });
});

// Going forward, Tab skips the eye button; going back, it stops there. `toggleName` sets the
// second eye apart, as `getByRole` fails on two matches.
it('leads Tab from a password to its repetition, and back to the eye of the first', async () => {
  render(
    <>
      <PasswordInput label="Password" />
      <PasswordInput label="Repeat" toggleName="repetition" />
    </>,
  );
  const user = userEvent.setup();
  await user.type(screen.getByLabelText('Password'), 'secret');
  await user.tab();
  expect(document.activeElement).toBe(screen.getByLabelText('Repeat'));
  await user.tab({ shift: true });
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Show password' }));
});

describe('SearchBar', () => {
  it('offers to clear a text that its owner holds, and leaves the clearing to it', async () => {
    const user = userEvent.setup();
    const onClear = vi.fn();
    const heard: string[] = [];
    const field = (value: string) => (
      <SearchBar
        showClearButton
        onClear={onClear}
        value={value}
        onChange={(event) => heard.push(`change ${event.target.value}`)}
        onSearch={(text) => heard.push(`search ${text}`)}
      />
    );
    const { rerender } = render(field(''));
    expect(screen.queryByRole('button')).toBeNull();
    await user.type(screen.getByPlaceholderText('Search'), 'a');
    // One letter is reported twice, first as a change and then as a search.
    expect(heard).toEqual(['change a', 'search a']);
    // The owner takes over the typed letter, and only then is there a text to clear.
    rerender(field('a'));
    await user.click(screen.getByRole('button', { name: 'Clear search' }));
    expect(onClear).toHaveBeenCalledOnce();
    // Still "a", because this owner only records the call and passes no empty value.
    expect(screen.getByPlaceholderText<HTMLInputElement>('Search').value).toBe('a');
  });
});

describe('forms', () => {
  it('are submitted by a button without a type; a field names itself and what is wrong with it', async () => {
    const user = userEvent.setup();
    // Prevents the default so that the test page does not try to send the form.
    const onSubmit = vi.fn((event) => event.preventDefault());
    render(
      <form onSubmit={onSubmit}>
        <FieldInput label="Name" error="Too short" />
        <Button>Save</Button>
      </form>,
    );
    const field = screen.getByLabelText('Name');
    // The whole attribute is looked up as one id, so this also fails if the field refers to
    // several elements.
    expect(document.getElementById(field.getAttribute('aria-describedby')!)?.textContent).toBe('Too short');
    await user.click(screen.getByRole('button', { name: 'Save' }));
    expect(onSubmit).toHaveBeenCalledOnce();
  });
});
