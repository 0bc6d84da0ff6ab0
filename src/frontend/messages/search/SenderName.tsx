import type * as Td from 'tdlib-types';
import {
  fetchSenderChat,
  fetchSenderUser,
  getCachedSenderChat,
  getCachedSenderUser,
} from '../../foundation/avatars';
import { fullName } from '../../foundation/format';
import { useFollow } from '../../foundation/kit';
import { contentWording } from '../../telegram/content';

const UNKNOWN = 'Unknown';

/** The first of these that is set determines the name. */
interface SenderNameProps {
  user?: Td.user | null;
  userId?: number;
  chatId?: number;
  className?: string;
}

/** The name comes from the page's sender caches, which do not store failed lookups. */
export function SenderName({ user, userId, chatId = 0, className }: SenderNameProps) {
  const cached = userId ? fullName(getCachedSenderUser(userId)) : getCachedSenderChat(chatId)?.title;
  const { value: fetched } = useFollow(user || cached ? null : userId || chatId || null, {
    read: async () =>
      (userId ? fullName(await fetchSenderUser(userId)) : (await fetchSenderChat(chatId))?.title) || UNKNOWN,
  });
  return <span className={className}>{user ? fullName(user) || UNKNOWN : cached || fetched}</span>;
}

export const messagePreviewText = (message: Td.message): string => contentWording(message.content, 'search');
