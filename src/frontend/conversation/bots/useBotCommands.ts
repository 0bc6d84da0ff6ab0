import { useEffect } from 'react';
import type * as Td from 'tdlib-types';
import { chatProjectionClient } from '../../foundation/clients';
import { useFollow } from '../../foundation/kit';
import {
  lookupBotCommands,
  lookupGroupBotCommands,
  onProjectionChange,
  parseRawJson,
  refreshGroupBotCommands,
} from '../../telegram/data';
import type { BotCommand } from '../composer';

const NO_COMMANDS: readonly BotCommand[] = [];

/**
 * The commands of a private chat's bot, or of all bots in a group. Null while they are expected: those of a bot, and
 * those of a group that had some when it was last read. Empty when loading fails.
 */
export function useBotCommands(
  chat: Td.chat | null | undefined,
  botUserId: number | null,
): readonly BotCommand[] | null {
  const fullInfo = fullInfoOf(chat?.type);
  const groupId = chat && fullInfo ? chat.id : null;

  const ofBot = useFollow(botUserId, { read: () => lookupBotCommands(botUserId!) });
  const ofGroup = useFollow(groupId, {
    subscribe: ({ refresh }) => onProjectionChange(fullInfo!.interest, refresh),
    read: () => lookupGroupBotCommands({ id: groupId! }),
  });
  const { value: hadCommands } = useFollow(groupId, {
    async read() {
      const stored = parseRawJson<Td.supergroupFullInfo>((await fullInfo!.readStored())?.rawJson);
      return Boolean(stored?.bot_commands?.length);
    },
  });
  useEffect(() => {
    // New commands arrive as a change of the full information; if this fails, the stored ones are used.
    if (groupId !== null) refreshGroupBotCommands({ id: groupId }).catch(() => {});
  }, [groupId]);

  const areExpected = ofBot.loading || (ofGroup.loading && hadCommands);
  return areExpected ? null : (ofBot.value ?? ofGroup.value ?? NO_COMMANDS);
}

function fullInfoOf(type: Td.ChatType | undefined) {
  if (type?._ === 'chatTypeBasicGroup') {
    const basicGroupId = String(type.basic_group_id);
    return {
      interest: { basicGroupFullInfoChanged: basicGroupId },
      readStored: () => chatProjectionClient.getBasicGroupFullInfo({ basicGroupId }),
    };
  }
  if (type?._ !== 'chatTypeSupergroup' || type.is_channel) return null;
  const supergroupId = String(type.supergroup_id);
  return {
    interest: { supergroupFullInfoChanged: supergroupId },
    readStored: () => chatProjectionClient.getSupergroupFullInfo({ supergroupId }),
  };
}
