import { parsePhoneNumberFromString } from 'libphonenumber-js/min';
import { digitsOf } from '../authorizationStates';

/** Formats the digits of a text as an international number, grouped if the numbering plan is known. */
export function formatPhoneNumber(text: string): string {
  const digits = digitsOf(text);
  if (!digits) return '';
  return parsePhoneNumberFromString(`+${digits}`)?.formatInternational() ?? `+${digits}`;
}
