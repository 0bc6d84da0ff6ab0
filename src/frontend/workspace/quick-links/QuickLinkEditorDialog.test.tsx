/*
 * Checks how the editor merges local edits with a link that changes underneath it, by rendering it
 * again with new props between typing and saving.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { QuickLinkEditorDialog } from './QuickLinkEditorDialog';
import type { QuickLink } from './quickLinks';

afterEach(cleanup);

it("saves what was typed together with a colleague's change of another field", async () => {
  const icon = { type: 'emoji', value: '📅' } as const;
  const link: QuickLink = {
    id: 'rota',
    displayText: 'Rota',
    url: 'https://old.invalid/',
    description: '',
    icon,
  };
  const actions = { onSave: vi.fn(async () => {}), onClear: async () => {}, onClose: vi.fn() };
  const { rerender } = render(<QuickLinkEditorDialog link={link} {...actions} />);
  fireEvent.change(screen.getByLabelText(/Display text/), { target: { value: 'Night rota' } });
  // The colleague changes both fields. The display text was edited here, so the local value must
  // win; the URL was not, so the new one must be saved.
  rerender(
    <QuickLinkEditorDialog
      link={{ ...link, displayText: 'Theirs', url: 'https://new.invalid/' }}
      {...actions}
    />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  // `onClose` runs only after a successful save, so `onSave` has been called by then.
  await waitFor(() => expect(actions.onClose).toHaveBeenCalled());
  expect(actions.onSave).toHaveBeenCalledWith({
    displayText: 'Night rota',
    url: 'https://new.invalid/',
    description: '',
    icon,
  });
});
