export type SecureStorageErrorCode =
  /** The credential store cannot be used now. */
  | 'unavailable'
  /** A file or folder could not be read, written or removed. */
  | 'io'
  /** Stored data exists but cannot be used. */
  | 'unreadable';

/** A failure of secure storage, with a message written for the user. */
export class SecureStorageError extends Error {
  override readonly name = 'SecureStorageError';

  constructor(
    readonly code: SecureStorageErrorCode,
    message: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
