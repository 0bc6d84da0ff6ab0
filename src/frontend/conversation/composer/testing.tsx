/*
 * Helpers for composer tests: sample chats and messages, simulated input, and a mounted footer.
 * The footer's props live in a small store, so a test can change them without mounting again. A
 * ref exposes the draft that the mounted pane currently uses, through which replies and edits are
 * started. The input helpers find their targets on the screen, so the footer must be rendered
 * before they are used.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { type Ref, useImperativeHandle, useRef } from 'react';
import type * as Td from 'tdlib-types';
import { createStore, type StoreApi, useStore } from 'zustand';
import { composerDraftKey } from '../../foundation/stores';
import { renderInPage, type Sample, type ScriptedBridge } from '../../foundation/testing';
import { ChatFooter, type ChatFooterProps, useConversationDraft, usePasteAndDrop } from '.';

export function privateChat(id: number, fields: Sample<Td.chat> = {}): Td.chat {
  // The given fields are spread last and so override the defaults; the cast covers the properties
  // that a sample leaves out.
  return { id, type: { _: 'chatTypePrivate', user_id: id }, ...fields } as Td.chat;
}

/** A group or channel whose members may send only texts and documents. */
export function supergroup(id: number, isChannel = false): Td.chat {
  const permissions = { can_send_basic_messages: true, can_send_documents: true };
  return {
    id,
    type: { _: 'chatTypeSupergroup', supergroup_id: -id, is_channel: isChannel },
    permissions,
  } as Td.chat;
}

export function message(chat_id: number, id: number, fields: Sample<Td.message> = {}): Td.message {
  const content = { _: 'messageText', text: { _: 'formattedText', text: `message ${id}`, entities: [] } };
  return { chat_id, id, sender_id: { _: 'messageSenderUser', user_id: 9 }, content, ...fields } as Td.message;
}

/**
 * The reply to an accepted send: the null cleanup error means that no stale draft is reported.
 */
export const SENT = { result: { _: 'message' }, draftCleanupError: null } as const;

/** The simulated DOM has no layout, but the editor needs one when it scrolls to its caret. */
export function standInForLayout(): void {
  // Ranges borrow the rectangles of the body, which is enough for code that only needs some
  // geometry to exist.
  Range.prototype.getClientRects = () => document.body.getClientRects();
  Range.prototype.getBoundingClientRect = () => document.body.getBoundingClientRect();
  window.scrollBy = () => {};
}

export const editor = () => screen.getByRole('textbox', { name: /message\.\.\.$/ });

/** Writes at the caret. The simulated DOM cannot type into an editable element, but it can paste. */
export function write(text: string, target = editor()): void {
  // The same text is returned whichever clipboard format the editor asks for.
  fireEvent.paste(target, { clipboardData: { files: [], items: [], getData: () => text } });
}

export function press(key: string, more: KeyboardEventInit = {}): void {
  fireEvent.keyDown(editor(), { key, ...more });
}

export function drop(...names: string[]): void {
  // The files are empty, so only their names tell them apart; size and dimensions come from the
  // scripted measurement.
  const files = names.map((name) => new File([], name));
  fireEvent.drop(screen.getByTestId('pane'), { dataTransfer: { types: ['Files'], files } });
}

/** Mounts the footer as the conversation does; `show` changes its props. */
export function renderFooter(bridge: ScriptedBridge, first: Partial<ChatFooterProps>) {
  standInForLayout();
  // The answers are scripted before mounting, so they are in place for requests made during the
  // first render.
  bridge.answer('messaging:send', SENT);
  // Echoes the path, so every dropped file is accepted under its own path.
  bridge.answer('files:allowDroppedFile', (path) => path);
  bridge.answer('media:measure', { size: 1000, width: 40, height: 30, duration: 0 });
  bridge.answerTelegram('setChatDraftMessage', { _: 'ok' });

  // The chat defaults to null, which the caller's props may override, so a footer without a chat
  // can be tested too.
  const screenState = createStore<ChatFooterProps>(() => ({ chat: null, ...first }));
  const draft = { current: null as ConversationDraft | null };
  renderInPage(<Pane state={screenState} draft={draft} />);
  return {
    show: (props: Partial<ChatFooterProps>) => act(() => screenState.setState(props)),
    // The ref is filled while the pane mounts, so it is set by the time a test can call this.
    reply: (message: Td.message) => act(() => draft.current!.startReply(message)),
    edit: (message: Td.message) => act(() => draft.current!.startEdit(message)),
  };
}

type ConversationDraft = ReturnType<typeof useConversationDraft>;

interface PaneProps {
  state: StoreApi<ChatFooterProps>;
  draft: Ref<ConversationDraft>;
}

function Pane({ state, draft }: PaneProps) {
  const props = useStore(state);
  const { chat = null, draftTopicThreadId = null } = props;
  const root = useRef<HTMLDivElement>(null);
  const current = useConversationDraft(chat, draftTopicThreadId);
  // Without a dependency list the handle is renewed after every render, so replies and edits reach
  // the current draft even after the chat has changed.
  useImperativeHandle(draft, () => current);
  usePasteAndDrop(root, chat && composerDraftKey(chat.id, draftTopicThreadId));
  return (
    <div ref={root} data-testid="pane">
      <ChatFooter {...props} />
    </div>
  );
}
