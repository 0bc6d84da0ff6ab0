/*
 * Renders the dialog for renaming a topic. The request itself comes in as `onRename`; the dialog
 * keeps the edited text, decides whether there is anything to send, and shows a failure at the
 * field.
 */
import { useState } from 'react';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { logged } from '../../foundation/observability';
import { Dialog, FieldInput } from '../../foundation/ui';
import { useTelegramAction } from '../../telegram/dialogs';
import { TOPIC_NAME_MAX_LENGTH } from './topicRules';

interface ManageTopicDialogProps {
  topic: ForumTopicRow;
  /** Rejects if the topic was not renamed. */
  onRename(name: string): Promise<unknown>;
  onClose(): void;
}

export function ManageTopicDialog({ topic, onRename, onClose }: ManageTopicDialogProps) {
  // The topic's name is read only on mounting, so a later change of the topic does not overwrite
  // what the user is typing. A missing name starts as an empty field.
  const [name, setName] = useState(topic.name ?? '');
  const trimmed = name.trim();
  const saving = useTelegramAction(
    async () => {
      // If "News" was only edited to "News ", no request is sent, but the action still succeeds
      // and the dialog closes.
      if (trimmed !== topic.name) await logged('Failed to rename topic:', () => onRename(trimmed));
    },
    {
      done: 'Topic renamed',
      failed: 'Manage topic',
      describeError: () => "Couldn't rename the topic. Try again.",
      onSuccess: onClose,
    },
  );

  return (
    <Dialog
      isOpen
      holdWhileBusy
      size="sm"
      title="Manage topic"
      onClose={onClose}
      onSubmit={saving.run}
      submitLabel="Save"
      busyLabel="Saving..."
      submitDisabled={!trimmed}
      busy={saving.busy}
    >
      <FieldInput
        autoFocus
        fullWidth
        label="Topic name"
        value={name}
        maxLength={TOPIC_NAME_MAX_LENGTH}
        counter={`${name.length}/${TOPIC_NAME_MAX_LENGTH} characters`}
        disabled={saving.busy}
        error={saving.error}
        onChange={(event) => {
          setName(event.target.value);
          // The error belongs to the name that was submitted, so it goes away with the next edit.
          saving.setError(null);
        }}
      />
    </Dialog>
  );
}
