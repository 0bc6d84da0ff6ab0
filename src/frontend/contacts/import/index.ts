/** Imports people whom the user knows on Telegram as contacts of a workspace. */
export { contactImportGate, useContactImportAvailability } from './availability';
export { ImportContactsDialog } from './ImportContactsDialog';
