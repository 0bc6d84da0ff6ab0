import type * as Td from 'tdlib-types';
import { fromUnixTime, isSameDay } from '../../foundation/format';
import { messageForumTopicId, resolveMessageId } from '../../telegram/data';
import { albumIdOf, senderKey } from '../bubble';
import { isServiceMessage } from '../row';

/** One row of the list. */
export interface MessageListItem {
  /** Stays the same when a pending message is sent. */
  key: string;
  /** The newest message of the row. */
  primary: Td.message;
  /** A single message, or an album's messages oldest first. */
  messages: Td.message[];
  /** The row above is from another day, or there is none. */
  startsDay: boolean;
  /** The row starts a day, or the row above doesn't show the same sender. */
  isFirstInGroup: boolean;
  /** The forum topic that starts with this row. */
  startedTopicId: number | undefined;
  /** It was sent from here, and keeps its place above what others wrote before Telegram took it. */
  isAboveOlder: boolean;
}

/** Groups messages, newest first, into rows, oldest first. */
export function groupMessageListItems(newestFirst: readonly Td.message[]): MessageListItem[] {
  const items: MessageListItem[] = [];
  for (const message of newestFirst.toReversed()) {
    const above = items.at(-1);
    const isNewer = ({ primary }: MessageListItem) =>
      primary.chat_id === message.chat_id && primary.id > message.id;
    for (let index = items.length - 1; items[index] && isNewer(items[index]!); index -= 1)
      items[index]!.isAboveOlder = true;
    const albumId = albumIdOf(message);
    if (above && albumId && albumId === albumIdOf(above.primary)) {
      above.messages.push(message);
      above.primary = message;
      above.key = rowKey(message);
      continue;
    }
    const startsDay = !above || !isSameDay(fromUnixTime(above.primary.date), fromUnixTime(message.date));
    const topicId = messageForumTopicId(message);
    items.push({
      key: rowKey(message),
      primary: message,
      messages: [message],
      startsDay,
      isFirstInGroup:
        startsDay ||
        isServiceMessage(above.primary) ||
        senderKey(above.primary.sender_id) !== senderKey(message.sender_id),
      startedTopicId: startsDay || messageForumTopicId(above.primary) !== topicId ? topicId : undefined,
      isAboveOlder: false,
    });
  }
  return items;
}

const rowKey = (message: Td.message) => `${message.chat_id}:${resolveMessageId(message)}`;

const TEXT_LINE_PX = 22;
const CHARACTERS_PER_LINE = 100;
const SENDER_LINE_PX = 30;
/** Estimated heights of contents in pixels, on the low side; any other kind counts as a line of text. */
const CONTENT_HEIGHTS: Partial<Record<Td.MessageContent['_'], number>> = {
  messagePhoto: 220,
  messageVideo: 180,
  messageAnimation: 180,
  messageSticker: 200,
  messageAnimatedEmoji: 200,
  messageVideoNote: 190,
  messageLocation: 160,
  messageVenue: 200,
  messagePoll: 140,
  messageDocument: 60,
  messageAudio: 60,
  messageVoiceNote: 44,
};

function guessHeight({ primary, isFirstInGroup }: MessageListItem, inBubbles: boolean): number {
  const { content, is_outgoing: isOwn } = primary;
  const namesSender = inBubbles ? !isOwn : isFirstInGroup;
  const lines =
    content._ === 'messageText' ? Math.ceil((content.text?.text.length || 1) / CHARACTERS_PER_LINE) : 1;
  return (CONTENT_HEIGHTS[content._] ?? lines * TEXT_LINE_PX) + (namesSender ? SENDER_LINE_PX : 0);
}

/**
 * How many of the last rows fill `height` pixels, estimated before any is measured, and their average height.
 */
export function guessLastScreen(items: readonly MessageListItem[], height: number, inBubbles: boolean) {
  let rowCount = 0;
  let filled = 0;
  for (let item = items.at(-1); item && filled < height; item = items.at(-1 - rowCount)) {
    filled += guessHeight(item, inBubbles);
    rowCount += 1;
  }
  return { rowCount, rowHeight: rowCount > 0 ? Math.round(filled / rowCount) : undefined };
}
