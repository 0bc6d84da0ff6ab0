import { useState } from 'react';
import type * as Td from 'tdlib-types';
import { errorMessageOr } from '../../../../shared/error-text';
import { telegramFailure } from '../../../../shared/telegram-failures';
import { useAsyncAction } from '../../../foundation/kit';
import { logFailure } from '../../../foundation/observability';
import { invokeJoinChat, setChatMuted, useOwnChatStatus } from '../../../telegram/data';

interface ChatMembership {
  /** Undefined while loading, so that the footer never guesses; null if unavailable. */
  memberStatus: Td.ChatMemberStatus | null | undefined;
  isMember: boolean;
  canJoin: boolean;
  isJoining: boolean;
  /** Whether the user has sent a join request that is still pending. */
  hasAskedToJoin: boolean;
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

/** The user's membership in a group or channel. The component must be keyed by the chat. */
export function useChatMembership(chat: Td.chat): ChatMembership {
  const { status, loading } = useOwnChatStatus(chat);
  const memberStatus = loading ? undefined : status;
  const isMember = status !== null && isChatMember(status);

  const [hasAskedToJoin, setHasAskedToJoin] = useState(false);
  const joining = useAsyncAction(
    async () => {
      try {
        await invokeJoinChat(chat.id);
      } catch (error) {
        if (telegramFailure(error) !== 'join_requested') throw error;
        setHasAskedToJoin(true);
      }
    },
    { describeError: (error) => errorMessageOr(error, 'Unable to join this chat.') },
  );

  return {
    memberStatus,
    isMember,
    canJoin: status !== null && !isMember && chat.type._ === 'chatTypeSupergroup',
    isJoining: joining.busy,
    hasAskedToJoin,
    joinError: joining.error,
    join: () => joining.run(),
    ...useMute(chat),
  };
}

/** Shows the user's choice at once, until the chat reports a new value or Telegram refuses. */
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
