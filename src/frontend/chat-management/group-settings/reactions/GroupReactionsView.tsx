/*
 * Lets the user choose whether members may react with everything, with selected emoji or not at
 * all. Telegram's setting is reduced to a mode and a list of emoji, which the edits hook tracks.
 * Saving applies the edits to a freshly read setting, converts the result back and closes the view
 * at once, leaving a failure to be reported later. The emoji picker holds no selection of its own
 * and hands each new list up to the view.
 */
import { useState } from 'react';
import { changeOver } from '../../../../shared/concurrency';
import { Close } from '../../../foundation/icons';
import { Button, RadioGroup, type RadioOption, SettingsCard } from '../../../foundation/ui';
import { ALLOWED_REACTION_EMOJI, useFailureReport } from '../../../telegram/content';
import { invokeOrThrow, invokeSetChatAvailableReactions } from '../../../telegram/data';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { type SettingsViewProps, useGroupEdits } from '../frame/settingsView';
import styles from './GroupReactionsView.module.css';
import { availableReactionsFor, type ReactionMode, reactionChoiceOf } from './reactions';

const MODES: RadioOption<ReactionMode>[] = [
  { value: 'all', label: 'All Reactions', description: 'Members can use any reaction.' },
  { value: 'some', label: 'Some Reactions', description: 'Members can only use selected reactions.' },
  { value: 'none', label: 'No Reactions', description: 'Reactions are disabled for this group.' },
];

export function GroupReactionsView({ group, onClose }: SettingsViewProps) {
  const report = useFailureReport();
  const { values, change, changed, reading, applyTo, sent } = useGroupEdits('reactions', group, (records) =>
    reactionChoiceOf(records.chat.available_reactions),
  );

  function save() {
    if (changed) {
      const { id } = group.chat;
      // The current setting is needed twice: the edits are applied to the choice derived from it,
      // and availableReactionsFor takes from it the reaction limit and, in the mode 'some', the
      // reactions that are not plain emoji. Writing from the values on screen would lose those,
      // since a choice holds only a mode and emoji.
      const request = changeOver(
        `reactions of ${id}`,
        () => invokeOrThrow('getChat', { chat_id: id }),
        ({ available_reactions: current }) =>
          invokeSetChatAvailableReactions(
            id,
            availableReactionsFor(applyTo(reactionChoiceOf(current)), current),
          ),
      );
      sent(request);
      request.catch(report('[EditGroup] setChatAvailableReactions error:', "Couldn't save the reactions"));
    }
    onClose();
  }

  return (
    <SettingsFrame title="Reactions" reading={reading} onBack={onClose} onSave={save}>
      <RadioGroup
        aria-label="Reactions"
        variant="cards"
        options={MODES}
        value={values?.mode ?? null}
        onChange={(mode) => change({ mode })}
      />
      {values?.mode === 'some' && (
        <SelectedReactions selected={values.selected} onChange={(selected) => change({ selected })} />
      )}
    </SettingsFrame>
  );
}

/**
 * Shows the chosen emoji as chips that remove themselves on a click and, while picking, a grid of
 * the allowed emoji. It is rendered only in the mode 'some', so switching to another mode unmounts
 * it and the picker is closed on return.
 */
function SelectedReactions({
  selected,
  onChange,
}: {
  selected: readonly string[];
  onChange(selected: string[]): void;
}) {
  const [isPicking, setPicking] = useState(false);
  // Shared by the chips and the grid. It passes on a complete new list, never a single change:
  // with A and B selected, toggling A gives [B], and toggling A again gives [B, A], because
  // additions go to the end. That order is also the one in which the emoji are sent.
  const toggle = (emoji: string) =>
    onChange(selected.includes(emoji) ? selected.filter((other) => other !== emoji) : [...selected, emoji]);

  return (
    <SettingsCard
      padded
      title={`Selected Reactions (${selected.length})`}
      action={
        <Button size="sm" variant="tertiary" onClick={() => setPicking(!isPicking)}>
          {isPicking ? 'Done' : '+ Add'}
        </Button>
      }
    >
      <div className={styles.chips}>
        {selected.length === 0 && <Quiet>No emoji selected.</Quiet>}
        {selected.map((emoji) => (
          <button
            key={emoji}
            type="button"
            title="Remove reaction"
            className={styles.chip}
            onClick={() => toggle(emoji)}
          >
            {emoji}
            <Close size={14} />
          </button>
        ))}
      </div>
      {isPicking && (
        <div className={styles.grid}>
          {ALLOWED_REACTION_EMOJI.map((emoji) => (
            <button
              key={emoji}
              type="button"
              className={styles.cell}
              aria-pressed={selected.includes(emoji)}
              onClick={() => toggle(emoji)}
            >
              {emoji}
            </button>
          ))}
        </div>
      )}
    </SettingsCard>
  );
}
