import { useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { invokeGetChatMember } from '../calls/chatRequests';
import { onProjectionChange } from '../updates/projectionChanges';
import {
  type CapabilityChat,
  type ChatCapabilities,
  chatCapabilitiesFromStatus,
  fallbackChatCapabilities,
  parseMemberStatusJson,
} from './chatCapabilities';
import { groupIdsOf, groupOfChat } from './groupOfChat';

export interface ChatCapabilitiesState extends ChatCapabilities {
  /** Names the chat and the viewer that these powers belong to. */
  key: string;
  /** Only "ready" powers come from the viewer's status; "fallback" says that it could not be read. */
  status: 'loading' | 'ready' | 'fallback';
}

async function readOwnStatus(chat: CapabilityChat, viewerId?: number | null): Promise<Td.ChatMemberStatus> {
  const stored = parseMemberStatusJson((await groupOfChat(chat)?.read())?.statusRaw);
  const status = stored ?? (viewerId ? (await invokeGetChatMember(chat, viewerId)).status : null);
  if (!status) throw new Error('Current chat membership is unavailable');
  return status;
}

/** The viewer's powers in a group, kept current. Those of another chat or viewer never show. */
export function useChatCapabilities(chat: CapabilityChat, viewerId?: number | null): ChatCapabilitiesState {
  const key = `${chat.id}:${viewerId ?? 'anonymous'}`;
  const { supergroupId, basicGroupId } = groupIdsOf(chat);
  const interest = {
    chatsChanged: chat.id,
    supergroupsChanged: supergroupId,
    basicGroupsChanged: basicGroupId,
  };

  const { value: ownStatus, loading } = useFollow(`${key}:${supergroupId}:${basicGroupId}`, {
    subscribe: ({ refresh }) => onProjectionChange(interest, refresh),
    read: () => readOwnStatus(chat, viewerId),
  });

  return useMemo(
    () =>
      ownStatus
        ? { key, status: 'ready', ...chatCapabilitiesFromStatus(chat, ownStatus) }
        : { key, status: loading ? 'loading' : 'fallback', ...fallbackChatCapabilities(chat) },
    [key, chat, ownStatus, loading],
  );
}
