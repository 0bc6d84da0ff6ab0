import { type Clock, delay, systemClock } from '../../shared/concurrency';
import { isRecord } from '../../shared/records';
import { ExplainedRefusal, telegramFailure } from '../../shared/telegram-failures';
import type { Td } from '../mirror';
import type { TelegramClient, TelegramError, TelegramObject } from '../port';

/** The code of errors that a service notification explains. */
const EXPLAINED_ELSEWHERE = 406;
/** How far apart a refusal and its explanation may arrive, in milliseconds. */
const EXPLANATION_DELAY_MS = 2_000;
const UNEXPLAINED = 'Telegram has refused this.';

/**
 * Gives each refusal of that code the text of Telegram's service notification. Without one, refusals that the program
 * has words for stay as they are.
 */
export function explainRefusals(client: TelegramClient, clock: Clock = systemClock): TelegramClient {
  let latest = { text: '', at: Number.NEGATIVE_INFINITY };
  /** What the user should read for Telegram's code; null if the program words it itself. */
  function explain(refusal: string): string | null {
    if (clock.now() - latest.at <= EXPLANATION_DELAY_MS) return latest.text;
    return telegramFailure(refusal) === 'unknown' ? UNEXPLAINED : null;
  }
  client.onUpdate((update) => {
    const text = update._ === 'updateServiceNotification' && textOf(update.content);
    if (text) latest = { text, at: clock.now() };
  });

  function explainFailedSend(update: TelegramObject): TelegramObject {
    if (update._ !== 'updateMessageSendFailed') return update;
    const { error, message } = update as unknown as Td.updateMessageSendFailed;
    const text = error.code === EXPLAINED_ELSEWHERE && explain(error.message);
    if (!text) return update;
    const explained = { ...error, message: text };
    const sending_state = { ...message.sending_state, error: explained };
    return { ...update, error: explained, message: { ...message, sending_state } };
  }

  return {
    async invoke(request) {
      try {
        return await client.invoke(request);
      } catch (error) {
        const { code, message: refusal } = error as TelegramError;
        if (code !== EXPLAINED_ELSEWHERE) throw error;
        if (explain(refusal) === UNEXPLAINED) await delay(clock, EXPLANATION_DELAY_MS);
        const text = explain(refusal);
        throw text === null ? error : Object.assign(new ExplainedRefusal(text, refusal), { code });
      }
    },
    onUpdate: (listener) => client.onUpdate((update) => listener(explainFailedSend(update))),
    onError: (listener) => client.onError(listener),
    close: () => client.close(),
    isClosed: () => client.isClosed(),
  };
}

function textOf(content: unknown): string | null {
  const { text, caption }: Record<string, unknown> = isRecord(content) ? content : {};
  const formatted = text ?? caption;
  return isRecord(formatted) && typeof formatted.text === 'string' ? formatted.text : null;
}
