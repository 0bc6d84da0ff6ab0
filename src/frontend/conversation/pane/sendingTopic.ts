import type { Forum } from '../topics';

const GENERAL_THREAD_ID = 1;

/** The topic to send to: the open one, else the replied message's, else General. Undefined outside forums. */
export function sendingThreadId(
  forum: Pick<Forum, 'isForum' | 'selectedThreadId' | 'topics'>,
  replyTopicId: number | undefined,
): number | undefined {
  if (!forum.isForum) return undefined;
  const general = forum.topics.find((topic) => topic.isGeneral === 1);
  return forum.selectedThreadId ?? replyTopicId ?? Number(general?.messageThreadId ?? GENERAL_THREAD_ID);
}
