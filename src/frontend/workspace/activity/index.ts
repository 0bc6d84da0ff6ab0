/** What has happened in a workspace: its feed, the sentences that tell it, and the dialog that lists it. */
export { mergeActivityEntries } from './activityItems';
export { describeActivityEntry, formatActivityTime } from './activityTexts';
export { useActivityNames } from './useActivityNames';
export { useLocalQuickLinkEntries, useOrganizationActivity } from './useOrganizationActivity';
export { WorkspaceNotificationsDialog } from './WorkspaceNotificationsDialog';
