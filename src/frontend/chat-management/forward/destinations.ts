import { nameMatcher } from '../../../shared/fold';
import { parseRecord } from '../../../shared/records';
import type { ChatSummary, ForumTopicRow } from '../../../shared/telegram-records';

/** One chosen destination; the thread and its name are set only for a topic. */
export interface ForwardTarget {
  chatId: number;
  messageThreadId?: number;
  topicName?: string;
}

const SEND_PERMISSION_KEYS = [
  'can_send_basic_messages',
  'can_send_audios',
  'can_send_documents',
  'can_send_photos',
  'can_send_videos',
  'can_send_video_notes',
  'can_send_voice_notes',
  'can_send_polls',
  'can_send_other_messages',
] as const;

const isGroupOrChannel = ({ chatType }: ChatSummary) =>
  chatType === 'chatTypeBasicGroup' || chatType === 'chatTypeSupergroup';

/** Unknown permissions count as allowed: Telegram refuses the messages if they are not. */
function canPostToChat(chat: ChatSummary): boolean {
  const status = chat.membershipStatus;
  if (chat.accessState === 'unavailable') return false;
  if (status === 'chatMemberStatusLeft' || status === 'chatMemberStatusBanned') return false;
  if (status === 'chatMemberStatusCreator' || status === 'chatMemberStatusAdministrator') return true;
  if (chat.chatTypeMeta?.isChannel) return !status;
  const permissions = isGroupOrChannel(chat) ? parseRecord(chat.permissionsJson) : null;
  return !permissions || SEND_PERMISSION_KEYS.some((key) => permissions[key] !== false);
}

/** The possible destinations of several lists, without duplicates; a chat keeps its first position. */
export function mergePostableChats(...lists: (readonly ChatSummary[])[]): ChatSummary[] {
  const byId = new Map<string, ChatSummary>();
  for (const chat of lists.flat()) if (!byId.has(chat.chatId)) byId.set(chat.chatId, chat);
  return [...byId.values()].filter(canPostToChat);
}

export function chatTypeLabel({ chatType, chatTypeMeta }: ChatSummary): string {
  if (chatType === 'chatTypePrivate') return 'Private Chat';
  if (chatType === 'chatTypeBasicGroup') return 'Group';
  if (chatType === 'chatTypeSupergroup') return chatTypeMeta?.isChannel ? 'Channel' : 'Supergroup';
  return 'Chat';
}

/** The topics whose name contains the text, General first. */
export function offeredTopics(topics: readonly ForumTopicRow[], text: string): ForumTopicRow[] {
  const matches = nameMatcher(text);
  return topics
    .filter((topic) => !(topic.isHidden && topic.isGeneral))
    .filter(({ name }) => matches(name))
    .sort((a, b) => b.isGeneral - a.isGeneral);
}
