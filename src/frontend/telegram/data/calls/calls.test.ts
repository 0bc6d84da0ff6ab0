/*
 * Checks the request functions against a scripted bridge. Each test sets the bridge's answers
 * first, then calls the functions, and compares the outcome or the requests that the bridge
 * recorded. The cases cover refusals, workflows, long lists of users, overlapping changes of
 * settings, defaults for open fields and the difference between the local clock and Telegram's.
 */
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { scriptBridge } from '../../../foundation/testing';
import { invokeGetChatEventLog, invokeLeaveChat } from './chatRequests';
import { excludeChatFromFolder, markChatListRead } from './folderRequests';
import { invokeOrThrow, invokeRaw, isRefusal, workflow } from './invoke';
import { lookupMigratedFromChatId } from './lookups';
import { fetchHistoryPage, invokeStopPoll, sendThreadReply } from './messageRequests';
import {
  invokeSetChatNotificationSettings,
  MUTE_FOREVER_SECONDS,
  setChatMuted,
  setTopicMuted,
} from './notificationSettings';
import { telegramClockAhead } from './telegramTime';
import { hydrateUsers, readUsers } from './users';

const bridge = scriptBridge();

describe('a refusal', () => {
  it('is thrown with its text and code, and returned by the raw form', async () => {
    bridge.answerTelegram('getMe', { error: 'Not now', code: 'ACCOUNT_IDENTITY_PENDING' });
    await expect(invokeOrThrow('getMe')).rejects.toMatchObject({
      message: 'Not now',
      code: 'ACCOUNT_IDENTITY_PENDING',
    });
    // The raw form resolves, so a caller that skips `isRefusal` would take the failure for a user.
    expect(isRefusal(await invokeRaw('getMe'))).toBe(true);
  });

  it('never passes for success', async () => {
    // `leaveChat` is sent by the general call and `readChatList` by an action of its own; both
    // have to end in `throwIfRefused`.
    bridge.answerTelegram('leaveChat', { error: 'CHAT_ADMIN_REQUIRED' });
    bridge.answerTelegram('readChatList', { error: 'FLOOD_WAIT' });
    // An empty error text is still a refusal. The method's name then supplies the message.
    bridge.answerTelegram('stopPoll', { error: '' });
    await expect(invokeLeaveChat(1)).rejects.toThrow('CHAT_ADMIN_REQUIRED');
    await expect(markChatListRead({ chatList: { _: 'chatListMain' } })).rejects.toThrow('FLOOD_WAIT');
    await expect(invokeStopPoll(1, 2)).rejects.toThrow('stopPoll failed');
  });

  it('of the migration lookup means that there is no older history', async () => {
    bridge.fail('entity:migratedHistory', 'CHAT_UNAVAILABLE');
    expect(await lookupMigratedFromChatId(1)).toBeNull();
  });
});

describe('a workflow', () => {
  it('has a request id of its own each time', async () => {
    bridge.answer('telegram:workflow', { completed: [], error: null });
    // The scripted answer has no `changed`, which counts as false.
    expect(await excludeChatFromFolder(3, { id: 7 })).toBe(false);
    await excludeChatFromFolder(3, { id: 7 });
    // The inputs of the two calls are equal, so only the request id tells a repeated change from
    // the same one.
    const [first, second] = bridge.calls('telegram:workflow');
    expect(first?.input).toEqual({ kind: 'folderMembership', folderId: 3, chatId: 7, included: false });
    expect(first?.requestId).not.toBe(second?.requestId);
  });

  it('fails with what was done before it stopped', async () => {
    // A workflow reports its failure inside a result. `completed` has to reach the caller, because
    // the new title stays in place although the description failed.
    bridge.answer('telegram:workflow', { completed: ['setChatTitle'], error: 'ABOUT_TOO_LONG' });
    await expect(workflow('groupInfo', { chatId: 1, title: 'A', description: 'B' })).rejects.toMatchObject({
      message: 'ABOUT_TOO_LONG',
      result: { completed: ['setChatTitle'] },
    });
  });
});

it('reads any number of users in slices that the main process accepts', async () => {
  const ids = Array.from({ length: 1300 }, (_, index) => index + 1);
  bridge.answer('td:getUsers', ({ userIds }) => userIds.map((id) => ({ userId: String(id) })));
  bridge.answer('entity:hydrateUsers', ({ userIds }) =>
    userIds.map((userId) => ({ userId, user: userId === '700' ? null : { id: Number(userId) } })),
  );

  // The added '1' repeats the number 1 as a string. It must be dropped before the list is cut, or
  // the last slice would hold 101 ids instead of 100.
  expect((await readUsers([...ids, '1'])).map((user) => Number(user.userId))).toEqual(ids);
  // User 700 is in the second slice and has no data: it is left out, and the others keep their
  // order.
  expect((await hydrateUsers(ids)).map((user) => user.id)).toEqual(ids.filter((id) => id !== 700));
  for (const channel of ['td:getUsers', 'entity:hydrateUsers'] as const) {
    expect(bridge.calls(channel).map(({ userIds }) => userIds.length)).toEqual([600, 600, 100]);
  }
});

it("keeps a chat's and a topic's other notification settings, also when two changes overlap", async () => {
  // Stands for Telegram's copy. The setters below replace it as a whole, so a setting that a
  // request omits is lost and the test notices.
  let stored: Partial<Td.chatNotificationSettings> = {
    use_default_sound: true,
    show_preview: true,
    mute_for: 0,
  };
  const muted = { use_default_sound: true, use_default_mute_for: false, mute_for: MUTE_FOREVER_SECONDS };
  for (const method of ['getChat', 'getForumTopic'] as const)
    bridge.answerTelegram(method, () => ({ notification_settings: stored }));
  for (const method of ['setChatNotificationSettings', 'setForumTopicNotificationSettings'] as const)
    bridge.answerTelegram(method, ({ notification_settings }) => {
      stored = notification_settings as Td.chatNotificationSettings;
      return { _: 'ok' };
    });

  // Neither change waits for the other. If both read the settings before either wrote them, the
  // later write would undo the earlier one, and `show_preview` or the mute would be missing.
  await Promise.all([setChatMuted(1, true), invokeSetChatNotificationSettings(1, { show_preview: false })]);
  expect(stored).toMatchObject({ ...muted, show_preview: false });
  // Unmuting first gives the next call something to change; `show_preview: false` has to survive
  // both writes.
  await setTopicMuted(1, 4, false);
  await setTopicMuted(1, 4, true);
  expect(stored).toMatchObject({ ...muted, show_preview: false });
});

it('fills in what a request leaves open', async () => {
  for (const method of ['getChatEventLog', 'sendMessage', 'getForumTopicHistory'] as const) {
    bridge.answerTelegram(method, {});
  }
  await invokeGetChatEventLog({ chat_id: 1 });
  await sendThreadReply(1, 40, 'Hello');
  // An explicit 0 answers nothing, while the call before leaves the argument out and answers the
  // thread's root, 40.
  await sendThreadReply(1, 40, 'Hello', 0);
  // The two undefined arguments appear below as offset 0 and limit 50. The 9 is the topic, which
  // makes this a `getForumTopicHistory` request.
  await fetchHistoryPage(1, 0, undefined, undefined, 9);

  expect(bridge.telegramCalls('getChatEventLog')).toEqual([
    { chat_id: 1, query: '', from_event_id: 0, limit: 100, filters: null, user_ids: [] },
  ]);
  expect(bridge.telegramCalls('sendMessage')).toMatchObject([
    { reply_to: { message_id: 40 } },
    { reply_to: null },
  ]);
  expect(bridge.telegramCalls('getForumTopicHistory')).toEqual([
    { chat_id: 1, forum_topic_id: 9, from_message_id: 0, offset: 0, limit: 50 },
  ]);
});

it("keeps to Telegram's time as last told while Telegram does not answer", async () => {
  // A clock three hours ahead, in whole seconds and as a string, the form in which the option's
  // value is answered here.
  const value = String(Math.floor(Date.now() / 1000) + 3 * 3600);
  bridge.answerTelegram('getOption', { _: 'optionValueInteger', value });
  const ahead = await telegramClockAhead();
  // Two digits allow a difference of just under 0.005 hours, or 18 seconds, which covers the
  // rounding to whole seconds and the time the call takes.
  expect(ahead / 3600).toBeCloseTo(3, 2);
  // From here on the option is refused, so the expected value can only come from the earlier
  // answer.
  bridge.answerTelegram('getOption', { error: 'Request aborted' });
  expect(await telegramClockAhead()).toBe(ahead);
});
