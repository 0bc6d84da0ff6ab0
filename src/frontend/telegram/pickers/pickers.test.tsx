/*
 * Runs the search hook and both pickers against a scripted bridge, which supplies the answers and
 * records the requests. Answers are scripted before the render or action that needs them, and fake
 * time is then moved on to let delays end and replies arrive. Deferred answers hold a request
 * open, so that the state in between can be checked.
 */
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { deferred, passTime, scriptBridge } from '../../foundation/testing';
import { AddMembersPicker } from './AddMembersPicker';
import { ImportChatsPicker } from './ImportChatsPicker';
import { type EntitySearchOptions, useEntitySearch } from './useEntitySearch';

const bridge = scriptBridge();

// The code under test waits 100 ms to gather changes and 300 ms for a pause in typing; fake timers
// make both exact.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const searches = () => bridge.calls('td:searchTelegramEntities');
const press = (name: string | RegExp) => fireEvent.click(screen.getByRole('button', { name }));
const type = (placeholder: string, value: string) =>
  fireEvent.change(screen.getByPlaceholderText(placeholder), { target: { value } });

describe('the search', () => {
  // The blanks around the query show that it is trimmed before it is sent. Props given to a
  // rerender override the options of the first call.
  const search = (options: Partial<EntitySearchOptions>) =>
    renderHook((more) => useEntitySearch({ query: ' ann ', kind: 'both', ...options, ...more }), {
      initialProps: {} as Partial<EntitySearchOptions>,
    });
  // Each item carries the query it answers, so a result shows which search it came from.
  beforeEach(() =>
    bridge.answer('td:searchTelegramEntities', ({ query }) => ({ items: [{ chatId: query }] })),
  );

  it('sends nothing for blanks', () => {
    // A query of blanks makes no request, hence neither results nor a loading state.
    expect(search({ query: '  ' }).result.current).toEqual({ results: null, isLoading: false, error: null });
    expect(searches()).toEqual([]);
  });

  // The main list and the category 'all' are the defaults, so naming them still asks Telegram. A
  // workspace, another category or another list makes the search local.
  it.each<[Partial<EntitySearchOptions>, boolean]>([
    [{ listKey: 'main', filters: { category: 'all' } }, false],
    [{ filters: { workspaceId: 'w' } }, true],
    [{ filters: { category: 'bots' } }, true],
    [{ listKey: 'archive' }, true],
  ])('with %j stays local and follows changes: %s', async (options, isLocal) => {
    search(options);
    const changed = (chatId: string) =>
      bridge.emit('td:changed', { chatsChanged: [chatId], forumTopicsChanged: [] });
    changed('1');
    // One millisecond short of the delay, so the second change still falls into the first one's
    // burst.
    await passTime(99);
    changed('2');
    const local = { query: 'ann', includeGlobal: false, includeRecentlyFound: false };
    const whole = { query: 'ann', includeGlobal: true, includeRecentlyFound: true };
    // A search that asks Telegram sends two requests from the start, the second for local chats
    // only.
    expect(searches()).toMatchObject(isLocal ? [local] : [whole, local]);
    await passTime(500);
    // Two in either case, for different reasons: a local search was repeated once for both
    // changes, while the other kind sent its two at the start and does not search again on a
    // change.
    expect(searches()).toHaveLength(2);
  });

  it('keeps its results while it is repeated, but not for another query, and has none after a failure', async () => {
    const { result, rerender } = search({});
    await passTime();
    rerender({ refreshKey: 1 });
    // The first search sent two requests; the new key repeats only the complete one, which makes
    // three. The old results stay visible meanwhile.
    expect([searches().length, result.current.results]).toEqual([3, [{ chatId: 'ann' }]]);

    bridge.fail('td:searchTelegramEntities', 'closed');
    rerender({ refreshKey: 1, query: 'bob' });
    // Another query must not show the finds for 'ann', so the results fall back to null at once.
    expect(result.current).toMatchObject({ results: null, isLoading: true });
    await passTime();
    // The local request failed as well, so what remains is an empty list, not null.
    expect(result.current).toMatchObject({ results: [], isLoading: false, error: { message: 'closed' } });
  });

  it('answers what this device knows at once, adds what Telegram finds, and keeps the found chats current', async () => {
    const find = (chatId: string, fields = {}) => ({
      entityType: 'chat' as const,
      chatId,
      chat: { chatId, isMuted: 0 as const, positions: [{ listKey: 'main' as const }], ...fields },
    });
    // Holds back the complete answer, so that the local finds can be seen alone.
    const whole = deferred<{ items: ReturnType<typeof find>[] }>();
    bridge.answer('td:searchTelegramEntities', ({ includeGlobal }) =>
      includeGlobal ? whole.promise : { items: [find('1'), find('2')] },
    );
    const { result } = search({});
    await passTime();
    expect(result.current).toMatchObject({ results: [{ chatId: '1' }, { chatId: '2' }], isLoading: true });
    await act(async () => whole.resolve({ items: ['3', '2', '1'].map((chatId) => find(chatId)) }));
    // Chats 1 and 2 were shown first and stay ahead of 3, but among themselves they take the order
    // of the complete answer: 3, 2, 1 becomes 2, 1, 3.
    expect(result.current.results?.map((item) => 'chatId' in item && item.chatId)).toEqual(['2', '1', '3']);

    // Chat 2 had a position in a list and now has none, which counts as deleted or left. Chat 1
    // only gets its newer summary.
    bridge.answer('td:getChatSummaries', {
      items: [find('1', { isMuted: 1 }).chat, find('2', { positions: [] }).chat],
    });
    bridge.emit('td:changed', { chatsChanged: ['1', '2', '9'], forumTopicsChanged: [] });
    await passTime(100);
    expect(result.current.results).toMatchObject([{ chat: { isMuted: 1 } }, { chatId: '3' }]);
    // The change was met by reading summaries, without a third search.
    expect(searches()).toHaveLength(2);
  });
});

it('offers contacts and found people once each, without those who are members already', async () => {
  // Person 2 is a member by record and 3 by id alone, 4 does not match the text, and 5 is no
  // contact and can only come from the search.
  const names: Record<string, string> = { 1: 'Anna', 2: 'Annika', 3: 'Anne', 4: 'Bob', 5: 'Анна' };
  bridge.answerTelegram('getContacts', { user_ids: [1, 2, 3, 4] });
  bridge.answer('entity:hydrateUsers', ({ userIds }) =>
    userIds.map((id) => ({ user: { id: Number(id), first_name: names[id] } })),
  );
  // Person 1 is found although already a contact, which would list her twice if the two sources
  // were not merged.
  bridge.answer('td:searchTelegramEntities', {
    items: ['5', '1'].map((userId) => ({ entityType: 'user', user: { userId, firstName: names[userId] } })),
  });
  const onSubmit = vi.fn();
  render(
    <AddMembersPicker
      existingMembers={[{ id: 2, first_name: 'Annika' }]}
      existingMemberIds={['3']}
      onSubmit={onSubmit}
    />,
  );
  expect(screen.getByLabelText('or more')).toBeTruthy();
  await passTime();

  type('Search members', 'ANN');
  expect([screen.queryByText('Bob'), screen.queryByText('Anne')]).toEqual([null, null]);
  expect(screen.getByRole('button', { name: /Anna/ }).ariaDisabled).toBe('true');
  // The first step ends the typing delay, the second lets the answers to the search arrive.
  await passTime(300);
  await passTime();
  expect(screen.getByRole('img', { name: 'Already added' })).toBeTruthy();

  press('Add All');
  press('Add Selected Members');
  await passTime();
  // Person 1 is submitted once, and members 2 and 3 are left out.
  expect(onSubmit.mock.calls).toMatchObject([[[{ id: 1 }, { id: 5 }], expect.any(Function)]]);
});

it('lists colleagues, then the people of known chats, then strangers, and keeps whom it has found while one types on', async () => {
  // The type matters because only regular users are kept from the private chats.
  const person = (id: number, first_name: string, type: Td.UserType['_'] = 'userTypeRegular') =>
    ({ id, first_name, type: { _: type } }) as Td.user;
  const people = [
    person(1, 'Anna'),
    person(2, 'Annette'),
    person(3, 'Annabel'),
    person(6, 'AnnBot', 'userTypeBot'),
  ];
  const strangers = ['Anne', 'Annika'].map((firstName, index) => {
    const userId = String(4 + index);
    return { entityType: 'user' as const, userId, user: { userId, firstName } };
  });
  const found = deferred<{ items: typeof strangers }>();
  bridge.answerTelegram('getContacts', { user_ids: [1] });
  bridge.answer('entity:hydrateUsers', ({ userIds }) =>
    people.filter(({ id }) => userIds.map(String).includes(String(id))).map((user) => ({ user })),
  );
  // For any text but 'ann' the local search finds nothing and Telegram's answer stays open, which
  // leaves only earlier finds to show.
  bridge.answer('td:searchTelegramEntities', ({ query, includeGlobal }) => {
    if (query !== 'ann') return includeGlobal ? found.promise : { items: [] };
    const chats = ['2', '6'].map((chatId) => ({ entityType: 'chat' as const, chatId }));
    return { items: includeGlobal ? [...chats, ...strangers] : chats };
  });
  const searchColleagues = vi.fn(async (text: string) => (text === 'ann' ? [people[0]!, people[2]!] : []));
  render(<AddMembersPicker searchColleagues={searchColleagues} onSubmit={() => {}} />);
  await passTime();
  const names = () => screen.queryAllByText(/^Ann/).map((name) => name.textContent);
  // Without a text only the contact is listed, and colleagues are not asked for.
  expect([names(), searchColleagues.mock.calls]).toEqual([['Anna'], []]);

  type('Search members', 'ann');
  await passTime(300);
  await passTime();
  // Anna is both contact and colleague but appears once. Annabel is a colleague, Annette comes
  // from a chat, the last two are strangers, and the bot is dropped.
  expect(names()).toEqual(['Anna', 'Annabel', 'Annette', 'Anne', 'Annika']);

  type('Search members', 'anne');
  await passTime(300);
  await passTime();
  // While the search for 'anne' runs, the five people found before are narrowed to those who match
  // the new text.
  expect(names()).toEqual(['Annette', 'Anne']);
  await act(async () => found.resolve({ items: strangers.slice(0, 1) }));
  // Once the search is complete its own result counts, so Annette, whom it did not return,
  // disappears.
  expect(names()).toEqual(['Anne']);
});

describe('a selection', () => {
  it.each([
    ['is cleared after a submit', () => undefined, false],
    ['stays when the submit returns false', () => false, true],
    ['stays when the submit fails', () => Promise.reject(new Error('Not now')), true],
  ])('%s', async (_name, outcome, stays) => {
    // Keeps the submit running until both presses are done; the outcome takes effect only
    // afterwards.
    const sent = deferred();
    const onSubmit = vi.fn(() => sent.promise.then<unknown>(outcome));
    render(
      <ImportChatsPicker
        availableChats={[
          { id: -7, title: ' ' },
          { id: -8, title: 'Other' },
        ]}
        onSubmit={onSubmit}
      />,
    );
    // The chat's title is blank, so the search has to match the name shown in its place.
    type('Search chats', 'undiscovered');
    press(/Undiscovered Chat -7/);
    press('Add Chats');
    // The second press comes while the first submit still runs and must not send again.
    press('Add Chats');
    sent.resolve();
    await passTime();

    expect(onSubmit.mock.calls).toEqual([[[{ id: -7, title: ' ' }], expect.any(Function)]]);
    // The hint appears only when nothing is selected, so its absence means that the selection was
    // kept.
    expect(screen.queryByText('Select chats to add them') === null).toBe(stays);
    // 'Other' does not match the search text, so it is visible again only after that text was
    // cleared.
    expect(screen.queryByText('Other') === null).toBe(stays);
  });
});
