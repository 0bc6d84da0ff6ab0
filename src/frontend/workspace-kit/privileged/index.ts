/** What cannot be undone, and therefore needs the user's password again. */
export { isReauthRequired } from '../../../shared/reauthentication';
export * from './reauthentication';
export * from './SubgroupDeletionPrompt';
export * from './useSubgroupDeletion';
