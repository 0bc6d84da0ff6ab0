/*
 * Checks how a text and its attachments are split into requests, and how typing reports are
 * throttled. The first test compares compact summaries of planned contents; the second moves a
 * manual clock and reads the calls recorded by the scripted bridge.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../../../shared/concurrency';
import { scriptBridge } from '../../../foundation/testing';
import { attachmentFromPath, plainFormattedText } from '../../../telegram/content';
import { ChatActionSender } from './chatActions';
import { planSend } from './outgoing';

const bridge = scriptBridge();

// Five characters still fit as a caption, while six become a separate text message in front. The
// caption goes to the first batch after grouping, so the photo gets it although the document was
// listed first.
it.each([
  ['12345', ['a.png'], [['Photo:12345']]],
  ['123456', ['a.png'], [['Text:123456'], ['Photo:']]],
  ['hi', ['d.pdf', 'a.png', 'b.mp4'], [['Photo:hi', 'Video:'], ['Document:']]],
  ['hi', ['g.gif', 'a.png'], [['Photo:hi'], ['Animation:']]],
  [' ', ['a.png'], [['Photo:']]],
  [' ', [], []],
])('sends "%s" with %j under a caption limit of five', (text, paths, expected) => {
  const requests = planSend(plainFormattedText(text), paths.map(attachmentFromPath), 5).map(({ contents }) =>
    contents.map((content) => {
      const words = content._ === 'inputMessageText' ? content.text : 'caption' in content && content.caption;
      return `${content._.replace('inputMessage', '')}:${words ? words.text : ''}`;
    }),
  );
  expect(requests).toEqual(expected);
});

it('reports typing every four seconds, and at once after a send', async () => {
  const clock = new ManualClock();
  const actions = new ChatActionSender({ chatId: 1, messageThreadId: 7 }, clock);
  // Calls fall at 0, 3999 and 4000 ms, and the middle one is dropped. Cancelling then sends null
  // and resets the throttle, so the last call is reported although the clock has not moved.
  for (const pause of [3999, 1, 0]) {
    actions.sendTyping();
    await clock.advance(pause);
  }
  actions.cancelAction();
  actions.sendTyping();
  const topic_id = { _: 'messageTopicForum', forum_topic_id: 7 };
  expect(bridge.telegramCalls('sendChatAction')[0]).toMatchObject({ chat_id: 1, topic_id });
  const typing = { _: 'chatActionTyping' };
  expect(bridge.telegramCalls('sendChatAction').map(({ action }) => action)).toEqual([
    typing,
    typing,
    null,
    typing,
  ]);
});
