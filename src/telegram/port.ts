/**
 * The interface to Telegram, implemented by TDLib or, in the sandbox, by a simulated Telegram. Objects are
 * TDLib's own JSON, named by `_`; where the installed library's shapes differ from those used here, the
 * implementation translates.
 */
export interface TelegramPort {
  /** Opens the local session; the client answers Telegram's request for its parameters by itself. */
  createClient(parameters: TelegramParameters): TelegramClient;
}

export interface TelegramParameters {
  apiId: number;
  apiHash: string;
  databaseDirectory: string;
  filesDirectory: string;
  /** The key of the local database, 44 characters of base64. */
  databaseEncryptionKey: string;
  systemLanguageCode: string;
  applicationVersion: string;
  deviceModel: string;
  systemVersion: string;
}

/** A TDLib object: its type under `_`, its fields in snake case, 64-bit numbers as text. */
export interface TelegramObject {
  _: string;
  [field: string]: unknown;
}

/** Telegram's refusal of a request. */
export interface TelegramError extends Error {
  code: number;
}

export interface TelegramClient {
  /** Sends one request; fails with a `TelegramError`. */
  invoke(request: TelegramObject): Promise<TelegramObject>;
  /**
   * Calls the listener with every update, in Telegram's order, after the listeners that subscribed earlier.
   */
  onUpdate(listener: (update: TelegramObject) => void): () => void;
  /** Calls the listener with failures that belong to no request. */
  onError(listener: (error: unknown) => void): () => void;
  /** Completes when Telegram reports the session closed. */
  close(): Promise<void>;
  isClosed(): boolean;
}

/**
 * Telegram leaves out null fields; in this update a missing message means that the chat has none any more.
 */
export function completeUpdate(update: TelegramObject): TelegramObject {
  return update._ === 'updateChatLastMessage' ? { last_message: null, ...update } : update;
}
