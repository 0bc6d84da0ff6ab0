// The two ways of choosing a topic: tabs above the messages, or a list beside them.
import { type ComponentType, memo } from 'react';
import { Edit } from '../../foundation/icons';
import { useClock } from '../../foundation/kit';
import { composerDraftKey, useComposerDraftsStore } from '../../foundation/stores';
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
import type { TopicProps } from './useTopicMenu';

type PickerProps = Omit<TopicProps, 'topic'>;

export const TopicTabBar = memo(function TopicTabBar(props: PickerProps) {
  const { selectedThreadId, selectTopic } = props.forum;
  return (
    <nav
      className={styles.tabBar}
      aria-label="Topics"
      // Most mice have no sideways wheel.
      onWheel={(event) => event.currentTarget.scrollBy({ left: event.deltaY })}
    >
      <button
        type="button"
        className={styles.tab}
        aria-current={selectedThreadId === null}
        onClick={() => selectTopic(null)}
      >
        <span aria-hidden="true">💬</span>
        All
      </button>
      <TopicButtons {...props} className={styles.tab} Content={TabContent} />
    </nav>
  );
});

export const TopicList = memo(function TopicList(props: PickerProps) {
  return (
    <nav className={styles.list} aria-label="Topics">
      <TopicButtons {...props} className={styles.row} Content={RowContent} />
    </nav>
  );
});

function TopicButtons({
  className,
  Content,
  ...props
}: PickerProps & { className?: string; Content: ComponentType<TopicProps> }) {
  const { topics, selectedThreadId, selectTopic } = props.forum;
  return topics
    .filter((topic) => !(topic.isHidden && topic.isGeneral))
    .map((topic) => (
      <TopicContextMenu key={`${topic.chatId}:${topic.messageThreadId}`} {...props} topic={topic}>
        <button
          type="button"
          className={className}
          aria-current={topicThreadId(topic) === selectedThreadId}
          onClick={() => selectTopic(topicThreadId(topic))}
        >
          <Content {...props} topic={topic} />
        </button>
      </TopicContextMenu>
    ));
}

/** A topic's draft changes at every keystroke; only what `select` returns causes a redraw. */
function useDraftPreview<Shown>(
  { forum, topic }: TopicProps,
  select: (preview: string | null) => Shown,
): Shown {
  const key = composerDraftKey(forum.chatId, topicThreadId(topic));
  return useComposerDraftsStore(({ drafts }) => select(topicDraftPreview(topic, drafts[key])));
}

function TabContent(props: TopicProps) {
  const { topic, isChatMuted } = props;
  const hasDraft = useDraftPreview(props, (preview) => preview !== null);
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

function RowContent(props: TopicProps) {
  const { topic, isChatMuted } = props;
  const draft = useDraftPreview(props, (preview) => preview);
  const time = useClock(() => formatTopicTime(topic.lastMessageDate));
  return (
    <>
      <TopicIcon color={topic.iconColor} />
      <span className={styles.lines}>
        <span className={styles.line}>
          <bdi className={styles.name}>{topicName(topic)}</bdi>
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
