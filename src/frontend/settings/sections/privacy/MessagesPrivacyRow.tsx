import { useState } from 'react';
import { Add, Minus } from '../../../foundation/icons';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Dialog, IconButton, RadioGroup, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { usePremiumPromptStore } from '../../../telegram/preferences';
import { SAVE_FAILED, showKnown, useReading } from '../common/reading';
import { ExceptionsRow } from './ExceptionsRow';
import {
  type MessagesPrivacyState,
  messagesPrivacySummary,
  readMessagesPrivacy,
  saveMessagesPrivacy,
} from './messagesPrivacy';
import { exceptedUserIds, type Rules } from './privacyRules';
import { useRules } from './useRules';

const DEFAULT_PAID_MESSAGE_STAR_COUNT = 10;

const NEW_CHAT_PRIVACY_OPTIONS = [
  { value: 'everybody', label: 'Everybody' },
  { value: 'contacts', label: 'My Contacts and Premium Users' },
  { value: 'charge', label: 'Charge for Messages' },
] as const;

export function MessagesPrivacyRow() {
  const privacy = useReading('PrivacySettings: loadAll failed', readMessagesPrivacy);
  const unpaid = useRules('userPrivacySettingAllowUnpaidMessages');
  const [isOpen, setIsOpen] = useState(false);
  const isKnown = !privacy.error && !unpaid.error;

  async function save(state: MessagesPrivacyState, allowed: number[], stored: Rules): Promise<void> {
    try {
      await logged('MessagesPrivacyDialog: save failed', () => saveMessagesPrivacy(state, allowed, stored));
      privacy.push(state);
    } catch (error) {
      await privacy.refresh(); // the first of the two settings may have been changed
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
        onClick={() => setIsOpen(true)}
      />
      {isOpen && privacy.value && unpaid.value && (
        <MessagesPrivacyDialog
          initialState={privacy.value}
          unpaidRules={unpaid.value}
          onSave={save}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

interface MessagesPrivacyDialogProps {
  initialState: MessagesPrivacyState;
  /** Who can write without paying. */
  unpaidRules: Rules;
  onSave(state: MessagesPrivacyState, allowedUserIds: number[], unpaidRules: Rules): Promise<void>;
  onClose(): void;
}

function MessagesPrivacyDialog({ initialState, unpaidRules, onSave, onClose }: MessagesPrivacyDialogProps) {
  const { starMax, eligibility } = initialState;
  const [choice, setChoice] = useState(initialState.choice);
  const [stars, setStars] = useState(
    Math.min(starMax, Math.max(1, initialState.starCount || DEFAULT_PAID_MESSAGE_STAR_COUNT)),
  );
  const [allowed, setAllowed] = useState(() => exceptedUserIds(unpaidRules, 'Allow'));
  const save = useAsyncAction(
    () =>
      onSave({ ...initialState, choice, starCount: choice === 'charge' ? stars : 0 }, allowed, unpaidRules),
    { describeError: SAVE_FAILED, onSuccess: onClose },
  );
  const submit = () =>
    eligibility[choice] ? save.run() : usePremiumPromptStore.getState().show('messagePrivacy');

  return (
    <Dialog
      isOpen
      title="Messages"
      description="Who can send you messages"
      onClose={onClose}
      onSubmit={submit}
      busyLabel="Saving..."
      busy={save.busy}
      error={save.error}
    >
      <RadioGroup
        aria-label="Who can message you"
        options={NEW_CHAT_PRIVACY_OPTIONS}
        value={choice}
        disabled={save.busy}
        onChange={setChoice}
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
                onClick={() => setStars(stars - 1)}
              >
                <Minus />
              </IconButton>
              <output>{stars}</output>
              <IconButton
                size="sm"
                variant="solid"
                aria-label="Increase stars"
                disabled={save.busy || stars >= starMax}
                onClick={() => setStars(stars + 1)}
              >
                <Add />
              </IconButton>
            </SettingsRow>
          )}
          <ExceptionsRow
            title="Always Allow"
            selectedIds={allowed}
            disabled={save.busy}
            onSaved={setAllowed}
          />
        </SettingsCard>
      )}
    </Dialog>
  );
}
