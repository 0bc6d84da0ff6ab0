/*
 * Lets the user choose whether new members see messages sent before they joined. The choice is
 * held as edits over the loaded group records and sent to Telegram only on save, after which the
 * dialog closes without waiting for the answer. The running request is registered with the shared
 * edits, so a view that is opened again meanwhile already shows the new choice.
 */
import { RadioGroup } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { groupIdsOf, invokeToggleSupergroupIsAllHistoryAvailable } from '../../../telegram/data';
import { Quiet } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { type SettingsViewProps, useGroupEdits } from '../frame/settingsView';

const TITLE = 'Chat History for New Members';
const OPTIONS = [
  {
    value: 'visible',
    label: 'Visible',
    description: 'New members will see messages that were sent before they joined.',
  },
  { value: 'hidden', label: 'Hidden', description: "New members won't see earlier messages." },
];

export function ChatHistoryVisibilityView({ group, onClose }: SettingsViewProps) {
  const report = useFailureReport();
  const { supergroupId } = groupIdsOf(group.chat);
  // The full info of a basic group has another type, so `isVisible` is true there and "Visible" is
  // selected.
  const { values, change, changed, reading, sent } = useGroupEdits('history', group, ({ fullInfo }) => ({
    isVisible: fullInfo._ !== 'supergroupFullInfo' || fullInfo.is_all_history_available,
  }));

  function save() {
    // Compared with undefined because false is a real change: going from "Visible" to "Hidden"
    // gives `{ isVisible: false }`. Without a supergroup id nothing is sent, and saving just
    // closes the dialog.
    if (changed?.isVisible !== undefined && supergroupId) {
      const request = invokeToggleSupergroupIsAllHistoryAvailable(supergroupId, changed.isVisible);
      sent(request);
      request.catch(
        report(
          '[EditGroup] toggleSupergroupIsAllHistoryAvailable error:',
          "Couldn't save the chat history setting",
        ),
      );
    }
    onClose();
  }

  return (
    <SettingsFrame title={TITLE} reading={reading} onBack={onClose} onSave={save}>
      <RadioGroup
        aria-label={TITLE}
        variant="cards"
        options={OPTIONS}
        value={values?.isVisible ? 'visible' : 'hidden'}
        onChange={(choice) => change({ isVisible: choice === 'visible' })}
      />
      {!supergroupId && <Quiet>This choice has no effect in a basic group.</Quiet>}
    </SettingsFrame>
  );
}
