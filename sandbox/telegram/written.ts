import type { Account } from './account';
import type { Td } from './td';

/** Something that the user has written: a message or a draft. */
export interface Written {
  chatId: number;
  /** The forum's topic; null in other chats. */
  topicId: number | null;
  /** The channel's post on which it comments. */
  post: Pick<Td.forwardSource, 'chat_id' | 'message_id'> | null;
  /** Undefined for a draft. */
  message?: Td.message;
  text: string;
  entities: Td.textEntity[];
}

/** The messages that the user has written or edited since the start of the sandbox, and their drafts. */
export function writtenBy(account: Account): Written[] {
  return [...account.chats.all()].flatMap((chat) => {
    const draftIn = (topicId: number | null, draft?: Td.draftMessage): Written[] => {
      if (draft?.input_message_text._ !== 'inputMessageText') return [];
      const { text, entities } = draft.input_message_text.text;
      return [{ chatId: chat.id, topicId, post: null, text, entities }];
    };
    const topics = chat.group?.switches.is_forum ? [...account.topics.of(chat).values()] : [];
    return [
      ...chat.history.written.filter(({ is_outgoing }) => is_outgoing).map((it) => messageOf(account, it)),
      ...draftIn(null, chat.draft),
      ...topics.flatMap(({ info, draft }) => draftIn(info.forum_topic_id, draft)),
    ];
  });
}

function messageOf(account: Account, message: Td.message): Written {
  const { chat_id: chatId, topic_id: topic, content } = message;
  const words = 'text' in content ? content.text : 'caption' in content ? content.caption : null;
  const { text, entities } = typeof words === 'object' && words ? words : { text: '', entities: [] };
  const root =
    topic?._ === 'messageTopicThread'
      ? account.chats.find(chatId)?.history.get(topic.message_thread_id)
      : undefined;
  return {
    chatId,
    topicId: topic?._ === 'messageTopicForum' ? topic.forum_topic_id : null,
    post: root?.forward_info?.source ?? null,
    message,
    text,
    entities,
  };
}

/** Null if the chat has no topic with that name. */
export function findTopic(account: Account, chatId: number, name: string): number | null {
  const chat = account.chats.find(chatId);
  if (!chat?.group?.switches.is_forum) return null;
  const topics = [...account.topics.of(chat).values()];
  return topics.find(({ info }) => info.name === name)?.info.forum_topic_id ?? null;
}
