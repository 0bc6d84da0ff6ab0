import type * as Td from 'tdlib-types';
import { useDebouncedValue, useFollow } from '../../../foundation/kit';
import { groupIdsOf, invokeOrThrow } from '../../../telegram/data';

const CHECK_DELAY_MS = 500;

const USERNAME_CHECK_MESSAGES: Record<Td.CheckChatUsernameResult['_'], string> = {
  checkChatUsernameResultOk: '',
  checkChatUsernameResultUsernameInvalid: 'This username is invalid',
  checkChatUsernameResultUsernameOccupied: 'This username is already taken',
  checkChatUsernameResultUsernamePurchasable: 'This username is available for purchase on Fragment',
  checkChatUsernameResultPublicChatsTooMany:
    'You have too many public groups. Make one of them private first',
  checkChatUsernameResultPublicGroupsUnavailable: 'Public groups are unavailable for your account',
};

async function checkUsername(chat: Td.chat, username: string): Promise<string> {
  // A basic group cannot have a username; 0 checks the name for a chat that does not exist yet.
  const chat_id = groupIdsOf(chat).basicGroupId ? 0 : chat.id;
  try {
    return (
      USERNAME_CHECK_MESSAGES[(await invokeOrThrow('checkChatUsername', { chat_id, username }))._] ??
      'Invalid username'
    );
  } catch {
    return 'Unable to verify username';
  }
}

/** Why Telegram rejects a username, checked once the user stops typing. An empty name is not checked. */
export function useUsernameCheck(chat: Td.chat, username: string): { isChecking: boolean; message: string } {
  const isSettled = useDebouncedValue(username, CHECK_DELAY_MS) === username;
  const { value } = useFollow(isSettled && username ? username : null, {
    read: () => checkUsername(chat, username),
  });
  return { isChecking: username !== '' && value === undefined, message: value ?? '' };
}
