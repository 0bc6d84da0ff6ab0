import type { ResetDelivery } from '../../foundation/session';
import { DEFAULT_CODE_LENGTH } from './authorizationStates';
import type { LegalDocuments } from './authVerificationClient';

/** Where the flow stands. There is no last step: success leaves the page. */
export type SignInStep =
  | 'telegram_auth'
  | 'detecting_account'
  | 'signin_password'
  | 'signup_password'
  | 'account_recovery'
  | 'linking'
  | 'forgot_password'
  | 'reset_password_confirm';

/** Whether a link attempt follows the creation of an account or a sign-in. */
export type LinkMode = 'signup' | 'login_reverify';

/** Everything that the sign-in screens show. */
export interface SignInState {
  step: SignInStep;
  /** A request runs. */
  busy: boolean;
  flowError: string | null;
  successMessage: string | null;

  /** Telegram has closed its client and will ask for nothing more; only a reset leads on. */
  hasTelegramClosed: boolean;

  showPhoneScreen: boolean;
  /** Digits without the calling code. */
  phoneInput: string;
  phoneError: string;

  showCodeScreen: boolean;
  /** The number that the code was sent for. */
  codePhoneNumber: string;
  codeInput: string;
  codeLength: number;
  /** How Telegram sent the code: an `authenticationCodeType…`. */
  deliveryType: string | null;
  /** From when another code may be requested, in ms since the epoch; null when Telegram offers none. */
  resendDeadline: number | null;
  resending: boolean;
  codeError: string;

  showPasswordScreen: boolean;
  passwordHint: string;
  telegramPasswordInput: string;
  telegramPasswordError: string;

  /** The number of the authorised Telegram account, which is the user name of the Zulvo account. */
  resolvedPhoneNumber: string;
  zulvoPassword: string;
  zulvoPasswordConfirm: string;
  legalDocuments: LegalDocuments | null;
  legalLoadFailed: boolean;
  /** The backend lets the account in only once it has accepted the current terms. */
  mustAcceptLegal: boolean;

  resetDelivery: ResetDelivery | null;
  resetCode: string;
  newPassword: string;
  newPasswordConfirm: string;

  /** Names the link attempt that is being waited for. */
  linkNonce: string | null;
  linkMode: LinkMode | null;
}

export const noTelegramScreen = { showPhoneScreen: false, showCodeScreen: false, showPasswordScreen: false };
export const noMessages = { flowError: null, successMessage: null };
export const noResetInputs = { resetCode: '', newPassword: '', newPasswordConfirm: '' };

export const initialSignInState: SignInState = {
  ...noTelegramScreen,
  ...noMessages,
  ...noResetInputs,
  step: 'telegram_auth',
  busy: false,
  hasTelegramClosed: false,
  phoneInput: '',
  phoneError: '',
  codePhoneNumber: '',
  codeInput: '',
  codeLength: DEFAULT_CODE_LENGTH,
  deliveryType: null,
  resendDeadline: null,
  resending: false,
  codeError: '',
  passwordHint: '',
  telegramPasswordInput: '',
  telegramPasswordError: '',
  resolvedPhoneNumber: '',
  zulvoPassword: '',
  zulvoPasswordConfirm: '',
  legalDocuments: null,
  legalLoadFailed: false,
  mustAcceptLegal: false,
  resetDelivery: null,
  linkNonce: null,
  linkMode: null,
};

/** Whether Telegram asks for the number, the code or its password. */
export function showsTelegramScreen(state: SignInState): boolean {
  return state.showPhoneScreen || state.showCodeScreen || state.showPasswordScreen;
}
