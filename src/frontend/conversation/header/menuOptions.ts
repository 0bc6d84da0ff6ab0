// Which entries the header's menu has for a chat, and what they are called.
import type * as Td from 'tdlib-types';
import { invokeGetChatMember, invokeOrThrow, invokeRaw, isRefusal } from '../../telegram/data';

export interface ChatRibbonContext {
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
  enabled: boolean;
}

function viewInfoMenuLabel({ isSavedMessages, isPrivate, isChannel }: ChatRibbonContext): string {
  if (isSavedMessages) return 'View Saved Messages';
  if (isPrivate) return 'View profile';
  return isChannel ? 'View channel info' : 'View group info';
}

function leaveOrDeleteMenuLabel({
  isPrivate,
  isBasicGroup,
  isChannel,
  isCreator,
}: ChatRibbonContext): string {
  if (isPrivate) return 'Delete chat';
  if (isBasicGroup) return 'Delete and leave group';
  if (isChannel) return isCreator ? 'Delete channel' : 'Leave channel';
  return isCreator ? 'Delete group' : 'Leave group';
}

function buildChatRibbonMenuOptions(context: ChatRibbonContext): ChatRibbonMenuOption[] {
  const { isSavedMessages, isChannel } = context;
  const isManager = (context.isBasicGroup || context.isSupergroup) && (context.isCreator || context.isAdmin);
  return [
    { id: 'mute', label: 'Mute notifications', enabled: !isSavedMessages },
    { id: 'view_info', label: viewInfoMenuLabel(context), enabled: true },
    { id: 'manage_group', label: isChannel ? 'Manage channel' : 'Manage group', enabled: isManager },
    { id: 'clear_history', label: 'Clear history', enabled: !isChannel || isManager },
    { id: 'leave_or_delete', label: leaveOrDeleteMenuLabel(context), enabled: !isSavedMessages },
  ];
}

async function loadChatRibbonContext(chatId: number, myId: number): Promise<ChatRibbonContext | null> {
  const chat = await invokeRaw('getChat', { chat_id: chatId });
  if (isRefusal(chat) || !chat.type) return null;
  const { type } = chat;
  const isPrivate = type._ === 'chatTypePrivate';
  const isBasicGroup = type._ === 'chatTypeBasicGroup';
  const isSupergroup = type._ === 'chatTypeSupergroup';
  // What cannot be read grants nothing; the rest of the menu still works.
  const [supergroup, member]: [Td.supergroup | null, Td.chatMember | null] = await Promise.all([
    isSupergroup
      ? invokeOrThrow('getSupergroup', { supergroup_id: type.supergroup_id }).catch(() => null)
      : null,
    isBasicGroup || isSupergroup ? invokeGetChatMember(chat, myId).catch(() => null) : null,
  ]);
  return {
    isPrivate,
    isSavedMessages: isPrivate && chat.id === myId,
    isBasicGroup,
    isSupergroup,
    isChannel: supergroup?.is_channel === true,
    isCreator: member?.status?._ === 'chatMemberStatusCreator',
    isAdmin: member?.status?._ === 'chatMemberStatusAdministrator',
  };
}

/** Empty when the chat cannot be read. */
export async function getChatRibbonMenuOptions(
  chatId: number,
  myId: number,
): Promise<ChatRibbonMenuOption[]> {
  const context = await loadChatRibbonContext(chatId, myId);
  return context ? buildChatRibbonMenuOptions(context) : [];
}
