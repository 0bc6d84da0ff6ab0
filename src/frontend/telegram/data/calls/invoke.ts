import type * as Td from 'tdlib-types';
import type { TelegramWorkflowInput, TelegramWorkflowResult } from '../../../../shared/telegram-commands';
import type { TdlibFailure, TdlibRefusalCode } from '../../../../shared/telegram-gate';

export type TelegramMethod = Td.$FunctionName;

/** The fields of a request. Telegram accepts null as "none". */
export type TelegramFields<Method extends TelegramMethod> = {
  [Field in keyof Omit<Td.$FunctionInputByName[Method], '_'>]: Td.$FunctionInputByName[Method][Field] | null;
};

export type TelegramResult<Method extends TelegramMethod> = Td.$FunctionResultByName[Method];

/** A request that Telegram or the main process refused, with the original error message. */
export class TelegramRefusal extends Error {
  override readonly name = 'TelegramRefusal';

  /**
   * `code` is present when the main process refused, not Telegram; `refusal` is Telegram's code when the message
   * explains it.
   */
  constructor(
    message: string,
    readonly code?: TdlibRefusalCode,
    readonly refusal?: string,
  ) {
    super(message);
  }
}

/** Telegram's own objects have a type name `_`, and some of them an `error` field too. */
export function isRefusal(answer: unknown): answer is TdlibFailure {
  return typeof answer === 'object' && answer !== null && 'error' in answer && !('_' in answer);
}

/** Returns the result of a request, or throws its refusal. */
export function throwIfRefused<Method extends TelegramMethod>(
  method: Method,
  answer: unknown,
): TelegramResult<Method> {
  if (!isRefusal(answer)) return answer as TelegramResult<Method>;
  const hasText = typeof answer.error === 'string' && answer.error !== '';
  throw new TelegramRefusal(hasText ? answer.error : `${method} failed`, answer.code, answer.refusal);
}

/** Sends a request and returns a refusal as a value, for callers that handle refusals with `isRefusal`. */
export function invokeRaw<Method extends TelegramMethod>(
  method: Method,
  fields: TelegramFields<Method> = {} as TelegramFields<Method>,
): Promise<TelegramResult<Method> | TdlibFailure> {
  return window.zulvo.chats.legacy.invoke(method, fields) as Promise<TelegramResult<Method> | TdlibFailure>;
}

/** Sends one request to Telegram; throws a `TelegramRefusal` when it is refused. */
export async function invokeOrThrow<Method extends TelegramMethod>(
  method: Method,
  fields?: TelegramFields<Method>,
): Promise<TelegramResult<Method>> {
  return throwIfRefused(method, await invokeRaw(method, fields));
}

type WorkflowKind = TelegramWorkflowInput['kind'];
type WorkflowFields<Kind extends WorkflowKind> = Omit<Extract<TelegramWorkflowInput, { kind: Kind }>, 'kind'>;

/** A workflow that failed partway. The steps in `result.completed` are not undone. */
export class WorkflowError extends Error {
  override readonly name = 'WorkflowError';

  constructor(readonly result: TelegramWorkflowResult) {
    super(result.error ?? undefined);
  }
}

/** Runs a change that takes several requests; throws a `WorkflowError` when one of them fails. */
export async function workflow<Kind extends WorkflowKind>(
  kind: Kind,
  fields: WorkflowFields<Kind>,
): Promise<TelegramWorkflowResult> {
  const input = { kind, ...fields } as unknown as TelegramWorkflowInput;
  const result = await window.zulvo.chats.runWorkflow({ requestId: crypto.randomUUID(), input });
  if (result.error !== null) throw new WorkflowError(result);
  return result;
}

/**
 * For request fields that should be "none": Telegram accepts null, which the library's types do not allow.
 */
export const TELEGRAM_NULL = null as never;
