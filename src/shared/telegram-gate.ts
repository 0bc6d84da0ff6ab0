/** One of Telegram's own requests, as the page sends it. */
export interface TdlibRequest {
  method: string;
  params?: Record<string, unknown> | null;
}

/** Why a request did not reach Telegram. */
export type TdlibRefusalCode =
  | 'INVALID_TDLIB_REQUEST'
  | 'TDLIB_METHOD_NOT_ALLOWED'
  | 'ACCOUNT_LIFECYCLE_CONTROLLER_REQUIRED'
  | 'ACCOUNT_IDENTITY_PENDING'
  | 'LOCAL_FILE_NOT_ALLOWED';

/** A refusal by the program carries a code; a refusal by Telegram, or any other failure, does not. */
export interface TdlibFailure {
  error: string;
  code?: TdlibRefusalCode;
  /** Telegram's code, if `error` is its explanation for the user. */
  refusal?: string;
}

/** Telegram's unchanged response, or why there is none. */
export type TdlibAnswer = TdlibFailure | { error?: undefined; [field: string]: unknown };
