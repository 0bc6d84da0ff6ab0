import { useId, useRef, useState } from 'react';
import { Lock } from '../../../foundation/icons';
import { FieldInput, useFocusWhen } from '../../../foundation/ui';
import { digitsOf } from '../authorizationStates';
import { CountryPicker } from './CountryPicker';
import { countryOfNumber, defaultCountry } from './countries';
import styles from './fields.module.css';
import { toInternationalNumber } from './formatPhoneNumber';
import { GetTelegramCard } from './GetTelegramCard';
import { FormError, FormNote, SignInForm, SubmitButton } from './SignInForm';

export interface TelegramPhoneScreenProps {
  /** Digits without the calling code; starts with a plus sign while the user is entering a calling code. */
  phoneNumber: string;
  setPhoneNumber(phoneNumber: string): void;
  /** Called with the complete number. */
  sendPhoneNumber(phoneNumber: string): void;
  phoneNumberError: string;
  loading?: boolean;
}

/** The country of the number that was sent last, which is shown again without its calling code. */
let sentCountry = defaultCountry;

export function TelegramPhoneScreen({
  phoneNumber,
  setPhoneNumber,
  sendPhoneNumber,
  phoneNumberError,
  loading = false,
}: TelegramPhoneScreenProps) {
  const inputId = useId();
  const input = useRef<HTMLInputElement>(null);
  const [country, setCountry] = useState(phoneNumber ? sentCountry : defaultCountry);
  /** What an input method is still composing: changing it now would double the digits. */
  const [composedText, setComposedText] = useState<string | null>(null);
  useFocusWhen(!loading, () => input.current?.focus());

  const isInternational = phoneNumber.startsWith('+');

  /** The part of the typed text to keep. A number with its own calling code selects the country. */
  function takeNumber(text: string): string {
    const typed = digitsOf(text);
    // Most countries dial 00 for the plus sign.
    if (!/^[^\d+]*\+/.test(text) && !typed.startsWith('00')) return typed;
    const digits = typed.replace(/^00/, '');
    const named = countryOfNumber(digits);
    if (!named) return `+${digits}`;
    if (named.callingCode !== country.callingCode) setCountry(named);
    return digits.slice(digitsOf(named.callingCode).length);
  }

  return (
    <SignInForm
      title="Sign in with Telegram"
      subtitle="Enter the phone number you use for Telegram."
      onSubmit={() => {
        sentCountry = country;
        sendPhoneNumber(
          toInternationalNumber(isInternational ? phoneNumber : country.callingCode + phoneNumber),
        );
      }}
    >
      <div>
        <label className={styles.label} htmlFor={inputId}>
          Phone number
        </label>
        <div className={styles.phoneRow}>
          <CountryPicker
            selected={country}
            disabled={loading}
            onSelect={(chosen) => {
              setCountry(chosen);
              setPhoneNumber(isInternational ? '' : phoneNumber);
              input.current?.focus();
            }}
          />
          <FieldInput
            ref={input}
            id={inputId}
            fullWidth
            type="tel"
            className={styles.input}
            placeholder="(917) 555-0123"
            autoComplete="off"
            disabled={loading}
            value={composedText ?? phoneNumber}
            onChange={({ target, nativeEvent }) => {
              if ((nativeEvent as InputEvent).isComposing) setComposedText(target.value);
              else setPhoneNumber(takeNumber(target.value));
            }}
            onCompositionEnd={({ currentTarget }) => {
              setComposedText(null);
              setPhoneNumber(takeNumber(currentTarget.value));
            }}
          />
        </div>
      </div>
      <SubmitButton disabled={!digitsOf(phoneNumber) || loading}>
        {loading ? 'Checking…' : 'Continue'}
      </SubmitButton>
      <FormError>{phoneNumberError}</FormError>
      <FormNote icon={<Lock size={15} />}>
        Your Telegram session and messages stay on this device, not Zulvo servers.
      </FormNote>
      <GetTelegramCard>
        Zulvo works with your Telegram account. Create one in the Telegram app first, then come back.
      </GetTelegramCard>
    </SignInForm>
  );
}
