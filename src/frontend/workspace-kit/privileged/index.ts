/** Actions that cannot be undone, and therefore ask for the user's password again. */
export * from './reauthentication';
export * from './SubgroupDeletionPrompt';
export * from './useSubgroupDeletion';
