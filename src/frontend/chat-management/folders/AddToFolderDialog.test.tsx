/*
 * Tests the dialog through its buttons, with the folders store filled directly and the bridge to
 * Telegram scripted. Each test renders the dialog for one chat, clicks a folder and compares the
 * button texts, the bridge calls and the calls of onBack. Fake timers let the tests step up to the
 * closing delay without real waiting.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type ChatFolderRecord, useChatFoldersStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { AddToFolderDialog } from './AddToFolderDialog';

const CHAT = -7;
const bridge = scriptBridge();

/**
 * Holds just the fields that the dialog reads, hence the cast.
 */
const folder = (text: string, chatIds: number[] = []) =>
  ({ name: { text: { text } }, included_chat_ids: chatIds }) as ChatFolderRecord;
const choose = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })));
/**
 * Reads the folder buttons as text, with disabled ones in parentheses. The pattern matches the
 * start of the name because a button's state text follows it, as in "NewsAdded".
 */
const choices = () =>
  screen
    .getAllByRole<HTMLButtonElement>('button', { name: /^(Work|Home|News)/ })
    .map(({ textContent, disabled }) => (disabled ? `(${textContent})` : textContent));

beforeEach(() => {
  vi.useFakeTimers();
  const folders = [folder('Work'), folder('Home'), folder('News', [CHAT])];
  // Ids start at 1, so Work is 1, Home is 2 and News, which already holds the chat, is 3.
  useChatFoldersStore.setState({ folders: new Map(folders.map((each, at) => [at + 1, each])) });
});
afterEach(() => vi.useRealTimers());

it('adds the chat to one folder at a time, and closes 800 ms after Telegram has done it', async () => {
  // Left unresolved at first, so that the state during the request can be observed.
  const answer = deferred<object>();
  bridge.answer('telegram:workflow', answer.promise);
  const onBack = vi.fn();
  render(<AddToFolderDialog chatId={CHAT} onBack={onBack} onCancel={() => {}} />);
  expect(choices()).toEqual(['Work', 'Home', '(NewsAdded)']);

  await choose('Home');
  expect(choices()).toEqual(['(Work)', '(HomeAdding...)', '(NewsAdded)']);
  expect(bridge.calls('telegram:workflow')).toMatchObject([
    { input: { kind: 'folderMembership', folderId: 2, chatId: CHAT, included: true } },
  ]);

  await act(async () => answer.resolve({ error: null }));
  // One millisecond short of the delay, the mark is shown but the dialog must not have closed.
  await act(() => vi.advanceTimersByTimeAsync(799));
  expect([choices(), onBack.mock.calls]).toEqual([['(Work)', '(HomeAdded)', '(NewsAdded)'], []]);
  await act(() => vi.advanceTimersByTimeAsync(1));
  expect(onBack).toHaveBeenCalledOnce();
  expect(useChatFoldersStore.getState().folders.get(2)?.included_chat_ids).toEqual([CHAT]);
});

it('marks nothing, stays open and allows another choice when Telegram refuses', async () => {
  bridge.answer('telegram:workflow', { error: 'CHATLIST_TOO_MANY' });
  const onBack = vi.fn();
  render(<AddToFolderDialog chatId={CHAT} onBack={onBack} onCancel={() => {}} />);
  await choose('Work');
  // Passes the whole closing delay, which shows that a refusal starts no timer.
  await act(() => vi.advanceTimersByTimeAsync(800));
  expect(bridge.calls('telegram:workflow')).toHaveLength(1);
  expect([choices(), onBack.mock.calls]).toEqual([['Work', 'Home', '(NewsAdded)'], []]);
});
