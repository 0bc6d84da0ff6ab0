// The texts in a topic's row, and what the user may do with the topic.
import type * as Td from 'tdlib-types';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { calendarDaysAgo, formatDate, fromUnixTime } from '../../foundation/format';
import type { ComposerDraft } from '../../foundation/stores';
import { attachmentsLabel, contentWording, draftText } from '../../telegram/content';
import { parseRawJson } from '../../telegram/data';

interface TopicCapabilities {
  canMute: boolean;
  canPin: boolean;
  canClose: boolean;
  canEdit: boolean;
  canDelete: boolean;
}

/** The colours that Telegram accepts for a topic; the first is the default. */
export const TOPIC_ICON_COLORS = [
  { name: 'Blue', value: 0x6fb9f0 },
  { name: 'Yellow', value: 0xffd67e },
  { name: 'Violet', value: 0xcb86db },
  { name: 'Green', value: 0x8eee98 },
  { name: 'Pink', value: 0xff93b2 },
  { name: 'Red', value: 0xfb6f5f },
] as const;

export const TOPIC_NAME_MAX_LENGTH = 128;
const UNWORDED_DRAFT = '(Draft Message)';

/** The local mirror stores a whole topic or, until that has been loaded, only its information. */
type StoredTopic = Partial<Td.forumTopic> & { _: string; is_outgoing?: boolean };
const storedTopics = new WeakMap<ForumTopicRow, StoredTopic | null>();

/** Parsed once per row: a forum may have hundreds, and they are read with every keystroke. */
function storedTopic(topic: ForumTopicRow): StoredTopic | null {
  if (!storedTopics.has(topic)) storedTopics.set(topic, parseRawJson<StoredTopic>(topic.rawJson));
  return storedTopics.get(topic) ?? null;
}

export const topicThreadId = (topic: ForumTopicRow) => Number(topic.messageThreadId);
export const topicName = (topic: ForumTopicRow) => topic.name || 'Untitled';
export const topicNotificationSettings = (topic: ForumTopicRow) => storedTopic(topic)?.notification_settings;

/** Whether the signed-in user created the topic. */
export function isTopicOutgoing(topic: ForumTopicRow): boolean {
  const stored = storedTopic(topic);
  return stored?.info?.is_outgoing ?? stored?.is_outgoing ?? false;
}

export function topicCapabilities(
  status: Td.ChatMemberStatus | null,
  { isGeneral, isOutgoing }: { isGeneral: boolean; isOutgoing: boolean },
): TopicCapabilities {
  const holds = (right: 'can_manage_topics' | 'can_delete_messages') =>
    status?._ === 'chatMemberStatusCreator' ||
    (status?._ === 'chatMemberStatusAdministrator' && Boolean(status.rights[right]));
  const isGone = status?._ === 'chatMemberStatusLeft' || status?._ === 'chatMemberStatusBanned';
  const canEdit = !isGeneral && (holds('can_manage_topics') || (isOutgoing && !isGone));
  return {
    canMute: true,
    canPin: holds('can_manage_topics'),
    canClose: canEdit,
    canEdit,
    canDelete: !isGeneral && holds('can_delete_messages'),
  };
}

export function isTopicMuted(topic: ForumTopicRow, isChatMuted = false): boolean {
  const settings = topicNotificationSettings(topic);
  return !settings || settings.use_default_mute_for ? isChatMuted : (settings.mute_for ?? 0) > 0;
}

export function topicStatusLabel({ isClosed, isGeneral }: ForumTopicRow): string {
  if (isClosed) return 'Closed topic';
  return isGeneral ? 'General topic' : 'Topic';
}

export function formatTopicTime(unixSeconds: number | null | undefined): string {
  if (!unixSeconds) return '';
  const date = fromUnixTime(unixSeconds);
  const daysAgo = calendarDaysAgo(date);
  return daysAgo === 1 ? 'Yesterday' : formatDate(date, daysAgo === 0 ? 'time' : 'dayMonth');
}

/** This device's draft takes precedence over Telegram's; null if there is neither. */
export function topicDraftPreview(topic: ForumTopicRow, local: ComposerDraft | undefined): string | null {
  const localWords = local && (local.text || attachmentsLabel(local.attachments));
  if (localWords) return localWords;
  const draft = storedTopic(topic)?.draft_message;
  return draft ? draftText(draft) || UNWORDED_DRAFT : null;
}

export function topicLastMessagePreview(topic: ForumTopicRow): string {
  return contentWording(storedTopic(topic)?.last_message?.content, 'topic');
}
