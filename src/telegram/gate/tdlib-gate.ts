import type { AccountLifecycle } from '../../core/account';
import type { FileAccessGuard } from '../../core/files';
import { prepareGroupPhoto } from '../../services/images';
import { errorMessage } from '../../shared/error-text';
import { isRecord } from '../../shared/records';
import { ExplainedRefusal } from '../../shared/telegram-failures';
import type { TdlibAnswer, TdlibFailure, TdlibRefusalCode, TdlibRequest } from '../../shared/telegram-gate';
import type { MessagingService } from '../messaging';
import type { TelegramObject } from '../port';
import type { SendRequest } from '../requests';
import type { TelegramRuntime } from '../runtime';
import { type FollowUpServices, followUp } from './follow-ups';
import { assertLocalFilesAllowed, namesLocalFiles } from './local-files';
import {
  quietAuthMethods,
  searchingMethods,
  tdlibAllowedOptions,
  tdlibLifecycleMethods,
  tdlibMethodsWhilePending,
  tdlibRefusedMethods,
} from './methods';

type Fields = Record<string, unknown>;

/** The code of the error when a bot does not confirm a press in time. */
const BOT_SILENT = 502;

interface Refusal extends TdlibFailure {
  code: TdlibRefusalCode;
  applies(method: string, fields: Fields, isAccountActive: boolean): boolean;
}

const identityPending = {
  code: 'ACCOUNT_IDENTITY_PENDING',
  error: 'Account identity verification is still pending',
} as const;

/** Tried in this order, before anything is done for the request. */
const refusals: readonly Refusal[] = [
  {
    code: 'INVALID_TDLIB_REQUEST',
    error: 'Invalid TDLib request',
    applies: (method, { _ = method, '@type': type = method }) =>
      typeof method !== 'string' || _ !== method || type !== method,
  },
  {
    code: 'TDLIB_METHOD_NOT_ALLOWED',
    error: 'This Telegram request is not available',
    applies: (method, { name }) =>
      tdlibRefusedMethods.has(method) || (method === 'setOption' && !tdlibAllowedOptions.has(name)),
  },
  {
    code: 'ACCOUNT_LIFECYCLE_CONTROLLER_REQUIRED',
    error: 'Telegram lifecycle commands require an explicit account reset intent',
    applies: (method) => tdlibLifecycleMethods.has(method),
  },
  {
    ...identityPending,
    applies: (method, _fields, isAccountActive) => !isAccountActive && !tdlibMethodsWhilePending.has(method),
  },
];

const campaignMethods = new Set(['bulkMessaging.preview', 'bulkMessaging.send']);

/**
 * Handles the requests that are for the campaign sender and not for Telegram; returns at once whether this is
 * one.
 */
export type BulkMessagingDispatch = (request: {
  method: string;
  params: unknown;
  tdInvoke: SendRequest;
}) => { handled: false } | { handled: true; result: Promise<object> };

export interface TdlibGateOptions extends Omit<FollowUpServices, 'send'> {
  runtime: Pick<
    TelegramRuntime,
    'getCachedAccentColors' | 'getClient' | 'invokeDirect' | 'invokeWithRecovery'
  >;
  account: Pick<AccountLifecycle, 'isAccountActive'>;
  guard: Pick<FileAccessGuard, 'allowEmbeddedLocalFiles' | 'isPathAllowedForPage'>;
  messaging: Pick<MessagingService, 'setDraft'>;
  dispatchBulkMessaging?: BulkMessagingDispatch;
}

/**
 * Passes the page's raw requests to Telegram. It allows what the page may ask for at this time, and
 * resolves once the mirror shows what a request has changed. Refusals and failures are returned, not thrown.
 */
export class TdlibGate {
  private readonly followUpServices: FollowUpServices;

  constructor(private readonly options: TdlibGateOptions) {
    const { reader, runtime, topics } = options;
    this.followUpServices = { reader, topics, send: runtime.invokeWithRecovery };
  }

  async handleTdlibInvoke(request: TdlibRequest): Promise<TdlibAnswer> {
    const { account, guard, runtime } = this.options;
    const { method } = request;
    const fields = isRecord(request.params) ? request.params : {};
    const isAccountActive = account.isAccountActive();
    const refusal = refusals.find(({ applies }) => applies(method, fields, isAccountActive));
    if (refusal) return { error: refusal.error, code: refusal.code };
    try {
      // Only requests with files wait here. A delayed draft would arrive after the message that it became, and stay.
      if (namesLocalFiles(fields)) await assertLocalFilesAllowed(guard, fields);
    } catch {
      return { error: 'File is not allowed for upload', code: 'LOCAL_FILE_NOT_ALLOWED' };
    }
    // The check of a file on a slow drive may last until the user has signed out.
    if (isAccountActive && !account.isAccountActive()) return { ...identityPending };
    if (campaignMethods.has(method)) return { error: 'Campaigns is temporarily unavailable.' };
    if (method === 'getAccentColors') return { ...runtime.getCachedAccentColors() };
    if (!runtime.getClient()) {
      console.error('TDLib client not initialized yet!');
      return { error: 'TDLib client not initialized' };
    }
    try {
      return await this.execute(method, fields);
    } catch (error) {
      const { code } = (error ?? {}) as { code?: unknown };
      const isExpected = code === 404 && searchingMethods.has(method);
      if (!isExpected) logInvokeFailure(method, error);
      return {
        error: errorMessage(error),
        ...(error instanceof ExplainedRefusal && { refusal: error.refusal }),
        ...(code === BOT_SILENT && { refusal: String(code) }),
      };
    }
  }

  private async execute(method: string, fields: Fields): Promise<TdlibAnswer> {
    const { dispatchBulkMessaging, guard, messaging, runtime } = this.options;
    const campaign = dispatchBulkMessaging?.({ method, params: fields, tdInvoke: runtime.invokeDirect });
    if (campaign?.handled) return (await campaign.result) as TdlibAnswer;
    if (method === 'setChatDraftMessage') return (await messaging.setDraft(fields)) as TdlibAnswer;
    const answer = (await (method === 'setChatPhoto' && fields.photo
      ? this.setChatPhoto(fields)
      : runtime.invokeWithRecovery(method, fields))) as TdlibAnswer;
    const isRefused = answer?.error !== undefined || (answer as TelegramObject | undefined)?._ === 'error';
    if (!isRefused) await followUp(this.followUpServices, method, fields, answer ?? {});
    guard.allowEmbeddedLocalFiles(answer);
    return answer;
  }

  /** Sends the photo as Telegram wants it, made from the image that the user picked. */
  private setChatPhoto(fields: Fields): Promise<unknown> {
    const { photo } = fields;
    const file = isRecord(photo) && photo._ === 'inputChatPhotoStatic' ? photo.photo : null;
    if (!isRecord(file) || file._ !== 'inputFileLocal') {
      throw new Error('Choose a local JPG, PNG, or WebP image.');
    }
    const { account, runtime } = this.options;
    return prepareGroupPhoto(String(file.path), (path) => {
      if (!account.isAccountActive()) throw new Error(identityPending.error); // signed out meanwhile
      return runtime.invokeWithRecovery('setChatPhoto', {
        chat_id: Number(fields.chat_id),
        photo: { _: 'inputChatPhotoStatic', photo: { _: 'inputFileLocal', path } },
      });
    });
  }
}

function logInvokeFailure(method: string, error: unknown): void {
  if (quietAuthMethods.has(method)) console.warn('telegram.auth.invoke_failed', { method });
  else console.error(`🚨 Error invoking ${method}:`, error);
}
