/*
 * Switches topics on or off for a group and picks their layout. Both values are edited locally and
 * saved with one workflow, which may turn a basic group into a supergroup; in that case the
 * editor's `onUpgrade` opens the new chat. The layout card is shown only while topics are enabled
 * in the edited values.
 */
import { RadioGroup, SettingsCard, SwitchRow } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { workflow } from '../../../telegram/data';
import { followUpgrade } from '../frame/followUpgrade';
import { SettingsFrame } from '../frame/SettingsFrame';
import { type SettingsViewProps, useGroupEdits } from '../frame/settingsView';

const LAYOUTS = [
  { value: 'tabs', label: 'Tabs', description: 'Topics appear as tabs at the top of the chat.' },
  { value: 'list', label: 'List', description: 'Topics appear as a list inside the chat.' },
];

export function GroupTopicsView(props: SettingsViewProps) {
  const { group, onClose } = props;
  const report = useFailureReport();
  // `tabs` is false only for a forum that has its tabs turned off. A group without topics
  // therefore reads as `{ enabled: false, tabs: true }`, and "Tabs" is preselected when the switch
  // is turned on.
  const { values, change, changed, reading, sent } = useGroupEdits('topics', group, ({ supergroup }) => ({
    enabled: supergroup?.is_forum === true,
    tabs: !(supergroup?.is_forum && supergroup.has_forum_tabs === false),
  }));

  function save() {
    if (changed && values) {
      // Both values are sent even if one changed: enabling topics sends `enabled: true` together
      // with `tabs: true`. A switch turned on and off again leaves `changed` undefined, so nothing
      // is sent.
      const request = followUpgrade(workflow('groupTopics', { chatId: group.chat.id, ...values }), props);
      sent(request);
      request.catch(report('[EditGroup] topics save failed', "Couldn't save the topics setting"));
    }
    onClose();
  }

  return (
    <SettingsFrame title="Topics" reading={reading} onBack={onClose} onSave={save}>
      <SettingsCard>
        <SwitchRow
          label="Enable Topics"
          checked={values?.enabled === true}
          onChange={(enabled) => change({ enabled })}
        />
      </SettingsCard>
      {values?.enabled && (
        <SettingsCard title="Layout" padded>
          <RadioGroup
            aria-label="Layout"
            options={LAYOUTS}
            value={values.tabs ? 'tabs' : 'list'}
            onChange={(layout) => change({ tabs: layout === 'tabs' })}
          />
        </SettingsCard>
      )}
    </SettingsFrame>
  );
}
