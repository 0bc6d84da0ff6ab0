import { useMemo } from 'react';
import {
  type CapabilityChat,
  type ChatCapabilities,
  chatCapabilitiesFromStatus,
  fallbackChatCapabilities,
} from './chatCapabilities';
import { useOwnChatStatus } from './useOwnChatStatus';

export interface ChatCapabilitiesState extends ChatCapabilities {
  /** Names the chat and the viewer that these powers belong to. */
  key: string;
  /** Only "ready" powers come from the viewer's status; "fallback" says that it could not be read. */
  status: 'loading' | 'ready' | 'fallback';
}

/** The viewer's powers in a group, kept current. Those of another chat or viewer never show. */
export function useChatCapabilities(chat: CapabilityChat, viewerId?: number | null): ChatCapabilitiesState {
  const key = `${chat.id}:${viewerId ?? 'anonymous'}`;
  const { status: ownStatus, loading } = useOwnChatStatus(chat, viewerId);
  return useMemo(
    () =>
      ownStatus
        ? { key, status: 'ready', ...chatCapabilitiesFromStatus(chat, ownStatus) }
        : { key, status: loading ? 'loading' : 'fallback', ...fallbackChatCapabilities(chat) },
    [key, chat, ownStatus, loading],
  );
}
