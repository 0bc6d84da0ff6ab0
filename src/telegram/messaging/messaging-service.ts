import type { AccountStoreGuard } from '../../core/account';
import { type ChannelRegistry, IdempotentCommandRegistry } from '../../core/ipc';
import { codedError } from '../../shared/coded-error';
import { Epoch, KeyedLanes } from '../../shared/concurrency';
import { errorMessage } from '../../shared/error-text';
import { isRecord } from '../../shared/records';
import type {
  ForwardDestination,
  MessagingEditRequest,
  MessagingForwardRequest,
  MessagingForwardResult,
  MessagingSendRequest,
  MessagingSendResult,
} from '../../shared/telegram-conversations';
import { typeName } from '../mirror/td';
import { accountChanged, PageService, requestsOfAccount } from '../page-service';
import type { SendRequest } from '../requests';
import { ChatDrafts, type DraftVersion } from './chat-drafts';

const MAX_DESTINATIONS = 1_000;

const sendMethods = new Set(['sendMessage', 'sendMessageAlbum']);
const editMethods = new Set(['editMessageText', 'editMessageCaption']);

export interface MessagingServiceOptions {
  send: SendRequest;
  account: Pick<AccountStoreGuard, 'assertActive'>;
  /** Fails with LOCAL_FILE_NOT_ALLOWED when the request names a file that the page may not read. */
  assertLocalFilesAllowed: (request: unknown) => Promise<void>;
}

/**
 * Sends, edits and forwards messages exactly once, however often the page repeats a request, and clears the draft
 * that a sent message came from. Every write of a draft passes here, so that a newer draft is never lost.
 */
export class MessagingService extends PageService {
  private readonly epoch = new Epoch();
  private readonly sends = new IdempotentCommandRegistry();
  private readonly forwards = new IdempotentCommandRegistry();
  private readonly send: SendRequest;
  private readonly drafts: ChatDrafts;
  /** Requests reach Telegram in the order of a chat's messages, however long the check of their files takes. */
  private lanes = new KeyedLanes<number>();

  constructor(private readonly options: MessagingServiceOptions) {
    super();
    this.send = requestsOfAccount(options.send, options.account);
    this.drafts = new ChatDrafts(this.send);
  }

  reset(): void {
    this.epoch.raise();
    this.lanes = new KeyedLanes();
    this.sends.reset();
    this.forwards.reset();
    this.drafts.reset();
  }

  /** Saves a chat's draft: what the page's `setChatDraftMessage` carries. */
  setDraft(params: Record<string, unknown>): Promise<unknown> {
    return this.drafts.save(params);
  }

  protected handleChannels(registry: ChannelRegistry) {
    const { account } = this.options;
    return [
      registry.registerIpcHandler('messaging:send', async (_event, request) => {
        try {
          account.assertActive();
          return await this.sendMessage(request);
        } catch (error) {
          return { result: { error: errorMessage(error) }, draftCleanupError: null };
        }
      }),
      registry.registerIpcHandler('messaging:edit', (_event, request) => {
        account.assertActive();
        return this.editMessage(request);
      }),
      registry.registerIpcHandler('messaging:forward', (_event, request) => {
        account.assertActive();
        return this.forward(request);
      }),
    ];
  }

  // ----------------------------------------------------------------------------------------- sending, editing

  async sendMessage(request: MessagingSendRequest): Promise<MessagingSendResult> {
    const isValid = sendMethods.has(request?.method) && isId(request.params?.chat_id);
    if (!isValid) throw codedError('INVALID_SEND');
    return this.execute(request);
  }

  async editMessage(request: MessagingEditRequest): Promise<MessagingSendResult> {
    const { chat_id, message_id } = request?.params ?? {};
    const isValid = editMethods.has(request?.method) && isId(chat_id) && isId(message_id);
    if (!isValid) throw codedError('INVALID_EDIT');
    return this.execute(request);
  }

  private async execute(request: MessagingSendRequest | MessagingEditRequest): Promise<MessagingSendResult> {
    const chatId = request.params.chat_id as number;
    // Before the first wait: whatever the user types from now on is a new draft.
    const draftVersion = this.drafts.versionOf(chatId);
    const assertSameSession = this.epoch.guard(accountChanged);
    const { outcome } = await this.lanes.run(chatId, async () => {
      await this.options.assertLocalFilesAllowed(request);
      assertSameSession(); // a file on a slow drive may take until somebody else has signed in
      return { outcome: this.perform(request, draftVersion) }; // in a record, so that the lane does not wait for it
    });
    return outcome;
  }

  private perform(
    request: MessagingSendRequest | MessagingEditRequest,
    draftVersion: DraftVersion,
  ): Promise<MessagingSendResult> {
    const chatId = request.params.chat_id as number;
    return this.sends.run(request.requestId, request, async (assertCurrent) => {
      const params = withDraftKept(request.params);
      const result = (await this.send(request.method as string, params)) as MessagingSendResult['result'];
      assertCurrent();
      let draftCleanupError: string | null = null;
      if (!request.preserveDraft && !params.topic_id && !params.message_thread_id) {
        try {
          await this.drafts.clear(chatId, draftVersion);
        } catch (error) {
          draftCleanupError = errorMessage(error);
        }
      }
      return { result, draftCleanupError };
    });
  }

  // ---------------------------------------------------------------------------------------------- forwarding

  /** Forwards to one chat after another; a chat that refuses does not stop the others. */
  async forward(request: MessagingForwardRequest): Promise<MessagingForwardResult> {
    if (!isRecord(request) || !isForwardRequest(request)) throw codedError('INVALID_FORWARD');
    return this.forwards.run(request.requestId, request, async (assertCurrent) => {
      const outcomes: MessagingForwardResult['outcomes'] = [];
      for (const destination of distinct(request.destinations)) {
        assertCurrent();
        const outcome = await this.forwardTo(destination, request).catch((error) => ({
          error: errorMessage(error),
        }));
        assertCurrent();
        const { chatId, messageThreadId } = destination;
        outcomes.push({ chatId, messageThreadId, ...outcome });
      }
      return { outcomes };
    });
  }

  private async forwardTo(
    { chatId, messageThreadId }: ForwardDestination,
    { fromChatId, messageIds }: MessagingForwardRequest,
  ): Promise<{ error: string | null; arrivedCount?: number }> {
    const { messages } = await this.send('forwardMessages', {
      chat_id: chatId,
      from_chat_id: fromChatId,
      message_ids: messageIds,
      ...(messageThreadId && { topic_id: { _: 'messageTopicForum', forum_topic_id: messageThreadId } }),
    });
    // Telegram returns null in place of each message that it could not forward.
    const arrivedCount = (messages ?? []).filter(Boolean).length;
    const lost = messageIds.length - arrivedCount;
    if (lost === 0) return { error: null };
    if (arrivedCount === 0) return { error: 'The messages could not be forwarded' };
    return { error: `${lost} of ${messageIds.length} messages could not be forwarded`, arrivedCount };
  }
}

const isId = (id: unknown) => Number.isSafeInteger(id);

function isForwardRequest({ fromChatId, messageIds, destinations }: MessagingForwardRequest): boolean {
  return (
    isId(fromChatId) &&
    Array.isArray(messageIds) &&
    messageIds.length > 0 &&
    messageIds.every(isId) &&
    Array.isArray(destinations) &&
    destinations.length <= MAX_DESTINATIONS &&
    destinations.every((place) => isId(place?.chatId) && isId(place.messageThreadId ?? 0))
  );
}

/** Each destination once, at its first place. */
function distinct(destinations: readonly ForwardDestination[]): Iterable<ForwardDestination> {
  return new Map(
    destinations.map((destination) => [
      `${destination.chatId}:${destination.messageThreadId ?? 0}`,
      destination,
    ]),
  ).values();
}

/**
 * The request's fields, with every text set to leave the saved draft alone: that is cleared here, where it is
 * known.
 */
function withDraftKept(params: Record<string, unknown>): Record<string, unknown> {
  const { _, '@type': _type, ...fields } = params;
  const keepDraft = (content: unknown) =>
    typeName(content) === 'inputMessageText' ? { ...(content as object), clear_draft: false } : content;
  if (fields.input_message_content) fields.input_message_content = keepDraft(fields.input_message_content);
  if (Array.isArray(fields.input_message_contents)) {
    fields.input_message_contents = fields.input_message_contents.map(keepDraft);
  }
  return fields;
}
