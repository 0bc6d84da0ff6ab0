/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import type { TelegramClient } from './port';

/** The name of a request that Telegram's library knows. */
export type TelegramMethod = Td.$FunctionName;

/** What a request of that name carries. A name that is known only at run time, such as one from the page, carries anything. */
export type RequestFields<Method extends string> = Method extends TelegramMethod
  ? OrNull<Omit<Td.$FunctionInputByName[Method], '_'>> & TranslatedFields<Method>
  : Record<string, unknown>;

/** What the port writes as the installed library wants it. */
type TranslatedFields<Method> = Method extends 'setChatDraftMessage'
  ? { message_thread_id?: number }
  : unknown;

/** Telegram reads a field that is null as an absent one. */
type OrNull<Fields> = { [Field in keyof Fields]: Fields[Field] | null };

export type AnswerTo<Method extends string> = Method extends TelegramMethod
  ? Td.$FunctionResultByName[Method]
  : unknown;

/** A name written in the code must be a known one. */
type Known<Method extends string> = string extends Method ? Method : Method & TelegramMethod;

/** Sends one request to Telegram. A request that the program builds itself compiles only with its right fields. */
export type SendRequest = <Method extends string>(
  method: Method & Known<Method>,
  fields?: RequestFields<Method>,
) => Promise<AnswerTo<Method>>;

/** Gives a way to send requests the compiler's checks. */
export function checked(
  send: (method: string, fields?: Record<string, unknown>) => Promise<unknown>,
): SendRequest {
  return send as SendRequest;
}

export function requestsTo(client: TelegramClient): SendRequest {
  return checked((method, fields) => client.invoke({ ...fields, _: method }));
}
