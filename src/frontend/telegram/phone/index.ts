/** Phone numbers as people read them. A room of its own, so that the numbering plans load only where needed. */
export { formatPhoneInternational } from './formatPhone';
