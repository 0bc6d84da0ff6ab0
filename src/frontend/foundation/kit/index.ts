/** Shared helpers for reading, following, paging and waiting. */
export { announce, clearAnnouncements, useAnnouncement } from './announce';
export { fetchWithin, NoAnswerError } from './fetchWithin';
export { type Follower, type FollowHandle, type FollowSource, follow } from './follow';
export { IMAGE_UPLOAD_HINT } from './imageUpload';
export { type Page, PagedList, type PagedListOptions, type PagedListState } from './pagedList';
export { retryWithBackoff } from './retryWithBackoff';
export { ScopeGuard, useScopeGuard } from './scopeGuard';
export { type AsyncAction, type AsyncActionOptions, useAsyncAction } from './useAsyncAction';
export { useClock } from './useClock';
export { useDebouncedValue } from './useDebouncedValue';
export { type Followed, useFollow } from './useFollow';
export { useLatest } from './useLatest';
export { type PagedRows, usePagedList } from './usePagedList';
export { usePageOnline } from './usePageOnline';
export { isUserHere, onUserPresence } from './userPresence';
export { useSearch } from './useSearch';
