// Who has read an outgoing message, and when. Only good news is shown, so a refusal counts as nothing to tell.
import { fetchSenderUser, senderUserName } from '../../foundation/avatars';
import { calendarDaysAgo, formatDate, fromUnixTime } from '../../foundation/format';
import { invokeOrThrow, type MessageRef } from '../../telegram/data';

export interface Viewer {
  userId: number;
  name: string;
}

export async function readViewers({ chat_id, id }: MessageRef): Promise<Viewer[]> {
  const answer = await invokeOrThrow('getMessageViewers', { chat_id, message_id: id }).catch(() => null);
  return Promise.all(
    (answer?.viewers ?? []).map(async ({ user_id: userId }) => ({
      userId,
      name: senderUserName(await fetchSenderUser(userId)),
    })),
  );
}

/** In Unix seconds; null while unread, and where it is hidden or too long ago. */
export async function readReadDate({ chat_id, id }: MessageRef): Promise<number | null> {
  const answer = await invokeOrThrow('getMessageReadDate', { chat_id, message_id: id }).catch(() => null);
  return answer?._ === 'messageReadDateRead' ? answer.read_date : null;
}

export function formatReadDate(unixSeconds: number): string {
  const date = fromUnixTime(unixSeconds);
  const day = ['today', 'yesterday'][calendarDaysAgo(date)] ?? formatDate(date, 'paddedNumeric', 'en-GB');
  return `${day} at ${formatDate(date, 'time', 'en-GB')}`;
}
