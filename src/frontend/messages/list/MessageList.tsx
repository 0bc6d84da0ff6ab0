import { type Ref, type SyntheticEvent, useImperativeHandle, useMemo, useState } from 'react';
import type * as Td from 'tdlib-types';
import { Virtualizer } from 'virtua';
import { useLatest } from '../../foundation/kit';
import { classNames, useFocusSuccession } from '../../foundation/ui';
import { messageKey } from '../../telegram/data';
import { useCurrentSound, useDayLabel } from '../../telegram/media';
import { useAppearanceStore } from '../../telegram/preferences';
import type { RowChat } from '../bubble';
import type { ChatMessagesState } from '../history';
import { AlbumGrid, type InlineKeyboardState, MessageRow } from '../row';
import { groupMessageListItems, guessLastScreen, type MessageListItem } from './listItems';
import styles from './MessageList.module.css';
import { messageRows, moveFocusByKey, rowKeyOf } from './rowKeys';
import { useJumpFocus } from './useJumpFocus';
import { useSteadyScroll } from './useSteadyScroll';

interface MessageListProps {
  history: ChatMessagesState;
  chat: Td.chat;
  onReply?: (message: Td.message) => void;
  /** Called with the quoted message when a quote is clicked. */
  onJumpToMessage?: (message: Td.message) => void;
  onAvatarClick?: (user: Td.user) => void;
  onMentionClick?: (userId: number) => void;
  inlineKeyboardState?: InlineKeyboardState;
  onAtBottomChange?: (isAtBottom: boolean) => void;
  /** Set to a function that scrolls to the newest message. */
  scrollToBottomRef?: Ref<() => void>;
  /** Topic names by id; only for a forum's view of all topics together. */
  forumTopicMap?: ReadonlyMap<number, string>;
  onSelectTopic?: (topicId: number) => void;
}

const OVERSCAN_PX = 400;

/** The history of the open chat, newest at the bottom. It fills the remaining space of a flex column. */
export function MessageList(props: MessageListProps) {
  return <Stretch key={props.history.listKey} {...props} />;
}

function Stretch(props: MessageListProps) {
  const { history, chat, forumTopicMap, inlineKeyboardState } = props;
  const { messages, jumpTarget, myId } = history;
  const items = useMemo(() => groupMessageListItems(messages), [messages]);
  const targetIndex = jumpTarget
    ? items.findIndex((item) =>
        item.messages.some((message) => messageKey(message) === messageKey(jumpTarget)),
      )
    : -1;

  const inBubbles = useAppearanceStore((state) => state.bubbleMode);
  const lastScreen = useMemo(() => guessLastScreen(items, window.innerHeight, inBubbles), [items, inBubbles]);
  const scroll = useSteadyScroll({
    rows: items,
    lastScreenRows: lastScreen.rowCount,
    followsEnd: !history.isJumped,
    isOpening: history.isOpening,
    target:
      jumpTarget && targetIndex >= 0
        ? { jump: jumpTarget, index: targetIndex, align: jumpTarget.align }
        : null,
    onNearStart: () => void history.handleLoadMore(),
    onNearEnd: () => void history.handleLoadNewer(),
    onAtBottomChange(isAtBottom) {
      history.followReader(isAtBottom);
      props.onAtBottomChange?.(isAtBottom);
    },
  });
  // Rows with the current sound, and the one used last with all that it has opened, stay mounted, however far they
  // are scrolled away. A press leaves the focus where the user writes, so the row is not known by its focus alone.
  const [usedKey, setUsedKey] = useState<string>();
  const noteUse = ({ target, currentTarget }: SyntheticEvent) => {
    // React also bubbles the events of menus and dialogs that a row has opened.
    if (currentTarget.contains(target as Element)) setUsedKey(rowKeyOf(target as Element));
  };
  useFocusSuccession(scroll.scrollerRef, messageRows);
  const targetKey = items[targetIndex]?.key;
  useJumpFocus(scroll.scrollerRef, targetKey ? jumpTarget : null);
  const lastingKeys = [rowKeyOf(useCurrentSound()), usedKey, targetKey].filter((key) => key !== undefined);
  const lasting = lastingKeys.flatMap((key) => {
    const index = items.findIndex((item) => item.key === key);
    // An arrow key may lead to a neighbour before the list has noticed that it was scrolled.
    return index < 0 ? [] : [index - 1, index, index + 1];
  });
  const keepMounted = [...new Set([...lasting, ...(scroll.keepMounted ?? [])])].filter(
    (index) => items[index],
  );
  useImperativeHandle(props.scrollToBottomRef, () => scroll.scrollToEnd);

  // Keeps rows from re-rendering: the chat changes with every message, and callbacks with every render.
  const latest = useLatest(props);
  const mayReply = props.onReply !== undefined;
  const handlers = useMemo(
    () => ({
      setSelectedReplyMessage: mayReply
        ? (message: Td.message) => latest.current.onReply?.(message)
        : undefined,
      onJumpToMessage: (message: Td.message) => latest.current.onJumpToMessage?.(message),
      onAvatarClick: (user: Td.user) => latest.current.onAvatarClick?.(user),
      onMentionClick: (userId: number) => latest.current.onMentionClick?.(userId),
    }),
    [latest, mayReply],
  );
  const rowChat = useRowChat(chat);

  function renderItem(item: MessageListItem, index: number) {
    const { primary, startedTopicId: topicId } = item;
    const row = {
      ...handlers,
      chat: rowChat,
      isMyMessage: primary.sender_id._ === 'messageSenderUser' && primary.sender_id.user_id === myId,
      // The ids of an upgraded group's older part can't be compared with this chat's read position.
      isRead: primary.chat_id !== chat.id || primary.id <= (chat.last_read_outbox_message_id ?? 0),
      isFirstInGroup: item.isFirstInGroup,
      // From the message field, the newest message is near, and the arrow keys lead on to the others.
      isTabStop: index === items.length - 1,
      place: item.isAboveOlder ? ('alone' as const) : undefined,
    };
    return (
      <div key={item.key} data-row={item.key} className={styles.item}>
        {item.startsDay && (
          <h3 className={styles.day}>
            <Day date={primary.date} />
          </h3>
        )}
        {forumTopicMap && topicId !== undefined && (
          <button type="button" className={styles.topic} onClick={() => props.onSelectTopic?.(topicId)}>
            #{forumTopicMap.get(topicId) ?? 'Topic'}
          </button>
        )}
        <div
          className={classNames(
            styles.row,
            index === targetIndex && jumpTarget?.highlight && styles.highlighted,
          )}
        >
          {item.messages.length > 1 ? (
            <AlbumGrid {...row} messages={item.messages} />
          ) : (
            <MessageRow
              {...row}
              initialMessage={primary}
              inlineKeyboardState={primary.reply_markup ? inlineKeyboardState : undefined}
            />
          )}
        </div>
      </div>
    );
  }

  return (
    <div
      ref={scroll.scrollerRef}
      className={styles.scroller}
      role="log"
      aria-label="Messages"
      // Rows are mounted with every scroll and must not be announced.
      aria-live="off"
      aria-busy={history.isOpening}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls the list once it has the focus.
      tabIndex={0}
      onFocus={noteUse}
      onPointerDown={noteUse}
      onKeyDown={(event) =>
        moveFocusByKey(
          event,
          items.map(({ key }) => key),
        )
      }
      onScroll={scroll.onScroll}
    >
      <div ref={scroll.contentRef} className={styles.content}>
        <Virtualizer
          ref={scroll.listRef}
          scrollRef={scroll.scrollerRef}
          data={items}
          shift={scroll.shift}
          keepMounted={keepMounted}
          itemSize={lastScreen.rowHeight}
          bufferSize={OVERSCAN_PX}
          onResize={scroll.keepAtEnd}
        >
          {renderItem}
        </Virtualizer>
      </div>
    </div>
  );
}

const Day = ({ date }: { date: number }) => useDayLabel(date);

/** The chat data that rows need; the same object as long as it is unchanged. */
function useRowChat({ id, title, type, permissions, has_protected_content }: Td.chat): RowChat {
  const json = JSON.stringify({ id, title, type, permissions, has_protected_content } satisfies RowChat);
  return useMemo(() => JSON.parse(json) as RowChat, [json]);
}
