/** Formats phone numbers. A separate module, so that the large numbering plans load only where needed. */
export { formatPhoneInternational } from './formatPhone';
