import { useEffect } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import {
  lookupBotCommands,
  lookupGroupBotCommands,
  onProjectionChange,
  refreshGroupBotCommands,
} from '../../telegram/data';
import type { BotCommand } from '../composer';

const NO_COMMANDS: readonly BotCommand[] = [];

/**
 * The commands of a private chat's bot, null while they load, or of all bots in a group. Empty when that fails.
 */
export function useBotCommands(
  chat: Td.chat | null | undefined,
  botUserId: number | null,
): readonly BotCommand[] | null {
  const interest = fullInfoOf(chat?.type);
  const groupId = chat && interest ? chat.id : null;

  const ofBot = useFollow(botUserId, { read: () => lookupBotCommands(botUserId!) });
  const ofGroup = useFollow(groupId, {
    subscribe: ({ refresh }) => onProjectionChange(interest!, refresh),
    read: () => lookupGroupBotCommands({ id: groupId! }),
  });
  useEffect(() => {
    // New commands arrive as a change of the full information; if this fails, the stored ones are used.
    if (groupId !== null) refreshGroupBotCommands({ id: groupId }).catch(() => {});
  }, [groupId]);

  return ofBot.loading ? null : (ofBot.value ?? ofGroup.value ?? NO_COMMANDS);
}

function fullInfoOf(type: Td.ChatType | undefined) {
  if (type?._ === 'chatTypeBasicGroup') return { basicGroupFullInfoChanged: type.basic_group_id };
  return type?._ === 'chatTypeSupergroup' && !type.is_channel
    ? { supergroupFullInfoChanged: type.supergroup_id }
    : null;
}
