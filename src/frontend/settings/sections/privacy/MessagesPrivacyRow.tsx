/*
 * Shows who can send the user messages and edits it in a dialog. Two readings feed it: the main
 * setting with its price, and the rules for those who may write without paying; the row opens once
 * both are known. The dialog keeps the user's edits apart from the stored state, so a refresh
 * during editing updates what was not touched. On saving, the edits go up to the row, which stores
 * them and brings both readings up to date before the dialog closes.
 */
import { useState } from 'react';
import { Add, Minus } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Dialog, IconButton, RadioGroup, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { usePremiumPromptStore } from '../../../telegram/preferences';
import { SAVE_FAILED, showKnown, useReading } from '../common/reading';
import { ExceptionsRow } from './ExceptionsRow';
import {
  allowedUserIds,
  type MessagesPrivacyEdits,
  type MessagesPrivacyState,
  messagesPrivacySummary,
  readMessagesPrivacy,
  saveMessagesPrivacy,
  starsPerMessage,
} from './messagesPrivacy';
import { exceptedUserIds, type Rules } from './privacyRules';
import { useRules } from './useRules';

/**
 * `as const` keeps the values as literal types, so a chosen option can be used as a `choice` in
 * the edits.
 */
const NEW_CHAT_PRIVACY_OPTIONS = [
  { value: 'everybody', label: 'Everybody' },
  { value: 'contacts', label: 'My Contacts and Premium Users' },
  { value: 'charge', label: 'Charge for Messages' },
] as const;

export function MessagesPrivacyRow() {
  const privacy = useReading('PrivacySettings: loadAll failed', readMessagesPrivacy);
  const unpaid = useRules('userPrivacySettingAllowUnpaidMessages');
  const [isOpen, setIsOpen] = useState(false);
  // A failure of either reading disables the row, whatever value the other one holds, since the
  // dialog edits both together.
  const isKnown = !privacy.error && !unpaid.error;

  // The refresh is not awaited: the dialog opens at once on the values held and takes over the new
  // ones when they arrive.
  function open(): void {
    void privacy.refresh(); // Telegram does not tell of changes that were made on another device
    setIsOpen(true);
  }

  // Saving returns just the main state, so the rules for unpaid messages are read again in
  // `finally`, after success and failure alike. Because that is awaited, the dialog stays busy
  // until the list of allowed users is current.
  async function save(edits: MessagesPrivacyEdits): Promise<void> {
    try {
      privacy.push(await logged('MessagesPrivacyDialog: save failed', () => saveMessagesPrivacy(edits)));
    } catch (error) {
      await privacy.refresh(); // the first of the two settings may have been changed
      // Passed on so that the dialog's action sees the failure, shows its error and does not
      // close.
      throw error;
    } finally {
      await unpaid.refresh();
    }
  }
  return (
    <>
      <SettingsRow
        label="Messages"
        value={showKnown(isKnown ? privacy.value : undefined, messagesPrivacySummary)}
        disabled={!isKnown || !privacy.value || !unpaid.value}
        onClick={open}
      />
      {isOpen && privacy.value && unpaid.value && (
        <MessagesPrivacyDialog
          state={privacy.value}
          unpaidRules={unpaid.value}
          onSave={save}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

interface MessagesPrivacyDialogProps {
  state: MessagesPrivacyState;
  /** Who can write without paying. */
  unpaidRules: Rules;
  onSave(edits: MessagesPrivacyEdits): Promise<void>;
  onClose(): void;
}

function MessagesPrivacyDialog({ state, unpaidRules, onSave, onClose }: MessagesPrivacyDialogProps) {
  const { starMax, eligibility } = state;
  // Holds just the fields the user touched. An empty object means that everything shown comes from
  // the stored state.
  const [edits, setEdits] = useState<MessagesPrivacyEdits>({});
  // Adds to the edits made so far: choosing 'charge' and then 5 stars gives both `choice` and
  // `starCount`. A later change of the same field replaces the earlier one.
  const edit = (change: MessagesPrivacyEdits) => setEdits((held) => ({ ...held, ...change }));
  // The user's choice wins; without one, the value follows `state`, also when a refresh changes
  // it.
  const choice = edits.choice ?? state.choice;
  const stars = starsPerMessage(state, edits);
  // The list as it stands with the edits, which is what the selector opens on. Its edit is kept as
  // a pair: `before` comes from the stored rules and `after` from the selector, so the difference
  // can still be told when saving.
  const allowed = allowedUserIds(unpaidRules, edits);
  const save = useAsyncAction(() => onSave(edits), {
    done: 'Messages: saved',
    failed: 'Messages',
    describeError: SAVE_FAILED,
    onSuccess: onClose,
  });
  // A choice that is already stored can be saved without being eligible for it, so someone on
  // 'charge' can still change the price or the allowed users. Switching to a choice that
  // `eligibility` does not grant opens the Premium prompt, and nothing is saved.
  const submit = () =>
    choice === state.choice || eligibility[choice]
      ? save.run()
      : usePremiumPromptStore.getState().show('messagePrivacy');

  return (
    <Dialog
      isOpen
      title="Messages"
      description="Who can send you messages"
      onClose={onClose}
      onSubmit={submit}
      busyLabel="Saving..."
      cancelLabel={null}
      busy={save.busy}
      error={save.error}
    >
      <RadioGroup
        aria-label="Who can message you"
        options={NEW_CHAT_PRIVACY_OPTIONS}
        value={choice}
        disabled={save.busy}
        onChange={(choice) => edit({ choice })}
      />
      {choice !== 'everybody' && (
        <SettingsCard footnote="These users can always message you for free, ignoring the setting above.">
          {choice === 'charge' && (
            <SettingsRow label="Stars per message">
              <IconButton
                size="sm"
                variant="solid"
                aria-label="Decrease stars"
                disabled={save.busy || stars <= 1}
                onClick={() => edit({ starCount: stars - 1 })}
              >
                <Minus />
              </IconButton>
              <output>{stars}</output>
              <IconButton
                size="sm"
                variant="solid"
                aria-label="Increase stars"
                disabled={save.busy || stars >= starMax}
                onClick={() => edit({ starCount: stars + 1 })}
              >
                <Add />
              </IconButton>
            </SettingsRow>
          )}
          <ExceptionsRow
            title="Always Allow"
            selectedIds={allowed}
            disabled={save.busy}
            onSaved={(after) => edit({ allowed: { before: exceptedUserIds(unpaidRules, 'Allow'), after } })}
          />
        </SettingsCard>
      )}
    </Dialog>
  );
}
