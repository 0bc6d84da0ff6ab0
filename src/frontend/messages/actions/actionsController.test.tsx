/*
 * Runs the controller against a scripted bridge, without rendering any component, and checks its
 * state and the requests it sends. Each test starts with the same three selected messages from two
 * chats, picked in an order that differs from their dates. Several tests start an action without
 * awaiting it, change the state meanwhile, and then check that the late result doesn't disturb
 * what came after.
 */
import type * as Td from 'tdlib-types';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { useMainChatStore } from '../../foundation/stores';
import { deferred, scriptBridge } from '../../foundation/testing';
import { ActionsController } from './actionsController';

const bridge = scriptBridge();
const OLD_GROUP = -5;
const SUPERGROUP = -1005;

/**
 * The text is derived from the date, so a joined text shows the order in which messages were put
 * together.
 */
const message = (chat_id: number, id: number, date: number) =>
  ({ chat_id, id, date, content: { _: 'messageText', text: { text: `at ${date}` } } }) as Td.message;

// The history of an upgraded group, in which two messages have the same id.
const older = message(OLD_GROUP, 1, 10);
/**
 * Shares id 1 with `older` but not its chat, so code that compares bare ids would mix the two up.
 */
const twin = message(SUPERGROUP, 1, 20);
const newest = message(SUPERGROUP, 2, 30);

let controller: ActionsController;
/**
 * Read afresh on each call, since the store replaces its state object on every change.
 */
const state = () => controller.state.getState();
const deleted = (chat_id: number, id: number): Td.updateDeleteMessages => ({
  _: 'updateDeleteMessages',
  chat_id,
  message_ids: [id],
  is_permanent: true,
  from_cache: false,
});

// Selection order is 30, 10, 20 by date: neither ascending nor descending, so sorting by date and
// keeping the order of selection give different results.
beforeEach(() => {
  controller = new ActionsController();
  for (const one of [newest, older, twin]) controller.toggle([one]);
});

describe('the selection', () => {
  it('tells messages apart by chat and id, and loses only what is really deleted', () => {
    expect(state().selected).toHaveLength(3);
    // Neither permanent nor from the server: this only drops a message from a cache, so `newest`
    // must stay selected.
    controller.follow({ ...deleted(SUPERGROUP, 2), is_permanent: false, from_cache: true });
    // Takes `older` away but leaves `twin`, which has the same id in the other chat.
    controller.follow(deleted(OLD_GROUP, 1));
    expect(state().selected).toEqual([newest, twin]);
  });

  it('is copied oldest first, unless it is protected', async () => {
    const writeText = vi.fn(async () => {});
    Object.defineProperty(navigator, 'clipboard', { value: { writeText }, configurable: true });
    // Two of the three messages may not be saved, and that is enough to refuse the whole copy.
    bridge.answerTelegram('getMessageProperties', ({ chat_id }) => ({ can_be_saved: chat_id === OLD_GROUP }));
    await controller.copySelection();
    expect(state().notice).toBe('Sharing is disabled for some of the selected messages');
    expect(writeText).not.toHaveBeenCalled();

    bridge.answerTelegram('getMessageProperties', { can_be_saved: true });
    await controller.copySelection();
    // The selection order 30, 10, 20 comes out as 10, 20, 30.
    expect(writeText).toHaveBeenCalledWith('at 10\n\nat 20\n\nat 30');
    expect(state().selected).toEqual([]);
  });
});

describe('deleting', () => {
  beforeEach(() => {
    // Gives each chat a different right, so one deletion has to be split into a request that
    // revokes and one that doesn't.
    bridge.answerTelegram('getMessageProperties', ({ chat_id }) => ({
      can_be_deleted_for_all_users: chat_id === SUPERGROUP,
      can_be_deleted_only_for_self: chat_id === OLD_GROUP,
    }));
  });

  it('asks each chat once, and for everybody only where that is allowed', async () => {
    bridge.answerTelegram('deleteMessages', { _: 'ok' });
    await controller.askToDelete();
    await controller.confirmDeletion();
    // Ids keep the order of selection within a chat: 2 before 1 in the supergroup.
    expect(bridge.telegramCalls('deleteMessages')).toEqual([
      { chat_id: SUPERGROUP, message_ids: [2, 1], revoke: true },
      { chat_id: OLD_GROUP, message_ids: [1], revoke: false },
    ]);
    expect(state()).toMatchObject({ selected: [], notice: null });
  });

  it('keeps the selection and says so when Telegram refuses', async () => {
    bridge.answerTelegram('deleteMessages', { error: 'MESSAGE_DELETE_FORBIDDEN' });
    await controller.askToDelete();
    await controller.confirmDeletion();
    // The dialog closes on failure too; the notice carries the message, and the selection remains
    // for another try.
    expect(state()).toMatchObject({ dialog: null, notice: 'Failed to delete the selected messages' });
    expect(state().selected).toHaveLength(3);
  });

  // The first row ends before any deletion is requested, because nothing can be deleted. The
  // second gets as far as the request, which then fails, hence the other wording.
  it.each([
    [{ can_be_deleted_for_all_users: false }, "This message can't be deleted"],
    [{ can_be_deleted_for_all_users: true }, "Couldn't delete the message"],
  ])('says so when one message with %j is not deleted', async (properties, notice) => {
    bridge.answerTelegram('getMessageProperties', properties);
    bridge.answerTelegram('deleteMessages', { error: 'MESSAGE_DELETE_FORBIDDEN' });
    await controller.delete([newest]);
    expect(state()).toMatchObject({ notice, dialog: null });
  });

  // Holds the first deletion open with a deferred answer, while its dialog is closed and a second
  // question is asked. When the answer arrives, it must neither close the new dialog nor clear
  // messages 8 and 9, which it was not about.
  it('asks about the next messages while the last ones are still being deleted', async () => {
    const answer = deferred<Td.ok>();
    bridge.answerTelegram('deleteMessages', () => answer.promise);
    await controller.askToDelete();
    const first = controller.confirmDeletion();
    controller.closeDialog();
    controller.cancelSelection();
    for (const id of [8, 9]) controller.toggle([message(SUPERGROUP, id, id)]);
    await controller.askToDelete();
    expect(state()).toMatchObject({ dialog: { type: 'delete' }, isConfirming: false });
    answer.resolve({ _: 'ok' });
    await first;
    expect(state()).toMatchObject({ dialog: { type: 'delete' }, selected: [{ id: 8 }, { id: 9 }] });
  });

  it('asks nothing about a selection that has changed meanwhile', async () => {
    const asking = controller.askToDelete();
    // Toggling `twin` again deselects it while the rights are still being read, so the question
    // would cover three messages where two are selected.
    controller.toggle([twin]);
    await asking;
    expect(state().dialog).toBeNull();
  });

  it('no longer counts a message that goes while the question is open', async () => {
    await controller.askToDelete();
    // One of the three planned deletions goes, and the dialog stays open for the other two.
    controller.follow(deleted(OLD_GROUP, 1));
    expect(state().dialog).toMatchObject({
      deletions: [{ chat_id: SUPERGROUP }, { chat_id: SUPERGROUP }],
    });
  });
});

describe('forwarding', () => {
  const destinations = [{ chatId: 7 }, { chatId: 8 }];

  it('sends from each chat in turn, and names a destination that missed a part as failed', async () => {
    // Chat 7 gets both parts; chat 8 misses the part from the old group, so it counts as failed
    // although the second part reached it.
    bridge.answer('messaging:forward', ({ fromChatId }) => ({
      outcomes: [{ error: null }, { error: fromChatId === OLD_GROUP ? 'CHAT_WRITE_FORBIDDEN' : null }],
    }));
    bridge.answer('td:getChatSummaries', ({ chatIds }) => ({
      items: chatIds.map((chatId) => ({ chatId: String(chatId), title: `Chat ${chatId}` })),
    }));
    await controller.forward(state().selected, destinations);
    // The older chat's message goes first, although a supergroup message was selected first.
    expect(bridge.calls('messaging:forward')).toMatchObject([
      { fromChatId: OLD_GROUP, messageIds: [1] },
      { fromChatId: SUPERGROUP, messageIds: [1, 2] },
    ]);
    // The selection ends empty even though `older` missed chat 8: reaching one destination is
    // enough to count as arrived.
    expect(state()).toMatchObject({ selected: [], notice: 'Forwarded to 1 of 2 chats; 1 failed: Chat 8' });
  });

  it('keeps the selection when nothing went out', async () => {
    bridge.fail('messaging:forward', 'offline');
    await controller.forward(state().selected, destinations);
    expect(state().notice).toBe('Failed to forward message');
    expect(state().selected).toHaveLength(3);
  });

  it('sends no more than a hundred messages at once', async () => {
    bridge.answer('messaging:forward', { outcomes: [{ error: null }, { error: null }] });
    // These messages are not the selection, so forwarding them leaves the selected three alone.
    const many = Array.from({ length: 150 }, (_, index) => message(SUPERGROUP, index + 1, index));
    await controller.forward(many, destinations);
    expect(bridge.calls('messaging:forward').map(({ messageIds }) => messageIds.length)).toEqual([100, 50]);
  });

  it('tells how many messages have arrived, and keeps the others selected', async () => {
    const many = Array.from({ length: 250 }, (_, index) => message(SUPERGROUP, index + 1, index));
    controller.cancelSelection();
    controller.toggle(many);
    // The batches begin at ids 1, 101 and 201. The second one fails for the only destination, so
    // the third is not sent: two calls, 100 messages arrived, 150 still selected.
    bridge.answer('messaging:forward', ({ messageIds }) => ({
      outcomes: [{ error: messageIds[0] === 101 ? 'CHAT_WRITE_FORBIDDEN' : null }],
    }));
    await controller.forward(many, [{ chatId: 7 }]);
    expect(state().notice).toBe('Forwarded only 100 of 250 messages');
    expect(state().selected).toEqual(many.slice(100));
    expect(bridge.calls('messaging:forward')).toHaveLength(2);
  });

  it('asks for no destinations over the next chat', async () => {
    const asking = controller.askToForward();
    // Switching the chat before the rights have been read makes the pending question obsolete.
    useMainChatStore.getState().setMainSelectedChatId(7);
    await asking;
    expect(state().dialog).toBeNull();
  });

  it('offers no destinations for a protected message', async () => {
    bridge.answerTelegram('getMessageProperties', { can_be_forwarded: false });
    await controller.askToForward([twin]);
    expect(state()).toMatchObject({ dialog: null, notice: 'Sharing is disabled for this message' });
  });
});
