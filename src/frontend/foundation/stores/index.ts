/** State shared by several screens, and the registry that resets it at sign-out. */
export { useAccentColorsStore } from './accentColors';
export {
  ACCOUNT_SWITCH_BLOCKED_MESSAGE,
  clearAccountSwitchBlock,
  setAccountSwitchBlock,
  useAccountSwitchBlockStore,
} from './accountSwitchBlock';
export { useBulkMembershipJobsStore } from './bulkMembershipJobs';
export { type ChatFolderRecord, useChatFoldersStore } from './chatFolders';
export { createStore } from './createStore';
export { type DashboardTab, useDashboardTabsStore } from './dashboardTabs';
export {
  type ComposerAttachment,
  type ComposerDraft,
  composerDraftKey,
  type NoteDraft,
  type NoteDrafts,
  useComposerDraftsStore,
  useDraftAttachments,
  useNoteDraftsStore,
} from './drafts';
export { useMainChatStore } from './mainChat';
export {
  type MembershipGridContext,
  type MembershipGridQuery,
  type MembershipGridRow,
  membershipScopeKey,
} from './memberships/gridContext';
export { recordGridEvent } from './memberships/gridDiagnostics';
export {
  ensureGridContext,
  loadGridPage,
  subscribeGridDbChanges,
  updateGridMemberships,
} from './memberships/gridLoader';
export {
  cacheGridUsers,
  getGridContext,
  setGridTombstone,
  useGridMembership,
  useGridUser,
  useMembershipGridStore,
} from './memberships/gridStore';
export {
  refreshAllMembershipPresence,
  refreshMembershipPresence,
  requestMembershipPresence,
  useMembershipPresenceStore,
} from './memberships/presence';
export { useMembershipOperationsStore, useOperationProgressStore } from './operations';
export { normalizeQuickLinkEvents, type QuickLinkEvent, useQuickLinksStore } from './quickLinkEvents';
export {
  newQuickLinkId,
  normalizeQuickLinkUrl,
  QUICK_LINK_DESCRIPTION_MAX,
  QUICK_LINK_TEXT_MAX,
  quickLinkHostname,
  quickLinkLabel,
} from './quickLinks';
export { guardSession, registerReset, runResets } from './resets';
export { overlaidRole, roleOverlayKey, useRoleOverlayStore } from './roleOverlay';
export { useUserStore } from './user';
export {
  activeGroupChatsOf,
  activeSubgroupsOf,
  getWorkspaceSnapshot,
  useOrganizationsStore,
  useSelectedWorkspaceStore,
  useWorkspaceSnapshot,
  useWorkspaceSnapshotStore,
} from './workspaces';
