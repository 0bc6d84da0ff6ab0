/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';

/** A change on Telegram that takes several requests. */
export type TelegramWorkflowInput =
  | { kind: 'deleteFolder'; folderId: number; leaveChatIds: number[] }
  | { kind: 'deletePrivateChat'; chatId: number; blockBot?: boolean; revoke?: boolean }
  /** Puts the chat into the folder, or takes it out. */
  | { kind: 'folderMembership'; folderId: number; chatId: number; included: boolean }
  | { kind: 'autoDownloadSettings'; settings: Td.autoDownloadSettings$Input }
  | {
      kind: 'messagePrivacy';
      settings: Td.newChatPrivacySettings$Input;
      rules?: Td.userPrivacySettingRules$Input;
    }
  | { kind: 'profilePhoto'; bytes: Uint8Array; fileName: string }
  // Fields that a group command leaves out stay unchanged.
  | { kind: 'groupInfo'; chatId: number; title?: string; description?: string }
  | {
      kind: 'groupPermissions';
      chatId: number;
      permissions?: Td.chatPermissions$Input;
      /** Seconds between two messages of a member. */
      slowMode?: number;
    }
  | {
      kind: 'groupType';
      chatId: number;
      isPublic: boolean;
      /** The editable one; empty to remove it. */
      username?: string;
      approveNewMembers?: boolean;
      protectedContent?: boolean;
    }
  /** `tabs` shows the topics as tabs, else as a list. */
  | { kind: 'groupTopics'; chatId: number; enabled: boolean; tabs: boolean };

export interface TelegramWorkflowRequest {
  /** A random id of 1 to 128 characters, used again only to repeat the very same command. */
  requestId: string;
  input: TelegramWorkflowInput;
}

/** How far a command got. What was done before a failure stays done. */
export interface TelegramWorkflowResult {
  /** The finished steps in their order: the names of Telegram's requests, `projection` and `persistPhoto`. */
  completed: string[];
  /** What stopped the command. */
  error: string | null;
  /** Of a group command: the chat as it was before, or as its upgrade made it. */
  chat?: Td.chat;
  /** Of a new profile photo: the user who has it. */
  user?: Td.user;
  /** Of a folder's chat: whether the folder had to be changed. */
  changed?: boolean;
}
