/** Importing the user's Telegram people as contacts of a workspace. */
export { contactImportGate, useContactImportAvailability } from './availability';
export { ImportContactsDialog } from './ImportContactsDialog';
