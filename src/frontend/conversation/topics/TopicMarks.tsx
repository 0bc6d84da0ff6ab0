/*
 * Draws the small signs that go with a topic: its coloured icon, its status icons and its unread
 * count. `TopicMarks` builds on `TopicStatusIcons`, so closed and muted look the same with or
 * without the pin and the count.
 */
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { Lock, NotificationOff, Pin } from '../../foundation/icons';
import { topicIconColorHex } from '../../telegram/preferences';
import { isTopicMuted } from './topicRules';
import styles from './topics.module.css';

interface TopicMarksProps {
  topic: ForumTopicRow;
  isChatMuted?: boolean;
  /** Of each icon, in pixels. */
  size?: number;
}

export function TopicIcon({ color }: { color: number | null }) {
  return (
    <span className={styles.icon} style={{ background: topicIconColorHex(color) }} aria-hidden="true">
      #
    </span>
  );
}

/**
 * The closed flag is a number, hence the comparison with 1: in `0 && <Lock />` the result is 0,
 * which React would print as text.
 */
export function TopicStatusIcons({ topic, isChatMuted, size = 14 }: TopicMarksProps) {
  return (
    <>
      {topic.isClosed === 1 && <Lock size={size} className={styles.mark} aria-label="Closed" />}
      {isTopicMuted(topic, isChatMuted) && (
        <NotificationOff size={size} className={styles.mark} aria-label="Muted" />
      )}
    </>
  );
}

/** Everything after a topic's name in a tab or row. */
export function TopicMarks({ topic, isChatMuted, size = 14 }: TopicMarksProps) {
  // The comparison `> 0` likewise keeps a topic without unread messages from showing a bare "0".
  return (
    <>
      <TopicStatusIcons topic={topic} isChatMuted={isChatMuted} size={size} />
      {topic.isPinned === 1 && <Pin size={size} className={styles.mark} aria-label="Pinned" />}
      {topic.unreadCount > 0 && <span className={styles.unread}>{topic.unreadCount}</span>}
    </>
  );
}
