/*
 * Edits what all members of a group may do, together with its slow mode, and leads to the lists of
 * exceptions and removed members. Permissions and slow mode are merged into one flat set of
 * values, so that one edits hook tracks both. Saving splits the changes again, sends them as one
 * workflow over freshly read permissions, and closes the view without waiting for the answer. A
 * failure is therefore reported separately, naming the part that was refused.
 */
import { changeOver } from '../../../../shared/concurrency';
import { Info } from '../../../foundation/icons';
import { SegmentedControl, SettingsCard, SettingsRow, SwitchRow } from '../../../foundation/ui';
import { useFailureReport } from '../../../telegram/content';
import { invokeOrThrow, WorkflowError, workflow } from '../../../telegram/data';
import { Quiet, Switches, SwitchGroup } from '../frame/controls';
import { SettingsFrame } from '../frame/SettingsFrame';
import { type SettingsViewProps, useGroupEdits } from '../frame/settingsView';
import { canRestrictMembersOf } from '../members/restrictions';
import { GROUP_PERMISSIONS, MEDIA_PERMISSIONS, MESSAGE_PERMISSION, SLOW_MODE_PRESETS } from './permissions';

interface GroupPermissionsViewProps extends SettingsViewProps {
  isShown: boolean;
  onOpen(view: 'exceptions' | 'removedUsers'): void;
}

export function GroupPermissionsView({ group, isShown, onOpen, onClose }: GroupPermissionsViewProps) {
  const { chat } = group;
  const report = useFailureReport();
  // A basic group's full info has no slow mode, so it counts as 0, which is the "Off" preset.
  const { values, change, changed, reading, sent } = useGroupEdits('permissions', group, (records) => ({
    ...records.chat.permissions,
    slowMode: records.fullInfo._ === 'supergroupFullInfo' ? (records.fullInfo.slow_mode_delay ?? 0) : 0,
  }));
  // This must stay below the hooks, which React needs to run in the same order on each render. A
  // hidden view stays mounted, so its hooks keep their state.
  if (!isShown) return null;

  function save() {
    if (changed) {
      const { slowMode, ...switched } = changed;
      // With only slow mode changed, as in { slowMode: 30 }, nothing is left in switched, and the
      // workflow gets undefined instead of a set of permissions.
      const isSwitched = Object.keys(switched).length > 0;
      // The touched switches are laid over the permissions read just now, not over those on
      // screen, so a permission changed elsewhere in the meantime keeps its new value.
      const request = changeOver(
        `permissions of ${chat.id}`,
        () => invokeOrThrow('getChat', { chat_id: chat.id }),
        ({ permissions }) =>
          workflow('groupPermissions', {
            chatId: chat.id,
            permissions: isSwitched ? { ...permissions, ...switched } : undefined,
            slowMode,
          }),
      );
      sent(request);
      request.catch((error) => {
        // The workflow has two parts, and its error lists the steps that were completed. If the
        // permissions went through, slow mode is what failed. Any other error, such as a failed
        // read of the chat, is put down to the permissions if some were switched.
        const isDone =
          error instanceof WorkflowError && error.result.completed.includes('setChatPermissions');
        const refused = isSwitched && !isDone ? 'permissions' : 'slow mode';
        report('[EditGroup] permissions save failed', `Couldn't save the ${refused}`)(error);
      });
    }
    onClose();
  }

  return (
    <SettingsFrame title="Permissions" tall reading={reading} onBack={onClose} onSave={save}>
      {values && (
        <>
          <SettingsCard title="What Can Members of This Group Do?">
            <Switches labels={MESSAGE_PERMISSION} values={values} onChange={change} />
            <SwitchGroup
              label="Send Media"
              onWhen="some"
              labels={MEDIA_PERMISSIONS}
              values={values}
              onChange={change}
            />
            <Switches labels={GROUP_PERMISSIONS} values={values} onChange={change} />
          </SettingsCard>
          <SettingsCard>
            <SwitchRow
              disabled
              icon={<Info />}
              label="Change Stars for Messages"
              checked={false}
              onChange={() => {}}
            />
          </SettingsCard>
          <SettingsCard>
            {canRestrictMembersOf(chat) && (
              <SettingsRow label="Exceptions" onClick={() => onOpen('exceptions')} />
            )}
            <SettingsRow label="Removed Members" onClick={() => onOpen('removedUsers')} />
          </SettingsCard>
          <SettingsCard
            title="Slow mode"
            action={
              <Quiet>
                <Info size={16} />
              </Quiet>
            }
            padded
            footnote={!group.supergroup && 'Slow mode has no effect in a basic group.'}
          >
            <SegmentedControl
              slider="Slow mode"
              options={SLOW_MODE_PRESETS}
              value={values.slowMode}
              onChange={(slowMode) => change({ slowMode })}
            />
          </SettingsCard>
        </>
      )}
    </SettingsFrame>
  );
}
