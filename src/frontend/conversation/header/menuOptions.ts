// The entries of the header's menu for a chat, and their labels.
import type * as Td from 'tdlib-types';

/**
 * The flags overlap: a channel also sets `isSupergroup`, and Saved Messages also sets `isPrivate`.
 */
interface ChatRibbonContext {
  isPrivate: boolean;
  isSavedMessages: boolean;
  isBasicGroup: boolean;
  isSupergroup: boolean;
  isChannel: boolean;
  isCreator: boolean;
  isAdmin: boolean;
}

export interface ChatRibbonMenuOption {
  id: 'mute' | 'view_info' | 'manage_group' | 'clear_history' | 'leave_or_delete';
  label: string;
  /**
   * Disabled options stay in the list, so whoever shows it must check this.
   */
  enabled: boolean;
}

/**
 * Saved Messages must be tested before `isPrivate`, which is true for it as well and would label
 * it as a profile.
 */
function viewInfoMenuLabel({ isSavedMessages, isPrivate, isChannel }: ChatRibbonContext): string {
  if (isSavedMessages) return 'View Saved Messages';
  if (isPrivate) return 'View profile';
  return isChannel ? 'View channel info' : 'View group info';
}

/** Here, even the owner can only leave a group; deleting it is part of the group's settings. */
function leaveOrDeleteMenuLabel({ isPrivate, isChannel }: ChatRibbonContext): string {
  if (isPrivate) return 'Delete chat';
  return isChannel ? 'Leave channel' : 'Leave group';
}

function buildChatRibbonMenuOptions(context: ChatRibbonContext): ChatRibbonMenuOption[] {
  const { isSavedMessages, isChannel } = context;
  // Channels are covered through `isSupergroup`. A channel's administrator therefore gets both
  // "Manage channel" and "Clear history", an ordinary subscriber neither. In a private chat this
  // is false, yet "Clear history" stays enabled because the chat is not a channel.
  const isManager = (context.isBasicGroup || context.isSupergroup) && (context.isCreator || context.isAdmin);
  return [
    { id: 'mute', label: 'Mute notifications', enabled: !isSavedMessages },
    { id: 'view_info', label: viewInfoMenuLabel(context), enabled: true },
    { id: 'manage_group', label: isChannel ? 'Manage channel' : 'Manage group', enabled: isManager },
    { id: 'clear_history', label: 'Clear history', enabled: !isChannel || isManager },
    { id: 'leave_or_delete', label: leaveOrDeleteMenuLabel(context), enabled: !isSavedMessages },
  ];
}

/**
 * Turns Telegram's types into plain flags for the rules above. A null `ownStatus` counts as
 * neither owner nor administrator.
 */
export function chatRibbonMenuOptions(
  { id, type }: Pick<Td.chat, 'id' | 'type'>,
  ownStatus: Td.ChatMemberStatus | null,
  myId: number,
): ChatRibbonMenuOption[] {
  // A private chat has the id of its other user, so one whose id is the user's own is Saved
  // Messages.
  const isPrivate = type._ === 'chatTypePrivate';
  return buildChatRibbonMenuOptions({
    isPrivate,
    isSavedMessages: isPrivate && id === myId,
    isBasicGroup: type._ === 'chatTypeBasicGroup',
    isSupergroup: type._ === 'chatTypeSupergroup',
    isChannel: type._ === 'chatTypeSupergroup' && type.is_channel,
    isCreator: ownStatus?._ === 'chatMemberStatusCreator',
    isAdmin: ownStatus?._ === 'chatMemberStatusAdministrator',
  });
}
