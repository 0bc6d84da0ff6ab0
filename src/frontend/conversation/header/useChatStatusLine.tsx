import { type ReactNode, useState } from 'react';
import type * as Td from 'tdlib-types';
import { useFollow } from '../../foundation/kit';
import { logFailure, logFailureAs } from '../../foundation/observability';
import { classNames } from '../../foundation/ui';
import {
  groupOfChat,
  lookupBasicGroup,
  lookupSupergroup,
  onProjectionChange,
  useOnlineStatus,
  useTelegramUpdate,
  useTypingIndicator,
} from '../../telegram/data';
import styles from './header.module.css';

/** The line under the title: who is typing, else the members of a group or when a partner was last seen. */
export function useChatStatusLine(chat: Td.chat): ReactNode {
  const typing = useTypingIndicator(chat.id);
  const members = useMembersText(chat);
  const { isOnline, statusText } = useOnlineStatus(chat);

  if (typing) return <span className={classNames(styles.status, styles.typing)}>{typing}</span>;
  if (members !== null) return <span className={styles.status}>{members}</span>;
  if (!statusText) return null;
  return <span className={classNames(styles.status, isOnline && styles.online)}>{statusText}</span>;
}

/** Null for a chat without members; empty until they have been counted. */
function useMembersText(chat: Td.chat): string | null {
  const group = groupOfChat(chat);
  const { value: count } = useFollow<number | undefined>(group && chat.id, {
    subscribe: ({ push }) =>
      onProjectionChange({ ...group?.interest }, () => {
        group
          ?.read()
          .then(
            (row) => typeof row?.memberCount === 'number' && push(row.memberCount),
            logFailureAs('[ChatAreaTopRibbon] member count error:'),
          );
      }),
    read: () => fetchInitialCount(chat),
  });
  const [onlineCount, setOnlineCount] = useState(0);
  useTelegramUpdate('updateChatOnlineMemberCount', { chatId: chat.id }, (update) =>
    setOnlineCount(update.online_member_count),
  );

  if (!group) return null;
  if (count === undefined) return '';
  const members = `${count.toLocaleString()} members`;
  return onlineCount > 0 ? `${members}, ${onlineCount.toLocaleString()} online` : members;
}

async function fetchInitialCount({ type }: Td.chat): Promise<number | undefined> {
  try {
    if (type._ === 'chatTypeBasicGroup') return (await lookupBasicGroup(type.basic_group_id)).member_count;
    if (type._ === 'chatTypeSupergroup') return (await lookupSupergroup(type.supergroup_id)).member_count;
  } catch (error) {
    logFailure('[ChatAreaTopRibbon] fetchInitialCount error:', error);
  }
  return undefined;
}
