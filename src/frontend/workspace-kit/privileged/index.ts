/** What cannot be undone, and therefore needs the user's password again. */
export * from './reauthentication';
export * from './SubgroupDeletionPrompt';
export * from './useSubgroupDeletion';
