/*
 * Assembles the object through which the page talks to the main process, and publishes it on the
 * page's global object. Most groups are generated from the channel tables by one shared
 * PageChannels; methods are written by hand where arguments have to be gathered into a payload or
 * a call takes more than one step. Raw Telegram requests go through a single invoke function, on
 * which the richer chat requests are built. exposeBridge builds all this once and derives the
 * short names from it, so an alias and its long form lead to the same functions.
 */
import type { ShellPageEnd } from '../../platform/page-end';
import type { TelegramEntities, TelegramEntityKind } from '../../shared/telegram-conversations';
import { directChannels, ipcChannels } from './channels';
import type { AnswerOf, EventContract, PayloadOf } from './contract';
import { createDbReads } from './db-reads';
import { PageChannels } from './page-channels';
import { createTelegramRequests, type TelegramInvoke } from './telegram-requests';
import { registerTokenProvider, type TokenProvider } from './token-provider';

export { subscribeChannel } from './page-channels';
export { classifyTokenRefreshError } from './token-refresh';

/** Finds the local path of a file that the user dropped on the window; empty when it has none. */
export type PathForFile = (file: File) => Promise<string>;

/** The page's whole interface to the main process. */
export type ZulvoBridge = ReturnType<typeof createBridgeApi>;

/** The same functions under the names that the page finds on `window`. */
export interface BridgeGlobals {
  /**
   * The names below other than api are parts of this object, not copies of them.
   */
  zulvo: ZulvoBridge;
  /**
   * An object of its own with flat and partly different names: its saveFile, for example, is
   * saveFileDialog of the files group.
   */
  api: ReturnType<typeof createCompactApi>;
  tdApi: ZulvoBridge['chats']['projection'];
  db: ZulvoBridge['db'];
  sync: ZulvoBridge['sync'];
  org: ZulvoBridge['orgs'];
  observability: ZulvoBridge['observability'];
}

/**
 * These types are taken from the channel contract, so a changed payload or answer shows up as a
 * type error in the functions that use them.
 */
type HistoryRequest = PayloadOf<'entity:historyPage'>;
type HistoryPage = AnswerOf<'entity:historyPage'>;
type HistoryProgress = EventContract['entity:historyProgress']['page'];
type Heartbeat = PayloadOf<'observability:rendererHeartbeat'>;

/**
 * Builds the interface over the page's end of the message channel. It names channels and shapes arguments into
 * payloads; results are passed on unchanged, and the main process makes all checks.
 */
export function createBridgeApi(end: ShellPageEnd, pathForFile: PathForFile = async () => '') {
  // Serves all groups. Only what does not fit its calls, such as a request with two arguments,
  // goes to the end directly.
  const channels = new PageChannels(end);
  const { auth, secureAuth, sync, notifications, orgs, files, observability } = ipcChannels;
  // Bound as view so that the page's global window is not shadowed in this function.
  const { lookup, history, media, window: view } = directChannels;

  // Needed before the interface is put together, since the Telegram requests are built on its
  // invoke. The entry named update comes out as onUpdate, the name under which the compact
  // interface picks it up.
  const legacy = {
    invoke: ((method, params) => channels.invoke('tdlib-invoke', { method, params })) as TelegramInvoke,
    ...channels.methods({ update: ipcChannels.tdlibUpdate }),
  };
  // These requests end up on the raw channel: createForumTopic, for example, is sent as
  // 'tdlib-invoke' with its method name and its parameters in Telegram's spelling.
  const telegram = createTelegramRequests(legacy.invoke);
  // The kind given by the caller selects the type of the result. The cast is a promise to the
  // compiler alone; nothing here checks that the answer is of that kind.
  const readEntity = <Kind extends TelegramEntityKind>(kind: Kind, id: number) =>
    channels.invoke('entity:read', { kind, id }) as Promise<TelegramEntities[Kind]>;

  // Within a group a later entry replaces an earlier one of the same name. Handwritten methods
  // therefore follow the generated ones they stand in for, and moving such a spread to the end
  // would bring the generated ones back.
  return {
    quickLinks: channels.methods(ipcChannels.quickLinks),
    feedback: channels.methods(ipcChannels.feedback),
    messaging: channels.methods(directChannels.messaging),
    membershipWorkflows: channels.methods(directChannels.membershipWorkflows),
    workspace: {
      ...channels.methods(ipcChannels.workspace),
      // The page gives the bare id, and the channel gets an object: 's1' is sent as {
      // subscriptionId: 's1' }.
      unwatch: (subscriptionId: string) => channels.invoke('workspace:unwatch', { subscriptionId }),
    },

    chats: {
      media: channels.methods({
        copyImage: media.copyImage,
        saveAs: media.saveAs,
        watch: media.watch,
        unwatch: media.unwatch,
        snapshot: media.snapshot,
        download: media.download,
        exportFile: media.export,
        measure: media.measure,
      }),
      ...channels.methods({ runWorkflow: directChannels.workflow.run }),
      legacy,
      projection: channels.methods(ipcChannels.chats.projection),
      lookup: {
        ...channels.methods({
          getStickerSet: lookup.stickerSet,
          searchGifs: lookup.gifs,
          getGroupBotCommands: lookup.botCommands,
          getMembers: lookup.members,
          getCustomEmoji: lookup.customEmoji,
          getCustomEmojiPreview: lookup.customEmojiPreview,
          getMediaCounts: lookup.mediaCounts,
          openDetails: lookup.openDetails,
          watchTopics: lookup.watchTopics,
          unwatchTopics: lookup.unwatchTopics,
          hydrateUsers: lookup.hydrateUsers,
          getAdministrators: lookup.administrators,
          getMigratedHistory: lookup.migratedHistory,
          getUser: lookup.user,
        }),
        // This and the following look-ups share one channel. The property name tells the reader
        // which sort of id is meant, but only kind and number are sent: { supergroupId: 7 } for
        // full info becomes { kind: 'supergroupFullInfo', id: 7 }.
        getBasicGroup: (of: { basicGroupId: number }) => readEntity('basicGroup', of.basicGroupId),
        getBasicGroupFullInfo: (of: { basicGroupId: number }) =>
          readEntity('basicGroupFullInfo', of.basicGroupId),
        getSupergroup: (of: { supergroupId: number }) => readEntity('supergroup', of.supergroupId),
        getSupergroupFullInfo: (of: { supergroupId: number }) =>
          readEntity('supergroupFullInfo', of.supergroupId),
        // Only the full info of a user is read this way; getUser above has a channel of its own.
        getUserFullInfo: (of: { userId: number }) => readEntity('userFullInfo', of.userId),
        getChat: (of: { chatId: number }) => readEntity('chat', of.chatId),
        ...telegram.lookup,
      },
      history: {
        ...channels.methods({ searchPage: history.searchPage, searchAll: history.searchAll }),
        // A function cannot be sent in a message, so the callback stays on this side and an id
        // goes out in its place.
        getPage: (request: HistoryRequest, onProgress?: (page: HistoryProgress) => void) =>
          readHistoryPage(channels, request, onProgress),
        ...telegram.history,
      },
      actions: telegram.actions,
    },

    files: {
      ...channels.methods(files),
      // Sends its two arguments side by side instead of in one payload, hence the direct use of
      // the end and the cast of its answer.
      savePastedFile: (bytes: Uint8Array | ArrayBuffer, fileName?: string) =>
        end.invoke(files.savePastedFile, bytes, fileName) as Promise<AnswerOf<'save-pasted-file'>>,
      /**
       * Lets the page read a file that the user dropped on it; returns its path, or null when it has none.
       */
      async allowDroppedFile(file: File): Promise<string | null> {
        // An empty path ends the matter here with null, and nothing is sent. That is also the
        // outcome when the interface was built with the default look-up.
        const path = await findPath(file, pathForFile);
        return path ? channels.invoke('files:allowDroppedFile', path) : null;
      },
    },

    db: createDbReads(channels),

    auth: {
      ...channels.methods({
        consumeCompletedAccountReset: auth.consumeCompletedAccountReset,
        finalizeDeletedAccount: auth.finalizeDeletedAccount,
      }),
      /** Lets the main process ask this page for identity tokens until the returned function is called. */
      registerTokenProvider: (provider: TokenProvider) => registerTokenProvider(end, provider),
    },
    secureAuthStorage: {
      ...channels.methods({ status: secureAuth.available, clear: secureAuth.clear }),
      getItem: (key: string, generation: string) => channels.invoke('secure-auth:get', { key, generation }),
      // All arguments are strings, so the compiler does not notice when value and generation
      // change places.
      setItem: (key: string, value: string, generation: string) =>
        channels.invoke('secure-auth:set', { key, value, generation }),
      removeItem: (key: string, generation: string) =>
        channels.invoke('secure-auth:remove', { key, generation }),
    },
    account: channels.methods({
      getStartup: auth.getStartup,
      startupChanged: auth.startupChanged,
      establish: auth.establishAccount,
      getState: auth.getAccountState,
      holdsData: auth.holdsAccountData,
      stateChanged: auth.accountStateChanged,
      reset: auth.resetAccount,
      completeReset: auth.completeAccountReset,
    }),
    sync: {
      ...channels.methods({
        clearSession: sync.clearSession,
        setConnectivity: sync.setConnectivity,
        dbChanged: sync.dbChanged,
        syncState: sync.state,
      }),
      setActiveOrg: (orgId: string) => channels.invoke('sync:setActiveOrg', { orgId }),
    },
    notifications: channels.methods({
      getPreferences: notifications.getPreferences,
      setPreferences: notifications.setPreferences,
      setActiveChat: notifications.setActiveChat,
      openChat: notifications.openChat,
      playTone: notifications.playTone,
      consumePendingOpenChat: notifications.consumePendingOpenChat,
      setRouterReady: notifications.setRouterReady,
      testDesktopNotification: notifications.test,
      openSystemSettings: notifications.openSystemSettings,
    }),
    window: channels.methods({
      watchMessages: view.watchMessages,
      unwatchMessages: view.unwatchMessages,
      reportVisibility: view.visibility,
      watchChat: view.watchChat,
      unwatchChat: view.unwatchChat,
    }),
    settings: channels.methods(ipcChannels.settings),
    orgs: {
      ...channels.methods(directChannels.orgs),
      // Returns the function that ends the subscription, as subscribe does elsewhere.
      onDeletionEligibility: (callback: (watched: EventContract['account:deletionEligibility']) => void) =>
        channels.subscribe('account:deletionEligibility', callback),
      ...channels.methods(orgs),
    },
    contacts: channels.methods(ipcChannels.contacts),
    observability: {
      ...channels.methods(observability),
      /** Reports that the page is alive, and adds the memory of its process. */
      heartbeat: (heartbeat: Heartbeat) => sendHeartbeat(end, channels, heartbeat),
    },
  };
}

async function findPath(file: File, pathForFile: PathForFile): Promise<string> {
  try {
    // The await keeps a rejected look-up inside the try; returning the bare promise would let it
    // pass the catch. An error thrown at once is caught as well.
    return await pathForFile(file);
  } catch {
    return ''; // a failed look-up and a file without a path mean the same to the page
  }
}

/** With a progress callback, pages that come in before the result are passed on as they arrive. */
async function readHistoryPage(
  channels: PageChannels,
  request: HistoryRequest,
  onProgress?: (page: HistoryProgress) => void,
): Promise<HistoryPage> {
  // Without a callback the request goes out as it is, with no id and no listener.
  if (!onProgress) return channels.invoke('entity:historyPage', request);
  // Progress of all running reads comes in on one channel, so each read needs an id by which to
  // know its own pages.
  const progressId = crypto.randomUUID();
  // Must come before the request, or pages that arrive early would be missed.
  const unsubscribe = channels.subscribe('entity:historyProgress', (progress) => {
    if (progress.progressId === progressId) onProgress(progress.page);
  });
  try {
    // Without the await, the finally block would run as soon as the request was sent and end the
    // subscription before any page came. The id goes into a new object, which leaves the caller's
    // request untouched.
    return await channels.invoke('entity:historyPage', Object.assign({}, request, { progressId }));
  } finally {
    // Runs after success and failure alike, so a failed read leaves no listener behind.
    unsubscribe();
  }
}

async function sendHeartbeat(end: ShellPageEnd, channels: PageChannels, heartbeat: Heartbeat) {
  // Rounds to whole megabytes: 2600 kilobytes are about 2.54 and are reported as 3.
  const memory = await end.privateMemoryKb().then(
    (kilobytes) => ({ rendererPrivateMb: Math.round(kilobytes / 1024) }),
    () => ({}), // the heartbeat matters more than this figure
  );
  // The measured figure is spread last and replaces one given by the caller. When the reading
  // failed, the empty object leaves the heartbeat as it was.
  return channels.invoke('observability:rendererHeartbeat', { ...heartbeat, ...memory });
}

/** The short interface for raw Telegram requests and files. */
function createCompactApi({ chats, files }: ZulvoBridge, pathForFile: PathForFile) {
  // getPathForFile is the bare look-up: its failure reaches the caller, and it does not tell the
  // main process about the file as allowDroppedFile does.
  return {
    invoke: chats.legacy.invoke,
    onUpdate: chats.legacy.onUpdate,
    getLocalFilePath: files.getLocalFilePath,
    openFile: files.openFile,
    openDirectory: files.openDirectory,
    readFile: files.readFile,
    saveFile: files.saveFileDialog,
    getDownloadsPath: files.getDownloadsPath,
    openPath: files.openPath,
    savePastedFile: files.savePastedFile,
    getPathForFile: pathForFile,
    allowDroppedFile: files.allowDroppedFile,
    isFileAllowed: files.isFileAllowed,
  };
}

/** Builds the interface once and puts it on the page's global object, where nothing can replace it. */
export function exposeBridge(end: ShellPageEnd, page: object = globalThis): void {
  const pathForFile: PathForFile = (file) => end.pathForFile(file);
  // The look-up has to be passed on, since the default one finds no path and would make each
  // dropped file answer null.
  const zulvo = createBridgeApi(end, pathForFile);
  const globals: BridgeGlobals = {
    zulvo,
    api: createCompactApi(zulvo, pathForFile),
    tdApi: zulvo.chats.projection,
    db: zulvo.db,
    sync: zulvo.sync,
    org: zulvo.orgs,
    observability: zulvo.observability,
  };
  for (const [name, value] of Object.entries(globals)) {
    // Properties defined this way are neither writable nor configurable unless stated, so
    // assigning, deleting or redefining them fails. For the same reason a second call on the same
    // page throws. Being enumerable has to be asked for, or the names would be missing from
    // Object.keys.
    Object.defineProperty(page, name, { value, enumerable: true });
  }
}
