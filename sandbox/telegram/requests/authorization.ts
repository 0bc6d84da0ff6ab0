/*
 * Leads a device through signing in, where the device's authorization state decides which requests
 * are accepted. A phone number leads to a code; a correct code leads to the password, straight to
 * being signed in, or to registration if nobody has the number. The phone number and the count of
 * wrong passwords are kept per device between these requests. Logging out, destroying and closing
 * end the device from any state and differ only in whether it is to be forgotten.
 */
import type { Device } from '../device';
import { invalid, tooManyRequests } from '../refusal';
import type { Td } from '../td';
import { digitsOf } from '../world-index';
import { type Handlers, ok } from './handlers';

/**
 * Used both to cut the code from the phone number and to tell the client its length, so the two
 * agree.
 */
const CODE_LENGTH = 5;
/** Seconds until another code may be requested. */
const CODE_TIMEOUT = 60;
/** How many wrong passwords are allowed before Telegram requires a pause, and its length in seconds. */
const PASSWORD_TRIES = 5;
const PASSWORD_WAIT = 60;

/** The progress of the sign-in on a device. */
interface SignIn {
  /**
   * Digits only, and empty until a number was accepted.
   */
  phoneNumber: string;
  wrongPasswords: number;
}
/**
 * Keyed weakly, so the progress disappears together with its device.
 */
const signIns = new WeakMap<Device, SignIn>();

/** The login code for the number: its last five digits. */
export const codeFor = (phoneNumber: string) => digitsOf(phoneNumber).slice(-CODE_LENGTH);

/**
 * The type parameter admits only existing state names, so a misspelled state does not compile.
 */
function expectState<State extends Td.AuthorizationState['_']>(
  device: Device,
  method: string,
  ...states: State[]
): void {
  if (!states.includes(device.authorization._ as State)) throw invalid(`Call to ${method} unexpected`);
}

/**
 * Returns the stored record itself, not a copy; callers change it in place.
 */
function signInOf(device: Device): SignIn {
  const signIn = signIns.get(device) ?? { phoneNumber: '', wrongPasswords: 0 };
  signIns.set(device, signIn);
  return signIn;
}

/**
 * Also decides what a resend would do: after a code by Telegram message comes an SMS, and after an
 * SMS nothing more.
 */
function askForCode(device: Device, phoneNumber: string, type: Td.AuthenticationCodeType): void {
  device.setAuthorization({
    _: 'authorizationStateWaitCode',
    code_info: {
      _: 'authenticationCodeInfo',
      phone_number: phoneNumber,
      type,
      next_type:
        type._ === 'authenticationCodeTypeSms'
          ? undefined
          : { _: 'authenticationCodeTypeSms', length: CODE_LENGTH },
      timeout: CODE_TIMEOUT,
    },
  });
}

/** Signs the person in after the phone number was verified, or requests the password first. */
function passSignIn(device: Device, userId: number): void {
  const password = device.telegram.passwordOf(userId);
  if (password) {
    device.setAuthorization({
      _: 'authorizationStateWaitPassword',
      password_hint: password.hint,
      has_recovery_email_address: false,
      has_passport_data: false,
      recovery_email_address_pattern: '',
    });
  } else device.signIn(userId);
}

export const authorizationRequests = {
  getAuthorizationState: (_request, device) => device.authorization,

  getCurrentState: (_request, device) => ({ _: 'updates', updates: device.currentState() }),

  // Later states are accepted too, so that a person can go back and enter a different number. This
  // is also the way out of the registration state.
  setAuthenticationPhoneNumber({ phone_number = '' }, device) {
    expectState(
      device,
      'setAuthenticationPhoneNumber',
      'authorizationStateWaitPhoneNumber',
      'authorizationStateWaitOtherDeviceConfirmation',
      'authorizationStateWaitCode',
      'authorizationStateWaitPassword',
      'authorizationStateWaitRegistration',
    );
    const digits = digitsOf(phone_number);
    if (digits.length < 7 || digits.length > 15) throw invalid('PHONE_NUMBER_INVALID');
    signInOf(device).phoneNumber = digits;
    askForCode(device, digits, { _: 'authenticationCodeTypeTelegramMessage', length: CODE_LENGTH });
    return ok;
  },

  resendAuthenticationCode(_request, device) {
    // Checked here instead of with expectState, because the comparison also tells the compiler
    // that code_info exists.
    const state = device.authorization;
    if (state._ !== 'authorizationStateWaitCode')
      throw invalid('Call to resendAuthenticationCode unexpected');
    if (!state.code_info.next_type) throw invalid("Authentication code can't be resend");
    askForCode(device, state.code_info.phone_number, state.code_info.next_type);
    return ok;
  },

  checkAuthenticationCode({ code = '' }, device) {
    expectState(device, 'checkAuthenticationCode', 'authorizationStateWaitCode');
    const { phoneNumber } = signInOf(device);
    if (code === '') throw invalid('PHONE_CODE_EMPTY');
    // For a number that ends in 12345, the code is 12345.
    if (code !== codeFor(phoneNumber)) throw invalid('PHONE_CODE_INVALID');
    const userId = device.telegram.index.userIdByPhone(phoneNumber);
    if (userId !== undefined) passSignIn(device, userId);
    else {
      device.setAuthorization({
        _: 'authorizationStateWaitRegistration',
        terms_of_service: {
          _: 'termsOfService',
          text: { _: 'formattedText', text: 'Be kind to each other.', entities: [] },
          min_user_age: 0,
          show_popup: false,
        },
      });
    }
    return ok;
  },

  registerUser(_request, device) {
    expectState(device, 'registerUser', 'authorizationStateWaitRegistration');
    throw invalid('PHONE_NUMBER_APP_SIGNUP_FORBIDDEN'); // only Telegram's own applications may
  },

  checkAuthenticationPassword({ password = '' }, device) {
    expectState(device, 'checkAuthenticationPassword', 'authorizationStateWaitPassword');
    const signIn = signInOf(device);
    // The password state is entered in passSignIn, after this same number had led to a user, and
    // entering another number leaves that state. So the user is there.
    const userId = device.telegram.index.userIdByPhone(signIn.phoneNumber)!;
    // Comes before the comparison: five wrong passwords are answered as invalid, and the sixth
    // attempt is told to retry after 60 seconds even if it is right.
    if (signIn.wrongPasswords >= PASSWORD_TRIES) throw tooManyRequests(PASSWORD_WAIT);
    if (password !== device.telegram.passwordOf(userId)?.text) {
      signIn.wrongPasswords += 1;
      throw invalid('PASSWORD_HASH_INVALID');
    }
    device.signIn(userId);
    return ok;
  },

  requestQrCodeAuthentication(_request, device) {
    // The state that this request sets is not in the list, so asking again while a link is shown
    // is refused.
    expectState(
      device,
      'requestQrCodeAuthentication',
      'authorizationStateWaitPhoneNumber',
      'authorizationStateWaitCode',
      'authorizationStateWaitPassword',
    );
    const link = 'tg://login?token=c2FuZGJveA';
    device.setAuthorization({ _: 'authorizationStateWaitOtherDeviceConfirmation', link });
    return ok;
  },

  logOut(_request, device) {
    device.end({ forget: true });
    return ok;
  },

  destroy(_request, device) {
    device.end({ forget: true });
    return ok;
  },

  close(_request, device) {
    device.end({ forget: false });
    return ok;
  },
} satisfies Handlers;
