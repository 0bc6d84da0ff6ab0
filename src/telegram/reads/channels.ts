import type { ChannelRegistry } from '../../core/ipc';
import type { Db } from '../../services/sqlite';
import { logFailure } from '../../shared/log-record';
import type { ChatListKey, ChatSummary, OrgChatSummary } from '../../shared/telegram-records';
import { undoAll } from '../../shared/undo';
import {
  createBasicGroupFullInfoRepository,
  createBasicGroupsRepository,
  createFoldersRepository,
  createForumTopicsRepository,
  createSupergroupFullInfoRepository,
  createSupergroupsRepository,
  createTdUsersRepository,
  createUnreadCountsRepository,
} from '../mirror';
import { idText } from '../mirror/td';
import { createChatListQueries } from './chat-list-queries';
import { createOrgChatPageRepository } from './workspace-chat-pages';

/** The users that one request may ask for. */
const MAX_USER_IDS = 600;

/** What reads ask of the runtime, and start in the background without waiting for it. */
export interface ProjectionReadRuntime {
  /** Whether Telegram has sent the list to its end since the start. */
  isListLoaded(key: ChatListKey): boolean;
  /** Fills in the chats and members of the workspace that the page shows; without a workspace it stops doing so. */
  hydrateWorkspaceChats(workspaceId: string | undefined): void;
  /** Asks Telegram for the chats of which the mirror knows too little. */
  ensureChatSummaries(request: { chatIds: string[] }): Promise<unknown>;
}

export interface ProjectionReadOptions {
  registry: ChannelRegistry;
  getDb: () => Db;
  /** The signed-in Telegram user. */
  getViewerId: () => string;
  /** Absent while the program runs without Telegram: reads then return what is stored. */
  runtime?: ProjectionReadRuntime;
  /** Lets the page load the files that a Telegram object names. */
  allowEmbeddedLocalFiles: (value: unknown) => void;
}

/** Serves the page's reads of the mirror; the returned function removes the handlers. */
export function registerProjectionReadIpc(options: ProjectionReadOptions): () => void {
  const { registry, getDb, getViewerId, runtime, allowEmbeddedLocalFiles } = options;
  const chatLists = () => createChatListQueries(getDb(), getViewerId());
  const withFiles = <T>(answer: T): T => {
    allowEmbeddedLocalFiles(answer);
    return answer;
  };
  const resolveInBackground = (chatIds: string[]) => {
    if (chatIds.length === 0) return;
    runtime?.ensureChatSummaries({ chatIds }).catch((error: unknown) => {
      console.warn('[td:catalog] targeted chat resolution failed', error);
      logFailure('telegram.catalog.chat_unresolved', error);
    });
  };

  const undo = [
    registry.registerIpcHandler('td:getWorkspaceSubgroupCounts', (_event, request) => {
      const counts = chatLists().getWorkspaceSubgroupCounts(request);
      runtime?.hydrateWorkspaceChats(request.filters?.workspaceId);
      return counts;
    }),
    registry.registerIpcHandler('td:listChats', (_event, request) => {
      const page = chatLists().listChats(request);
      if (page.items.length === 0 && runtime?.isListLoaded(request.listKey) === false) page.isLoading = true;
      runtime?.hydrateWorkspaceChats(request.filters?.workspaceId);
      return withFiles(page);
    }),
    registry.registerIpcHandler('td:getChatSummaries', (_event, request) => {
      const answer = chatLists().getChatSummaries(request);
      const known = new Map(answer.items.map((chat) => [chat.chatId, chat]));
      resolveInBackground(request.chatIds.map(String).filter((chatId) => needsResolution(known.get(chatId))));
      return withFiles(answer);
    }),
    registry.registerIpcHandler('td:searchChats', (_event, request) =>
      withFiles(chatLists().searchChats(request)),
    ),
    registry.registerIpcHandler('td:getUnreadCounts', () => ({
      items: createUnreadCountsRepository(getDb()).listAll(),
    })),
    registry.registerIpcHandler('td:listFolders', () => ({
      items: createFoldersRepository(getDb()).listFolders(),
    })),
    registry.registerIpcHandler('td:deleteFolder', (_event, { folderId }) => {
      createFoldersRepository(getDb()).deleteFolder(folderId);
      return { ok: true } as const;
    }),
    registry.registerIpcHandler('td:getUser', (_event, request) =>
      withFiles(createTdUsersRepository(getDb()).getById(textOf(request?.userId)) ?? null),
    ),
    registry.registerIpcHandler('td:getUsers', (_event, request) =>
      withFiles(createTdUsersRepository(getDb()).listByIds(normalizeUserIdList(request?.userIds))),
    ),
    registry.registerIpcHandler('td:getBasicGroup', (_event, request) =>
      withFiles(createBasicGroupsRepository(getDb()).getById(textOf(request?.basicGroupId)) ?? null),
    ),
    registry.registerIpcHandler('td:getBasicGroupFullInfo', (_event, request) =>
      withFiles(createBasicGroupFullInfoRepository(getDb()).getById(textOf(request?.basicGroupId)) ?? null),
    ),
    registry.registerIpcHandler('td:getSupergroup', (_event, request) =>
      withFiles(createSupergroupsRepository(getDb()).getById(textOf(request?.supergroupId)) ?? null),
    ),
    registry.registerIpcHandler('td:getSupergroupFullInfo', (_event, request) =>
      withFiles(createSupergroupFullInfoRepository(getDb()).getById(textOf(request?.supergroupId)) ?? null),
    ),
    registry.registerIpcHandler('td:getOrgChatPage', (_event, request) => {
      const page = createOrgChatPageRepository(getDb()).getOrgChatPage(request);
      resolveInBackground(page.items.filter(isIncomplete).map((chat) => chat.chatId));
      return withFiles(page);
    }),
    registry.registerIpcHandler('td:getOrgChatSubgroupUnreadCounts', (_event, request) =>
      withFiles(createOrgChatPageRepository(getDb()).getOrgChatSubgroupUnreadCounts(request)),
    ),
    registry.registerIpcHandler('td:listForumTopics', (_event, request) => {
      const items = createForumTopicsRepository(getDb()).listByChatId(textOf(request?.chatId));
      const known = request?.known;
      if (!known) return { items };
      return {
        items: items.filter(({ messageThreadId, updatedAt }) => known[messageThreadId] !== updatedAt),
        order: items.map(({ messageThreadId }) => messageThreadId),
      };
    }),
  ];
  return undoAll(undo);
}

const isIncomplete = (chat: ChatSummary | OrgChatSummary) => !chat.title || !chat.chatType;

/** A chat that Telegram has refused is not asked for again. */
const needsResolution = (chat: ChatSummary | undefined) =>
  !chat || (chat.accessState !== 'unavailable' && isIncomplete(chat));

/** An id of the page's request; an absent one finds nothing. */
const textOf = (id: unknown) => idText(id) ?? '';

/** The ids of the page's request, cleaned and without repetitions. */
export function normalizeUserIdList(userIds: unknown): string[] {
  if (!Array.isArray(userIds)) return [];
  const ids = userIds.map((id) => String(id).trim()).filter(Boolean);
  return [...new Set(ids)].slice(0, MAX_USER_IDS);
}
