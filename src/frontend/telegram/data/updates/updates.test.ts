/*
 * Runs the update and projection subscriptions, with their hooks, against a scripted bridge
 * instead of the real channels. The tests emit events and count calls, which covers the matching
 * of routes, the isolation of failing listeners, the release of the channel and the hooks' change
 * of scope.
 */
import { renderHook } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, onTestFinished, vi } from 'vitest';
import { type Sample, scriptBridge } from '../../../foundation/testing';
import { onProjectionChange, useProjectionChange } from './projectionChanges';
import { onTelegramUpdate, type UpdateScope, type UpdateType, useTelegramUpdate } from './telegramUpdates';

const bridge = scriptBridge();

/**
 * Has no chat_id at the top level, so the chat must be found through message; both 5 and 9 must
 * lead to it.
 */
const sent = { _: 'updateMessageSendSucceeded', old_message_id: 5, message: { id: 9, chat_id: 1 } } as const;
const deleted = { _: 'updateDeleteMessages', chat_id: 1, message_ids: [4, 5] } as const;

it.each<[Sample<Td.Update>, UpdateScope, number]>([
  [sent, 'all', 1],
  [sent, { chatId: 1 }, 1],
  [sent, { chatId: 2 }, 0],
  [sent, { chatId: 1, messageId: 5 }, 1],
  [sent, { chatId: 1, messageId: 9 }, 1],
  [sent, { chatId: 2, messageId: 9 }, 0],
  [deleted, { chatId: 1 }, 1],
  [deleted, { chatId: 1, messageId: 5 }, 1],
  [deleted, { chatId: 1, messageId: 6 }, 0],
  [{ _: 'updateUser', user: { id: 1 } }, { userId: 1 }, 1],
  [{ _: 'updateUserStatus', user_id: 1 }, { chatId: 1 }, 0],
  [{ _: 'updateFile', file: { id: 3 } }, { fileId: 3 }, 1],
  [{ _: 'updateSupergroupFullInfo', supergroup_id: 3 }, { supergroupId: 3 }, 1],
  [{ _: 'updateBasicGroup', basic_group: { id: 3 } }, { basicGroupId: 3 }, 1],
])('delivers %j to a listener of %j %i times', (update, scope, times) => {
  const listener = vi.fn();
  onTestFinished(onTelegramUpdate(update._ as UpdateType, scope, listener));
  bridge.emitUpdate(update);
  // An update of another type in the same chat must not raise the count, even for the scope 'all'.
  bridge.emitUpdate({ _: 'updateChatTitle', chat_id: 1 });
  expect(listener).toHaveBeenCalledTimes(times);
});

it('goes on after a listener that throws, skips one that has just left, and lets go of the channel', () => {
  const [left, last] = [vi.fn(), vi.fn()];
  // The second listener leaves during the dispatch, when the router has already collected all
  // three subscribers. Removing its route is too late by then; only its isActive flag keeps it
  // from being called.
  const stopFirst = onTelegramUpdate('updateDeleteMessages', 'all', () => {
    stopSecond();
    throw new Error('broken');
  });
  const stopSecond = onTelegramUpdate('updateDeleteMessages', 'all', left);
  const stopLast = onTelegramUpdate('updateDeleteMessages', 'all', last);
  bridge.emitUpdate(deleted);
  expect([left.mock.calls.length, last.mock.calls.length]).toEqual([0, 1]);

  // The second has already unsubscribed itself, so the last one alone now keeps the channel open.
  stopFirst();
  expect(bridge.isListening('tdlib-update')).toBe(true);
  stopLast();
  expect(bridge.isListening('tdlib-update')).toBe(false);
});

it('tells a listener of a change set once, however many of its interests match', () => {
  const listener = vi.fn();
  onTestFinished(
    onProjectionChange({ chatsChanged: [1, 2], usersChanged: true, foldersChanged: false }, listener),
  );
  // Nothing matches: chat 3 is neither 1 nor 2, an empty list of users counts as no change, and an
  // interest of false adds no route for folders.
  bridge.emit('td:changed', { chatsChanged: ['3'], usersChanged: [], foldersChanged: true });
  expect(listener).not.toHaveBeenCalled();
  // Three routes match here, chatsChanged/1, chatsChanged/2 and usersChanged. The numeric ids of
  // the interest meet the string ids of the change because both become text.
  bridge.emit('td:changed', { chatsChanged: ['1', '2'], usersChanged: ['8'] });
  expect(listener).toHaveBeenCalledOnce();
});

it('moves a hook to its new scope and calls its latest listener', () => {
  const heard: string[] = [];
  const { rerender } = renderHook(
    ({ chatId, name }: { chatId: number | null; name: string }) => {
      useTelegramUpdate('updateDeleteMessages', chatId ? { chatId } : null, () =>
        heard.push(`update ${name}`),
      );
      useProjectionChange(chatId ? { chatsChanged: chatId } : null, () => heard.push(`change ${name}`));
    },
    { initialProps: { chatId: 2, name: 'a' } as { chatId: number | null; name: string } },
  );
  // The events concern chat 1, so round a, on chat 2, hears nothing. Round b subscribes to chat 1.
  // In round c the routes stay the same and the effect does not run again, yet the new listener is
  // called. Round d passes null, which unsubscribes.
  for (const props of [
    { chatId: 2, name: 'a' },
    { chatId: 1, name: 'b' },
    { chatId: 1, name: 'c' },
    { chatId: null, name: 'd' },
  ]) {
    rerender(props);
    bridge.emitUpdate(deleted);
    bridge.emit('td:changed', { chatsChanged: ['1'] });
  }
  expect(heard).toEqual(['update b', 'change b', 'update c', 'change c']);
});
