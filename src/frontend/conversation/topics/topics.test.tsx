/*
 * Drives the topic tabs, the dialog for a new topic and the useForum hook against a scripted
 * bridge, which supplies the answers and change events that would come from Telegram. The first
 * tests let a request be refused and look for the words the user sees. The last one follows a
 * draft through useForum and useConversationDraft as the group stops being a forum, so its
 * answers, events and waits must come in the order written.
 */
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import type { ForumTopicRow } from '../../../shared/telegram-records';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { plainFormattedText } from '../../telegram/content';
import { useConversationDraft } from '../composer';
import { draftOf } from '../composer/drafts';
import { CreateTopicDialog } from './CreateTopicDialog';
import { TopicTabBar } from './topicPickers';
import { type Forum, useForum } from './useForum';

const bridge = scriptBridge();
/**
 * Without isGeneral the topic counts as an ordinary one. Both flags are 0, so the menu offers
 * "Pin" and "Close topic", not their opposites.
 */
const news = { chatId: '5', messageThreadId: '4', name: 'News', isPinned: 0, isClosed: 0 } as ForumTopicRow;
const forum: Forum = {
  chatId: 5,
  isForum: true,
  hasForumTabs: true,
  ownStatus: { _: 'chatMemberStatusCreator' } as Td.ChatMemberStatus,
  topics: [news],
  selectedThreadId: null,
  selectedTopic: null,
  isTopicDeleted: false,
  endedThreadId: null,
  selectTopic() {},
  leaveTopic() {},
};

it.each([
  ['Pin', 'toggleForumTopicIsPinned', "Couldn't pin the topic"],
  ['Mute notifications', 'setForumTopicNotificationSettings', "Couldn't mute the topic"],
  ['Close topic', 'toggleForumTopicIsClosed', "Couldn't close the topic"],
] as const)('says so when "%s" is refused', async (entry, method, sentence) => {
  bridge.answerTelegram('getForumTopic', { notification_settings: {} });
  bridge.answerTelegram(method, { error: 'Not just now' });
  renderInPage(<TopicTabBar forum={forum} isChatMuted={false} />);
  fireEvent.contextMenu(screen.getByRole('button', { name: /News/ }));
  fireEvent.click(await screen.findByRole('menuitem', { name: entry }));
  await screen.findByText(sentence);
  await screen.findByText('Not just now');
});

it('keeps a refused topic in its dialog, with the reason', async () => {
  bridge.answerTelegram('createForumTopic', { error: 'Not just now' });
  // The dialog may close only after a success, so a call of onClose here is itself a failure.
  renderInPage(<CreateTopicDialog chatId={5} onClose={() => expect.unreachable()} />);
  fireEvent.change(screen.getByLabelText('Topic Name'), { target: { value: 'Rides' } });
  fireEvent.click(screen.getByRole('button', { name: 'Create' }));
  await screen.findByText('Not just now');
  expect((screen.getByLabelText('Topic Name') as HTMLInputElement).value).toBe('Rides');
});

it('moves what was being written in a topic to the chat when the topics are turned off', async () => {
  // The new answer has to be in place before the event, because the event makes useForum read the
  // supergroup again. The ids in the event are text, as the subscription compares them.
  const setForum = (is_forum: boolean) => {
    bridge.answer('td:getSupergroup', { rawJson: JSON.stringify({ is_forum }) });
    bridge.emit('td:changed', { supergroupsChanged: ['5'] });
  };
  // useForum finds the supergroup's id in the chat's summary first, and only then reads whether it
  // is a forum.
  bridge.answer('td:getChatSummaries', {
    items: [{ chatType: 'chatTypeSupergroup', chatTypeMeta: { supergroupId: 5 } }],
  });
  bridge.answer('td:listForumTopics', { items: [news] });
  bridge.answerTelegram('getChat', { id: 5 });
  bridge.answerTelegram('setChatDraftMessage', { _: 'ok' });
  setForum(true);
  const chat = { id: 5 } as Td.chat;
  const { result } = renderHook(() => {
    const forum = useForum(5);
    useConversationDraft(chat, forum.selectedThreadId, forum.endedThreadId);
    return forum;
  });
  act(() => result.current.selectTopic(4));
  // This wait is needed: useForum reports an endedThreadId only for a topic that it has found in
  // the list since it was selected. Without it, the draft could stay behind in the topic.
  await waitFor(() => expect(result.current.selectedTopic).toBe(news));
  const inTopic = draftOf(chat, 4);
  inTopic.dispatch({ type: 'appended', content: plainFormattedText('The keys are') });
  inTopic.dispatch({ type: 'replied', reply: { messageId: 8 } });
  const [original, content] = ['At eight', 'At nine'].map(plainFormattedText) as [
    Td.formattedText,
    Td.formattedText,
  ];
  // The edit is kept apart from the unsent message, so the draft now holds a text, a reply and a
  // changed edit, and all three have to move.
  inTopic.dispatch({ type: 'editStarted', edit: { messageId: 9, original, content, caption: null } });

  // The selection falls back to null while endedThreadId becomes 4, which tells
  // useConversationDraft whose draft to move.
  setForum(false);
  const moved = {
    content: { text: 'The keys are' },
    reply: { messageId: 8 },
    edits: [{ messageId: 9, content }],
    editedMessageId: 9,
  };
  await waitFor(() => expect(draftOf(chat).state.getState()).toMatchObject(moved));
  // The topic's draft is emptied, so that the words exist in one place only.
  expect(inTopic.state.getState()).toMatchObject({ content: { text: '' }, edits: [] });
});
