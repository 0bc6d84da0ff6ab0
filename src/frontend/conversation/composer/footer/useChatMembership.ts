import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../../shared/error-text';
import { useAsyncAction, useFollow } from '../../../foundation/kit';
import { logFailure } from '../../../foundation/observability';
import {
  groupOfChat,
  invokeJoinChat,
  onProjectionChange,
  parseRawJson,
  setChatMuted,
} from '../../../telegram/data';

export interface ChatMembership {
  /** The user's own status as JSON: undefined while it is being read, null when there is none to be had. */
  statusRaw: string | null | undefined;
  /** Null until it is known; the footer never guesses. */
  memberStatus: Td.ChatMemberStatus | null;
  isMember: boolean;
  canJoin: boolean;
  isJoining: boolean;
  joinError: string | null;
  isMuted: boolean;
  join(): void;
  toggleMute(): void;
}

const MEMBER_STATUSES: ReadonlySet<string> = new Set([
  'chatMemberStatusCreator',
  'chatMemberStatusAdministrator',
  'chatMemberStatusMember',
]);

function isChatMember(status: Td.ChatMemberStatus): boolean {
  return status._ === 'chatMemberStatusRestricted' ? status.is_member : MEMBER_STATUSES.has(status._);
}

/** The user's standing in a group or channel, for a component that is keyed by the chat. */
export function useChatMembership(chat: Td.chat): ChatMembership {
  const group = groupOfChat(chat);
  const status = useFollow(group && chat.id, {
    subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: chat.id, ...group?.interest }, refresh),
    read: async () => (await group?.read())?.statusRaw ?? null,
  });
  const statusRaw = status.loading ? undefined : (status.value ?? null);
  const memberStatus = parseRawJson<Td.ChatMemberStatus>(statusRaw);
  const isMember = memberStatus !== null && isChatMember(memberStatus);

  const joining = useAsyncAction(() => invokeJoinChat(chat.id), {
    describeError: (error) => errorMessageOr(error, 'Unable to join this chat.'),
  });

  return {
    statusRaw,
    memberStatus,
    isMember,
    canJoin: memberStatus !== null && !isMember && chat.type._ === 'chatTypeSupergroup',
    isJoining: joining.busy,
    joinError: joining.error,
    join: () => joining.run(),
    ...useMute(chat),
  };
}

/** Shows the user's choice at once, until the chat tells a new value or Telegram refuses. */
function useMute(chat: Td.chat) {
  const isStoredMuted = (chat.notification_settings?.mute_for ?? 0) > 0;
  const [choice, setChoice] = useState<{ isMuted: boolean; over: boolean } | null>(null);
  if (choice && choice.over !== isStoredMuted) setChoice(null);
  const isMuted = choice?.isMuted ?? isStoredMuted;

  function toggleMute() {
    setChoice({ isMuted: !isMuted, over: isStoredMuted });
    setChatMuted(chat.id, !isMuted).catch((error) => {
      logFailure('[useChatMembership] setChatNotificationSettings error:', error);
      setChoice(null);
    });
  }
  return { isMuted, toggleMute };
}
