import { useEffect, useMemo, useState } from 'react';
import { follow, useLatest } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useOrganizationsStore } from '../../foundation/stores';
import { invokeOrThrow, lookupUser } from '../../telegram/data';
import { type ActivityFeedItem, firstTextField, recordIdOf, withoutPrefix } from './activityItems';
import { type ActivityNames, activityActorName } from './activityTexts';

const concernsChat = ({ entityType }: ActivityFeedItem) =>
  entityType === 'group_chat' || entityType === 'chat';

function userIdsOf({ payload }: ActivityFeedItem): string[] {
  const event = payload.activityEvent;
  return [
    ...['telegramUserId', 'onboardedByUserId', 'creatorTelegramId'].map((name) =>
      firstTextField(payload, name),
    ),
    event?.origin === 'system' ? undefined : firstTextField(event, 'actorId'),
    event?.category === 'member' ? firstTextField(event, 'targetId') : undefined,
  ].filter((id) => id !== undefined);
}

// Users and chats that Telegram does not return are shown as unknown.
const readUserName = async (id: string) =>
  activityActorName(await lookupUser(Number(id)).catch(() => null), id);
async function readChatName(telegramChatId: string | undefined): Promise<string> {
  const chat = await invokeOrThrow('getChat', { chat_id: Number(telegramChatId) }).catch(() => null);
  return chat?.title.trim() || 'Unknown chat';
}

/** Looks up each id's name once, and caches it. */
function useResolvedNames(
  ids: readonly string[],
  readName: (id: string) => Promise<string>,
  failureNote: string,
) {
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  const latestRead = useLatest(readName);
  const missing = [...new Set(ids)].filter((id) => !names.has(id)).join('\n');

  useEffect(() => {
    if (!missing) return;
    const read = () =>
      Promise.all(missing.split('\n').map(async (id) => [id, await latestRead.current(id)] as const));
    return follow(
      { read },
      (found) => setNames((held) => new Map([...held, ...found])),
      logFailureAs(failureNote),
    ).dispose;
  }, [missing, latestRead, failureNote]);
  return names;
}

/** The names used in the items' sentences. Names of people and chats are loaded asynchronously. */
export function useActivityNames(
  orgId: string,
  items: readonly ActivityFeedItem[],
  orgName?: string,
): ActivityNames {
  const listedName = useOrganizationsStore(
    (state) => state.organizations.find(({ id }) => id === orgId)?.name,
  );
  const subgroups = useOrganizationsStore((state) => state.subgroups);
  const groupChats = useOrganizationsStore((state) => state.groupChats);

  const { subgroupNames, groupChatsById, userIds, chatIds } = useMemo(() => {
    const subgroupNames = new Map(subgroups.map(({ id, name }) => [withoutPrefix(id), name]));
    const chats = new Map<string, { telegramChatId?: string; onboardedByUserId?: string }>(
      groupChats.map((chat) => [withoutPrefix(chat.id), chat]),
    );
    for (const item of items) {
      const id = recordIdOf(item);
      const field = (name: string) => firstTextField(item.payload, name);
      const name = field('name');
      if (item.entityType === 'subgroup' && name) subgroupNames.set(id, name.trim());
      if (!concernsChat(item)) continue;
      chats.set(id, {
        telegramChatId: field('telegramChatId') ?? chats.get(id)?.telegramChatId,
        onboardedByUserId: field('onboardedByUserId') ?? chats.get(id)?.onboardedByUserId,
      });
    }
    const chatIds = items
      .filter(concernsChat)
      .map(recordIdOf)
      .filter((id) => chats.get(id)?.telegramChatId);
    return { subgroupNames, groupChatsById: chats, userIds: items.flatMap(userIdsOf), chatIds };
  }, [items, subgroups, groupChats]);

  return {
    orgName: orgName || listedName || 'the workspace',
    subgroupNames,
    groupChatsById,
    userNames: useResolvedNames(userIds, readUserName, 'Failed to resolve notification user names:'),
    chatNames: useResolvedNames(
      chatIds,
      (id) => readChatName(groupChatsById.get(id)?.telegramChatId),
      'Failed to resolve notification chat names:',
    ),
  };
}
