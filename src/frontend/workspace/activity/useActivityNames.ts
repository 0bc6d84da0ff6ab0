/*
 * Collects the ids that a feed's items mention and finds the names to show for them. Subgroup
 * names and facts about chats come at once from the stores and the items; names of people and
 * titles of chats are looked up one by one, and each answer renders again. An id without an answer
 * is absent from the result, while one answered without a name holds a placeholder. The signed-in
 * user's own name needs no lookup.
 */
import { useEffect, useMemo, useState } from 'react';
import { follow, useLatest } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useOrganizationsStore, useUserStore } from '../../foundation/stores';
import { invokeOrThrow, lookupUser, onProjectionChange } from '../../telegram/data';
import { type ActivityFeedItem, firstTextField, recordIdOf, withoutPrefix } from './activityItems';
import { type ActivityNames, activityActorName } from './activityTexts';

/**
 * Older records have the type `group_chat`, while events have their category, `chat`.
 */
const concernsChat = ({ entityType }: ActivityFeedItem) =>
  entityType === 'group_chat' || entityType === 'chat';

/**
 * Older records hold user ids in the payload itself, events in `activityEvent`. An id such as
 * `system:member-departure` is left out because it names no user, and an event's target counts
 * only if it is a member.
 */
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

/**
 * A failed lookup becomes null instead of an error, so the id shows the placeholder and can be
 * read again later.
 */
const readUserName = async (id: string) => {
  const user = await lookupUser(Number(id)).catch(() => null);
  return user && activityActorName(user, id);
};
/**
 * A blank title ends as empty text and so counts as unknown, just like a failed call.
 */
const readChatName = async (telegramChatId: string | undefined) => {
  const chat = await invokeOrThrow('getChat', { chat_id: Number(telegramChatId) }).catch(() => null);
  return chat?.title.trim();
};

interface NameSource {
  /**
   * Can hold duplicates, which are dropped before anything is read.
   */
  ids: readonly string[];
  /** Returns no name for what Telegram does not know, perhaps only because it has not met it yet. */
  read(id: string): Promise<string | null | undefined>;
  /** Calls the listener when the id may have become known. */
  watch(id: string, listener: () => void): () => void;
  unknown: string;
  failureNote: string;
}

/** Looks up each id's name by itself, so that none waits for another, until it is known. */
function useResolvedNames({ ids, unknown, failureNote, ...source }: NameSource): ReadonlyMap<string, string> {
  // Three states: an absent id has no answer yet, an empty or null value is an answer without a
  // name, and other text is the name.
  const [names, setNames] = useState<ReadonlyMap<string, string | null | undefined>>(new Map());
  // The callbacks are new on each render, so the effect takes them from here. Depending on them
  // would restart the lookups each time.
  const latest = useLatest({ ...source, names });
  // As text the list is compared by content, so a new array with the same ids does not restart the
  // effect. The ids 7, 7 and 8 become two lines.
  const listed = [...new Set(ids)].join('\n');

  useEffect(() => {
    const { read, watch, names } = latest.current;
    // Splitting an empty list gives one empty string, which is dropped here. When the list
    // changes, names already held are kept without another read, and unknown ones are tried again.
    const missing = listed.split('\n').filter((id) => id && !names.get(id));
    const followed = missing.map((id) =>
      follow(
        { subscribe: ({ refresh }) => watch(id, refresh), read: () => read(id) },
        (name) => setNames((held) => new Map(held).set(id, name)),
        logFailureAs(failureNote),
      ),
    );
    // Stops following the old list's ids before the next run starts its own, and on unmount.
    return () => {
      for (const { dispose } of followed) dispose();
    };
  }, [listed, latest, failureNote]);
  return useMemo(() => new Map([...names].map(([id, name]) => [id, name || unknown])), [names, unknown]);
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
    // Items add to what the stores know, so a subgroup that is no longer listed can still get its
    // name. A chat field that an item lacks keeps the value found before.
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
    // A chat without a Telegram id cannot be looked up. It gets no name here, and the sentence
    // falls back to other words.
    const chatIds = items
      .filter(concernsChat)
      .map(recordIdOf)
      .filter((id) => chats.get(id)?.telegramChatId);
    return { subgroupNames, groupChatsById: chats, userIds: items.flatMap(userIdsOf), chatIds };
  }, [items, subgroups, groupChats]);

  const telegramChatIdOf = (id: string) => groupChatsById.get(id)?.telegramChatId;
  const userNames = useResolvedNames({
    ids: userIds,
    read: readUserName,
    watch: (id, listener) => onProjectionChange({ usersChanged: [id] }, listener),
    unknown: 'Unknown user',
    failureNote: 'Failed to resolve notification user names:',
  });
  const ownUser = useUserStore((state) => state.user);
  // Without a user this is the text `undefined`, which the check of `ownUser` below keeps out of
  // the map.
  const ownId = String(ownUser?.id);

  // The user's own name is laid over a copy of the looked-up names, so it is there on the first
  // render and the memoized map stays unchanged.
  return {
    orgName: orgName || listedName || 'the workspace',
    subgroupNames,
    groupChatsById,
    userNames: ownUser ? new Map(userNames).set(ownId, activityActorName(ownUser, ownId)) : userNames,
    chatNames: useResolvedNames({
      ids: chatIds,
      read: (id) => readChatName(telegramChatIdOf(id)),
      // Follows the chat by its Telegram id, while the name is stored under the id of the
      // workspace's record.
      watch: (id, listener) => onProjectionChange({ chatsChanged: [String(telegramChatIdOf(id))] }, listener),
      unknown: 'Unknown chat',
      failureNote: 'Failed to resolve notification chat names:',
    }),
  };
}
