/** The page's access to data stored by the main process: Telegram's mirror and the workspaces. Stateless. */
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
