import { useEffect, useMemo } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import {
  groupIdsOf,
  invokeOrThrow,
  lookupBasicGroupFullInfo,
  lookupSupergroup,
  lookupSupergroupFullInfo,
  onProjectionChange,
  onTelegramUpdate,
} from '../../telegram/data';

export interface GroupRecords {
  /** Telegram's own chat; a chat built from a summary lacks settings. */
  chat: Td.chat;
  /** Null for a basic group. */
  supergroup: Td.supergroup | null;
  fullInfo: Td.supergroupFullInfo | Td.basicGroupFullInfo;
}

/** Each record is set once it has loaded. */
export interface FollowedGroup extends Partial<GroupRecords> {
  /** Undefined until all records have loaded. */
  records: GroupRecords | undefined;
  hasFailed: boolean;
  refresh(): void;
}

/** These settings are not stored in the local mirror, so its change events may not report them. */
const SETTING_UPDATES = [
  'updateChatAvailableReactions',
  'updateChatHasProtectedContent',
  'updateChatMessageAutoDeleteTime',
  'updateChatPermissions',
] as const;

/** Follows the records that hold a group's settings. */
export function useGroupRecords(given: Pick<Td.chat, 'id' | 'type'>): FollowedGroup {
  const chatId = given.id;
  const { supergroupId, basicGroupId } = groupIdsOf(given);

  useEffect(() => {
    window.zulvo.chats.lookup.openDetails({ chatId }).catch(() => {}); // the reads below fail as well
  }, [chatId]);

  const chat = useFollow(chatId, {
    subscribe({ refresh }) {
      const stopChanges = onProjectionChange({ chatsChanged: chatId }, refresh);
      const stopUpdates = onTelegramUpdate(SETTING_UPDATES, { chatId }, refresh);
      return () => {
        stopChanges();
        stopUpdates();
      };
    },
    read: () => invokeOrThrow('getChat', { chat_id: chatId }),
  });
  const supergroup = useFollow(chatId, {
    subscribe: ({ refresh }) => onProjectionChange({ supergroupsChanged: supergroupId }, refresh),
    read: async () => (supergroupId ? lookupSupergroup(supergroupId) : null),
  });
  const fullInfo = useFollow<GroupRecords['fullInfo']>(chatId, {
    subscribe: ({ refresh }) =>
      onProjectionChange(
        { supergroupFullInfoChanged: supergroupId, basicGroupFullInfoChanged: basicGroupId },
        refresh,
      ),
    read: () =>
      supergroupId ? lookupSupergroupFullInfo(supergroupId) : lookupBasicGroupFullInfo(Number(basicGroupId)),
  });

  const records = useMemo(
    () =>
      chat.value && fullInfo.value && supergroup.value !== undefined
        ? { chat: chat.value, supergroup: supergroup.value, fullInfo: fullInfo.value }
        : undefined,
    [chat.value, supergroup.value, fullInfo.value],
  );
  const reads = [chat, supergroup, fullInfo];
  return {
    chat: chat.value,
    supergroup: supergroup.value,
    fullInfo: fullInfo.value,
    records,
    hasFailed: reads.some((read) => read.error !== undefined),
    refresh() {
      for (const read of reads) void read.refresh();
    },
  };
}
