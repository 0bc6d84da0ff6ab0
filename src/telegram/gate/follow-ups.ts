/*
 * Decides from a table what has to happen after Telegram has fulfilled a request, and does it. For
 * each request followUp walks the whole table in order, so several steps can apply to one method,
 * and each is awaited before the next begins. The steps read entities again through the reader,
 * correct forum topics through the watcher or send one more request. A step that fails is logged
 * and the walk goes on.
 */
import { logFailure } from '../../shared/log-record';
import { type ForumTopicWatcher, forumTopicMutationMethods } from '../commands';
import type { TelegramEntityReader } from '../entities';
import type { SendRequest } from '../requests';
import { chatRefreshMethods, memberChangingMethods, supergroupRefreshMethods } from './methods';

type Fields = Record<string, unknown>;

export interface FollowUpServices {
  reader: Pick<TelegramEntityReader, 'readEntity' | 'forgetAdministrators'>;
  topics: Pick<ForumTopicWatcher, 'reconcile' | 'refreshUnread'>;
  send: SendRequest;
}

/** What is done after Telegram has fulfilled a request, and before the page gets the result. */
interface FollowUp {
  /** The console warning for its failure. */
  warning: string;
  follows(method: string, fields: Fields): boolean;
  run(services: FollowUpServices, method: string, fields: Fields, answer: Fields): Promise<unknown>;
}

const followUps: readonly FollowUp[] = [
  {
    warning: 'chat.projection_refresh_failed',
    // A missing, null or zero chat_id leaves nothing to refresh, so the step is skipped.
    follows: (method, { chat_id }) => chatRefreshMethods.has(method) && Boolean(chat_id),
    run({ reader }, method, { chat_id }) {
      // Comes before the refresh, so the kept administrators are gone even if reading the chat
      // then fails.
      if (memberChangingMethods.has(method)) reader.forgetAdministrators(Number(chat_id));
      return refreshChat(reader, Number(chat_id));
    },
  },
  {
    warning: 'group.projection_refresh_failed',
    follows: (method, { supergroup_id }) => supergroupRefreshMethods.has(method) && Boolean(supergroup_id),
    run: ({ reader }, _method, { supergroup_id }) => refreshSupergroup(reader, Number(supergroup_id)),
  },
  {
    warning: 'topic.projection_recovery_failed',
    // The one step that also needs Telegram's answer, which reconcile gets along with the fields.
    follows: (method) => forumTopicMutationMethods.has(method),
    run: ({ topics }, method, fields, answer) => topics.reconcile(method, fields, answer),
  },
  {
    warning: 'topic.projection_refresh_failed',
    follows: (method) => method === 'readChatList',
    run: ({ topics }, _method, { chat_list }) => topics.refreshUnread(chat_list),
  },
  {
    warning: 'Failed to clear marked-unread state after opening chat:',
    follows: (method, { chat_id }) => method === 'openChat' && chat_id !== undefined && chat_id !== null,
    run: ({ send }, _method, { chat_id }) =>
      send('toggleChatIsMarkedAsUnread', { chat_id: chat_id as number, is_marked_as_unread: false }),
  },
];

/** Brings the mirror up to date with a fulfilled request; a failure here never makes the request a failed one. */
export async function followUp(
  services: FollowUpServices,
  method: string,
  fields: Fields,
  answer: Fields,
): Promise<void> {
  // One after another, each with its own try, so a failed step neither stops the later ones nor
  // reaches the caller.
  for (const step of followUps) {
    if (!step.follows(method, fields)) continue;
    try {
      await step.run(services, method, fields, answer);
    } catch (error) {
      console.warn(step.warning, error);
      // The record names the method but leaves out the fields, which can hold what the user wrote.
      logFailure('telegram.follow_up_failed', error, { method });
    }
  }
}

type Reader = FollowUpServices['reader'];

/**
 * The chat has to be read first, because its type tells which group belongs to it. The last
 * argument asks for a new copy even when the mirror has a fresh one. Chats that are neither
 * supergroups nor basic groups need no second read.
 */
async function refreshChat(reader: Reader, chatId: number): Promise<void> {
  const { type } = await reader.readEntity('chat', chatId, true);
  if (type._ === 'chatTypeSupergroup') await refreshSupergroup(reader, type.supergroup_id);
  else if (type._ === 'chatTypeBasicGroup') {
    await reader.readEntity('basicGroupFullInfo', type.basic_group_id, true);
  }
}

/**
 * Both reads need only the id, so they run together. If either fails, the whole step counts as
 * failed and gives one warning.
 */
async function refreshSupergroup(reader: Reader, supergroupId: number): Promise<void> {
  await Promise.all([
    reader.readEntity('supergroup', supergroupId, true),
    reader.readEntity('supergroupFullInfo', supergroupId, true),
  ]);
}
