/*
 * Decides whether a topic row in the mirror already reflects a request that changed it. Each
 * method name maps to a test of the row against the request's fields, and the same keys, plus
 * deletion, form the exported set of changing requests, so a new entry in the map extends both.
 */
import { flag } from '../../services/sqlite';
import { isRecord, parseRecord } from '../../shared/records';
import type { ForumTopicRow } from '../../shared/telegram-records';
import { isSameToTelegram } from '../../shared/telegram-text';

type Fields = Record<string, unknown>;

/** Whether the stored topic shows what the request of that name has changed. */
const shownChanges = new Map<string, (topic: ForumTopicRow, fields: Fields) => boolean>([
  ['createForumTopic', () => true],
  ['editForumTopic', (topic, { name }) => isSameToTelegram(topic.name ?? '', String(name))],
  ['toggleForumTopicIsPinned', (topic, { is_pinned }) => flag(topic.isPinned) === is_pinned],
  ['toggleForumTopicIsClosed', (topic, { is_closed }) => flag(topic.isClosed) === is_closed],
  ['toggleGeneralForumTopicIsHidden', (topic, { is_hidden }) => flag(topic.isHidden) === is_hidden],
  [
    'setForumTopicNotificationSettings',
    ({ rawJson }, { notification_settings }) => {
      const stored = notificationSettingsIn(rawJson);
      // A topic that still follows the default never counts as shown. Durations are not compared:
      // 3,600 and 9 both mean muted, 0 does not.
      return stored?.use_default_mute_for === false && isMuted(stored) === isMuted(notification_settings);
    },
  ],
]);

/** The requests that change the topics of a forum. */
export const forumTopicMutationMethods: ReadonlySet<string> = new Set([
  ...shownChanges.keys(),
  'deleteForumTopic',
]);

export function showsChange(topic: ForumTopicRow, method: string, fields: Fields): boolean {
  // A method without a test counts as not shown.
  return shownChanges.get(method)?.(topic, fields) ?? false;
}

function notificationSettingsIn(rawJson: string | null): Fields | null {
  const notification_settings = parseRecord(rawJson)?.notification_settings;
  return isRecord(notification_settings) ? notification_settings : null;
}

const isMuted = (settings: unknown) => isRecord(settings) && Number(settings.mute_for ?? 0) > 0;
