/*
 * Renders the form for a new topic: a name field with a preview of the icon, and a row of colour
 * swatches. Name and colour are local state, read by the preview, the swatches and the request
 * alike. Submitting runs `creation`, whose busy and error states flow back into the dialog.
 */
import { useState } from 'react';
import { Check } from '../../foundation/icons';
import { logged } from '../../foundation/observability';
import { Dialog, FieldInput } from '../../foundation/ui';
import { useTelegramAction } from '../../telegram/dialogs';
import { topicIconColorHex } from '../../telegram/preferences';
import { TopicIcon } from './TopicMarks';
import { createTopic } from './topicActions';
import { TOPIC_ICON_COLORS } from './topicRules';
import styles from './topics.module.css';

/** Closes when the topic has been created; if Telegram refuses, it stays open with the entered values. */
export function CreateTopicDialog({ chatId, onClose }: { chatId: number; onClose(): void }) {
  const [name, setName] = useState('');
  // Starting with the first entry means that a colour is chosen from the outset. The explicit
  // `number` lets the value of every swatch be stored, even where the list has narrower literal
  // types.
  const [color, setColor] = useState<number>(TOPIC_ICON_COLORS[0].value);
  // `createTopic` throws on a refusal, so the action fails and `onClose` is not called. " News "
  // is sent as "News"; a name of spaces alone disables the submit button.
  const creation = useTelegramAction(
    () => logged('Failed to create topic:', () => createTopic(chatId, name.trim(), color)),
    { failed: "Couldn't create the topic", onSuccess: onClose },
  );

  // The swatches need their explicit button type, because a button without one submits a form that
  // surrounds it. The check mark and `aria-pressed` show the choice by more than colour.
  return (
    <Dialog
      isOpen
      size="sm"
      title="Create Topic"
      onClose={onClose}
      onSubmit={creation.run}
      submitLabel="Create"
      busyLabel="Creating..."
      submitDisabled={!name.trim()}
      busy={creation.busy}
      error={creation.error}
    >
      <div className={styles.nameField}>
        <TopicIcon color={color} />
        <FieldInput
          autoFocus
          fullWidth
          label="Topic Name"
          placeholder="Enter topic name..."
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
      </div>
      <fieldset className={styles.swatches}>
        <legend>Icon Color</legend>
        {TOPIC_ICON_COLORS.map(({ name: colorName, value }) => (
          <button
            key={value}
            type="button"
            aria-label={colorName}
            aria-pressed={value === color}
            style={{ background: topicIconColorHex(value) }}
            onClick={() => setColor(value)}
          >
            {value === color && <Check size={16} strokeWidth={2.5} />}
          </button>
        ))}
      </fieldset>
    </Dialog>
  );
}
