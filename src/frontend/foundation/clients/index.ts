/** The page's doors to what the main process has stored: Telegram's mirror and the workspaces. They keep no state. */
export { isAccountIdentityPending, isAccountSwitchRequired } from './accountErrors';
export {
  chatListPageSize,
  fetchChatListWindow,
  MAX_PAGE_ROWS,
  mergeChatSummaries,
  readChatListPage,
  sameChatOrderEntry,
  sameIdList,
} from './chatListPages';
export { chatProjectionClient, MAX_USERS_PER_READ } from './chatProjectionClient';
export { forward } from './forward';
export {
  localDbClient,
  onWorkspaceChange,
  setActiveSyncOrganization,
  subscribeDbChanged,
  subscribeSyncState,
} from './localDbClient';
