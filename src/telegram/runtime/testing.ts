/*
 * Lets tests run the Telegram runtime against a scripted port instead of a real client. Requests
 * go from the runtime to ScriptedTelegram, which records them and looks up an answer by the
 * request's name; updates go the other way, through listeners that the runtime registers on its
 * client. serveChats fills in the answers about chats, and createTestRuntime wires everything to a
 * test core and returns the recorded calls beside the runtime. A test usually calls establish
 * before it acts and dispose when it is done.
 */
import { silentCrashReporter } from '../../core/observability';
import { createTestCore } from '../../core/testing';
import { ClientListeners } from '../client-listeners';
import { createTdChangeBus } from '../mirror';
import type {
  TelegramClient,
  TelegramError,
  TelegramObject,
  TelegramParameters,
  TelegramPort,
} from '../port';
import { TdListPrimer } from './list-primer';
import { createTelegramRuntime, type TelegramRuntimeOptions } from './runtime';

type Answer = (request: TelegramObject) => unknown;

/** A Telegram that responds as a test defines; a request without an answer gets `{ _: 'ok' }`. */
export class ScriptedTelegram implements TelegramPort {
  /** What clients were opened with. */
  readonly opened: TelegramParameters[] = [];
  /** Every request so far. */
  readonly requests: TelegramObject[] = [];
  /**
   * Keyed by the request's `_` and looked up at the time of the request, so a test can replace an
   * answer midway.
   */
  readonly answers: Record<string, Answer> = {};
  private readonly listeners = new ClientListeners();
  /**
   * One flag serves all clients of this port: opening a new one makes isClosed false for an older
   * one too.
   */
  private closed = true;
  /** What closing waits for. */
  closing: Promise<void> = Promise.resolve();

  createClient(parameters: TelegramParameters): TelegramClient {
    this.opened.push(parameters);
    this.closed = false;
    return {
      invoke: async (request) => {
        // A request to a closed client is refused before it is recorded, so it does not show up in
        // `requests`.
        if (this.closed) throw new Error('A closed client cannot be reused, create a new client');
        this.requests.push(request);
        // An answer that returns nothing also becomes `{ _: 'ok' }`, which is how loadChats
        // succeeds; one that throws rejects the request.
        return ((await this.answers[request._]?.(request)) ?? { _: 'ok' }) as TelegramObject;
      },
      onUpdate: (listener) => this.listeners.onUpdate(listener),
      onError: (listener) => this.listeners.onError(listener),
      close: async () => {
        // Closing is recorded like a request, so `sent('close')` finds it. Until `closing`
        // resolves the client still counts as open and takes requests.
        this.requests.push({ _: 'close' });
        await this.closing;
        this.closed = true;
      },
      isClosed: () => this.closed,
    };
  }

  /** The requests of one name, in their order. */
  sent(method: string): TelegramObject[] {
    return this.requests.filter((request) => request._ === method);
  }

  emit(...updates: TelegramObject[]): void {
    for (const update of updates) this.listeners.tell(update);
  }

  fail(error: unknown): void {
    this.listeners.report(error);
  }

  signIn(): void {
    this.emit({
      _: 'updateAuthorizationState',
      authorization_state: { _: 'authorizationStateReady' },
    });
  }
}

export function telegramError(code: number, message: string): TelegramError {
  return Object.assign(new Error(message), { code });
}

/** A response that the test gives later. */
export function laterAnswer<T = unknown>(): {
  promise: Promise<T>;
  give(answer: T): void;
  refuse(error: unknown): void;
} {
  // The placeholders satisfy the compiler, which cannot tell that the promise's callback runs at
  // once and replaces them.
  let give: (answer: T) => void = () => {};
  let refuse: (error: unknown) => void = () => {};
  const promise = new Promise<T>((resolve, reject) => {
    give = resolve;
    refuse = reject;
  });
  return { promise, give, refuse };
}

/** A chat as Telegram describes it, in the main list. */
export function madeChat(id: number, fields: Record<string, unknown> = {}): TelegramObject {
  // The order grows with the id, so chat 9 stands above chat 5. Given fields replace whole
  // properties: passing `positions` drops the place in the main list.
  return {
    _: 'chat',
    id,
    title: `Chat ${id}`,
    type: { _: 'chatTypePrivate', user_id: id },
    positions: [{ _: 'chatPosition', list: { _: 'chatListMain' }, order: String(id), is_pinned: false }],
    ...fields,
  };
}

/** Makes Telegram announce these chats on demand, as it does, and know them by their ids. */
export function serveChats(
  telegram: ScriptedTelegram,
  lists: { main?: TelegramObject[]; archive?: TelegramObject[] },
) {
  // How many chats of a list have been announced. Calling serveChats again starts from zero with
  // new answers.
  const loaded = new Map<string, number>();
  // A list other than main and archive, such as a folder, counts as empty.
  const chatsOf = ({ chat_list }: TelegramObject): [list: string, chats: TelegramObject[]] => {
    const list = (chat_list as TelegramObject)._;
    return [
      list,
      (list === 'chatListMain' ? lists.main : list === 'chatListArchive' ? lists.archive : []) ?? [],
    ];
  };
  telegram.answers.loadChats = (request) => {
    const [list, chats] = chatsOf(request);
    const from = loaded.get(list) ?? 0;
    // The 404 is the sign that a list is at its end. With three chats and a limit of 2, the calls
    // announce two, then one, then fail.
    if (from >= chats.length) throw telegramError(404, 'Not Found');
    const batch = chats.slice(from, from + Number(request.limit));
    // Advanced before the updates go out, so a listener that asks for more at once gets the next
    // batch, not the same one.
    loaded.set(list, from + batch.length);
    telegram.emit(...batch.map((chat) => ({ _: 'updateNewChat', chat })));
  };
  // Gives the complete list, whatever the limit and however much has been loaded.
  telegram.answers.getChats = (request) => {
    const chatIds = chatsOf(request)[1].map(({ id }) => id);
    return { _: 'chats', total_count: chatIds.length, chat_ids: chatIds };
  };
  // Ids are compared strictly, so a chat id sent as a string is not found.
  telegram.answers.getChat = ({ chat_id }) => {
    const chat = [...(lists.main ?? []), ...(lists.archive ?? [])].find(({ id }) => id === chat_id);
    if (!chat) throw telegramError(400, 'Chat not found');
    return chat;
  };
}

/** The runtime on a scripted Telegram; everything else is real except the desktop and the time. */
export async function createTestRuntime(overrides: Partial<TelegramRuntimeOptions> = {}) {
  const core = await createTestCore();
  // Chosen once up here so that the change bus, the primer and the runtime share the same time,
  // also when a test brings its own clock.
  const clock = overrides.clock ?? core.clock;
  const telegram = new ScriptedTelegram();
  // With no chats at all, loadChats fails with 404 at the first call; a test that needs chats
  // calls serveChats again.
  serveChats(telegram, {});
  const tdChangeBus = createTdChangeBus((changes) => core.broadcasts.broadcastTdChanged(changes), clock);
  const tdListPrimer = new TdListPrimer(core.account.taskDrain, clock);
  const recoveryDialogs: unknown[][] = [];
  const notified: TelegramObject[] = [];
  const connected: boolean[] = [];
  // The method counts on the object by its name, not through `this`, so it also works when passed
  // on alone.
  const telegramKey = {
    invalidated: 0,
    getTelegramDatabaseKey: () => 'k'.repeat(43).concat('='),
    async invalidateTelegramDatabaseKey() {
      telegramKey.invalidated += 1;
    },
  };
  const runtime = createTelegramRuntime({
    port: telegram,
    app: core.shell.app,
    secrets: { telegramApiId: 1, telegramApiHash: '0'.repeat(32) },
    locale: 'de-DE',
    observability: {
      crashReporter: silentCrashReporter,
      setTdlibConnected: (isConnected) => void connected.push(isConnected),
    },
    telegramKey,
    recovery: {
      // Keeps the arguments of a call together: `recoveryDialogs[0]` is the argument list of the
      // first dialog.
      async showSecureSessionRecoveryDialog(...dialog) {
        recoveryDialogs.push(dialog);
      },
    },
    account: core.account,
    broadcasts: core.broadcasts,
    getDb: () => core.db,
    tdChangeBus,
    tdListPrimer,
    desktopNotificationService: { handleTdlibUpdate: (update) => void notified.push(update) },
    runTelegramEntitySearch: async () => ({ items: [] }),
    clock,
    // A constant makes whatever the runtime derives from chance repeatable. Overrides come after
    // it and win; a replaced fake no longer feeds the matching record returned below.
    random: () => 0,
    ...overrides,
  });
  return {
    ...core,
    telegram,
    runtime,
    tdChangeBus,
    tdListPrimer,
    telegramKey,
    recoveryDialogs,
    notified,
    connected,
    /** The updates that the page has received. */
    forwarded: () => core.page.received('tdlib-update'),
    /** Signs in and starts the projection, as the account's session does. */
    establish() {
      // The client has to come first, since the sign-in update travels through listeners
      // registered on it.
      runtime.ensureClient();
      telegram.signIn();
      core.activate();
      runtime.startAccountProjection();
    },
    async dispose() {
      // The projection is stopped and the clock given a turn while the core still exists; only
      // then is the core disposed of.
      runtime.stopAccountProjection();
      await core.clock.advance(0);
      core.dispose();
    },
  };
}

export type TestRuntime = Awaited<ReturnType<typeof createTestRuntime>>;
