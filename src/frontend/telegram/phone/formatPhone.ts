import { parsePhoneNumberFromString } from 'libphonenumber-js/min';

/** A valid number in international format; any other text with a plus sign in front. */
export function formatPhoneInternational(text: string | null | undefined): string {
  const trimmed = text?.trim();
  if (!trimmed) return '';
  const withPlus = trimmed.startsWith('+') ? trimmed : `+${trimmed}`;
  const number = parsePhoneNumberFromString(withPlus);
  return number?.isValid() ? number.formatInternational() : withPlus;
}
