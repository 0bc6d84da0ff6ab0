/** The page's doors to what the main process has stored: Telegram's mirror and the workspaces. They keep no state. */
export { isAccountIdentityPending, isAccountSwitchRequired } from './accountErrors';
export {
  chatListPageSize,
  chatProjectionClient,
  MAX_PAGE_ROWS,
  MAX_USERS_PER_READ,
} from './chatProjectionClient';
export { forward } from './forward';
export {
  localDbClient,
  onWorkspaceChange,
  setActiveSyncOrganization,
  subscribeDbChanged,
  subscribeSyncState,
} from './localDbClient';
