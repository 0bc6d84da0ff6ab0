/// <reference types="@prebuilt-tdlib/types" />
import { act, cleanup } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { afterEach } from 'vitest';
import { exposeBridge } from '../../../core/bridge/bridge';
import type {
  AnswerOf,
  EventChannel,
  EventContract,
  InvokeChannel,
  PayloadOf,
  SendChannel,
  SendContract,
} from '../../../core/bridge/contract';
import type { TdlibFailure, TdlibRequest } from '../../../shared/telegram-gate';
import { runResets } from '../stores';

/** A partial value: a test gives only the fields that matter to it. */
export type Sample<Value> = Value extends readonly (infer Item)[]
  ? readonly Sample<Item>[]
  : Value extends object
    ? { [Field in keyof Value]?: Sample<Value[Field]> }
    : Value;

/** A fixed response, or a function that returns it; if the function throws, the request fails. */
type Script<Payload, Answer> = Answer | Promise<Answer> | ((payload: Payload) => Answer | Promise<Answer>);

type TelegramParams<Method extends Td.$FunctionName> = Omit<Td.$FunctionInputByName[Method], '_'>;

export interface ScriptedBridge {
  /** Sets the response of a channel. A request without a script fails. */
  answer<C extends InvokeChannel>(channel: C, script: Script<PayloadOf<C>, Sample<AnswerOf<C>>>): void;
  /** Makes requests on a channel fail with the message. */
  fail(channel: InvokeChannel, message: string): void;
  /** Sets the response of a Telegram method; `{ error }` is a refusal, which is also the default. */
  answerTelegram<Method extends Td.$FunctionName>(
    method: Method,
    script: Script<TelegramParams<Method>, Sample<Td.$FunctionResultByName[Method]> | TdlibFailure>,
  ): void;
  /** The payloads of the requests on a channel so far. */
  calls<C extends InvokeChannel>(channel: C): PayloadOf<C>[];
  /** The parameters of the calls of a Telegram method so far. */
  telegramCalls<Method extends Td.$FunctionName>(method: Method): TelegramParams<Method>[];
  /** The payloads of the one-way messages on a channel so far. */
  sent<C extends SendChannel>(channel: C): SendContract[C][];
  /** Delivers an event of the main process inside `act`. */
  emit<E extends EventChannel>(channel: E, payload: Sample<EventContract[E]>): void;
  /** Delivers one of Telegram's updates. */
  emitUpdate(update: Sample<Td.Update>): void;
  /** Whether the page still listens to a channel. */
  isListening(channel: EventChannel): boolean;
}

type Listener = (event: unknown, payload: unknown) => void;

function play(script: unknown, payload: unknown): unknown {
  return typeof script === 'function' ? script(payload) : script;
}

/**
 * Installs the real bridge on `window`, over a main process scripted by the test. Call once, at the top of a
 * test file: after each test the page is unmounted, and scripts, records, stores and web storage are emptied.
 */
export function scriptBridge(): ScriptedBridge {
  const scripts = new Map<string, unknown>();
  const telegramScripts = new Map<string, unknown>();
  const listeners = new Map<string, Set<Listener>>();
  const messages: Array<{ channel: string; payload: unknown }> = [];

  const askTelegram = ({ method, params }: TdlibRequest) =>
    telegramScripts.has(method)
      ? play(telegramScripts.get(method), params ?? {})
      : { error: `No answer is scripted for ${method}` };

  const globals = {};
  exposeBridge(
    {
      async invoke(channel, payload) {
        messages.push({ channel, payload });
        if (scripts.has(channel)) return play(scripts.get(channel), payload);
        if (channel === 'tdlib-invoke') return askTelegram(payload as TdlibRequest);
        throw new Error(`No answer is scripted for ${channel}`);
      },
      send: (channel, payload) => void messages.push({ channel, payload }),
      on: (channel, listener) =>
        void listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener)),
      removeListener: (channel, listener) => void listeners.get(channel)?.delete(listener),
      pathForFile: async (file) => `/picked/${file.name}`,
      privateMemoryKb: async () => 0,
    },
    globals,
  );
  Object.assign(window, globals);

  afterEach(() => {
    cleanup();
    runResets('account', 'telegram', 'cache');
    localStorage.clear();
    sessionStorage.clear();
    history.replaceState(null, '', '#/');
    scripts.clear();
    telegramScripts.clear();
    messages.length = 0;
  });

  const payloadsOf = <Payload>(channel: string) =>
    messages.filter((message) => message.channel === channel).map(({ payload }) => payload as Payload);
  const emit = (channel: string, payload: unknown) =>
    void act(() => {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener({}, payload);
    });

  return {
    answer: (channel, script) => void scripts.set(channel, script),
    fail: (channel, message) => void scripts.set(channel, () => Promise.reject(new Error(message))),
    answerTelegram: (method, script) => void telegramScripts.set(method, script),
    calls: payloadsOf,
    telegramCalls: (method) =>
      payloadsOf<TdlibRequest>('tdlib-invoke')
        .filter((request) => request.method === method)
        .map(({ params }) => (params ?? {}) as never),
    sent: payloadsOf,
    emit,
    emitUpdate: (update) => emit('tdlib-update', update),
    isListening: (channel) => Boolean(listeners.get(channel)?.size),
  };
}
