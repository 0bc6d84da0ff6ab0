/*
 * Tests what a user may do in a group, the complete chat list, the folders and their unread
 * counts. The first is checked as a plain function and then through its hook; the rest run as
 * hooks against a scripted bridge. Tests script an answer, wait for the hook to settle, then emit
 * a change and compare what is kept with what is read again.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { describe, expect, it } from 'vitest';
import { runResets, useChatFoldersStore } from '../../../foundation/stores';
import { deferred, scriptBridge } from '../../../foundation/testing';
import { type CapabilityChat, chatCapabilitiesFromStatus } from './chatCapabilities';
import { useAllProjectionChats } from './useAllProjectionChats';
import { useChatCapabilities } from './useChatCapabilities';
import { useChatFolders } from './useChatFolders';
import { useFolderUnreadCounts } from './useFolderUnreadCounts';

const bridge = scriptBridge();

describe('the powers in a group', () => {
  // The chat id is the negated group id, which is why group 1 with user 5 has the key "-1:5"
  // below.
  const group = (id: number, permissions = {}) =>
    ({ id: -id, type: { _: 'chatTypeSupergroup', supergroup_id: id }, permissions }) as CapabilityChat;
  const status = (kind: string, rights = {}) =>
    ({ _: `chatMemberStatus${kind}`, rights }) as Td.ChatMemberStatus;
  // The names are in the order in which chatCapabilitiesFromStatus returns its fields, as the test
  // joins them in that order.
  const all = 'isOwner canChangeInfo canInviteUsers canManage canPromote canRestrict canManageTags';

  // Each row gives the user's status, the group's default permissions, the powers that are true
  // and the menu entries that are enabled. Managing tags alone does not open the management view,
  // but managing topics does. A restricted member gets no enabled entry for leaving.
  it.each([
    [status('Creator'), {}, all, 'auto_delete add_to_folder delete_group'],
    [status('Administrator', { can_manage_tags: true }), {}, 'canManageTags', 'add_to_folder leave_group'],
    [status('Administrator', { can_manage_topics: true }), {}, 'canManage', 'add_to_folder leave_group'],
    [status('Member'), { can_change_info: true }, 'canChangeInfo', 'auto_delete add_to_folder leave_group'],
    [status('Restricted'), { can_invite_users: true }, 'canInviteUsers', 'add_to_folder'],
  ])('of %j with the permissions %j', (own, permissions, powers, menu) => {
    const { menuOptions, ...flags } = chatCapabilitiesFromStatus(group(1, permissions), own);
    expect(
      Object.entries(flags)
        .flatMap(([name, has]) => (has ? name : []))
        .join(' '),
    ).toBe(powers);
    // Disabled entries are dropped before comparing, so a missing `auto_delete` means that it is
    // greyed out, not absent.
    expect(menuOptions.flatMap(({ id, enabled }) => (enabled ? id : [])).join(' ')).toBe(menu);
  });

  it('outlast a failed refresh, and do not follow the user to the next group', async () => {
    bridge.answer('td:getSupergroup', { statusRaw: JSON.stringify(status('Creator')) });
    const { result, rerender } = renderHook((chat) => useChatCapabilities(chat, 5), {
      initialProps: group(1),
    });
    await waitFor(() =>
      expect(result.current).toMatchObject({ key: '-1:5', status: 'ready', isOwner: true }),
    );

    // Holding the second read open lets the test reject it after the change has started it.
    const refresh = deferred<never>();
    bridge.answer('td:getSupergroup', refresh.promise);
    bridge.emit('td:changed', { supergroupsChanged: ['1'] });
    await act(async () => refresh.reject(new Error('closed')));
    // Two calls prove that the refresh was really tried, and the owner's powers survive its
    // failure.
    expect([bridge.calls('td:getSupergroup').length, result.current.isOwner]).toEqual([2, true]);

    rerender(group(2));
    // Checked without waiting: the very first render for group 2 must not show the powers from
    // group 1.
    expect(result.current).toMatchObject({ status: 'loading', isOwner: false });
    // No new answer is scripted for group 2, so its status stays unknown.
    await waitFor(() => expect(result.current.status).toBe('fallback'));
  });

  it('are asked of Telegram when the mirror holds no status', async () => {
    // Valid JSON, but its type does not start with "chatMemberStatus", so it counts as no status.
    bridge.answer('td:getSupergroup', { statusRaw: '{"_":"chat"}' });
    bridge.answerTelegram('getChatMember', { status: status('Creator') });
    const chat = group(1);
    // Only the first hook knows the user's id and can ask Telegram for the member; the second has
    // to fall back.
    const { result } = renderHook(() => [
      useChatCapabilities(chat, 5).status,
      useChatCapabilities(chat).status,
    ]);
    await waitFor(() => expect(result.current).toEqual(['ready', 'fallback']));
  });
});

it('reads a whole list page by page, each chat once, and keeps it when a reload fails', async () => {
  // Chat 2 is on both pages, as happens when the list shifts between reads, and must appear once.
  bridge.answer('td:listChats', ({ cursor }) =>
    cursor
      ? { items: [{ chatId: '2' }, { chatId: '3' }], nextCursor: null }
      : { items: [{ chatId: '1' }, { chatId: '2' }], nextCursor: { chatId: '2' } },
  );
  const { result } = renderHook(() => useAllProjectionChats());
  expect(result.current.isLoading).toBe(true);
  const summaries = [{ chatId: '1' }, { chatId: '2' }, { chatId: '3' }];
  await waitFor(() => expect(result.current).toEqual({ summaries, isLoading: false, error: null }));

  bridge.fail('td:listChats', 'closed');
  bridge.emit('td:changed', { listsChanged: ['archive'] });
  // Still the two calls for the two pages: a change of the archive does not reload the main list.
  expect(bridge.calls('td:listChats')).toHaveLength(2);
  bridge.emit('td:changed', { listsChanged: ['main'] });
  await waitFor(() => expect(result.current).toEqual({ summaries, isLoading: false, error: 'closed' }));
});

describe('folders', () => {
  it('follow their changes, but no answer that comes after a sign-out', async () => {
    bridge.answer('td:listFolders', {
      items: [
        { folderId: 4, title: '' },
        { folderId: 2, title: 'Work' },
      ],
    });
    const { result } = renderHook(useChatFolders);
    await waitFor(() => expect(result.current.isLoadingFolders).toBe(false));
    // The order is that of the answer, not of the ids, and an empty title becomes "Folder".
    expect([...result.current.folders].map(([id, { name }]) => `${id} ${name.text.text}`)).toEqual([
      '4 Folder',
      '2 Work',
    ]);

    // Starts a second read, which is still under way when the reset empties the store. Its answer
    // must not fill the store again.
    bridge.emit('td:changed', { foldersChanged: true });
    expect(result.current.isLoadingFolders).toBe(true);
    act(() => runResets('telegram'));
    await waitFor(() => expect(result.current.isLoadingFolders).toBe(false));
    expect(useChatFoldersStore.getState().folders.size).toBe(0);
  });

  it('count unread chats without the archive, and keep the same counts as they are', async () => {
    bridge.answer('td:getUnreadCounts', {
      items: [
        { listKind: 'archive', folderId: -1, unreadCount: 9 },
        { listKind: 'main', folderId: -1, unreadCount: 3 },
        { listKind: 'folder', folderId: 2, unreadCount: 1 },
      ],
    });
    const { result } = renderHook(() => useFolderUnreadCounts([2]));
    await waitFor(() => expect(result.current.folders).toEqual({ 2: 1 }));
    const counts = result.current;
    // The archive's 9 unread chats count nowhere, not even under `archived`.
    expect(counts.categories).toMatchObject({ all: 3, unread: 3, archived: 0 });

    await act(async () => bridge.emit('td:changed', { unreadCountsChanged: true }));
    expect(bridge.calls('td:getUnreadCounts')).toHaveLength(2);
    // Compares identity, not content: equal counts from the second read must not produce a new
    // object, which would make users of the hook render again.
    expect(result.current).toBe(counts);
  });
});
