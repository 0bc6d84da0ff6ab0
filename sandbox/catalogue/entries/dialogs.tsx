/*
 * Makes the catalogue entries for dialogs, each shown on a sample screen behind a button that
 * opens it. A factory builds a component with its own open state and hands the entry's render
 * function that state and a way to close. Closing, submitting and confirming all lead to that same
 * function, so no dialog here saves or deletes anything.
 */
import { type ReactNode, useState } from 'react';
import { AvatarTelegram } from '../../../src/frontend/foundation/avatars';
import {
  Button,
  ConfirmDialog,
  Dialog,
  FieldInput,
  MemberRow,
  PasswordPromptDialog,
  RadioGroup,
  TextArea,
} from '../../../src/frontend/foundation/ui';
import type { CatalogueEntry } from '../entry';
import { manyPeople } from '../people';
import { SampleScreen } from '../SampleScreen';
import { visibilities } from './frames';

/** An entry whose dialog opens at the press of a button. */
function dialogEntry(
  id: string,
  title: string,
  render: (isOpen: boolean, close: () => void) => ReactNode,
): CatalogueEntry {
  // biome-ignore lint/correctness/noComponentHookFactories: called when the module loads, once for each entry.
  function Content() {
    // Each entry has its own state, because each call of the factory makes its own component.
    // `render` also runs while the dialog is closed and passes false on. It is a plain function
    // call, so a hook used inside it would belong to this component.
    const [isOpen, setOpen] = useState(false);
    return (
      <SampleScreen>
        <Button size="sm" onClick={() => setOpen(true)}>
          Open
        </Button>
        {render(isOpen, () => setOpen(false))}
      </SampleScreen>
    );
  }
  // The step finds the button by its text, so "Open" here and the label of the button above must
  // stay the same.
  return { id, title, Content, isWindow: true, steps: [['press', 'Open']] };
}

/**
 * Errors and the busy state are fixed props, so these looks are there from the first opening,
 * without a failed or slow request. The radio group likewise keeps `private`, as its handler does
 * nothing. In the long list, the negative margin lets the 20 rows reach 12 pixels further out on
 * both sides.
 */
export const dialogs: readonly CatalogueEntry[] = [
  dialogEntry('form-dialog', 'Dialog with a form', (isOpen, close) => (
    <Dialog
      isOpen={isOpen}
      onClose={close}
      title="Edit group"
      description="Members see these changes at once."
      error="The group could not be saved. Please try again."
      onSubmit={close}
      actions={<Button variant="tertiary">Reset</Button>}
    >
      <FieldInput label="Name" fullWidth defaultValue="Harbour volunteers" />
      <TextArea label="Description" fullWidth placeholder="What is this group for?" counter="0/255" />
      <RadioGroup
        aria-label="Type"
        variant="cards"
        orientation="horizontal"
        options={visibilities}
        value="private"
        onChange={() => {}}
      />
    </Dialog>
  )),
  dialogEntry('list-dialog', 'Dialog with a long list, busy', (isOpen, close) => (
    <Dialog
      isOpen={isOpen}
      onClose={close}
      onBack={close}
      title="Add members"
      tall
      busy
      onSubmit={close}
      submitLabel="Add"
      busyLabel="Adding…"
    >
      <div style={{ marginInline: -12 }}>
        {manyPeople(20).map(({ id, name, detail, user }) => (
          <MemberRow
            key={id}
            avatar={<AvatarTelegram user={user} />}
            name={name}
            detail={detail}
            onClick={() => {}}
          />
        ))}
      </div>
    </Dialog>
  )),
  dialogEntry('confirmation', 'Confirmation', (isOpen, close) => (
    <ConfirmDialog
      isOpen={isOpen}
      onClose={close}
      onConfirm={close}
      title="Delete topic"
      heading="Delete “Spring fair”?"
      message="All its messages are deleted for everybody. This cannot be undone."
      confirmLabel="Delete"
      confirmVariant="danger"
    />
  )),
  dialogEntry('password-prompt', 'Password prompt', (isOpen, close) => (
    <PasswordPromptDialog
      open={isOpen}
      onClose={close}
      onSubmit={close}
      title="Confirm Workspace Deletion"
      description="Please enter your password to confirm deleting this workspace."
      errorMessage="Incorrect password."
    />
  )),
];
