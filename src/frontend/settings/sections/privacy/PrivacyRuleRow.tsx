import { useMemo, useState } from 'react';
import { useAsyncAction } from '../../../foundation/kit';
import { logged } from '../../../foundation/observability';
import { Dialog, RadioGroup, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { SAVE_FAILED, showKnown } from '../common/reading';
import { useDraft } from '../common/useDraft';
import { ExceptionsRow } from './ExceptionsRow';
import {
  buildPrivacyRules,
  exceptedUserIds,
  PRIVACY_CHOICES,
  type PrivacyChoice,
  type PrivacySettingItem,
  privacyRuleSummary,
  privacyRulesToChoice,
  type Rules,
} from './privacyRules';
import { saveRules } from './requests';
import { useRules } from './useRules';

export function PrivacyRuleRow({ item }: { item: PrivacySettingItem }) {
  const { value: rules, push } = useRules(item.key);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <SettingsRow
        label={item.label}
        value={showKnown(rules, privacyRuleSummary)}
        disabled={!rules}
        onClick={() => setIsOpen(true)}
      />
      {isOpen && rules && (
        <PrivacyRulePicker item={item} stored={rules} onSaved={push} onClose={() => setIsOpen(false)} />
      )}
    </>
  );
}

interface PrivacyRulePickerProps {
  item: PrivacySettingItem;
  stored: Rules;
  onSaved(rules: Rules): void;
  onClose(): void;
}

const settingOf = (rules: Rules) => ({
  choice: privacyRulesToChoice(rules),
  always: exceptedUserIds(rules, 'Allow'),
  never: exceptedUserIds(rules, 'Restrict'),
});

function PrivacyRulePicker({ item, stored, onSaved, onClose }: PrivacyRulePickerProps) {
  const { allowedChoices = Object.keys(PRIVACY_CHOICES) as PrivacyChoice[], allowExceptions = true } = item;
  const { value: draft, enter } = useDraft(useMemo(() => settingOf(stored), [stored]));
  const hasAlways = allowExceptions && draft.choice !== 'everybody';
  const hasNever = allowExceptions && draft.choice !== 'nobody';
  const save = useAsyncAction(
    async () => {
      const rules = buildPrivacyRules(
        draft.choice,
        hasAlways ? draft.always : [],
        hasNever ? draft.never : [],
        stored,
      );
      await logged('PrivacyRulePicker: save failed', () => saveRules(item.key, rules));
      onSaved(rules);
    },
    { done: 'Saved', describeError: SAVE_FAILED, onSuccess: onClose },
  );

  return (
    <Dialog
      isOpen
      title={item.label}
      description="Who can see this?"
      onClose={onClose}
      onSubmit={save.run}
      busyLabel="Saving..."
      busy={save.busy}
      error={save.error}
    >
      <RadioGroup
        aria-label="Who can see this?"
        options={allowedChoices.map((value) => ({ value, label: PRIVACY_CHOICES[value] }))}
        value={draft.choice}
        disabled={save.busy}
        onChange={(choice) => enter({ ...draft, choice })}
      />
      {allowExceptions && (
        <SettingsCard footnote="You can add users as exceptions that will override the settings above.">
          {hasAlways && (
            <ExceptionsRow
              title="Always Share With"
              selectedIds={draft.always}
              disabled={save.busy}
              onSaved={(always) => enter({ ...draft, always })}
            />
          )}
          {hasNever && (
            <ExceptionsRow
              title="Never Share With"
              selectedIds={draft.never}
              disabled={save.busy}
              onSaved={(never) => enter({ ...draft, never })}
            />
          )}
        </SettingsCard>
      )}
    </Dialog>
  );
}
