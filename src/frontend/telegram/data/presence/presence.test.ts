/*
 * Checks the typing line, the wording of absences and the online status hook against a scripted
 * bridge. Fake timers start at a fixed time, so expiries and ages come out exact. Updates and
 * changes are emitted through the bridge, and `passTime` then moves the clock before the rendered
 * result is compared.
 */
import { renderHook } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { runResets } from '../../../foundation/stores';
import { passTime, scriptBridge } from '../../../foundation/testing';
import { lastSeenText, useOnlineStatus } from './onlineStatus';
import { useTypingIndicator } from './typing';

const bridge = scriptBridge();
const NOW_SECONDS = 1_700_000_000;

beforeEach(() => void vi.useFakeTimers({ now: NOW_SECONDS * 1000 }));
afterEach(() => void vi.useRealTimers());

describe('the typing line', () => {
  const names: Record<string, string> = { 1: 'Ann', 2: 'Bob' };
  const does = (userId: number, action: Td.ChatAction['_'], chatId = 10) =>
    bridge.emitUpdate({
      _: 'updateChatAction',
      chat_id: chatId,
      sender_id: { _: 'messageSenderUser', user_id: userId },
      action: { _: action },
    });
  // User 3 has no entry in `names`, so the answer carries a null first name and the line falls
  // back to "Someone".
  beforeEach(() => bridge.answer('td:getUser', ({ userId }) => ({ firstName: names[userId] ?? null })));

  // Ann's second action at 1000 + 1000 = 2000 ms moves her behind Bob, and the line takes its verb
  // from the first entry, now Bob's. User 3 also starts at 2000 ms. By 7999 ms Ann has cancelled
  // and Bob's action has expired at 7000 ms, which leaves user 3 until 8000 ms.
  it('names those who act, in the order of their latest action, for six seconds each', async () => {
    const { result } = renderHook(() => useTypingIndicator(10));
    const steps: Array<[user: number, action: Td.ChatAction['_'], thenMs: number, line: string | undefined]> =
      [
        [1, 'chatActionTyping', 1000, 'Ann is typing...'],
        [2, 'chatActionRecordingVoiceNote', 1000, 'Ann and Bob are typing...'],
        [1, 'chatActionTyping', 0, 'Bob and Ann are recording voice...'],
        [3, 'chatActionChoosingSticker', 0, '3 people are typing...'],
        [1, 'chatActionCancel', 5999, 'Someone is choosing sticker...'],
        [1, 'chatActionCancel', 1, undefined],
      ];
    for (const [userId, action, thenMs, line] of steps) {
      does(userId, action);
      await passTime(thenMs);
      expect(result.current).toBe(line);
    }
  });

  it('does not redraw the views of other chats', async () => {
    const other = vi.fn(() => useTypingIndicator(11));
    renderHook(other);
    does(1, 'chatActionTyping');
    await passTime();
    // One call means the initial render only: the action in chat 10 notified no listener of chat
    // 11.
    expect(other).toHaveBeenCalledOnce();
  });

  // Both cases run while the name lookup is still pending. They remove the waiting action, so the
  // name that arrives later finds nothing to complete and is dropped.
  it.each([
    ['a cancel', () => does(1, 'chatActionCancel')],
    ['a sign-out', () => runResets('cache')],
  ])('stays empty when %s overtakes the name, and shows the next action', async (_name, overtake) => {
    const { result } = renderHook(() => useTypingIndicator(10));
    does(1, 'chatActionTyping');
    overtake();
    await passTime();
    expect(result.current).toBeUndefined();

    does(2, 'chatActionTyping');
    await passTime();
    expect(result.current).toBe('Bob is typing...');
  });
});

// The number is the age in seconds. -5 puts `was_online` in the future, and `NOW_SECONDS` makes it
// 0, which selects the fallback text. From 24 hours on a date is shown, formatted here with the
// same locale call as in the code.
it.each([
  [-5, 'last seen just now'],
  [90, 'last seen 1 min ago'],
  [59 * 60, 'last seen 59 min ago'],
  [5 * 3600, 'last seen 5h ago'],
  [24 * 3600, `last seen ${new Date((NOW_SECONDS - 24 * 3600) * 1000).toLocaleDateString()}`],
  [NOW_SECONDS, 'last seen recently'],
])('words an absence of %i seconds', (seconds, text) => {
  expect(lastSeenText({ _: 'userStatusOffline', was_online: NOW_SECONDS - seconds })).toBe(text);
});

it("follows the partner's status, and does not carry it to the next chat", async () => {
  // The answer reads this variable on each request, so a new value shows only after a change event
  // causes another read.
  let status = 'userStatusRecently';
  bridge.answer('td:getUser', ({ userId }) =>
    userId === '1' ? { rawJson: JSON.stringify({ status: { _: status } }) } : null,
  );
  const { result, rerender } = renderHook(
    (id) => useOnlineStatus({ type: { _: 'chatTypePrivate', user_id: id } }),
    {
      initialProps: 1,
    },
  );
  await passTime();
  expect(result.current).toEqual({ isOnline: false, statusText: 'last seen recently' });

  status = 'userStatusOnline';
  bridge.emit('td:changed', { usersChanged: ['1'] });
  await passTime();
  expect(result.current).toEqual({ isOnline: true, statusText: 'online' });

  // User 2 has no record, so no new status replaces the held one. The result is empty because the
  // held status carries the id of user 1.
  rerender(2);
  await passTime();
  expect(result.current).toEqual({ isOnline: false, statusText: '' });
});
