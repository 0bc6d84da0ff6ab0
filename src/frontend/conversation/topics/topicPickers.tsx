// The two topic pickers: tabs above the messages, or a list beside them.
import { type ComponentType, memo, type RefObject, useRef, type WheelEvent } from 'react';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { Edit } from '../../foundation/icons';
import { useClock } from '../../foundation/kit';
import { composerDraftKey, useComposerDraftsStore } from '../../foundation/stores';
import { ButtonGrid, FittedName, Gap, isGone, rowListProps, useSteadyList } from '../../foundation/ui';
import { topicIconColorHex } from '../../telegram/preferences';
import { TopicContextMenu } from './TopicContextMenu';
import { TopicIcon, TopicMarks } from './TopicMarks';
import {
  formatTopicTime,
  topicDraftPreview,
  topicLastMessagePreview,
  topicName,
  topicThreadId,
} from './topicRules';
import styles from './topics.module.css';
import type { Forum } from './useForum';
import type { TopicProps } from './useTopicMenu';

interface PickerProps {
  forum: Forum;
  isChatMuted: boolean;
}

/** Lets the normal wheel move a row, since most mice have no horizontal one. A list with rows below each other stays. */
const scrollSideways = ({ currentTarget, deltaY }: WheelEvent<HTMLElement>) =>
  currentTarget.scrollBy({ left: deltaY });

/**
 * The "All" tab stands for a null thread id. It is written out before the topics and is not part
 * of the list that `TopicButtons` handles, so it stays first whatever the order of the topics.
 */
export const TopicTabBar = memo(function TopicTabBar({ forum, isChatMuted }: PickerProps) {
  // Goes to `TopicButtons` as well, which needs the scrolling element to keep its list steady.
  const bar = useRef<HTMLDivElement>(null);
  return (
    <ButtonGrid
      ref={bar}
      role="navigation"
      className={styles.tabBar}
      aria-label="Topics"
      onWheel={scrollSideways}
    >
      <button
        type="button"
        tabIndex={-1}
        className={styles.tab}
        aria-current={forum.selectedThreadId === null}
        onClick={() => forum.selectTopic(null)}
      >
        <span aria-hidden="true">💬</span>
        All
      </button>
      <TopicButtons {...{ forum, isChatMuted }} list={bar} className={styles.tab} Content={TabContent} />
    </ButtonGrid>
  );
});

/**
 * Differs from the tab bar in its container, class and `RowContent`, and has no "All" entry; the
 * choice and order of topics come from the same `TopicButtons`.
 */
export const TopicList = memo(function TopicList({ forum, isChatMuted }: PickerProps) {
  const list = useRef<HTMLElement>(null);
  return (
    <nav ref={list} className={styles.list} aria-label="Topics" onWheel={scrollSideways} {...rowListProps}>
      <TopicButtons {...{ forum, isChatMuted, list }} className={styles.row} Content={RowContent} />
    </nav>
  );
});

interface TopicButtonProps extends TopicProps {
  className?: string;
  /**
   * Draws the inside of a button. It is also used for topics that are gone, so it gets only data
   * to display and no handlers.
   */
  Content: ComponentType<Pick<TopicProps, 'topic' | 'isChatMuted'>>;
  isSelected: boolean;
  /**
   * Takes the thread id as an argument, so one function can serve all rows.
   */
  onSelect(threadId: number): void;
}

interface TopicButtonsProps extends PickerProps, Pick<TopicButtonProps, 'className' | 'Content'> {
  /**
   * Its `current` is null until the container is mounted.
   */
  list: RefObject<HTMLElement | null>;
}

/**
 * A thread id identifies a topic only within its chat, so both go into the key: chat 5 and thread
 * 7 give "5:7".
 */
const topicKey = ({ chatId, messageThreadId }: ForumTopicRow) => `${chatId}:${messageThreadId}`;

/**
 * `look` is what both pickers pass through unchanged to each button: the muted state, the class
 * and the content component.
 */
function TopicButtons({ forum, list, ...look }: TopicButtonsProps) {
  // `selectTopic` and `leaveTopic` are handed on as they are. Wrapping them in a new function for
  // each row would change the props at every render and defeat the memoization of `TopicButton`.
  const { ownStatus, selectedThreadId, selectTopic, leaveTopic } = forum;
  const { Content, className, isChatMuted } = look;
  // The steady list can still hold topics that are gone. Those are drawn in a `Gap` with the same
  // look, but without a button or menu, so they can't be selected. The general topic is left out
  // only while it is hidden; the hidden flag alone does not remove another topic.
  return useSteadyList(forum.topics, list, topicKey)
    .filter((topic) => !(topic.isHidden && topic.isGeneral))
    .map((topic) =>
      isGone(topic) ? (
        <Gap key={topicKey(topic)}>
          <div className={className}>
            <Content {...{ topic, isChatMuted }} />
          </div>
        </Gap>
      ) : (
        <TopicButton
          key={topicKey(topic)}
          {...look}
          topic={topic}
          ownStatus={ownStatus}
          isSelected={topicThreadId(topic) === selectedThreadId}
          onSelect={selectTopic}
          onDeleted={leaveTopic}
        />
      ),
    );
}

/** Memoized: a forum may have hundreds of topics, and updates with every message. */
const TopicButton = memo(function TopicButton(props: TopicButtonProps) {
  const { topic, ownStatus, isChatMuted, className, Content, isSelected, onSelect, onDeleted } = props;
  // The click reports the same `topicThreadId` that `TopicButtons` compares with the selection, so
  // the two can't disagree on which button is current.
  return (
    <TopicContextMenu {...{ topic, ownStatus, isChatMuted, onDeleted }}>
      <button
        type="button"
        tabIndex={-1}
        data-list-row
        className={className}
        aria-current={isSelected}
        onClick={() => onSelect(topicThreadId(topic))}
      >
        <Content topic={topic} isChatMuted={isChatMuted} />
      </button>
    </TopicContextMenu>
  );
});

/**
 * A topic's draft changes with every keystroke; only a change of what `select` returns causes a re-render.
 */
function useDraftPreview<Shown>(
  topic: TopicProps['topic'],
  select: (preview: string | null) => Shown,
): Shown {
  // The record's chat id is converted to a number, as `composerDraftKey` is given one; the key has
  // to match the one under which the draft is stored.
  const key = composerDraftKey(Number(topic.chatId), topicThreadId(topic));
  // `select` should return a string, a boolean or another stable value, since an object created on
  // each call would count as a change every time.
  return useComposerDraftsStore(({ drafts }) => select(topicDraftPreview(topic, drafts[key])));
}

function TabContent({ topic, isChatMuted }: Pick<TopicProps, 'topic' | 'isChatMuted'>) {
  // Reduced to a boolean because a tab shows only the pencil: while the preview grows from "h" to
  // "hello" the value stays true, and the tab does not render again.
  const hasDraft = useDraftPreview(topic, (preview) => preview !== null);
  return (
    <>
      <span className={styles.hash} style={{ color: topicIconColorHex(topic.iconColor) }} aria-hidden="true">
        #
      </span>
      <bdi className={styles.name}>{topicName(topic)}</bdi>
      {hasDraft && <Edit size={12} className={styles.draft} aria-label="Draft" />}
      <TopicMarks topic={topic} isChatMuted={isChatMuted} size={12} />
    </>
  );
}

function RowContent({ topic, isChatMuted }: Pick<TopicProps, 'topic' | 'isChatMuted'>) {
  // A row shows the draft's text, so unlike a tab it has to render again whenever the preview
  // changes.
  const draft = useDraftPreview(topic, (preview) => preview);
  const time = useClock(() => formatTopicTime(topic.lastMessageDate));
  // The draft takes the place of the last message. Both the pencil and the text test for null, so
  // an empty preview would still count as a draft and not bring back the last message.
  return (
    <>
      <TopicIcon color={topic.iconColor} />
      <span className={styles.lines}>
        <span className={styles.line}>
          <FittedName className={styles.name} name={topicName(topic)} />
          <span className={styles.time}>{time}</span>
        </span>
        <span className={styles.line}>
          {draft !== null && <Edit size={14} className={styles.draft} aria-label="Draft" />}
          <bdi className={styles.preview}>{draft ?? topicLastMessagePreview(topic)}</bdi>
          <TopicMarks topic={topic} isChatMuted={isChatMuted} />
        </span>
      </span>
    </>
  );
}
