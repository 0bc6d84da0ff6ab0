/** What Telegram knows about contacts and colleagues. When a lookup fails, the previous value stays. */
import { useCallback, useState } from 'react';
import type * as Td from 'tdlib-types';
import type { ContactRecord } from '../../../shared/contact-records';
import { sliceInto } from '../../../shared/slices';
import type { ChatSummary, UserSummary } from '../../../shared/telegram-records';
import { chatProjectionClient } from '../../foundation/clients';
import { joinNames } from '../../foundation/format';
import { type FollowSource, useFollow } from '../../foundation/kit';
import { lookupUserFullInfo, onProjectionChange, onTelegramUpdate, parseRawJson } from '../../telegram/data';
import type { NameMap } from './wording';

/**
 * The ids are split into requests of at most this size: 450 ids need three.
 */
const CHATS_PER_READ = 200;
/**
 * One shared empty map, so that its identity stays the same from render to render and callbacks
 * that depend on it are not rebuilt.
 */
const NOTHING: ReadonlyMap<string, never> = new Map<string, never>();

/**
 * Uses `||` rather than `??`, so that an empty joined name also falls through to the username.
 */
function displayName({ firstName, lastName, username }: UserSummary): string | null {
  return joinNames(firstName, lastName) || username || null;
}

/** Omits unknown users, and users without a name unless `nameless` is given to stand in for it. */
export async function readDisplayNames(userIds: readonly string[], nameless?: string): Promise<NameMap> {
  const names = new Map<string, string>();
  for (const user of await chatProjectionClient.getUsers({ userIds })) {
    const name = displayName(user) ?? nameless;
    if (name) names.set(user.userId, name);
  }
  return names;
}

/**
 * Loads facts by id. The previous ids' facts stay until the new ones are loaded, so that rows do not flicker.
 */
function useFactsById<Fact>(
  ids: readonly string[],
  sourceOf: (ids: string[]) => FollowSource<ReadonlyMap<string, Fact>>,
): ReadonlyMap<string, Fact> {
  // Order and repetition in the caller's list must not cause a new load: 7, 3, 7 and 3, 7 both
  // give the key "3,7".
  const unique = [...new Set(ids)].sort();
  const { value } = useFollow(unique.join(',') || null, sourceOf(unique));
  const [kept, setKept] = useState<ReadonlyMap<string, Fact>>(NOTHING);
  // Setting state while rendering makes React render again at once. The comparison ends the loop,
  // because `kept` is then the same map as `value`.
  if (value && value !== kept) setKept(value);
  // While new ids load, `kept` may lack them, so callers get undefined for those. An empty list
  // skips `kept`, which could still hold the facts of earlier ids.
  return unique.length === 0 ? NOTHING : (value ?? kept);
}

export function useUserDisplayNames(userIds: readonly string[], nameless?: string): NameMap {
  return useFactsById(userIds, (ids) => ({
    subscribe: ({ refresh }) => onProjectionChange({ usersChanged: ids }, refresh),
    read: () => readDisplayNames(ids, nameless),
  }));
}

export function useTelegramUsernames(userIds: readonly string[]) {
  const usernames = useFactsById<string | null>(userIds, (ids) => ({
    subscribe: ({ refresh }) => onProjectionChange({ usersChanged: ids }, refresh),
    async read() {
      const users = await chatProjectionClient.getUsers({ userIds: ids });
      // A user without a username is stored with null, while an unknown user has no entry. The two
      // functions below rely on this difference.
      return new Map(users.map((user) => [user.userId, user.username]));
    },
  }));
  /** Returns the contact with its current Telegram username. */
  const displayContact = useCallback(
    (contact: ContactRecord): ContactRecord => {
      const username = usernames.get(contact.telegramUserId);
      // Undefined means unknown and keeps the stored username; null means that there is none and
      // replaces it. An unchanged contact is returned as the same object.
      return username === undefined || username === contact.username ? contact : { ...contact, username };
    },
    [usernames],
  );
  // The map can serve as the set of known ids, because `has` is also true for an entry whose
  // username is null.
  const knownUserIds: Pick<ReadonlySet<string>, 'has'> = usernames;
  return { displayContact, knownUserIds };
}

/** The private chats by user id, which equals the chat id; null for a user without one. */
export function usePrivateChats(userIds: readonly string[]): ReadonlyMap<string, ChatSummary | null> {
  return useFactsById<ChatSummary | null>(userIds, (ids) => ({
    subscribe: ({ refresh }) => onProjectionChange({ chatsChanged: ids }, refresh),
    async read() {
      const reads = sliceInto(ids, CHATS_PER_READ).map((chatIds) =>
        chatProjectionClient.getChatSummaries({ chatIds }),
      );
      // The slices succeed or fail together: one rejected request rejects the whole read.
      const chats = (await Promise.all(reads))
        .flatMap(({ items }) => items)
        .filter((chat) => chat.chatType === 'chatTypePrivate');
      // Later entries win, so each id starts with null and a private chat that was found replaces
      // it. For ids 5 and 6 with a chat only for 5, the result is that chat and null.
      return new Map([
        ...ids.map((id) => [id, null] as const),
        ...chats.map((chat) => [chat.chatId, chat] as const),
      ]);
    },
  }));
}

export function useContactOwnerName(ownerId: string): string {
  const { value, loading } = useFollow(ownerId, { read: () => readDisplayNames([ownerId]) });
  return loading ? 'Loading owner…' : (value?.get(ownerId) ?? 'Owner unavailable');
}

interface ContactProfileExtras {
  phoneNumber: string | null;
  /** Undefined while it is loading. */
  bio: Td.formattedText | null | undefined;
}

export function useTelegramProfileExtras(userId: string): ContactProfileExtras {
  const id = Number(userId);
  // The check for an empty id is needed because `Number('')` is 0, a safe integer. Text that is
  // not a number becomes NaN and is refused by the second check.
  const { value: user, loading: isUserLoading } = useFollow(userId && Number.isSafeInteger(id) ? id : null, {
    subscribe: ({ refresh }) => onProjectionChange({ usersChanged: [userId] }, refresh),
    read: async () => (await chatProjectionClient.getUsers({ userIds: [userId] }))[0],
  });
  // Waits for the user, so that no biography is requested for somebody the projection does not
  // know.
  const bio = useFollow<Td.formattedText | null>(user ? id : null, {
    // The update already carries the new biography, so it is pushed as the value instead of
    // causing another read.
    subscribe: ({ push }) =>
      onTelegramUpdate('updateUserFullInfo', { userId: id }, (update) =>
        push(update.user_full_info.bio ?? null),
      ),
    read: async () => (await lookupUserFullInfo(id)).bio ?? null,
  });
  // An empty phone number in the summary also falls back to the one in the raw Telegram record.
  const phoneNumber = user?.phoneNumber || parseRawJson<Td.user>(user?.rawJson)?.phone_number;
  // The user's loading state counts for the biography too. Its own lookup has no id until then,
  // and null would be taken for "has none".
  return {
    phoneNumber: phoneNumber?.trim() || null,
    bio: isUserLoading || bio.loading ? undefined : (bio.value ?? null),
  };
}
