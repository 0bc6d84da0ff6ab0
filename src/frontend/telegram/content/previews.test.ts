/*
 * Checks the wording of chat rows and the poll view model through the public exports. Chats come
 * either from stored summaries, which are first turned into chat objects or content, or from small
 * hand-made live messages. Tables cover the stored texts and option orders, where damaged or odd
 * input must still give a usable result.
 */
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import type { ChatSummary } from '../../../shared/telegram-records';
import {
  buildPollViewModel,
  chatFromSummary,
  contentWording,
  draftOrLastMessagePreview,
  lastMessagePreview,
  pollHeaderLabel,
  pollVoteCountLabel,
  summaryLastMessagePreview,
} from '.';
import { formatted } from './testing';

/**
 * The base that the cases spread and extend. It describes a channel because the chat type affects
 * the wording, as in "Channel Created".
 */
const channel = {
  chatId: '-1005',
  title: 'News',
  chatType: 'chatTypeSupergroup',
  chatTypeMeta: { supergroupId: 5, isChannel: true },
  positions: [],
} as unknown as ChatSummary;

describe('a chat made from a summary', () => {
  // 9223372036854775807 is beyond the integers that a number holds exactly and would be rounded,
  // so the order must remain a string. The ids are small enough to convert.
  it('has numbers for ids, and keeps 64-bit orders as text', () => {
    const positions = [
      { listKey: 'folder:12', isPinned: 1, orderKey: '9223372036854775807', pinOrderKey: null },
    ] as const;
    const chat = chatFromSummary({
      ...channel,
      avatarSmallFileId: '7',
      isMuted: 1,
      lastMessageId: '3',
      lastMessageDate: 9,
      positions: [...positions],
    });
    expect(chat).toMatchObject({
      id: -1005,
      photo: { small: { id: 7, local: { path: '' } } },
      last_message: { id: 3, chat_id: -1005, date: 9 },
      notification_settings: { use_default_mute_for: false, mute_for: 31536000 },
      positions: [
        { list: { _: 'chatListFolder', chat_folder_id: 12 }, order: '9223372036854775807', is_pinned: true },
      ],
    });
  });

  // A draft that cannot be parsed counts as no draft, and a last message text without a date makes
  // no last message, so the row shows the fallback.
  it('survives damaged JSON and a missing last message', () => {
    const chat = chatFromSummary({ ...channel, draftJson: '{', lastMessageText: 'without a date' });
    expect(draftOrLastMessagePreview(chat)).toEqual({ isDraft: false, text: '(No Last Message)' });
  });
});

describe('previews', () => {
  // A single bracketed message type is worded, with any text after it used as detail; other text
  // passes through unchanged. "constructor" is a property that plain objects inherit, so a
  // careless lookup in a table would find it. "ok" is no message type either.
  it.each([
    [null, null],
    ['[not one word]', '[not one word]'],
    ['[messagePhoto]', '📷 Photo'],
    ['[messageDocument] plan.pdf ', '📄 plan.pdf'],
    ['[messageDocument]', '📄 Document'],
    ['[messagePoll]', '📊 Poll'],
    ['[messageText]', '(Empty Message)'],
    ['[messageSupergroupChatCreate]', '📢 Channel Created'],
    ['[messageChatHasProtectedContentToggled]', '🔒 Sharing setting changed'],
    ['[constructor]', '[constructor]'],
    ['[ok]', '[ok]'],
  ])('word the stored text %j', (lastMessageText, expected) => {
    expect(summaryLastMessagePreview({ ...channel, lastMessageText })).toBe(expected);
  });

  // The stored form holds just the type name and gets a neutral wording, while live content also
  // carries the new value.
  it('tell from a live message which way sharing was switched', () => {
    const content = {
      _: 'messageChatHasProtectedContentToggled',
      new_has_protected_content: false,
    } as Td.MessageContent;
    expect(lastMessagePreview({ last_message: { content } })).toBe('🔓 Sharing enabled');
  });

  // Only the reply shows the caption; the other places name the kind of message, with the emoji
  // reserved for the list.
  it('word one content for each place', () => {
    const content = { _: 'messageVoiceNote', caption: formatted('listen') } as Td.MessageContent;
    const places = ['list', 'topic', 'reply', 'search'] as const;
    expect(places.map((place) => contentWording(content, place))).toEqual([
      '🎙️ Voice Message',
      'Voice message',
      'listen',
      'Voice message',
    ]);
  });

  // Attachments are described only when the draft has no text, and the placeholder appears when
  // there is neither.
  it("put a draft's words first, then its attachments", () => {
    const drafted = (text: string) => ({
      draft_message: {
        input_message_text: { _: 'inputMessageText', text: formatted(text) },
      } as Td.draftMessage,
    });
    const photos = [{ fileType: 'photo' }, { fileType: 'photo' }] as const;
    expect(draftOrLastMessagePreview(drafted('soon'), photos)).toEqual({ isDraft: true, text: 'soon' });
    expect(draftOrLastMessagePreview(drafted(''), photos).text).toBe('2 photos');
    expect(draftOrLastMessagePreview(drafted('')).text).toBe('(Draft Message)');
  });
});

describe('polls', () => {
  // The percentages lie above the range, below it and nowhere, which should give 100, 0 and 0.
  const options = [{ vote_percentage: 104, is_chosen: true }, { vote_percentage: -1 }, {}];

  // The rejected orders repeat an index, are too short, or name index 3, which three options do
  // not have.
  it.each([
    [
      [2, 0, 1],
      [2, 0, 1],
    ],
    [
      [2, 2, 1],
      [0, 1, 2],
    ],
    [
      [1, 0],
      [0, 1, 2],
    ],
    [
      [1, 2, 3],
      [0, 1, 2],
    ],
  ])('take the order %j only when it names every option once', (option_order, expected) => {
    expect(buildPollViewModel({ options, option_order }).options.map(({ index }) => index)).toEqual(expected);
  });

  // The poll claims both permissions so that the quiz rule has something to override. The correct
  // id is 0 to prove that it is not taken for a missing one.
  it('never let a quiz be answered twice', () => {
    const quiz = buildPollViewModel({
      options,
      allows_multiple_answers: true,
      allows_revoting: true,
      type: { _: 'pollTypeQuiz', correct_option_id: 0 },
    });
    expect(quiz).toMatchObject({
      allowsMultipleAnswers: false,
      allowsRevoting: false,
      correctOptionIds: [0],
      hasVoted: true,
    });
    expect(quiz.options.map(({ votePercentage }) => votePercentage)).toEqual([100, 0, 0]);
    expect([pollHeaderLabel(quiz), pollVoteCountLabel(1, true), pollVoteCountLabel(0, false)]).toEqual([
      'Quiz',
      '1 answer',
      'No votes yet',
    ]);
    // With no flag at the top level, the one inside the type decides, and revoting defaults to
    // allowed.
    expect(
      buildPollViewModel({ type: { _: 'pollTypeRegular', allow_multiple_answers: true } }),
    ).toMatchObject({ allowsMultipleAnswers: true, allowsRevoting: true });
  });
});
