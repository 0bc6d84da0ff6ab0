import type { InvokeListener, ShellMessageEvent, ShellMessages } from '../../platform/shell';
import { logOperation } from '../../shared/log-record';
import type { AccountContext } from '../account';
import type { AnswerOf, InvokeChannel, PayloadOf } from '../bridge/contract';

const scopedChannels = new Set([
  'quickLinks:resolveIcon',
  'contacts:watchImport',
  'contacts:retryImport',
  'feedback:submit',
  'telegram:workflow',
  'media:export',
  'media:download',
  'media:copyImage',
  'media:measure',
  'media:saveAs',
  'sync:setActiveOrg',
]);
const scopedFamilies = ['entity:', 'td:', 'db:', 'org:', 'bulk:'];

/** Channels that are refused unless an account is active, and that drains wait for. */
export function isAccountScopedChannel(channel: string): boolean {
  return scopedChannels.has(channel) || scopedFamilies.some((family) => channel.startsWith(family));
}

const loggedChannels = new Set([
  'td:bulkAddUsersToChats',
  'td:bulkRemoveUsersFromChats',
  'observability:revealLogsFolder',
  'observability:copyDebugInfo',
  'observability:saveDiagnosticsZip',
]);
const loggedFamilies = ['auth:', 'sync:', 'org:'];

/** Channels whose calls are logged as operations. */
export function isLoggedIpcChannel(channel: string): boolean {
  return loggedChannels.has(channel) || loggedFamilies.some((family) => channel.startsWith(family));
}

type LogFields = Record<string, unknown>;

/** What the log may say of a payload: its shape, never its values. */
export function summarizeIpcArgs(payload: unknown): LogFields {
  if (payload === undefined || payload === null) return {};
  if (Array.isArray(payload)) return { arg_count: payload.length };
  if (typeof payload === 'object') return { arg_keys: Object.keys(payload).sort() };
  return { arg_type: typeof payload };
}

export interface HandlerOptions<Payload> {
  /** The fields that the log shows of a call; without it a call is logged without any. */
  summarizeArgs?: (payload: Payload) => LogFields;
}

/**
 * The single entry point for the page's requests: checks who asks and whether an account is active, lets
 * drains wait for account-scoped work, and logs what is worth it.
 */
export class ChannelRegistry {
  private trustedRendererTest: ((url: string) => boolean) | null = null;
  private readonly handleUnguarded: ShellMessages['handle'];

  constructor(
    private readonly messages: ShellMessages,
    private readonly account: AccountContext,
  ) {
    this.handleUnguarded = messages.handle.bind(messages);
  }

  /** Names the pages that may use the channels; until then no sender is trusted. */
  setTrustedRendererTest(test: (url: string) => boolean): void {
    this.trustedRendererTest = test;
  }

  /** True for a message from the top-level frame of the program's own page. Receivers of one-way messages ask it too. */
  isTrustedSender(event: ShellMessageEvent): boolean {
    const { frame } = event;
    return frame !== null && frame.parent === null && this.trustedRendererTest?.(frame.url) === true;
  }

  /** Registers a handler for one channel; the returned function removes it. */
  registerIpcHandler<C extends InvokeChannel>(
    channel: C,
    handler: (
      event: ShellMessageEvent,
      payload: PayloadOf<C>,
      ...more: unknown[]
    ) => AnswerOf<C> | Promise<AnswerOf<C>>,
    options: HandlerOptions<PayloadOf<C>> = {},
  ): () => void {
    const listener = handler as InvokeListener;
    const summarize = options.summarizeArgs as ((payload: unknown) => LogFields) | undefined;
    this.handleUnguarded(
      channel,
      isLoggedIpcChannel(channel)
        ? this.guarded(
            channel,
            logged(channel, (event, payload) => listener(event, payload), summarize ?? (() => ({}))),
          )
        : this.guarded(channel, listener),
    );
    return () => this.messages.removeHandler(channel);
  }

  /** Puts the same guard around every handler that is registered with the shell directly from now on. */
  installIpcAutoLogging(): void {
    this.messages.handle = (channel, listener) => {
      const guarded = this.guarded(channel, listener);
      this.handleUnguarded(
        channel,
        isLoggedIpcChannel(channel) ? logged(channel, guarded, summarizeIpcArgs) : guarded,
      );
    };
  }

  private guarded(channel: string, listener: InvokeListener): InvokeListener {
    const scoped = isAccountScopedChannel(channel);
    return (event, ...args) => {
      if (!this.isTrustedSender(event)) throw new Error(`IPC_SENDER_NOT_TRUSTED: ${channel}`);
      if (!scoped) return listener(event, ...args);
      this.account.accountStore.assertActive();
      const result = listener(event, ...args);
      return result instanceof Promise ? this.account.taskDrain.track(result) : result;
    };
  }
}

function logged(
  channel: string,
  listener: InvokeListener,
  summarize: (payload: unknown) => LogFields,
): InvokeListener {
  return async (event, ...args) => {
    const operation = logOperation('ipc', channel, summarize(args[0]));
    try {
      const answer = await listener(event, ...args);
      operation.success();
      return answer;
    } catch (error) {
      operation.error(error);
      throw error;
    }
  };
}
