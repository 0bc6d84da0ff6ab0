import type { LegalDocuments } from './authVerificationClient';

/** Whether a link attempt follows the creation of an account or a sign-in. */
export type LinkMode = 'signup' | 'login_reverify';

/** Telegram has sent a login code. */
export interface CodeStage {
  step: 'code';
  /** The number that the code was sent for. */
  phoneNumber: string;
  codeLength: number;
  /** How Telegram sent the code: an `authenticationCodeType…`. */
  deliveryType: string | null;
  /** When another code may be requested, in ms since the epoch; null if Telegram offers none. */
  resendDeadline: number | null;
  resending: boolean;
  codeInput: string;
  codeError: string;
}

/** The current step of the flow with its data. There is no final step: after success the page is left. */
export type SignInStage =
  /** Telegram has not asked for anything yet, or is signed in and the existing session is being confirmed. */
  | { step: 'telegram_auth' }
  /** Telegram has closed its client and will not ask for anything; only a reset helps. */
  | { step: 'telegram_closed' }
  | { step: 'phone'; phoneError: string }
  | CodeStage
  | { step: 'telegram_password'; passwordHint: string; passwordInput: string; passwordError: string }
  | { step: 'detecting_account' }
  | { step: 'signin_password'; zulvoPassword: string }
  | { step: 'signup_password'; zulvoPassword: string; zulvoPasswordConfirm: string }
  /** Telegram is signed in, but the account could not be confirmed. */
  | { step: 'account_recovery' }
  /** The backend refuses the account until the user has accepted the current terms. */
  | { step: 'accept_terms' }
  | { step: 'linking'; linkMode: LinkMode; linkNonce: string }
  | { step: 'forgot_password' }
  | {
      step: 'reset_password_confirm';
      /** The address that the code was sent to, partly masked. */
      destination: string | undefined;
      resetCode: string;
      newPassword: string;
      newPasswordConfirm: string;
    };

export type SignInStep = SignInStage['step'];
export type StageOf<Step extends SignInStep> = Extract<SignInStage, { step: Step }>;

/** The state that the sign-in screens show. */
export interface SignInState {
  stage: SignInStage;
  /** An action of the user is running. */
  busy: boolean;
  flowError: string | null;
  successMessage: string | null;
  /** Digits without the calling code; starts with a plus sign while the user is entering a calling code. */
  phoneInput: string;
  /** The phone number of the authorised Telegram account, which is the user name of the Zulvo account. */
  resolvedPhoneNumber: string;
  legalDocuments: LegalDocuments | null;
  legalLoadFailed: boolean;
  /** The Telegram login is being removed, after which the program restarts. */
  isRestarting: boolean;
  /** The dialog that confirms clearing the device is open. */
  clearDialogOpen: boolean;
}

export const noMessages = { flowError: null, successMessage: null };

export const initialSignInState: SignInState = {
  ...noMessages,
  stage: { step: 'telegram_auth' },
  busy: false,
  phoneInput: '',
  resolvedPhoneNumber: '',
  legalDocuments: null,
  legalLoadFailed: false,
  isRestarting: false,
  clearDialogOpen: false,
};

/** Whether Telegram is asking for the number, the code or its password. */
export function asksForTelegram({ step }: SignInStage): boolean {
  return step === 'phone' || step === 'code' || step === 'telegram_password';
}
