/*
 * Holds one function per kind of command, which sends the requests of that command to Telegram one
 * after another. A function gets its input and a set of steps; it awaits each step, so a failing
 * one throws and the rest are not sent. Extra values such as the chat, the user or whether a
 * folder changed are written into the shared result. Commands on groups first pass through
 * openGroup, which reads the chat and, where needed, upgrades it, and they must go on with the
 * chat that it returns.
 */
import type { TelegramWorkflowInput, TelegramWorkflowResult } from '../../shared/telegram-commands';
import type { Td } from '../mirror';
import type { SendRequest } from '../requests';

export type WorkflowKind = TelegramWorkflowInput['kind'];
/**
 * Picks the one member of the input union that has this kind, so each workflow sees only its own
 * fields.
 */
type InputOf<Kind extends WorkflowKind> = Extract<TelegramWorkflowInput, { kind: Kind }>;

/** What a command may do. Every step that succeeds is listed in the result; one that fails ends the command. */
export interface WorkflowSteps {
  /**
   * Workflows write chat, user and changed straight into this object, since they return nothing
   * themselves.
   */
  result: TelegramWorkflowResult;
  /** Sends one request to Telegram. */
  send: SendRequest;
  /** Forgets the folder in the mirror and tells the windows. */
  forgetFolder(folderId: number): void;
  /** Stores the bytes as a file, and passes on the photo that is made from it. */
  withProfilePhoto(
    photo: InputOf<'profilePhoto'>,
    use: (photoPath: string) => Promise<unknown>,
  ): Promise<void>;
}

/** The steps of each command, in the order in which Telegram has to get them. */
export const workflows: {
  /**
   * The mapped type asks for an entry for every kind, so a kind added to the input union does not
   * compile until it has its steps here.
   */
  readonly [Kind in WorkflowKind]: (input: InputOf<Kind>, steps: WorkflowSteps) => Promise<void>;
} = {
  async deleteFolder({ folderId, leaveChatIds }, { forgetFolder, send }) {
    await send('deleteChatFolder', { chat_folder_id: folderId, leave_chat_ids: leaveChatIds });
    // Reached only when Telegram has accepted the deletion; after a refusal the mirror keeps the
    // folder.
    forgetFolder(folderId);
  },

  async deletePrivateChat({ chatId, blockBot, revoke }, { send }) {
    const { type } = await send('getChat', { chat_id: chatId });
    // Narrowing to these two types is also what makes user_id available; for other chats the wish
    // to block is ignored.
    if (blockBot && (type._ === 'chatTypePrivate' || type._ === 'chatTypeSecret')) {
      await send('setMessageSenderBlockList', {
        sender_id: { _: 'messageSenderUser', user_id: type.user_id },
        block_list: { _: 'blockListMain' },
      });
    }
    await send('deleteChatHistory', { chat_id: chatId, remove_from_chat_list: true, revoke });
  },

  async folderMembership({ folderId, chatId, included }, { result, send }) {
    const folder = await send('getChatFolder', { chat_folder_id: folderId });
    const isCovered = coversType(folder, (await send('getChat', { chat_id: chatId })).type);
    const { included_chat_ids = [], excluded_chat_ids = [], pinned_chat_ids = [] } = folder;
    const isListed = included_chat_ids.includes(chatId);
    // Adding looks at the explicit list and not at the type, so a chat that is covered by
    // include_groups but not listed still gets listed. Removing has work to do if the chat is
    // listed, pinned or covered.
    result.changed = included
      ? !isListed || excluded_chat_ids.includes(chatId)
      : isListed || pinned_chat_ids.includes(chatId) || isCovered;
    if (!result.changed) return;

    const without = (chatIds: readonly number[]) => chatIds.filter((id) => id !== chatId);
    const withChat = (chatIds: readonly number[]) => [...new Set([...chatIds, chatId])];
    // The edit replaces the folder as a whole, hence the spread of what was read. Leaving the
    // lists does not remove a covered chat, so it is excluded as well: with include_groups set,
    // group -5 ends up in excluded_chat_ids. An uncovered chat needs no exclusion.
    await send('editChatFolder', {
      chat_folder_id: folderId,
      folder: included
        ? {
            ...folder,
            included_chat_ids: withChat(included_chat_ids),
            excluded_chat_ids: without(excluded_chat_ids),
          }
        : {
            ...folder,
            pinned_chat_ids: without(pinned_chat_ids), // a pinned chat is in the folder without being listed there
            included_chat_ids: without(included_chat_ids),
            excluded_chat_ids: isCovered ? withChat(excluded_chat_ids) : excluded_chat_ids,
          },
    });
  },

  async autoDownloadSettings({ settings }, { send }) {
    for (const network of ['WiFi', 'Mobile', 'MobileRoaming', 'Other'] as const) {
      // One request per network, so a refusal at Mobile leaves the WiFi setting changed and the
      // later networks as they were.
      await send('setAutoDownloadSettings', { settings, type: { _: `networkType${network}` } });
    }
  },

  async messagePrivacy({ settings, rules }, { send }) {
    await send('setNewChatPrivacySettings', { settings });
    if (!rules) return;
    await send('setUserPrivacySettingRules', {
      setting: { _: 'userPrivacySettingAllowUnpaidMessages' },
      rules,
    });
  },

  async profilePhoto(input, { result, send, withProfilePhoto }) {
    await withProfilePhoto(input, (path) =>
      send('setProfilePhoto', {
        photo: { _: 'inputChatPhotoStatic', photo: { _: 'inputFileLocal', path } },
        is_public: false,
      }),
    );
    // Read after the photo was set, so that the result describes the user with the change made.
    result.user = await send('getMe');
  },

  async groupInfo({ chatId, title, description }, steps) {
    await openGroup(chatId, steps);
    // Compared with undefined so that an empty text is still sent as a value; only a field that
    // was left out is skipped.
    if (title !== undefined) await steps.send('setChatTitle', { chat_id: chatId, title });
    if (description !== undefined) await steps.send('setChatDescription', { chat_id: chatId, description });
  },

  async groupPermissions({ chatId, permissions, slowMode }, steps) {
    const { type } = await openGroup(chatId, steps);
    if (permissions) await steps.send('setChatPermissions', { chat_id: chatId, permissions });
    // A slow mode of 0 passes this check and is sent; only a missing one, or a group that is still
    // basic, ends here.
    if (slowMode === undefined || type._ !== 'chatTypeSupergroup') return;
    await steps.send('setChatSlowModeDelay', { chat_id: chatId, slow_mode_delay: slowMode });
  },

  async groupType({ chatId, isPublic, username, approveNewMembers, protectedContent }, steps) {
    // The id comes from the opened chat because an upgrade changes it: a command for -5 may go on
    // with -100, and the protection below has to reach that one.
    const { id, type } = await openGroup(chatId, steps, isPublic);
    if (type._ === 'chatTypeSupergroup') {
      const { supergroup_id, is_channel } = type;
      if (username !== undefined) await steps.send('setSupergroupUsername', { supergroup_id, username });
      // Channels skip join requests even when the input names them.
      if (approveNewMembers !== undefined && !is_channel) {
        const join_by_request = approveNewMembers;
        await steps.send('toggleSupergroupJoinByRequest', { supergroup_id, join_by_request });
      }
    }
    if (protectedContent === undefined) return;
    await steps.send('toggleChatHasProtectedContent', {
      chat_id: id,
      has_protected_content: protectedContent,
    });
  },

  async groupTopics({ chatId, enabled, tabs }, steps) {
    // Only switching topics on asks for an upgrade; switching them off leaves a basic group as it
    // is.
    const { type } = await openGroup(chatId, steps, enabled);
    if (type._ !== 'chatTypeSupergroup') return; // a basic group has no topics to switch off
    await steps.send('toggleSupergroupIsForum', {
      supergroup_id: type.supergroup_id,
      is_forum: enabled,
      has_forum_tabs: tabs,
    });
  },
};

/** Reads the chat for the result; where the change needs a supergroup, a basic group becomes one. */
async function openGroup(
  chatId: number,
  { result, send }: WorkflowSteps,
  needsSupergroup = false,
): Promise<Td.chat> {
  const chat = await send('getChat', { chat_id: chatId });
  result.chat = chat;
  if (!needsSupergroup || chat.type._ !== 'chatTypeBasicGroup') return chat;
  const upgraded = await send('upgradeBasicGroupChatToSupergroupChat', { chat_id: chatId });
  // Replaces the basic group before the type is checked, so the result holds the chat that
  // Telegram answered with last.
  result.chat = upgraded;
  if (upgraded.type._ !== 'chatTypeSupergroup') throw new Error('GROUP_UPGRADE_FAILED');
  return upgraded;
}

/**
 * Whether the folder shows the chat because of its type alone. Of private chats it may be more than Telegram
 * would show.
 */
function coversType(folder: Td.chatFolder, type: Td.ChatType): boolean {
  switch (type._) {
    case 'chatTypePrivate':
      // The type does not tell contacts, strangers and bots apart, so any one of the three flags
      // counts for every private chat.
      return folder.include_contacts || folder.include_non_contacts || folder.include_bots;
    case 'chatTypeBasicGroup':
      return folder.include_groups;
    case 'chatTypeSupergroup':
      return type.is_channel ? folder.include_channels : folder.include_groups;
    default:
      // Secret chats end up here and count only when they are listed or pinned.
      return false;
  }
}
