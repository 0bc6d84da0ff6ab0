/*
 * Delivers Telegram's updates to listeners chosen by update type and scope. An incoming update is
 * turned into strings such as updateDeleteMessages/chat:1, one for each scope it touches, and a
 * subscription is turned into strings of the same form, so matching is plain equality. The
 * function and the hook share one router, and with it one connection to the channel, which is
 * opened by the first subscriber and dropped with the last.
 */
import { useEffect, useEffectEvent } from 'react';
import type * as Td from 'tdlib-types';
import { EventRouter } from './eventRouter';

export type UpdateType = Td.Update['_'];
export type UpdateOf<Type extends UpdateType> = Extract<Td.Update, { _: Type }>;

/**
 * Whose updates a listener wants. For a message, this includes updates under the id it had while being sent.
 */
export type UpdateScope =
  | 'all'
  | { chatId: number; messageId?: number }
  | { userId: number }
  | { fileId: number }
  | { supergroupId: number }
  | { basicGroupId: number };

/** The fields that identify the subject of an update. */
interface UpdateSubjects {
  chat_id?: number;
  chat?: { id: number };
  message?: { id?: number; chat_id?: number };
  message_id?: number;
  old_message_id?: number;
  message_ids?: number[];
  info?: { chat_id?: number };
  user_id?: number;
  user?: { id: number };
  file?: { id: number };
  supergroup_id?: number;
  supergroup?: { id: number };
  basic_group_id?: number;
  basic_group?: { id: number };
}

/**
 * Used for both updates and subscriptions, so a change of format reaches the two sides together. {
 * chatId: 1, messageId: 5 } gives chat:1:5, while { chatId: 1 } gives chat:1.
 */
function scopeKey(scope: UpdateScope): string {
  if (scope === 'all') return scope;
  if ('userId' in scope) return `user:${scope.userId}`;
  if ('fileId' in scope) return `file:${scope.fileId}`;
  if ('supergroupId' in scope) return `supergroup:${scope.supergroupId}`;
  if ('basicGroupId' in scope) return `basicGroup:${scope.basicGroupId}`;
  return scope.messageId === undefined ? `chat:${scope.chatId}` : `chat:${scope.chatId}:${scope.messageId}`;
}

function scopesOf(about: UpdateSubjects): UpdateScope[] {
  const chatId = about.chat_id ?? about.message?.chat_id ?? about.chat?.id ?? about.info?.chat_id;
  const userId = about.user_id ?? about.user?.id;
  const supergroupId = about.supergroup_id ?? about.supergroup?.id;
  const basicGroupId = about.basic_group_id ?? about.basic_group?.id;

  const scopes: UpdateScope[] = ['all'];
  if (chatId) {
    scopes.push({ chatId });
    // A list of ids takes the place of the single ones. A message that was sent as 5 and is now 9
    // yields both ids, so a listener that still knows it as 5 is reached.
    for (const messageId of about.message_ids ?? [
      about.message_id,
      about.old_message_id,
      about.message?.id,
    ]) {
      // The scope of the whole chat is pushed separately, because chat:1 does not match chat:1:5.
      if (messageId) scopes.push({ chatId, messageId });
    }
  }
  if (userId) scopes.push({ userId });
  if (about.file) scopes.push({ fileId: about.file.id });
  if (supergroupId) scopes.push({ supergroupId });
  if (basicGroupId) scopes.push({ basicGroupId });
  return scopes;
}

const router = new EventRouter<Td.Update>(
  (listener) => window.zulvo.chats.legacy.onUpdate(listener),
  (update) => scopesOf(update as UpdateSubjects).map((scope) => `${update._}/${scopeKey(scope)}`),
);

function routesOf(types: UpdateType | readonly UpdateType[], scope: UpdateScope): string[] {
  return [types].flat().map((type) => `${type}/${scopeKey(scope)}`);
}

/**
 * Subscribes to Telegram's updates of the given types within a scope; returns a function that unsubscribes.
 */
export function onTelegramUpdate<Type extends UpdateType>(
  types: Type | readonly Type[],
  scope: UpdateScope,
  listener: (update: UpdateOf<Type>) => void,
): () => void {
  return router.subscribe(routesOf(types, scope), (update) => listener(update as UpdateOf<Type>));
}

/**
 * `onTelegramUpdate` while the component is mounted and the scope is not null. No argument needs to be
 * memoised.
 */
export function useTelegramUpdate<Type extends UpdateType>(
  types: Type | readonly Type[],
  scope: UpdateScope | null,
  listener: (update: UpdateOf<Type>) => void,
): void {
  const onUpdate = useEffectEvent((update: Td.Update) => listener(update as UpdateOf<Type>));
  // Joined into one string because effects compare dependencies by identity: a scope object
  // created anew in each render still gives an equal string and causes no new subscription. The
  // keys hold no spaces, so splitting restores them.
  const routes = scope ? routesOf(types, scope).join(' ') : '';
  useEffect(() => (routes ? router.subscribe(routes.split(' '), onUpdate) : undefined), [routes]);
}
