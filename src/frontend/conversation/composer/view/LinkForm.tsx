/*
 * Asks for a link's text and address, and hands both to onAdd on submit. The fields are local
 * state, and the label takes selectedText only when the form mounts, so another selection needs a
 * form with a new key. The focus starts in the field that is still empty.
 */
import { type KeyboardEvent, useState } from 'react';
import { Button, FieldInput } from '../../../foundation/ui';
import { isLinkable } from '../editor';
import styles from './popups.module.css';

interface LinkFormProps {
  /** The text that was selected when the form opened. */
  selectedText: string;
  onAdd(address: string, label: string): void;
  onClose(): void;
}

export function LinkForm({ selectedText, onAdd, onClose }: LinkFormProps) {
  const [label, setLabel] = useState(selectedText);
  const [address, setAddress] = useState('');
  const [isRefused, setRefused] = useState(false);

  function closeOnEscape(event: KeyboardEvent) {
    if (event.key !== 'Escape') return;
    // Otherwise a handler further out could act on the same Escape and close more than this form.
    event.stopPropagation();
    onClose();
  }

  return (
    <form
      className={styles.linkForm}
      onKeyDown={closeOnEscape}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and reload the page.
        event.preventDefault();
        // Only a non-blank address can be refused. A blank one, such as two spaces, skips the
        // check and reaches onAdd as it was typed.
        if (address.trim() && !isLinkable(address)) setRefused(true);
        else onAdd(address, label);
      }}
    >
      <FieldInput
        fullWidth
        aria-label="Link text"
        placeholder="Text"
        autoFocus={!selectedText}
        value={label}
        onChange={({ target }) => setLabel(target.value)}
      />
      <FieldInput
        fullWidth
        aria-label="Link URL"
        placeholder="Paste a link..."
        autoFocus={Boolean(selectedText)}
        value={address}
        error={isRefused ? 'Enter a web address, such as example.org.' : null}
        onChange={({ target }) => {
          setAddress(target.value);
          // The refusal was for the previous address, so the error goes with the next change.
          setRefused(false);
        }}
      />
      <div className={styles.linkButtons}>
        <Button type="button" variant="secondary" size="sm" onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" size="sm">
          Add
        </Button>
      </div>
    </form>
  );
}
