import { type Clock, delay, systemClock } from '../../shared/concurrency';
import { isRecord } from '../../shared/records';
import type { Td } from '../mirror';
import type { TelegramClient, TelegramError, TelegramObject } from '../port';

/** The code of errors whose message must not be shown: a service notification explains them. */
const EXPLAINED_ELSEWHERE = 406;
/** How far apart a refusal and its explanation may arrive, in milliseconds. */
const EXPLANATION_DELAY_MS = 2_000;
const UNEXPLAINED = 'Telegram has refused this.';

/** Gives each refusal of that code the text of Telegram's service notification in place of its own. */
export function explainRefusals(client: TelegramClient, clock: Clock = systemClock): TelegramClient {
  let latest = { text: UNEXPLAINED, at: Number.NEGATIVE_INFINITY };
  const isRecent = () => clock.now() - latest.at <= EXPLANATION_DELAY_MS;
  const explanation = () => (isRecent() ? latest.text : UNEXPLAINED);
  client.onUpdate((update) => {
    const text = update._ === 'updateServiceNotification' && textOf(update.content);
    if (text) latest = { text, at: clock.now() };
  });
  return {
    async invoke(request) {
      try {
        return await client.invoke(request);
      } catch (error) {
        if ((error as TelegramError).code !== EXPLAINED_ELSEWHERE) throw error;
        if (!isRecent()) await delay(clock, EXPLANATION_DELAY_MS);
        const explained = new Error(explanation(), { cause: error });
        throw Object.assign(explained, { code: EXPLAINED_ELSEWHERE });
      }
    },
    onUpdate: (listener) => client.onUpdate((update) => listener(explainFailedSend(update, explanation))),
    onError: (listener) => client.onError(listener),
    close: () => client.close(),
    isClosed: () => client.isClosed(),
  };
}

function explainFailedSend(update: TelegramObject, explanation: () => string): TelegramObject {
  if (update._ !== 'updateMessageSendFailed') return update;
  const { error, message } = update as unknown as Td.updateMessageSendFailed;
  if (error.code !== EXPLAINED_ELSEWHERE) return update;
  const explained = { ...error, message: explanation() };
  const sending_state = { ...message.sending_state, error: explained };
  return { ...update, error: explained, message: { ...message, sending_state } };
}

function textOf(content: unknown): string | null {
  const { text, caption }: Record<string, unknown> = isRecord(content) ? content : {};
  const formatted = text ?? caption;
  return isRecord(formatted) && typeof formatted.text === 'string' ? formatted.text : null;
}
