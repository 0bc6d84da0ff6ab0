import { parsePhoneNumberFromString } from 'libphonenumber-js/min';
import { digitsOf } from '../authorizationStates';

/** The digits of a text as an international number, grouped where the numbering plan is known. */
export function formatPhoneNumber(text: string): string {
  const digits = digitsOf(text);
  if (!digits) return '';
  return parsePhoneNumberFromString(`+${digits}`)?.formatInternational() ?? `+${digits}`;
}
