/*
 * Lists a supergroup's recent events, each with its action, the user's name and the local time.
 * The log is read when the view follows the chat, and the frame shows placeholder rows or a retry
 * until a value has arrived. Nothing can be edited here, so the frame gets no `onSave` and its
 * second button is "Done".
 */
import { fromUnixTime } from '../../../foundation/format';
import { Activity } from '../../../foundation/icons';
import { useFollow } from '../../../foundation/kit';
import { EmptyState, SettingsCard, SettingsRow } from '../../../foundation/ui';
import { groupIdsOf } from '../../../telegram/data';
import { SettingsFrame } from '../frame/SettingsFrame';
import { readingOf, type SettingsViewProps } from '../frame/settingsView';
import { loadRecentActions } from './recentActions';

export function RecentActionsView({ group: { chat }, onClose }: SettingsViewProps) {
  // For a basic group the event log is not requested. The empty array still counts as a loaded
  // value, so the view shows "No recent actions found." instead of loading forever.
  const log = useFollow(chat.id, {
    read: async () => (groupIdsOf(chat).supergroupId ? loadRecentActions(chat.id) : []),
  });
  return (
    <SettingsFrame title="Recent Actions" tall surface="dark" reading={readingOf(log)} onBack={onClose}>
      {log.value?.length ? (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls the log once it has the focus
        <section aria-label="Event log" tabIndex={0} data-long-list>
          <SettingsCard>
            {log.value.map(({ id, action, userName, date }) => (
              <SettingsRow
                key={id}
                label={action}
                description={
                  <>
                    by <bdi>{userName}</bdi> · {fromUnixTime(date).toLocaleString()}
                  </>
                }
              />
            ))}
          </SettingsCard>
        </section>
      ) : (
        <EmptyState compact icon={<Activity />} title="No recent actions found." />
      )}
    </SettingsFrame>
  );
}
