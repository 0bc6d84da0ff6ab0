/*
 * Tests the group panel and its parts against a scripted bridge that answers reads, emits change
 * events and records Telegram calls. Some tests run the member list hook alone, others render a
 * dialog or the whole panel. The drafts of descriptions live outside the components, so the tests
 * about them unmount and render again to show what survives.
 */
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { type ShownGroup, useGroupMembers } from '../group-data';
import { EditMemberTagView } from './EditMemberTagView';
import { GroupDialogs } from './GroupDialogs';
import { GroupInfo } from './GroupInfo';
import { linkifyDescription } from './GroupInfoView';

const bridge = scriptBridge();
/**
 * The supergroup id 1 has to match the '1' in the change events emitted below.
 */
const chat = { _: 'chat', id: -100, type: { _: 'chatTypeSupergroup', supergroup_id: 1 } } as Td.chat;
const person = (id: number) => ({ _: 'user', id, first_name: `Person ${id}` }) as Td.user;
const saveButton = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Save' });

// If the first page held n people, removing one moves the next unseen person from offset n to n -
// 1. Asking from n again would skip that person, so the hook has to count the removal in its
// offset.
it('skips nobody on the page that follows a removal', async () => {
  const everybody = Array.from({ length: 80 }, (_, place) => person(place + 1));
  bridge.answer('entity:members', ({ offset = 0, limit = 0 }) => ({
    users: everybody.slice(offset, offset + limit),
    tags: [],
    totalCount: everybody.length,
    hasMore: offset + limit < everybody.length,
  }));
  const { result } = renderHook(() => useGroupMembers(chat));
  await waitFor(() => expect(result.current.loaded).toBe(true));

  // The scripted answer slices this same array, so the later page already lacks person 1, as it
  // would after a real removal.
  everybody.shift();
  act(() => void result.current.remove(1));
  await act(() => result.current.loadMore());
  expect(result.current.rows.map(({ user }) => user)).toEqual(everybody);
});

it.each([
  ['supergroupsChanged', chat],
  ['basicGroupFullInfoChanged', { ...chat, type: { _: 'chatTypeBasicGroup', basic_group_id: 1 } } as Td.chat],
] as const)('follows who comes and goes, told by %s', async (change, group) => {
  const present = [person(1), person(2)];
  bridge.answer('entity:members', () => ({ users: [...present], tags: [], totalCount: 2, hasMore: false }));
  // Scripted from the same `present` array as the answer above, so one test body serves both kinds
  // of group. These members carry only user ids, and the people themselves come from the answer
  // below.
  bridge.answer('entity:read', () => ({
    members: present.map(({ id }) => ({ member_id: { _: 'messageSenderUser', user_id: id } })),
  }));
  bridge.answer('entity:user', ({ userId }) => person(userId));
  const { result } = renderHook(() => useGroupMembers(group));
  await waitFor(() => expect(result.current.rows).toHaveLength(2));

  // Puts person 3 in the place of person 1. The number of members stays 2, so only the ids can
  // show that the list was read again.
  present.splice(0, 1, person(3));
  bridge.emit('td:changed', { [change]: ['1'] });
  await waitFor(() => expect(result.current.rows.map(({ user }) => user.id)).toEqual([3, 2]));
});

// Pressing Save without typing has to end like Cancel, with no request at all.
it('sends no tag that was not touched', () => {
  const onCancel = vi.fn();
  renderInPage(
    <EditMemberTagView
      chatId={chat.id}
      member={{ user: person(1), tag: '' }}
      onSaved={() => {}}
      onCancel={onCancel}
    />,
  );
  fireEvent.click(saveButton());
  expect(onCancel).toHaveBeenCalledOnce();
  expect(bridge.telegramCalls('setChatMemberTag')).toEqual([]);
});

it('keeps a half-written description when another chat is opened, until it is cancelled', async () => {
  const typed = () => screen.getByLabelText<HTMLTextAreaElement>('Description (Optional)');
  const open = () => renderInPage(<GroupInfo initialManageView chat={chat} hasAccess={false} />);
  const first = open();
  fireEvent.change(typed(), { target: { value: 'Every Mon' } });
  first.unmount(); // as when the user follows a notification
  // A new mount has no component state left, so the text can only come from the store of drafts.
  const second = open();
  expect(typed().value).toBe('Every Mon');
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  second.unmount();
  open();
  expect(typed().value).toBe('');
});

// The limit is 255 characters, so 253 leave 2. The second text fits 254 letters and the balloon,
// which counts as one character although it takes two UTF-16 units; the words after it are
// dropped.
it('takes no more of a description than Telegram keeps, and says how much is left', () => {
  renderInPage(<GroupInfo initialManageView chat={chat} hasAccess={false} />);
  const typed = screen.getByLabelText<HTMLTextAreaElement>('Description (Optional)');
  fireEvent.change(typed, { target: { value: 'a'.repeat(253) } });
  screen.getByText('2');
  fireEvent.change(typed, { target: { value: `${'a'.repeat(254)}🎈 and more` } });
  expect(typed.value).toBe(`${'a'.repeat(254)}🎈`);
  screen.getByText('0');

  // Here 'xyz' replaces one letter inside a full text, which makes 257 characters, two too many.
  // The excess is taken from just before the caret, not from the end: 'yz' goes, the balloon stays
  // and the caret moves from 5 to 3.
  const pasted = { value: `aaxyz${'a'.repeat(251)}🎈`, selectionStart: 5, selectionEnd: 5 };
  fireEvent.change(typed, { target: pasted });
  expect([typed.value, typed.selectionEnd]).toEqual([`aax${'a'.repeat(251)}🎈`, 3]);
});

it('takes a half-written description along when the basic group becomes a supergroup', async () => {
  const typed = () => screen.getByLabelText<HTMLTextAreaElement>('Description (Optional)');
  const open = (group: Td.chat) =>
    renderInPage(<GroupInfo initialManageView chat={group} hasAccess={false} />);
  // The chat id is the negated basic group id, and the move of the draft relies on that relation.
  const basic = { ...chat, id: -7, type: { _: 'chatTypeBasicGroup', basic_group_id: 7 } } as Td.chat;
  const first = open(basic);
  fireEvent.change(typed(), { target: { value: 'Every Mon' } });
  first.unmount();
  // Only the full info names the former group, so the text appears after this read has finished,
  // hence the wait below.
  bridge.answer('entity:read', { _: 'supergroupFullInfo', upgraded_from_basic_group_id: 7 });
  open(chat);
  await waitFor(() => expect(typed().value).toBe('Every Mon'));
});

// The timer of an unread chat looks like 0, and saving that would switch off a timer that may well
// be set.
it('cannot switch the auto-delete timer off before the real chat was read', () => {
  const group = { chat, isChatRead: false } as ShownGroup;
  renderInPage(<GroupDialogs group={group} open="auto_delete" onClose={() => {}} staysInSection />);
  expect(saveButton().disabled).toBe(true);
});

// The cases cover a full stop after an address, brackets around one and inside one, a comma after
// a closing bracket, a query, and a line break between two addresses.
it.each([
  ['See https://a.org/b. Then go.', ['https://a.org/b']],
  ['(https://a.org/b) and https://a.org/c_(d), too', ['https://a.org/b', 'https://a.org/c_(d)']],
  ['https://a.org/?q=1&r=2\nhttp://b.org/', ['https://a.org/?q=1&r=2', 'http://b.org/']],
])('links the addresses in %j without the marks of the sentence', (text, links) => {
  const { container } = renderInPage(<p>{linkifyDescription(text)}</p>);
  expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual(links);
  // Splitting the text into links must not lose or add a character.
  expect(container.textContent).toBe(text);
});
