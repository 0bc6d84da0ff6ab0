import { useMemo } from 'react';
import {
  type CapabilityChat,
  type ChatCapabilities,
  chatCapabilitiesFromStatus,
  fallbackChatCapabilities,
} from './chatCapabilities';
import { useOwnChatStatus } from './useOwnChatStatus';

export interface ChatCapabilitiesState extends ChatCapabilities {
  /** Identifies the chat and the viewer that the capabilities belong to. */
  key: string;
  /** "ready" is based on the viewer's status; "fallback" means that it could not be read. */
  status: 'loading' | 'ready' | 'fallback';
}

/** The viewer's capabilities in a group, kept current. Those of another chat or viewer are never returned. */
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
