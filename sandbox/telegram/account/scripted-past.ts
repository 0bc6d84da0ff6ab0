import type { Td } from '../td';
import type { Told } from './contents';
import { MESSAGE_ID_STEP, type Past } from './history';
import { plainMessage } from './message-parts';
import type { ToldChat } from './past';
import { aspect, traitsOf } from './traits';

/** The data from which a line of a script is made. */
export interface Props extends Told {
  chatId: number;
  /** The id of the previous line's message. */
  previousId: number;
}

/** One message of a script: its content, and other fields that differ from the defaults. */
export type Line = (props: Props) => Pick<Td.message, 'content'> & Partial<Td.message>;

/** In seconds. */
const pause = 20 * 60;
/** How many lines in a row have the same sender. */
const RUN_LENGTH = 3;

/** A history from a script, with all messages read; the last line is `age` seconds old. */
export function scriptedPast(chat: ToldChat, lines: Line[], age: number): Past {
  const { index, people, group, chatId } = chat;
  const { seed, nowMs } = index.world;
  const writers = group ? group.writerIds(4).filter((id) => id !== people.viewerId) : [chatId];
  const dateOf = (number: number) => Math.floor(nowMs / 1000) - age - (lines.length - number) * pause;
  return {
    count: lines.length,
    unreadCount: 0,
    dateOf,
    message(number) {
      const date = dateOf(number);
      const random = traitsOf(seed, number, aspect.message);
      const line = lines[number - 1]!({
        ...chat,
        random,
        writers,
        date,
        previousId: (number - 1) * MESSAGE_ID_STEP,
      });
      const writerId = writers[Math.floor(number / RUN_LENGTH) % writers.length]!;
      return {
        ...plainMessage,
        id: number * MESSAGE_ID_STEP,
        chat_id: chatId,
        date,
        is_outgoing: false,
        sender_id: { _: 'messageSenderUser', user_id: line.is_outgoing ? people.viewerId : writerId },
        ...line,
      };
    },
  };
}

/** The same line, written by the user. */
export const own =
  (line: Line): Line =>
  (props) => ({ ...line(props), is_outgoing: true });
