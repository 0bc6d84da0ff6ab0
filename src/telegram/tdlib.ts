import { getTdjson } from 'prebuilt-tdlib';
import * as tdl from 'tdl';
import { isRecord } from '../shared/records';
import { ClientListeners } from './client-listeners';
import {
  completeUpdate,
  type TelegramClient,
  type TelegramObject,
  type TelegramParameters,
  type TelegramPort,
} from './port';

/** The longest wait for the library's next event, in seconds. */
const RECEIVE_TIMEOUT = 1;

/** Telegram itself, through the installed library. Made once, before any client exists. */
export function createTdlibPort(): TelegramPort {
  tdl.configure({ tdjson: getTdjson(), receiveTimeout: RECEIVE_TIMEOUT });
  return { createClient };
}

function createClient(parameters: TelegramParameters): TelegramClient {
  const client = tdl.createClient({
    apiId: parameters.apiId,
    apiHash: parameters.apiHash,
    databaseDirectory: parameters.databaseDirectory,
    filesDirectory: parameters.filesDirectory,
    databaseEncryptionKey: parameters.databaseEncryptionKey,
    tdlibParameters: {
      use_file_database: true,
      use_chat_info_database: true,
      use_message_database: true,
      use_secret_chats: false,
      system_language_code: parameters.systemLanguageCode,
      application_version: parameters.applicationVersion,
      device_model: parameters.deviceModel,
      system_version: parameters.systemVersion,
    },
  });

  const listeners = new ClientListeners();
  client.on('update', (update) => listeners.tell(completeUpdate(update as unknown as TelegramObject)));
  client.on('error', (error) => listeners.report(error));

  return {
    // `async` turns what the binding throws for a closed client into a failed request.
    async invoke(request) {
      return (await client.invoke(toInstalledShape(request) as never)) as TelegramObject;
    },
    onUpdate: (listener) => listeners.onUpdate(listener),
    onError: (listener) => listeners.onError(listener),
    close: () => client.close(),
    isClosed: () => client.isClosed(),
  };
}

/**
 * Objects of requests whose shape in the installed library (1.8.62) is older than the one used here (1.8.63), by
 * type. Responses need no translation: their readers know both shapes.
 */
const translations: Record<string, ((object: TelegramObject) => TelegramObject) | undefined> = {
  inputMessagePoll({ question, options, is_anonymous, open_period, close_date, is_closed, ...poll }) {
    return {
      _: 'inputMessagePoll',
      question,
      // once an object with a formatted text, now the text itself
      options: Array.isArray(options)
        ? options.map((option) => (isRecord(option) && isRecord(option.text) ? option.text : option))
        : options,
      is_anonymous,
      type: toInstalledPollType(poll),
      open_period,
      close_date,
      is_closed,
    };
  },
  setChatDraftMessage: withTopicObject,
  searchChatMessages: withTopicObject,
};

/** The plain ids by which these requests name a topic would be ignored, and the whole chat meant. */
function withTopicObject(request: TelegramObject): TelegramObject {
  const { message_thread_id, saved_messages_topic_id, ...fields } = request;
  if (message_thread_id) {
    return { topic_id: { _: 'messageTopicForum', forum_topic_id: message_thread_id }, ...fields };
  }
  if (saved_messages_topic_id) {
    return { topic_id: { _: 'messageTopicSavedMessages', saved_messages_topic_id }, ...fields };
  }
  return fields;
}

function toInstalledPollType({ type, allows_multiple_answers }: Record<string, unknown>): unknown {
  if (!isRecord(type)) return type;
  if (type._ === 'inputPollTypeRegular') {
    return { _: 'pollTypeRegular', allow_multiple_answers: allows_multiple_answers === true };
  }
  if (type._ !== 'inputPollTypeQuiz') return type;
  const [correctOption] = Array.isArray(type.correct_option_ids) ? type.correct_option_ids : [];
  return { _: 'pollTypeQuiz', correct_option_id: correctOption, explanation: type.explanation };
}

/** The request with every object that it holds in the installed library's shape. */
export function toInstalledShape<Value>(value: Value): Value;
export function toInstalledShape(value: unknown): unknown {
  if (Array.isArray(value)) return value.map((item) => toInstalledShape(item));
  if (!isRecord(value)) return value;
  const object = Object.fromEntries(
    Object.entries(value).map(([field, item]) => [field, toInstalledShape(item)]),
  );
  return translations[String(value._)]?.(object as TelegramObject) ?? object;
}
