/*
 * Tests how a list of comments follows Telegram updates, which message of an album stands for the
 * post, and how `useDiscussion` loads older pages. The first two are called directly with small
 * made-up messages, while the hook runs against a scripted bridge that answers from a fixed set of
 * 250 comments.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import { applyCommentUpdate, type CommentUpdate, discussedPost } from './comments';
import { useDiscussion } from './useDiscussion';

const bridge = scriptBridge();

const thread = { chat_id: 5, message_thread_id: 9 };
const comment = (id: number, fields = {}) =>
  ({ id, chat_id: 5, topic_id: { _: 'messageTopicThread', message_thread_id: 9 }, ...fields }) as Td.message;
/**
 * Such a message has no topic, so it can be matched to the thread only by the id of the message it
 * replies to, here the thread's own 9.
 */
const reply = { topic_id: undefined, reply_to: { _: 'messageReplyToMessage', message_id: 9 } };

// Each case starts from comments 1 and 2. A finished send drops the old id 1 and puts 3 at the
// end, while a failed one keeps its place under the new id. Only a permanent deletion removes a
// comment.
it.each([
  ['a repeated comment', { _: 'updateNewMessage', message: comment(2) }, [1, 2]],
  ['a plain reply to the post', { _: 'updateNewMessage', message: comment(3, reply) }, [1, 2, 3]],
  ['a message of another chat', { _: 'updateNewMessage', message: comment(3, { chat_id: 6 }) }, [1, 2]],
  ['a finished send', { _: 'updateMessageSendSucceeded', old_message_id: 1, message: comment(3) }, [2, 3]],
  ['a failed send', { _: 'updateMessageSendFailed', old_message_id: 1, message: comment(3) }, [3, 2]],
  ['a deletion', { _: 'updateDeleteMessages', message_ids: [1], is_permanent: true }, [2]],
  ['an eviction from memory', { _: 'updateDeleteMessages', message_ids: [1], is_permanent: false }, [1, 2]],
])('applies %s', (_name, update, ids) => {
  const comments = applyCommentUpdate([comment(1), comment(2)], update as CommentUpdate, thread);
  expect(comments.map(({ id }) => id)).toEqual(ids);
});

// Albums are listed newest first, so the first picture is the last element: with 3 and 2 both
// lacking a caption, 2 is chosen.
it('takes the words of an album for the post, and its first picture where none has any', () => {
  const picture = (id: number, text = '') =>
    ({ id, content: { _: 'messagePhoto', caption: { text } } }) as Td.message;
  expect(discussedPost({ messages: [picture(3), picture(2), picture(1, 'Look')] })?.id).toBe(1);
  expect(discussedPost({ messages: [picture(3, 'Look'), picture(2), picture(1)] })?.id).toBe(3);
  expect(discussedPost({ messages: [picture(3), picture(2)] })?.id).toBe(2);
});

it('reads comments page by page, as few as Telegram answers, and keeps what changes meanwhile', async () => {
  const all = Array.from({ length: 250 }, (_, index) => comment(index + 1));
  bridge.answerTelegram('getMessageThread', { chat_id: 5, message_thread_id: 9_999, messages: [] });
  bridge.answerTelegram('getChat', { id: 5 });
  // Returns at most 30 comments older than `from`, newest first, or the newest 30 when `from` is
  // 0. The first load must therefore ask four times to reach 120, ids 131 to 250.
  bridge.answerTelegram('getMessageThreadHistory', ({ from_message_id: from }) => ({
    messages: all
      .filter(({ id }) => !from || id < from)
      .slice(-30)
      .reverse(),
  }));
  const { result } = renderHook(() => useDiscussion({ chatId: -1, messageId: 2 }));
  const ids = () => result.current.discussion?.comments.map(({ id }) => id) ?? [];
  await waitFor(() => expect(ids()).toHaveLength(120));
  act(() => result.current.loadOlder());
  // Sent while the older page is still loading: 200 is already in the list, but 100 is not. The
  // script goes on returning 100, so the deletion has to be remembered for pages that arrive
  // later.
  bridge.emitUpdate({ _: 'updateDeleteMessages', chat_id: 5, message_ids: [100, 200], is_permanent: true });
  await waitFor(() => expect(ids().length).toBeGreaterThan(200));
  // Another 120 comments reach back to id 11. The last load adds 1 to 10, which gives 250 less the
  // two deleted, 248.
  expect([ids()[0], ids().includes(100), ids().includes(200)]).toEqual([11, false, false]);
  act(() => result.current.loadOlder());
  await waitFor(() => expect(ids()).toHaveLength(248));
});
