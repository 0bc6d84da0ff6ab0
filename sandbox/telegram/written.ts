import type { Account } from './account';
import type { Td } from './td';

/** Something that the user has written: a message or a draft. */
export interface Written {
  chatId: number;
  /** The name of the forum's topic; null in other chats. */
  topic: string | null;
  isComment: boolean;
  /** Undefined for a draft. */
  message?: Td.message;
  text: string;
}

/** The user's messages since the start of the sandbox, and their drafts. */
export function writtenBy(account: Account): Written[] {
  return [...account.chats.all()].flatMap((chat) => {
    const draftIn = (topic: string | null, draft?: Td.draftMessage): Written[] =>
      draft?.input_message_text._ === 'inputMessageText'
        ? [{ chatId: chat.id, topic, isComment: false, text: draft.input_message_text.text.text }]
        : [];
    const topics = chat.group?.switches.is_forum ? [...account.topics.of(chat).values()] : [];
    return [
      ...chat.history.written.filter(({ is_outgoing }) => is_outgoing).map((it) => messageOf(account, it)),
      ...draftIn(null, chat.draft),
      ...topics.flatMap(({ info, draft }) => draftIn(info.name, draft)),
    ];
  });
}

function messageOf(account: Account, message: Td.message): Written {
  const { chat_id: chatId, topic_id: topic, content } = message;
  const words = 'text' in content ? content.text : 'caption' in content ? content.caption : null;
  return {
    chatId,
    topic: topic?._ === 'messageTopicForum' ? topicName(account, chatId, topic.forum_topic_id) : null,
    isComment: topic?._ === 'messageTopicThread',
    message,
    text: typeof words === 'object' ? (words?.text ?? '') : '',
  };
}

export function topicName(account: Account, chatId: number, topicId: number): string | null {
  const chat = account.chats.find(chatId);
  if (!chat?.group?.switches.is_forum) return null;
  return account.topics.of(chat).get(topicId)?.info.name ?? null;
}
