/*
 * Tests the dialogs and hooks for clearing, deleting and leaving chats and for the sharing switch,
 * through what a user sees and which requests go out. The scripted bridge stands in for the main
 * process: a test sets answers by channel or Telegram method, acts on the rendered dialog, then
 * reads the recorded calls. A later answer for the same name replaces the earlier one, so defaults
 * can be set first and overridden per test. Answers must be in place before the step that sends
 * the request.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type * as Td from 'tdlib-types';
import { describe, expect, it, vi } from 'vitest';
import { useUserStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { usePremiumPromptStore } from '../preferences';
import { ClearHistoryDialog, LeaveGroupView, useDisableSharing } from '.';
import { DeleteChatDialog } from './DeleteChatDialog';
import { runDeletePrivateChatWorkflow } from './deletePrivateChat';

const bridge = scriptBridge();

/**
 * Finds the button by its accessible name and throws if there is none, so each press also asserts
 * that the button is shown. The returned promise must be awaited, or the next step runs before the
 * click is done.
 */
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
const tick = (name: string) => userEvent.click(screen.getByRole('checkbox', { name }));

describe('clearing a history', () => {
  const props = {
    isOpen: true,
    onClose() {},
    chatTitle: 'Ann',
    canBeDeletedForAllUsers: true,
    otherUserName: 'Ann',
  };

  it('forgets "for everyone" when it closes', async () => {
    const onConfirm = vi.fn();
    const { rerender } = render(<ClearHistoryDialog {...props} onConfirm={onConfirm} />);
    // The tick makes the first confirmation pass true. It must not survive the close below, or a
    // later deletion would reach the other person without being asked for.
    await tick('Delete for me and Ann');
    await press('Delete');
    // The same mounted component is closed and reopened through isOpen. A fresh render would start
    // with new state and prove nothing about forgetting.
    rerender(<ClearHistoryDialog {...props} onConfirm={onConfirm} isOpen={false} />);
    rerender(<ClearHistoryDialog {...props} onConfirm={onConfirm} />);
    await press('Delete');
    // One call per press of Delete: true with the box ticked, then false after reopening.
    expect(onConfirm.mock.calls).toEqual([[true], [false]]);
  });

  it('leads to the timer, which keeps a time that is no preset until another is chosen', async () => {
    const onSave = vi.fn();
    render(
      <ClearHistoryDialog
        {...props}
        onConfirm={() => {}}
        messageAutoDeleteTime={172800}
        onSetAutoDeleteTime={onSave}
      />,
    );
    await press('Enable Auto-Delete');
    // 172800 seconds are two days, which matches no preset, so no preset button may appear
    // pressed.
    expect(screen.queryByRole('button', { pressed: true })).toBeNull();
    // The slider has no position for such a time and rests at 0. Saving without touching it must
    // still send 172800, not the value that belongs to position 0.
    expect(screen.getByRole<HTMLInputElement>('slider').value).toBe('0');
    await press('Save');
    // Saving leads back to the first view, so the timer has to be opened again before each further
    // choice.
    await press('Enable Auto-Delete');
    await press('1 month');
    await press('Save');
    await press('Enable Auto-Delete');
    // A range input is set through a change event here, because there is no text to type. Position
    // 4 yields 31536000 seconds, which is 365 days.
    fireEvent.change(screen.getByRole('slider'), { target: { value: 4 } });
    await press('Save');
    // The untouched time, the preset of 30 days (2592000 seconds) and the slider's choice, in the
    // order they were saved.
    expect(onSave.mock.calls).toEqual([[172800], [2592000], [31536000]]);
  });
});

describe('deleting a chat', () => {
  // Each row ticks the one box named for that kind of partner. The other flag has to stay false,
  // so blocking a bot does not revoke the history and revoking does not block.
  it.each([
    [true, 'Stop and block bot', { revoke: false, blockBot: true }],
    [false, 'Also delete for Ann', { revoke: true, blockBot: false }],
  ])('with a bot (%s) offers "%s"', async (isBot, label, choice) => {
    const onConfirm = vi.fn();
    render(
      <DeleteChatDialog isOpen onClose={() => {}} chatTitle="Ann" isBot={isBot} onConfirm={onConfirm} />,
    );
    await tick(label);
    await press('Delete');
    expect(onConfirm).toHaveBeenCalledExactlyOnceWith(choice);
  });

  it("fails with the main process's reason", async () => {
    // The bridge answers with an error object instead of throwing, and the workflow call has to
    // turn that into a rejection that carries the same text.
    bridge.answer('telegram:workflow', { error: 'FLOOD_WAIT_5' });
    await expect(runDeletePrivateChatWorkflow({ id: 7 }, { revoke: true, blockBot: false })).rejects.toThrow(
      'FLOOD_WAIT_5',
    );
    // The chat's id travels as chatId beside the workflow's kind. The array must match in length,
    // so this also proves that a single request was sent.
    expect(bridge.calls('telegram:workflow')).toMatchObject([
      { input: { kind: 'deletePrivateChat', chatId: 7, revoke: true, blockBot: false } },
    ]);
  });
});

describe('leaving as the owner', () => {
  // The casts allow objects with just the fields these tests need.
  const club = { id: -100, title: 'Club', type: { _: 'chatTypeSupergroup', supergroup_id: 1 } } as Td.chat;
  const person = (id: number, first_name: string, type: Td.UserType['_'] = 'userTypeRegular') =>
    ({ _: 'user', id, first_name, type: { _: type } }) as Td.user;

  // Sets the answers for an owner, with "Me" as the current user and the given users as the other
  // members. It returns a function instead of rendering at once, so that a test can replace single
  // answers before the view asks for them.
  function openQuestion(...users: Td.user[]) {
    // The status arrives as raw JSON text. Both group kinds get the same answer, so the view finds
    // an owner whichever kind of chat it is given.
    const creator = { statusRaw: '{"_":"chatMemberStatusCreator"}' };
    bridge.answer('td:getSupergroup', creator);
    bridge.answer('td:getBasicGroup', creator);
    bridge.answer('entity:members', { users: [person(1, 'Me'), ...users], tags: [], totalCount: 1 });
    bridge.answerTelegram('getMe', person(1, 'Me'));
    bridge.answerTelegram('canTransferOwnership', { _: 'canTransferOwnershipResultOk' });
    bridge.answerTelegram('getChatOwnerAfterLeaving', person(6, 'Olga'));
    bridge.answerTelegram('leaveChat', { _: 'ok' });
    return (chat = club) => render(<LeaveGroupView chat={chat} onClose={() => {}} />);
  }

  it('happens only after the transfer has succeeded', async () => {
    // Each transfer attempt takes the next refusal off the list. The first two attempts fail, and
    // the third finds the list empty and succeeds.
    const refusals = ['PASSWORD_HASH_INVALID', 'Offline'];
    bridge.answerTelegram('transferChatOwnership', () => {
      const error = refusals.shift();
      return error ? { error } : { _: 'ok' };
    });
    openQuestion(person(5, 'Bo'))();
    await userEvent.click(await screen.findByRole('button', { name: 'Appoint Another Owner' }));
    await press('Bo');
    // A single space is typed and submitted. It counts as no password, so the message appears and
    // no transfer request is sent.
    await userEvent.keyboard(' {Enter}');
    expect(screen.getByText('Password is required to transfer ownership')).toBeDefined();
    expect(bridge.telegramCalls('transferChatOwnership')).toEqual([]);

    // The earlier space is still in the field, so the password is now " secret".
    await userEvent.keyboard('secret{Enter}');
    await screen.findByText('Incorrect password');
    // The password is kept after a refusal, so the next attempt needs no typing.
    await press('Transfer & Leave');
    await screen.findByText('Offline');
    // Two refused transfers must not have led to leaving, or the group would lose its owner
    // without the chosen successor.
    expect(bridge.telegramCalls('leaveChat')).toEqual([]);

    // Replaces the "ok" set by openQuestion, so that the transfer succeeds and only the leaving
    // fails. The dialog then has to say that the user is still a member.
    bridge.answerTelegram('leaveChat', { error: 'Too late' });
    await press('Transfer & Leave');
    await screen.findByText('Too late');
    expect(screen.getByRole('dialog').textContent).toContain('You are still a member of Club.');
    expect(bridge.telegramCalls('leaveChat')).toHaveLength(1);
    // The password is sent as typed, with its leading space. Trimming serves the check for
    // emptiness alone.
    expect(bridge.telegramCalls('transferChatOwnership').at(-1)).toMatchObject({
      user_id: 5,
      password: ' secret',
    });
  });

  it("names Telegram's own choice as the next owner, and offers no bot", async () => {
    // The bot comes first in the list, so a view that did not filter would show it. Olga is not
    // among the members: her name can come only from Telegram's answer about the next owner.
    openQuestion(person(4, 'GIF', 'userTypeBot'), person(5, 'Bo'))();
    await screen.findByText('Olga');
    expect(screen.getByRole('dialog').textContent).toContain('do not return within 7 days, Olga will become');
    await press('Appoint Another Owner');
    expect(screen.getByRole('button', { name: 'Bo' })).toBeDefined();
    expect(screen.queryByRole('button', { name: 'GIF' })).toBeNull();
  });

  it('tells how long Telegram still keeps the group with its owner', async () => {
    const open = openQuestion(person(5, 'Bo'));
    // 82,000 seconds are about 22.8 hours. That is below the two-day threshold, so it is told in
    // hours and rounded up to 23.
    const tooFresh = { _: 'canTransferOwnershipResultSessionTooFresh', retry_after: 82_000 } as const;
    bridge.answerTelegram('canTransferOwnership', tooFresh);
    open();
    await userEvent.click(await screen.findByRole('button', { name: 'Appoint Another Owner' }));
    await screen.findByText(/hand over a group in 23 hours/);
    await press('Bo');
    // Even with a new owner selected, the button stays disabled while Telegram would refuse the
    // transfer.
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Transfer & Leave' }).disabled).toBe(true);
  });

  it.each<[string, Td.chat]>([
    ['nobody else is there', club],
    ['the group is basic', { ...club, type: { _: 'chatTypeBasicGroup', basic_group_id: 1 } }],
  ])('offers no transfer when %s', async (_, chat) => {
    // Without arguments, the member list holds just the current user. The supergroup case
    // therefore has nobody to appoint.
    const open = openQuestion();
    bridge.answerTelegram('getChatOwnerAfterLeaving', { error: 'USER_NOT_FOUND' });
    open(chat);
    const question = await screen.findByRole('dialog');
    // The dialog appears before the answer about the next owner has been handled, so its text is
    // read repeatedly until the sentence is there.
    await expect
      .poll(() => question.textContent)
      .toContain('You will leave Club. As the group owner, the group will remain');
    expect(screen.queryByText('Appoint Another Owner')).toBeNull();
  });
});

describe('the sharing switch', () => {
  const chatWith = (id: number, has_protected_content = false) => ({
    id,
    type: { _: 'chatTypePrivate', user_id: id } as const,
    has_protected_content,
  });

  it('asks for Premium to protect, but not to stop protecting', () => {
    bridge.answerTelegram('toggleChatHasProtectedContent', {});
    const { result } = renderHook(() => useDisableSharing(chatWith(5)));
    // Without Premium, this toggle opens the prompt. The single call expected further down shows
    // that it sent no request.
    act(() => result.current.onToggle());
    expect(usePremiumPromptStore.getState().activeFeature).toBe('disableSharing');

    // Protection is switched on by an update, as if from elsewhere, which lets a user without
    // Premium reach the state from which it can be removed.
    bridge.emitUpdate({ _: 'updateChatHasProtectedContent', chat_id: 5, has_protected_content: true });
    act(() => result.current.onToggle());
    expect(bridge.telegramCalls('toggleChatHasProtectedContent')).toEqual([
      { chat_id: 5, has_protected_content: false },
    ]);
  });

  it('takes a refused switch back, but only in its own chat', async () => {
    useUserStore.setState({ user: { is_premium: true } as Td.user });
    // The chat is passed as props, so that rerender can put another chat into the same hook and
    // its existing state.
    const { result, rerender } = renderHook(useDisableSharing, { initialProps: chatWith(5) });
    act(() => result.current.onToggle());
    // The label changes at once, before any answer, and goes back when the request fails.
    expect(result.current.label).toBe('Enable Sharing');
    await waitFor(() => expect(result.current.label).toBe('Disable Sharing'));

    // Holds the answer back until the hook shows chat 6, which makes the refusal for chat 5 arrive
    // late.
    const answer = deferred<{ error: string }>();
    bridge.answerTelegram('toggleChatHasProtectedContent', () => answer.promise);
    act(() => result.current.onToggle());
    rerender(chatWith(6, true));
    await act(async () => answer.resolve({ error: 'FORBIDDEN' }));
    // Chat 6 is protected. If the late refusal were applied to it, the label would read "Disable
    // Sharing".
    expect(result.current.label).toBe('Enable Sharing');
  });

  it('is not offered with oneself or a bot', async () => {
    useUserStore.setState({ user_id: '1' });
    bridge.answer('td:getUsers', ({ userIds }) =>
      userIds[0] === '9' ? [{ rawJson: '{"type":{"_":"userTypeBot"}}' }] : [],
    );
    // The wrapper around chatWith keeps map's index from being taken as has_protected_content.
    // Calling a hook in map works here because the list has a fixed length and order. Id 1 is the
    // user, 5 is an unknown partner treated as a person, and 9 is a bot.
    const { result } = renderHook(() =>
      [1, 5, 9]
        .map((id) => chatWith(id))
        .map(useDisableSharing)
        .map(({ visible }) => visible),
    );
    await waitFor(() => expect(result.current).toEqual([false, true, false]));
  });
});
