/*
 * Drives the dialogs by keyboard and mouse and checks what reaches the caller's handlers. The
 * handlers are mocks that change nothing, so a dialog stays open after submitting or closing until
 * a test rerenders it.
 */
import { cleanup, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import {
  Button,
  ConfirmDialog,
  Dialog,
  type DialogProps,
  FieldInput,
  PasswordPromptDialog,
  TextArea,
} from '..';

afterEach(cleanup);

/**
 * The name must match in full, and the lookup throws unless exactly one button has it.
 */
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

/**
 * `props` come last and win over the defaults; a handler passed in them would replace the returned
 * mock.
 */
function openForm(props: Partial<DialogProps> = {}) {
  const handlers = { onClose: vi.fn(), onSubmit: vi.fn() };
  render(
    <Dialog isOpen title="Edit group" busyLabel="Saving…" {...handlers} {...props}>
      <FieldInput label="Name" />
      <TextArea label="About" />
      <Button>Upload</Button>
    </Dialog>,
  );
  return handlers;
}

it('starts in the first field and submits by Enter there, but not from a text area or another button', async () => {
  const { onSubmit } = openForm();
  screen.getByRole('dialog', { name: 'Edit group' });
  // No field is clicked first, so the letters and Enter reach "Name" only if the dialog put the
  // focus there.
  await userEvent.keyboard('Pier{Enter}');
  await userEvent.type(screen.getByLabelText('About'), 'One{Enter}two');
  await userEvent.click(button('Upload'));
  // The one call is from Enter in "Name"; the line break and "Upload" add none.
  expect(onSubmit).toHaveBeenCalledOnce();
});

it('neither submits again, closes nor takes letters while it holds for its work', async () => {
  const { onSubmit, onClose } = openForm({ busy: true, holdWhileBusy: true });
  await userEvent.keyboard('{Enter}{Escape}');
  for (const label of ['Name', 'About']) {
    await userEvent.type(screen.getByLabelText(label), 'late');
    expect(screen.getByLabelText<HTMLInputElement>(label).value).toBe('');
  }
  // While busy, the submit button goes by its `busyLabel`.
  for (const name of ['Saving…', 'Cancel', 'Close']) await userEvent.click(button(name));
  expect([onSubmit.mock.calls, onClose.mock.calls]).toEqual([[], []]);
});

it('asks its question with the focus on the harmless answer, and can be closed while confirming', async () => {
  const props = { isOpen: true, onClose: vi.fn(), onConfirm: vi.fn() };
  await userEvent.tab(); // whoever was writing begins at none of its buttons
  const { rerender } = render(<ConfirmDialog {...props} />);
  screen.getByRole('dialog', { name: 'Are you sure?' });
  expect(document.activeElement).toBe(button('Cancel'));
  await userEvent.click(button('Confirm'));

  rerender(<ConfirmDialog {...props} isConfirming />);
  // Without `holdWhileBusy` only Cancel is disabled, so the single `onClose` comes from Close, and
  // the single `onConfirm` from the click before.
  for (const name of ['Confirm', 'Cancel', 'Close']) await userEvent.click(button(name));
  expect(props.onConfirm).toHaveBeenCalledOnce();
  expect(props.onClose).toHaveBeenCalledOnce();
});

it('refuses a blank password, passes another as typed, and keeps none', async () => {
  const props = { open: true, onClose: vi.fn(), onSubmit: vi.fn() };
  const { rerender } = render(<PasswordPromptDialog {...props} />);
  const field = () => screen.getByLabelText<HTMLInputElement>('Password');
  // The space counts as blank but stays in the field, which is why the password submitted below is
  // " secret".
  await userEvent.keyboard(' {Enter}');
  expect([screen.getByRole('alert').textContent, button('Confirm').disabled]).toEqual([
    expect.stringContaining('Password is required'),
    true,
  ]);
  await userEvent.keyboard('secret{Enter}');
  // Submitting empties the field although the dialog is still open.
  expect([field().value, screen.queryByRole('alert')]).toEqual(['', null]);

  rerender(<PasswordPromptDialog {...props} submitDisabled />);
  // "again" is typed but not submitted, so the list of calls still has one entry.
  await userEvent.keyboard('again{Enter}');
  await userEvent.click(button('Show password'));
  expect([field().type, props.onSubmit.mock.calls]).toEqual(['text', [[' secret']]]);

  // Closing unmounts the prompt, so reopening it starts with no text and a hidden password.
  rerender(<PasswordPromptDialog {...props} open={false} />);
  rerender(<PasswordPromptDialog {...props} />);
  expect([field().value, field().type]).toEqual(['', 'password']);
});
