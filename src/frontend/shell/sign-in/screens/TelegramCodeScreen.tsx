/*
 * Asks for the login code that Telegram sent and offers another one where Telegram allows it.
 * Code, error and busy flag come in as props and each edit goes back through setCode; the only
 * local state is the clock in useNow. The delivery type picks the subtitle and the advice, while
 * resendDeadline decides between a note and a ResendOffer that counts down to it.
 */
import { useEffect, useState } from 'react';
import { SECOND_MS } from '../../../../shared/time-units';
import { formatMediaDuration } from '../../../foundation/format';
import { CodeBoxes } from './CodeBoxes';
import { isCodeComplete } from './codeEditing';
import { GetTelegramCard } from './GetTelegramCard';
import {
  DifferentNumberButton,
  FormError,
  FormLinks,
  FormNote,
  PhoneNumber,
  SignInForm,
  SubmitButton,
  TextButton,
} from './SignInForm';

/**
 * Serves both as a key of deliveryTexts and in the test for arrivesInApp, so the subtitle and the
 * advice cannot disagree.
 */
const IN_APP_DELIVERY = 'authenticationCodeTypeTelegramMessage';

const deliveryTexts: Readonly<Record<string, string>> = {
  [IN_APP_DELIVERY]: 'Telegram sent a code to the Telegram app on your other device.',
  authenticationCodeTypeSms: 'Telegram sent a code to your phone by SMS.',
  authenticationCodeTypeCall: 'Telegram is calling your phone with the code.',
};

function codeDeliveryText(deliveryType: string | null): string {
  // A missing type and one without an entry both end in the general sentence.
  return deliveryTexts[deliveryType ?? ''] ?? 'Enter the verification code Telegram sent you.';
}

interface TelegramCodeScreenProps {
  code: string;
  codeLength: number;
  deliveryType: string | null;
  phoneNumber: string;
  busy: boolean;
  /**
   * Tells a request for another code from a check of the typed one, as busy can be set for both:
   * the submit button says 'Verifying…' only when busy is set without this.
   */
  resending: boolean;
  /** In ms since the epoch; null if Telegram offers no other code. */
  resendDeadline: number | null;
  telegramPhoneNumberCodeError: string;
  setCode(code: string): void;
  sendPhoneNumberCode(): void;
  onResend(): void;
  onResetLogin(): void;
}

export function TelegramCodeScreen(props: TelegramCodeScreenProps) {
  const { code, codeLength, deliveryType, phoneNumber, busy, resending, resendDeadline } = props;
  const error = props.telegramPhoneNumberCodeError;
  // An unknown delivery type is treated like the app, so the user is still told where to look and
  // how to get Telegram.
  const arrivesInApp = deliveryType === null || deliveryType === IN_APP_DELIVERY;
  return (
    <SignInForm
      title="Check Telegram"
      subtitle={codeDeliveryText(deliveryType)}
      onSubmit={props.sendPhoneNumberCode}
    >
      <FormLinks>
        <p>
          {phoneNumber && (
            <>
              <PhoneNumber>{phoneNumber}</PhoneNumber>
              {' · '}
            </>
          )}
          <DifferentNumberButton disabled={busy} onClick={props.onResetLogin} />
        </p>
      </FormLinks>
      <CodeBoxes
        code={code}
        length={codeLength}
        disabled={busy}
        isInvalid={error !== ''}
        onChange={props.setCode}
      />
      <SubmitButton disabled={busy || !isCodeComplete(code, codeLength)}>
        {busy && !resending ? 'Verifying…' : 'Submit'}
      </SubmitButton>
      <FormError>{error}</FormError>
      {resendDeadline === null ? (
        <FormNote>
          {arrivesInApp
            ? 'Didn’t get a code? Check Telegram on your phone or another computer where you’re logged in.'
            : 'Didn’t get a code? Telegram hasn’t offered another one. Use a different number to try again.'}
        </FormNote>
      ) : (
        <ResendOffer
          key={resendDeadline}
          deadline={resendDeadline}
          busy={busy}
          resending={resending}
          onResend={props.onResend}
        />
      )}
      {arrivesInApp && (
        <GetTelegramCard>
          Codes only arrive in the Telegram app. Create an account there first, then sign in again.
        </GetTelegramCard>
      )}
    </SignInForm>
  );
}

type ResendOfferProps = Pick<TelegramCodeScreenProps, 'busy' | 'resending' | 'onResend'> & {
  deadline: number;
};

/**
 * Mounted with the deadline as its key, so a new deadline starts with a fresh clock reading. A
 * reading kept from before could be almost a second old and show 61 seconds for a wait of 60.
 */
function ResendOffer({ deadline, busy, resending, onResend }: ResendOfferProps) {
  // Rounded up, so the button stays locked for the last fraction: 400 ms left still count as 1.
  // Past the deadline the difference is negative and is held at 0.
  const seconds = Math.max(0, Math.ceil((deadline - useNow()) / SECOND_MS));
  const remaining = formatMediaDuration(seconds);
  const offer = seconds > 0 ? `Resend code in ${remaining}` : 'Resend code';
  return (
    <FormLinks>
      <p>
        Didn’t get a code?{' '}
        <TextButton disabled={busy || seconds > 0} onClick={onResend}>
          {resending ? 'Requesting code…' : offer}
        </TextButton>
      </p>
    </FormLinks>
  );
}

/**
 * The current time, updated every second and when the user returns: timers of a hidden window are throttled.
 */
function useNow(): number {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // Reads the real time instead of adding a second per tick, so late or skipped ticks do not
    // make the countdown lag.
    const read = () => setNow(Date.now());
    const timer = setInterval(read, SECOND_MS);
    window.addEventListener('focus', read);
    document.addEventListener('visibilitychange', read);
    // The interval and both listeners must end with the component, or they would go on setting its
    // state.
    return () => {
      clearInterval(timer);
      window.removeEventListener('focus', read);
      document.removeEventListener('visibilitychange', read);
    };
  }, []);
  return now;
}
