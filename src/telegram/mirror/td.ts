/// <reference types="@prebuilt-tdlib/types" />
import type * as Td from 'tdlib-types';
import { isRecord } from '../../shared/records';

export type { Td };

/** A Telegram object of which any field may be missing: fields without a value are left out on the way. */
export type Loose<T> = Partial<T>;

/** The type of a Telegram object. */
export function typeName(object: unknown): string | null {
  if (!isRecord(object)) return null;
  const name = object['@type'] ?? object._;
  return typeof name === 'string' ? name : null;
}

/** A Telegram id as the database and the page carry it; null for an absent or empty one. */
export function idText(id: unknown): string | null {
  return id === undefined || id === null || id === '' ? null : String(id);
}

export function jsonOrNull(value: unknown): string | null {
  return value === undefined || value === null ? null : JSON.stringify(value);
}

/** The name by which a user or supergroup is addressed: a plain `username`, else the first active one. */
export function primaryUsername(named: {
  username?: unknown;
  usernames?: Loose<Td.usernames>;
}): string | null {
  const candidates = [named.username, ...(named.usernames?.active_usernames ?? [])];
  return candidates.find((name): name is string => typeof name === 'string' && name.trim() !== '') ?? null;
}

/** The topic of a message in a forum. */
export function forumTopicIdOfMessage(message: Loose<Td.message>): string | null {
  return typeName(message.topic_id) === 'messageTopicForum'
    ? idText((message.topic_id as Td.messageTopicForum).forum_topic_id)
    : null;
}
