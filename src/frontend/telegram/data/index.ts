/** The page's way to Telegram: requests, updates, files, and what is kept of them. */
export * from './calls/chatRequests';
export * from './calls/folderRequests';
export * from './calls/invoke';
export * from './calls/lookups';
export * from './calls/messageRequests';
export * from './calls/notificationSettings';
export * from './calls/parseRawJson';
export * from './calls/users';

export * from './chats/chatCapabilities';
export * from './chats/useAllProjectionChats';
export * from './chats/useChatCapabilities';
export * from './chats/useChatFolders';
export * from './chats/useChatWatch';
export * from './chats/useFolderUnreadCounts';

export * from './files/useTelegramFile';

export * from './messages/historyCache';
export * from './messages/messageCache';
export * from './messages/messageLists';
export * from './messages/messageRules';
export * from './messages/sentMessageIds';
export * from './messages/visibleMessageWatches';

export * from './presence/onlineStatus';
export * from './presence/typing';

export * from './topics/forumTopicsCache';
export * from './topics/topicStateOverrides';
export * from './topics/useForumTopics';

export * from './updates/projectionChanges';
export * from './updates/telegramUpdates';

export * from './useTelegramReadyStore';
