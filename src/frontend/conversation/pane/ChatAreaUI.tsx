/*
 * Lays out the open chat and connects its parts: header, search, pinned messages, message list,
 * composer and the comments of a post. The history and the forum come from the parent; what is
 * open over the conversation is state held here, scoped to the chat or to the selected topic.
 * Replies and edits, wherever they start, end in the one draft that the composer shows. An action
 * that begins in a covering layer must therefore uncover the conversation before it goes on.
 */
import { useCallback, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { composerDraftKey } from '../../foundation/stores';
import { PersistentView, SubmergedGlassSurface } from '../../foundation/ui';
import { MessageContextMenuManager } from '../../messages/actions';
import { OpenThreadContext } from '../../messages/bubble';
import type { ChatMessagesState } from '../../messages/history';
import { PinnedMessages } from '../../messages/pinned';
import { mayWrite } from '../../telegram/content';
import { isChatMuted, useOwnChatStatus } from '../../telegram/data';
import { BotPromptDialogs, useReplyMarkupController } from '../bots';
import {
  ChatFooter,
  focusMessageFieldSoon,
  useConversationDraft,
  usePasteAndDrop,
  useWritingFocus,
} from '../composer';
import { type ChannelPost, DiscussionView } from '../discussion';
import { ChatHeaderAndInfoPopups } from '../header';
import { PinBar } from '../pins';
import { ChatSearchBar } from '../search';
import { type Forum, TopicList, TopicTabBar } from '../topics';
import { MessageArea } from './MessageArea';
import styles from './pane.module.css';
import { sendingThreadId } from './sendingTopic';
import { useProfileLookup } from './useProfileLookup';
import { useScopedState } from './useScopedState';

interface ChatAreaUIProps {
  history: ChatMessagesState;
  forum: Forum;
  /** Opens a message of the "All" view inside its topic. */
  onViewInTopic(message: Td.message): void;
  /** Shows a message wherever it is: here, in another topic or in another chat. */
  onJumpToMessage(message: Td.message): void;
  onBack?: () => void;
}

/** The layout of the open chat. Everything opened in it belongs to one chat or topic, and closes with it. */
export function ChatAreaUI(props: ChatAreaUIProps) {
  const { history, forum, onViewInTopic, onJumpToMessage, onBack } = props;
  const { chat, user, messages, myId } = history;
  const { chatId, selectedThreadId } = forum;
  // Names the chat and topic together: `5:42` for topic 42 of chat 5, `5:all` without a topic.
  // Used as a React key, it remounts the search and pin bars when either changes.
  const resetKey = `${chatId}:${selectedThreadId ?? 'all'}`;
  const isBotChat = user?.type._ === 'userTypeBot';

  // Scoped to the chat alone, while search and pinned messages are scoped to the topic too.
  const [openPost, setOpenPost] = useScopedState<ChannelPost | null>(chatId, null);
  const [isSearchOpen, setIsSearchOpen] = useScopedState(resetKey, false);
  const [isPinnedOpen, setIsPinnedOpen] = useScopedState(resetKey, false);
  // Memoized because the header is wrapped in `memo`: a new function on every render would make it
  // render each time.
  const toggleSearch = useCallback(() => setIsSearchOpen(!isSearchOpen), [isSearchOpen, setIsSearchOpen]);
  const openPinned = useCallback(() => setIsPinnedOpen(true), [setIsPinnedOpen]);
  const closePinned = () => setIsPinnedOpen(false);
  const profile = useProfileLookup();

  // Comes before `topic`, which needs `replyTopicId` to work out where a message will be sent.
  const { startReply, startEdit, replyTopicId } = useConversationDraft(
    chat,
    selectedThreadId,
    forum.endedThreadId,
  );
  // Two threads that can differ: the one that receives the message, which takes the reply's topic
  // into account, and the one under which the draft is kept, which is always the selected one.
  const topic = {
    messageThreadId: sendingThreadId(forum, replyTopicId),
    draftTopicThreadId: selectedThreadId,
  };
  // Gets the same `topic` as the footer, so that what a bot's button sends and what the user
  // writes go to the same thread.
  const bots = useReplyMarkupController({
    chat,
    messages,
    myId,
    isBotChat,
    ...topic,
    onOpenUser: profile.openUserProfileById,
  });
  // The focus handling and the file drop share this element, which spans the whole conversation.
  const rootRef = useRef<HTMLDivElement>(null);
  useWritingFocus(rootRef);
  // A discussion covers the composer, so files must not be added to it unseen.
  const isDragging = usePasteAndDrop(
    rootRef,
    chat && !openPost ? composerDraftKey(chat.id, selectedThreadId) : null,
  );

  const own = useOwnChatStatus(chat);
  // While the status is loading, undefined is passed in its place, so that an unfinished lookup is
  // not taken for a known status. If the result is false, the reply handlers below are left
  // undefined, but editing stays available.
  const mayReply = mayWrite(chat, own.loading ? undefined : own.status);

  /** Called before an action that starts in a layer above the conversation and continues in it. */
  function uncoverConversation() {
    // Search is left open, as its bar takes its own place in the layout and does not cover the
    // messages.
    closePinned();
    setOpenPost(null);
  }

  // False without topics. Otherwise these are the props shared by the tab bar and the side list,
  // of which `hasForumTabs` selects one.
  const topicPicker = forum.topics.length > 0 && { forum, isChatMuted: isChatMuted(chat) };
  // An empty list counts only once loading has ended without an error. Otherwise a bot chat with
  // old messages would offer its start button while they load.
  const isHistoryEmpty =
    messages.length === 0 && !history.isMessageHistoryLoading && !history.messageHistoryError;

  // `tabIndex={-1}` lets code focus the section without adding it to the Tab order.
  return (
    <SubmergedGlassSurface
      as="section"
      ref={rootRef}
      tabIndex={-1}
      className={styles.screen}
      aria-label="Conversation"
    >
      {isDragging && <DropOverlay />}
      {chat && (
        <ChatHeaderAndInfoPopups
          key={chat.id}
          chat={chat}
          user={user}
          forum={forum}
          onBack={onBack}
          onSearchClick={toggleSearch}
        />
      )}
      {topicPicker && forum.hasForumTabs && <TopicTabBar key={`topics-${chatId}`} {...topicPicker} />}
      {chat && isSearchOpen && (
        <ChatSearchBar
          key={resetKey}
          chat={chat}
          messageThreadId={selectedThreadId}
          onNavigate={(...target) => {
            // Must precede the jump: with a post open, the conversation is inactive and the target
            // message would be out of sight.
            uncoverConversation();
            void history.jumpToMessage(...target);
          }}
          onClose={toggleSearch}
        />
      )}

      <div className={styles.stage}>
        {/* Comments lie over the conversation, which keeps its reading place and what is being written. */}
        <PersistentView active={!openPost} mode="measured" style={{ overflow: 'visible' }}>
          <div className={styles.body}>
            {topicPicker && !forum.hasForumTabs && <TopicList key={chatId} {...topicPicker} />}
            <div className={styles.column}>
              <PinBar
                key={resetKey}
                chatId={chatId}
                messageThreadId={selectedThreadId}
                onClick={openPinned}
              />
              <OpenThreadContext value={setOpenPost}>
                <MessageContextMenuManager
                  setSelectedReplyMessage={mayReply ? startReply : undefined}
                  setEditingMessage={startEdit}
                  isForumAllView={forum.isForum && selectedThreadId === null}
                  isBotChat={isBotChat}
                  onViewInTopic={onViewInTopic}
                  onSelectionDeleted={focusMessageFieldSoon}
                  selectionResetKey={resetKey}
                >
                  <MessageArea
                    history={history}
                    forum={forum}
                    resetKey={resetKey}
                    inlineKeyboard={bots.inlineKeyboard}
                    onReply={mayReply ? startReply : undefined}
                    onJumpToMessage={onJumpToMessage}
                    onAvatarClick={profile.showUser}
                    onMentionClick={profile.openUserProfileById}
                  />
                </MessageContextMenuManager>
              </OpenThreadContext>
              <ChatFooter
                chat={chat}
                {...topic}
                bots={bots.footer}
                isTopicDeleted={forum.isTopicDeleted}
                showStartButton={isBotChat && isHistoryEmpty}
              />
            </div>
          </div>
        </PersistentView>
        {openPost && (
          <DiscussionView
            key={`post-${openPost.messageId}`}
            post={openPost}
            onClose={() => setOpenPost(null)}
          />
        )}
      </div>

      {chat && isPinnedOpen && (
        <OpenThreadContext
          value={(post) => {
            // Replaces the outer context for the pinned messages, which lie above the stage: a
            // discussion opened from there would stay hidden behind them if they were not closed.
            closePinned();
            setOpenPost(post);
          }}
        >
          <PinnedMessages
            chat={chat}
            inlineKeyboardState={bots.inlineKeyboard}
            messageThreadId={selectedThreadId ?? undefined}
            isBotChat={isBotChat}
            onClose={closePinned}
            onReply={
              mayReply
                ? (message) => {
                    // Uncovers the composer first, since the reply is written there and not in the
                    // pinned list.
                    uncoverConversation();
                    startReply(message);
                  }
                : undefined
            }
            onEdit={(message) => {
              // An edit also continues in the composer, so it needs the same step, and it is
              // offered even where replying is not.
              uncoverConversation();
              startEdit(message);
            }}
          />
        </OpenThreadContext>
      )}
      {profile.dialog}
      <BotPromptDialogs buttons={bots.buttons} />
    </SubmergedGlassSurface>
  );
}

/**
 * Rendered just while files are dragged over the conversation. The icon is hidden from screen
 * readers, which get the text alone.
 */
function DropOverlay() {
  return (
    <div className={styles.dropOverlay}>
      <span aria-hidden="true">📎</span>
      <strong>Drop files here</strong>
      <p>Release to send files</p>
    </div>
  );
}
