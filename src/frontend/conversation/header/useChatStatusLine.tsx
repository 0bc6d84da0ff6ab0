import type { ReactNode } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { classNames } from '../../foundation/ui';
import {
  groupIdsOf,
  groupOfChat,
  lookupBasicGroup,
  lookupSupergroup,
  lookupSupergroupFullInfo,
  onProjectionChange,
  useOnlineMemberCount,
  useOnlineStatus,
  useTypingIndicator,
} from '../../telegram/data';
import styles from './header.module.css';

/**
 * The line below the title: who is typing, otherwise the number of members or when the user was last seen.
 */
export function useChatStatusLine(chat: Td.chat): ReactNode {
  const typing = useTypingIndicator(chat.id);
  const members = useMembersText(chat);
  const { isOnline, statusText } = useOnlineStatus(chat);

  if (typing) return <span className={classNames(styles.status, styles.typing)}>{typing}</span>;
  if (members !== null) return <span className={styles.status}>{members}</span>;
  if (!statusText) return null;
  return <span className={classNames(styles.status, isOnline && styles.online)}>{statusText}</span>;
}

/** Null for a chat without members; empty while their number is unknown. */
function useMembersText(chat: Td.chat): string | null {
  const group = groupOfChat(chat);
  const { value: count } = useFollow(group && chat.id, {
    subscribe: ({ refresh }) => onProjectionChange({ ...group?.interest }, refresh),
    read: () => readMemberCount(chat),
  });
  const onlineCount = useOnlineMemberCount(chat.id);

  if (!group) return null;
  if (!count) return '';
  const members = `${count.toLocaleString()} members`;
  return onlineCount > 0 ? `${members}, ${onlineCount.toLocaleString()} online` : members;
}

/** 0 if unknown. Telegram may omit a supergroup's size, but its full information contains it. */
async function readMemberCount(chat: Td.chat): Promise<number> {
  const stored = (await groupOfChat(chat)?.read())?.memberCount;
  if (stored) return stored;
  const { supergroupId, basicGroupId } = groupIdsOf(chat);
  if (basicGroupId) return (await lookupBasicGroup(basicGroupId)).member_count;
  if (!supergroupId) return 0;
  const { member_count: told } = await lookupSupergroup(supergroupId);
  return told || (await lookupSupergroupFullInfo(supergroupId)).member_count;
}
