/** The activity feed of a workspace: its entries, their sentences, and the dialog that lists them. */
export { mergeActivityEntries } from './activityItems';
export { describeActivityEntry, formatActivityTime } from './activityTexts';
export { useActivityNames } from './useActivityNames';
export { useLocalQuickLinkEntries, useOrganizationActivity } from './useOrganizationActivity';
export { WorkspaceNotificationsDialog } from './WorkspaceNotificationsDialog';
