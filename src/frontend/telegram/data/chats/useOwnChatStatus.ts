import { useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../../foundation/kit';
import { invokeGetChatMember } from '../calls/chatRequests';
import { onProjectionChange } from '../updates/projectionChanges';
import { parseMemberStatusJson } from './chatCapabilities';
import { groupOfChat, successorIdOf } from './groupOfChat';

interface OwnChatStatus {
  /** Null while it is being read, and if there is none. */
  status: Td.ChatMemberStatus | null;
  loading: boolean;
}

/**
 * The signed-in user's status in a group or channel, kept current from the mirror. If the mirror has none,
 * Telegram is asked about the viewer, if one is given.
 */
export function useOwnChatStatus(
  chat: Pick<Td.chat, 'id' | 'type'> | null,
  viewerId?: number | null,
): OwnChatStatus {
  const group = chat && groupOfChat(chat);
  // Compared as text, so that an unchanged status causes no re-render.
  const { value: statusJson, loading } = useFollow(group && `${chat?.id}:${viewerId ?? ''}`, {
    subscribe: ({ refresh }) => onProjectionChange({ ...group?.interest }, refresh),
    async read() {
      const row = await group?.read();
      // There everybody counts as banned, but whoever is writing goes on in the supergroup, which is about to open.
      if (successorIdOf(row)) return null;
      const statusRaw = row?.statusRaw;
      if (parseMemberStatusJson(statusRaw) || !viewerId || !chat) return statusRaw ?? null;
      return JSON.stringify((await invokeGetChatMember(chat, viewerId)).status);
    },
  });
  return useMemo(() => ({ status: parseMemberStatusJson(statusJson), loading }), [statusJson, loading]);
}
