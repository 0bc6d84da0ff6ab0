/*
 * Checks how messages are grouped into rows, and where a row starts a day, a sender's run or a
 * topic. Each test gives only the properties that matter to it, oldest message first. rowsOf fills
 * in the rest, with the same sender and chat throughout, and numbers the messages from 1, so that
 * expected ids are positions.
 */
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { groupMessageListItems } from './listItems';

const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute).getTime() / 1000;

/** Expects the messages oldest first. */
function rowsOf(...messages: Array<{ kind?: string; album?: string; date?: number; topic?: number }>) {
  const whole = messages.map(({ kind = 'messageText', album = '0', date = at(3, 12), topic }, index) => ({
    id: index + 1,
    chat_id: -7,
    date,
    media_album_id: album,
    content: { _: kind },
    sender_id: { _: 'messageSenderUser', user_id: 1 },
    topic_id: topic && { _: 'messageTopicForum', forum_topic_id: topic },
  }));
  // Grouping takes the newest message first, so the order is reversed here.
  return groupMessageListItems(whole.toReversed() as Td.message[]);
}

it('joins only neighbouring photos and videos of one album', () => {
  const photo = { kind: 'messagePhoto', album: '9' };
  const rows = rowsOf(
    photo,
    { ...photo, kind: 'messageVideo' },
    { ...photo, kind: 'messageDocument' },
    photo,
    {},
    photo,
  );
  // Message 6 has the same album id as 4, but is compared only with the row right above it, the
  // text 5.
  expect(rows.map(({ messages }) => messages.map(({ id }) => id))).toEqual([[1, 2], [3], [4], [5], [6]]);
});

it('marks where a day, a sender’s run and a topic begin', () => {
  const rows = rowsOf(
    { date: at(3, 23, 58), topic: 5 },
    { date: at(3, 23, 59), topic: 5 },
    { date: at(4, 0, 1), topic: 5 },
    { date: at(4, 0, 2), topic: 7 },
  );
  // Midnight lies between the second and third messages, so topic 5 is given again though it has
  // not changed. A new topic alone, as in the last row, does not start a sender's run.
  expect(rows.map((row) => [row.startsDay, row.isFirstInGroup, row.startedTopicId])).toEqual([
    [true, true, 5],
    [false, false, undefined],
    [true, true, 5],
    [false, false, 7],
  ]);
});

it('names the sender again after a service line, which shows none', () => {
  const rows = rowsOf({}, { kind: 'messageChatJoinByLink' }, {}, {});
  expect(rows.map(({ isFirstInGroup }) => isFirstInGroup)).toEqual([true, false, true, false]);
});
