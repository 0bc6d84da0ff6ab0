/*
 * Draws the bar above a conversation, with the title between the back button and the search and
 * menu buttons. The selected topic decides what the title does: with a topic it opens that topic's
 * menu, without one the chat's information. The title is built once and placed in whichever of the
 * two applies. The props meant for the menu are passed on together.
 */
import { ArrowLeft, Search } from '../../foundation/icons';
import { IconButton } from '../../foundation/ui';
import { isChatMuted } from '../../telegram/data';
import { PremiumBadge } from '../../telegram/preferences';
import { type Forum, TopicMenuContainer, TopicStatusIcons, topicName } from '../topics';
import { ChatMenu, type ChatMenuProps } from './ChatMenu';
import styles from './header.module.css';
import { useChatStatusLine } from './useChatStatusLine';

/**
 * `isForum` is left out because it is taken from `forum`, so a caller cannot pass two values that
 * disagree.
 */
export interface ChatAreaTopRibbonProps extends Omit<ChatMenuProps, 'isForum'> {
  forum: Forum;
  /** Shows the back button. */
  onBack?: () => void;
  onSearchClick(): void;
}

/** The header of one chat. Must be keyed by the chat. */
export function ChatAreaTopRibbon({ forum, onBack, onSearchClick, ...menu }: ChatAreaTopRibbonProps) {
  const { chat, user, onGroupInfoClick } = menu;
  const topic = forum.selectedTopic;
  const statusLine = useChatStatusLine(chat);

  // `bdi` isolates the direction of the chat's name, so that a right-to-left title does not
  // reorder the badge and topic beside it.
  const title = (
    <span className={styles.lines}>
      <span className={styles.titleLine}>
        <bdi className={styles.title}>{chat.title}</bdi>
        <PremiumBadge user={user} size={18} />
        {topic && (
          <>
            <span className={styles.topic}># {topicName(topic)}</span>
            <TopicStatusIcons topic={topic} isChatMuted={isChatMuted(chat)} />
          </>
        )}
      </span>
      {statusLine}
    </span>
  );

  // The topic menu is keyed by its thread, so selecting another topic mounts a new one and no
  // state carries over.
  return (
    <header className={styles.ribbon}>
      {onBack && (
        <IconButton size="md" aria-label="Back to chats" onClick={onBack}>
          <ArrowLeft />
        </IconButton>
      )}
      {topic ? (
        <TopicMenuContainer
          key={topic.messageThreadId}
          topic={topic}
          ownStatus={forum.ownStatus}
          isChatMuted={isChatMuted(chat)}
          className={styles.titleButton}
          onDeleted={forum.leaveTopic}
          onOpenGroupInfo={onGroupInfoClick}
        >
          {title}
        </TopicMenuContainer>
      ) : (
        <button type="button" className={styles.titleButton} onClick={onGroupInfoClick}>
          {title}
        </button>
      )}
      <IconButton size="md" aria-label="Search" onClick={onSearchClick}>
        <Search />
      </IconButton>
      <ChatMenu {...menu} isForum={forum.isForum} />
    </header>
  );
}
