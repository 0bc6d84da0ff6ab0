/*
 * Sends changes of forum topics to Telegram and turns refused answers into exceptions.
 * `topicActions` binds the actions to one topic. Pinning, muting and closing pass through
 * `showing`, which overrides the displayed value while the request runs; renaming and deleting
 * show nothing in advance.
 */
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { showOutcome } from '../../foundation/ui';
import {
  clearTopicStateOverrideField,
  setTopicMuted,
  setTopicStateOverride,
  type TopicStateOverride,
  throwIfRefused,
} from '../../telegram/data';
import { topicThreadId } from './topicRules';

/** Each throws when Telegram refuses the change. */
interface TopicActions {
  setPinned(isPinned: boolean): Promise<unknown>;
  setMuted(isMuted: boolean): Promise<unknown>;
  setClosed(isClosed: boolean): Promise<unknown>;
  rename(name: string): Promise<unknown>;
  deleteTopic(): Promise<unknown>;
}

export async function createTopic(chatId: number, name: string, iconColor: number): Promise<void> {
  const answer = await chatProjectionClient.createForumTopic({ chatId, name, iconColor });
  // A refusal arrives as an ordinary answer, so without this check the caller would take it for
  // success.
  throwIfRefused('createForumTopic', answer);
}

export function topicActions(topic: ForumTopicRow): TopicActions {
  // Computed once, so the actions keep their target even if they run after another topic has been
  // opened.
  const target = { chatId: Number(topic.chatId), messageThreadId: topicThreadId(topic) };

  /** Shows the new value in the topic's row while the request is running. */
  async function showing(
    field: keyof TopicStateOverride,
    value: boolean,
    request: () => Promise<unknown>,
  ): Promise<void> {
    // Set before the request starts, so the row changes without waiting for the answer.
    setTopicStateOverride(target.chatId, target.messageThreadId, { [field]: value });
    try {
      await request();
    } finally {
      // Runs after success and failure alike: after a refusal, the row falls back to its stored
      // value. Only this field is cleared, so if muting is still running when pinning ends, the
      // muted override stays.
      clearTopicStateOverrideField(target.chatId, target.messageThreadId, field);
    }
  }

  return {
    setPinned: (isPinned) =>
      showing('isPinned', isPinned, async () => {
        const answer = await chatProjectionClient.toggleForumTopicIsPinned({ ...target, isPinned });
        throwIfRefused('toggleForumTopicIsPinned', answer);
        // Reached only if the line before did not throw, so a refused change does not get here.
        showOutcome();
      }),
    setMuted: (isMuted) =>
      showing('isMuted', isMuted, () => setTopicMuted(target.chatId, target.messageThreadId, isMuted)),
    setClosed: (isClosed) =>
      showing('isClosed', isClosed, async () => {
        const answer = await chatProjectionClient.toggleForumTopicIsClosed({ ...target, isClosed });
        throwIfRefused('toggleForumTopicIsClosed', answer);
      }),
    rename: async (name) =>
      throwIfRefused('editForumTopic', await chatProjectionClient.editForumTopic({ ...target, name })),
    deleteTopic: async () =>
      throwIfRefused('deleteForumTopic', await chatProjectionClient.deleteForumTopic(target)),
  };
}
