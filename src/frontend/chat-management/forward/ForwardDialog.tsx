/*
 * Shows a dialog in which the user picks chats, or single topics of forums, as destinations for a
 * message. Chats of the main list and the archive are merged, filtered by the search text and
 * drawn in steps as the user scrolls. Pressing a row updates a selection keyed by chat; pressing a
 * forum that is not yet chosen swaps the chat list for its topics until one is picked or the user
 * goes back. Submitting hands the selection to the caller and closes the dialog.
 */
import { VisuallyHidden } from 'radix-ui';
import { type UIEvent, useMemo, useRef, useState } from 'react';
import { nameMatcher } from '../../../shared/fold';
import type { ChatSummary, ForumTopicRow } from '../../../shared/telegram-records';
import { AvatarTelegram } from '../../foundation/avatars';
import { Check, ChevronRight, Search } from '../../foundation/icons';
import {
  Badge,
  Dialog,
  EmptyState,
  FittedName,
  reachResults,
  rowListProps,
  SearchBar,
} from '../../foundation/ui';
import { useAllProjectionChats, useForumTopics } from '../../telegram/data';
import { topicIconColorHex } from '../../telegram/preferences';
import { chatTypeLabel, type ForwardTarget, mergePostableChats, offeredTopics } from './destinations';
import styles from './ForwardDialog.module.css';

export interface ForwardDialogProps {
  open: boolean;
  onClose: () => void;
  /** Receives the destinations in the order in which they were chosen; the dialog then closes. */
  onForward: (targets: Omit<ForwardTarget, 'topicName'>[]) => void;
  /** The first of the messages; without it, forwarding does nothing. */
  message: object | null | undefined;
}

const ROWS_PER_STEP = 100;
/**
 * Distance from the end of the list, in pixels, at which the next step of rows is added, so that
 * scrolling does not have to stop there.
 */
const LOOK_AHEAD_PX = 200;

/**
 * Lets the user choose destinations; the caller sends the messages. While closed, it loads and keeps nothing.
 */
export function ForwardDialog({ open, ...props }: ForwardDialogProps) {
  // The state and the data hooks live in the inner component, so closing unmounts them and the
  // next opening starts with an empty search and selection.
  return open ? <OpenForwardDialog {...props} /> : null;
}

function OpenForwardDialog({ onClose, onForward, message }: Omit<ForwardDialogProps, 'open'>) {
  const [search, setSearch] = useState('');
  const [rowCount, setRowCount] = useState(ROWS_PER_STEP);
  // Keyed by chat, so a chat has at most one destination, even a forum with many topics. A Map
  // iterates in insertion order, which gives the caller the order of choosing.
  const [selection, setSelection] = useState<ReadonlyMap<string, ForwardTarget>>(new Map());
  const [forum, setForum] = useState<ChatSummary | null>(null);
  const list = useRef<HTMLDivElement>(null);

  const main = useAllProjectionChats('main');
  const archive = useAllProjectionChats('archive');
  // Hooks must run in every render, so without an open forum this one gets null and false.
  const { topics } = useForumTopics(forum && Number(forum.chatId), forum !== null);

  const query = search.trim();
  // The main list goes first because a chat found in both keeps its first position.
  const candidates = useMemo(
    () => mergePostableChats(main.summaries, archive.summaries),
    [main.summaries, archive.summaries],
  );
  const chats = useMemo(() => {
    const matches = nameMatcher(query);
    return candidates.filter(({ title }) => matches(title));
  }, [candidates, query]);

  // A new text gives a new set of results, so drawing starts again with the first 100 rows.
  const changeSearch = (text: string) => {
    setSearch(text);
    setRowCount(ROWS_PER_STEP);
  };
  // The search field serves both views. It is cleared in both directions, or a text typed to find
  // the forum would also filter its topics.
  const showForum = (chat: ChatSummary | null) => {
    setForum(chat);
    changeSearch('');
  };
  // Builds a new Map instead of changing the held one, since React skips the update when it gets
  // the same object.
  const choose = (chat: ChatSummary, topic?: Omit<ForwardTarget, 'chatId'>) =>
    setSelection(new Map(selection).set(chat.chatId, { chatId: Number(chat.chatId), ...topic }));

  // A chosen chat is released first, even if it is a forum. To change its topic, the user
  // therefore presses it twice: once to release it and once to open its topics again.
  const pressChat = (chat: ChatSummary) => {
    if (selection.has(chat.chatId))
      setSelection(new Map([...selection].filter(([id]) => id !== chat.chatId)));
    else if (chat.chatTypeMeta?.isForum) showForum(chat);
    else choose(chat);
  };
  const pressTopic = (chat: ChatSummary, topic: ForumTopicRow) => {
    choose(chat, { messageThreadId: Number(topic.messageThreadId), topicName: topic.name || 'Untitled' });
    showForum(null);
  };
  // With a scroll height of 5000, a scroll position of 4200 and a visible height of 620, 180
  // pixels remain. That is within 200, so the row count grows from 100 to 200 if there are more
  // than 100 chats.
  const drawMoreNearEnd = ({ currentTarget: list }: UIEvent) => {
    const distance = list.scrollHeight - list.scrollTop - list.clientHeight;
    if (distance <= LOOK_AHEAD_PX && rowCount < chats.length) setRowCount(rowCount + ROWS_PER_STEP);
  };
  // Without a message it returns before closing, so the dialog stays open with its selection.
  const send = () => {
    if (!message) return;
    // The topic's name is only for display in the chat row, so it is taken out of what the caller
    // receives.
    onForward([...selection.values()].map(({ topicName: _shownOnly, ...target }) => target));
    onClose();
  };

  // Taken from all candidates rather than the search results, so chosen chats stay named while a
  // search hides their rows. The names follow the order of the list, not the order of choosing.
  const titles = candidates
    .filter(({ chatId }) => selection.has(chatId))
    .map(({ title }) => title)
    .join(', ');

  // Only chats are drawn in steps; the topics that match are all drawn at once.
  const rows = forum
    ? offeredTopics(topics, query).map((topic) => (
        <TopicRow key={topic.messageThreadId} topic={topic} onPress={() => pressTopic(forum, topic)} />
      ))
    : chats
        .slice(0, rowCount)
        .map((chat) => (
          <ChatRow
            key={chat.chatId}
            chat={chat}
            target={selection.get(chat.chatId)}
            onPress={() => pressChat(chat)}
          />
        ));
  // Every forum has at least one topic, so an empty list is still loading.
  const isLoading = forum ? topics.length === 0 : main.isLoading || archive.isLoading;
  const noun = forum ? 'topics' : 'chats';

  // The key of the scrolling element contains the forum and the query. A change of either mounts a
  // new element, which starts at its top instead of at the old scroll position.
  return (
    <Dialog
      isOpen
      tall
      title={forum ? forum.title : 'Forward to...'}
      description={
        !forum && (
          <>
            <VisuallyHidden.Root>Choose one or more chats to forward this message to</VisuallyHidden.Root>
            <span>{selection.size > 0 ? `${selection.size} selected: ${titles}` : 'Select destination'}</span>
          </>
        )
      }
      onBack={forum ? () => showForum(null) : undefined}
      backLabel="Back to chats"
      onClose={onClose}
      onSubmit={send}
      submitLabel={selection.size > 1 ? `Send to ${selection.size} chats` : 'Send'}
      submitDisabled={selection.size === 0}
    >
      <SearchBar
        fullWidth
        showClearButton
        value={search}
        placeholder={forum ? 'Search topics...' : 'Search chats...'}
        onSearch={changeSearch}
        onClear={() => changeSearch('')}
        onKeyDown={(event) => void reachResults(event, list.current)}
      />
      <div
        ref={list}
        key={`${forum?.chatId}:${query}`}
        className={styles.list}
        onScroll={drawMoreNearEnd}
        {...rowListProps}
        tabIndex={rows.length > 0 ? 0 : undefined}
      >
        {rows}
        {rows.length === 0 &&
          (isLoading ? (
            <EmptyState compact tone="loading" title={`Loading ${noun}...`} />
          ) : (
            <EmptyState compact icon={<Search />} title={`No ${noun} found`} />
          ))}
      </div>
    </Dialog>
  );
}

/**
 * The row is not a tab stop of its own; the surrounding list is one while it has rows. The arrow
 * for opening topics disappears once a forum is chosen, because the next press then releases it.
 */
function ChatRow({ chat, target, onPress }: { chat: ChatSummary; target?: ForwardTarget; onPress(): void }) {
  return (
    <button
      type="button"
      className={styles.row}
      tabIndex={-1}
      data-list-row
      aria-pressed={target !== undefined}
      onClick={onPress}
    >
      <span className={styles.avatar} aria-hidden="true">
        <AvatarTelegram chat_id={Number(chat.chatId)} size={36} />
        {target && <Check size={16} className={styles.check} />}
      </span>
      <span className={styles.texts}>
        <FittedName className={styles.title} name={chat.title ?? ''} />
        <span className={target?.topicName ? styles.topic : styles.detail}>
          {target?.topicName ? `# ${target.topicName}` : chatTypeLabel(chat)}
        </span>
      </span>
      {chat.chatTypeMeta?.isForum && !target && <ChevronRight size={18} />}
    </button>
  );
}

/**
 * Has no pressed state, unlike a chat row: a press chooses the topic and leads straight back to
 * the chats, where the forum's row shows the choice.
 */
function TopicRow({ topic, onPress }: { topic: ForumTopicRow; onPress(): void }) {
  return (
    <button type="button" className={styles.row} tabIndex={-1} data-list-row onClick={onPress}>
      <span className={styles.hash} style={{ color: topicIconColorHex(topic.iconColor) }} aria-hidden="true">
        #
      </span>
      <span className={styles.texts}>
        <FittedName className={styles.title} name={topic.name || 'Untitled'} />
      </span>
      {topic.unreadCount > 0 && <Badge size="sm">{topic.unreadCount}</Badge>}
    </button>
  );
}
