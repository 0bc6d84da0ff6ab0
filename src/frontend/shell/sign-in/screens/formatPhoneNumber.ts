import { parsePhoneNumberFromString } from 'libphonenumber-js/min';
import { digitsOf } from '../authorizationStates';

const parse = (digits: string) => parsePhoneNumberFromString(`+${digits}`);

/** Formats the digits of a text as an international number, grouped if the numbering plan is known. */
export function formatPhoneNumber(text: string): string {
  const digits = digitsOf(text);
  if (!digits) return '';
  return parse(digits)?.formatInternational() ?? `+${digits}`;
}

/** Removes the digit that many countries write before a number only at home, as in +49 (0)151. */
export function toInternationalNumber(text: string): string {
  return parse(digitsOf(text))?.number ?? text;
}
