// The Telegram client's life and everything that works through it: updates on their way to the mirror and the page,
// requests, the loading of chats and people, membership changes, the close and the reset.

export type { EntityFetcher, PrimeChatResult, PrimeForumTopicsResult } from './entity-fetcher';
export { type ChatListState, TdListPrimer } from './list-primer';
export { createTelegramRuntime, type EntitySearchContext, TelegramRuntime } from './runtime';
export type { MemberSearch, WorkspacePeople } from './workspace-people';
