// Who has read an outgoing message, and when.
import type * as Td from 'tdlib-types';
import { fetchSenderUser, senderUserName } from '../../foundation/avatars';
import { calendarDaysAgo, formatDate, fromUnixTime } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { invokeRaw, isRefusal } from '../../telegram/data';

interface MessageReadInfoEntry {
  userId: number;
  name: string;
  /** Unix seconds. */
  viewDate: number;
}

export interface MessageReadInfo {
  loading: boolean;
  /** The members who have seen a group message. */
  entries: readonly MessageReadInfoEntry[];
  /** When the recipient read a private message, in Unix seconds. */
  readDate: number | null;
  /** Why neither is available. */
  unavailableReason: string | null;
}

interface ReadInfoOptions {
  enabled?: boolean;
  canGetViewers: boolean;
  canGetReadDate: boolean;
}

type Subject = { chat_id: number; message_id: number };

/**
 * The base of every result: the readers return only the fields they know, and the rest comes from
 * here.
 */
const NO_READ_INFO: MessageReadInfo = {
  loading: false,
  entries: [],
  readDate: null,
  unavailableReason: null,
};

const NO_READ_TIME = 'Read time unavailable';
/**
 * Partial, because a type without a text of its own falls back to NO_READ_TIME.
 */
const READ_DATE_UNAVAILABLE_TEXTS: Partial<Record<Td.MessageReadDate['_'], string>> = {
  messageReadDateUnread: 'Not read yet',
  messageReadDateTooOld: 'Message is too old',
  messageReadDateUserPrivacyRestricted: 'Hidden by their privacy settings',
  messageReadDateMyPrivacyRestricted: 'Hidden by your privacy settings',
};

async function readViewers(subject: Subject): Promise<Partial<MessageReadInfo>> {
  const answer = await invokeRaw('getMessageViewers', subject);
  // A refusal or a missing answer counts as an empty list, so it reads as nobody having seen the
  // message. Only a rejected call reaches the hook as an error.
  const viewers = answer && !isRefusal(answer) && answer._ === 'messageViewers' ? answer.viewers : [];
  if (viewers.length === 0) return { unavailableReason: 'Nobody has seen this message yet' };
  const entries = viewers.map(async ({ user_id: userId, view_date: viewDate }) => ({
    userId,
    name: senderUserName(await fetchSenderUser(userId)),
    viewDate,
  }));
  // The names are fetched side by side, and Promise.all keeps the order of the viewers. One
  // rejected fetch would fail the whole list.
  return { entries: await Promise.all(entries) };
}

async function readReadDate(subject: Subject): Promise<Partial<MessageReadInfo>> {
  const answer = await invokeRaw('getMessageReadDate', subject);
  if (!answer || isRefusal(answer)) return { unavailableReason: NO_READ_TIME };
  if (answer._ === 'messageReadDateRead') return { readDate: answer.read_date };
  return { unavailableReason: READ_DATE_UNAVAILABLE_TEXTS[answer._] ?? NO_READ_TIME };
}

/**
 * Viewers win when both are allowed, so entries and readDate are never filled together.
 */
export function useMessageReadInfo(
  chatId: number,
  messageId: number,
  { enabled = true, canGetViewers, canGetReadDate }: ReadInfoOptions,
): MessageReadInfo {
  const isAsked = enabled && (canGetViewers || canGetReadDate);
  const read = canGetViewers ? readViewers : readReadDate;
  // The key includes canGetViewers because the same message gives a different kind of result for
  // each reader: 1:2:true stands for viewers, 1:2:false for the read date. It is null when there
  // is nothing to ask.
  const { value, loading, error } = useFollow(isAsked ? `${chatId}:${messageId}:${canGetViewers}` : null, {
    read: () => read({ chat_id: chatId, message_id: messageId }),
  });
  // The order matters: defaults first, then the error text or what was read, and loading last so
  // that neither can override it.
  return { ...NO_READ_INFO, ...(error ? { unavailableReason: 'Read info unavailable' } : value), loading };
}

export function formatReadDate(unixSeconds: number): string {
  const date = fromUnixTime(unixSeconds);
  // Zero days ago picks today and 1 picks yesterday; 2 or more, or a negative number from a date
  // in the future, finds nothing in the list and gives the date itself.
  const day = ['today', 'yesterday'][calendarDaysAgo(date)] ?? formatDate(date, 'paddedNumeric', 'en-GB');
  return `${day} at ${formatDate(date, 'time', 'en-GB')}`;
}
