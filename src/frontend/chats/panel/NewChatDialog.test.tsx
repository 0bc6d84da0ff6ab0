/*
 * Walks through the creation dialog once for each kind of chat and checks that the user's default
 * auto-delete time is sent with the creation request. Telegram is replaced by scripted answers,
 * and the calls it received are read back at the end.
 */
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderInPage, scriptBridge } from '../../foundation/testing';
import { press } from '../../workspace-kit/testing';
import { NewChatDialog } from './NewChatDialog';

const bridge = scriptBridge();

it.each([
  ['group', 'createNewBasicGroupChat'],
  ['channel', 'createNewSupergroupChat'],
] as const)(
  'gives a new %s the auto-delete time that the user has chosen for new chats',
  async (kind, method) => {
    // With no contacts to choose from, the member step can be passed without a selection.
    bridge.answerTelegram('getContacts', { user_ids: [] });
    bridge.answerTelegram('getDefaultMessageAutoDeleteTime', { time: 604_800 });
    // Both creation methods are answered in both runs; `method` selects the one whose calls are
    // checked.
    bridge.answerTelegram('createNewBasicGroupChat', { chat_id: -7 });
    bridge.answerTelegram('createNewSupergroupChat', { id: -7 });
    const onClose = vi.fn();
    renderInPage(<NewChatDialog onCreated={() => {}} kind={kind} onClose={onClose} />);
    fireEvent.change(await screen.findByLabelText('Name'), { target: { value: 'Bees' } });
    await press('Next');
    await press(/^Create\b/);
    // Closing is the sign that the creation has finished, so the calls are read only after it.
    await waitFor(() => expect(onClose).toHaveBeenCalled());
    // Fields not listed here are ignored, but the length of the array counts: exactly one creation
    // call must have been made.
    expect(bridge.telegramCalls(method)).toMatchObject([
      { title: 'Bees', message_auto_delete_time: 604_800 },
    ]);
  },
);
