/*
 * Shows one privacy setting as a row and edits its rules in a dialog. `settingOf` reduces the
 * rules to a choice and two lists of users, which is the form that the picker's draft works on. On
 * saving, `changeRules` reads the rules again, applies the user's edits to them and turns the
 * result back into rules. These go to the row through `onSaved`, so it shows what was saved
 * without another read.
 */
import { useState } from 'react';
import { changeOver } from '../../../../shared/concurrency';
import { sameJson } from '../../../../shared/equality';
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
import { readRules, saveRules } from './requests';
import { useRules } from './useRules';

export function PrivacyRuleRow({ item }: { item: PrivacySettingItem }) {
  // `rules` is undefined until they are known; until then the row is disabled and the picker
  // cannot open.
  const { value: rules, push, refresh } = useRules(item.key);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <SettingsRow
        label={item.label}
        value={showKnown(rules, privacyRuleSummary)}
        disabled={!rules}
        onClick={() => {
          // Not awaited: the picker opens on the rules held, and `stored` changes under it when
          // the newer ones arrive.
          void refresh();
          setIsOpen(true);
        }}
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

/**
 * Used both for the rules on display and for those read when saving, so that edits made on the one
 * fit the other.
 */
const settingOf = (rules: Rules) => ({
  choice: privacyRulesToChoice(rules),
  always: exceptedUserIds(rules, 'Allow'),
  never: exceptedUserIds(rules, 'Restrict'),
});

type Setting = ReturnType<typeof settingOf>;

/** Lays the user's edits over the rules as they are now, which another device may have changed. */
const changeRules = (
  { key, allowExceptions = true }: PrivacySettingItem,
  edit: (setting: Setting) => Setting,
): Promise<Rules> =>
  changeOver(
    key,
    () => readRules(key),
    async (now) => {
      // `now` was read for this save and can differ from what the picker showed, so the edits are
      // applied to it and the draft is not written as a whole.
      const edited = edit(settingOf(now));
      // With nothing to change, no request is sent; returning `now` still brings the row up to
      // date.
      if (sameJson(edited, settingOf(now))) return now;
      const { choice, always, never } = edited;
      // Drops exceptions that the choice makes pointless: allowing someone when everybody may see,
      // or barring someone when nobody may. With 'everybody', `always` [7] and `never` [9], the
      // lists become [] and [9]. This happens here and not in the draft, so switching the choice
      // to and fro in the dialog does not lose a list.
      const rules = buildPrivacyRules(
        choice,
        allowExceptions && choice !== 'everybody' ? always : [],
        allowExceptions && choice !== 'nobody' ? never : [],
        now,
      );
      // The rules are returned after this succeeds, so the row does not show rules that failed to
      // save.
      await saveRules(key, rules);
      return rules;
    },
  );

function PrivacyRulePicker({ item, stored, onSaved, onClose }: PrivacyRulePickerProps) {
  // A setting that names no choices offers all of them. The cast is needed because `Object.keys`
  // returns plain strings.
  const { allowedChoices = Object.keys(PRIVACY_CHOICES) as PrivacyChoice[], allowExceptions = true } = item;
  // `enter` takes a complete setting, hence the spread of `draft` in the handlers. `over` is the
  // function that lays the edits over another setting, here the one read on saving.
  const { value: draft, enter, over } = useDraft(settingOf(stored));
  const save = useAsyncAction(
    async () => onSaved(await logged('PrivacyRulePicker: save failed', () => changeRules(item, over))),
    { done: `${item.label}: saved`, failed: item.label, describeError: SAVE_FAILED, onSuccess: onClose },
  );

  return (
    <Dialog
      isOpen
      title={item.label}
      description="Who can see this?"
      onClose={onClose}
      onSubmit={save.run}
      busyLabel="Saving..."
      cancelLabel={null}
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
          {draft.choice !== 'everybody' && (
            <ExceptionsRow
              title="Always Share With"
              selectedIds={draft.always}
              disabled={save.busy}
              onSaved={(always) => enter({ ...draft, always })}
            />
          )}
          {draft.choice !== 'nobody' && (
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
