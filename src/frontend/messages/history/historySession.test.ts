/*
 * Tests a chat's history session against a simulated Telegram whose answers arrive only when the
 * test lets them. playTelegram holds the true list of messages, queues the steps of each request
 * and opens a session. The tests then jump, load, close or emit updates between those steps and
 * compare what the session shows with the true list. One test tries random orders of such events
 * from numbered seeds, and the others pin down single cases. Two tests call the reducer directly,
 * without a session.
 */
import type * as Td from 'tdlib-types';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { createRandom } from '../../../../sandbox/world/random';
import { whileUserStays } from '../../foundation/routes';
import { useMainChatStore } from '../../foundation/stores';
import { scriptBridge } from '../../foundation/testing';
import { HISTORY_PAGE_SIZE, historyCacheKey, takeHistoryEntry } from '../../telegram/data';
import { initialHistory, reduceHistory } from './historyReducer';
import { HistorySession } from './historySession';

/** Each has its own seed; `HISTORY_ORDERS` runs more of them. */
const ORDERS = Number(process.env.HISTORY_ORDERS ?? 200);
const CHAT = -7;
const BASIC_GROUP = -3;
const bridge = scriptBridge();
const reportMissing = vi.fn();
// Frame callbacks become microtasks, so that they have run by the time a turn ends.
vi.stubGlobal('requestAnimationFrame', queueMicrotask);
// The mock is shared by all sessions in this file, so calls counted in one test must not carry
// over into the next.
beforeEach(() => void reportMissing.mockClear());

const contentOf = (text: string) => ({ _: 'messageText', text: { text } }) as Td.messageText;
/**
 * The text defaults to the id, so an untouched message 400 reads "400 400" in lines, and an edit
 * shows up as a different text.
 */
const made = (id: number, text = `${id}`, chat_id = CHAT) =>
  ({ id, chat_id, content: contentOf(text) }) as Td.message;
const lines = (messages: readonly Td.message[]) =>
  messages.map(({ id, content }) => `${id} ${(content as Td.messageText).text.text}`);
/**
 * setImmediate fires after the pending microtasks, so promise chains that can go on without a new
 * answer have done so by then.
 */
const turn = () => new Promise((resolve) => setImmediate(resolve));

/** A simulated chat. The test decides when a request is read and when its result is delivered. */
function playTelegram(count: number, random = createRandom(0)) {
  // Newest first, with ids from count down to 1. The list is what Telegram really holds, whether
  // or not the session has been told.
  const server = {
    messages: Array.from({ length: count }, (_, index) => made(count - index)),
    /** The first request at a position returns only the message there. */
    hasPagesAtHand: true,
    failureRate: 0,
    /** Telegram does not know the chat's last message, and reports no new ones. */
    isOutOfSight: false,
  };
  const placesAskedFor = new Set<number>();
  const underWay: Array<() => void> = [];
  // Queues a request as two steps. The first reads the server and decides whether the request
  // fails; the second, queued only then, delivers the outcome. Updates can thus fall between the
  // two, and the delivered page may already be out of date.
  const answerLater = <Answer>(read: () => Answer) =>
    new Promise<Answer>((resolve, reject) => {
      underWay.push(() => {
        const answer = read();
        const fails = random.chance(server.failureRate);
        underWay.push(() => (fails ? reject(new Error('No network')) : resolve(answer)));
      });
    });
  bridge.answer('entity:historyPage', async ({ fromMessageId = 0, progressId }) => {
    const messages: Td.message[] = [];
    const page = () => ({
      messages: [...messages],
      cursor: messages.at(-1)?.id ?? fromMessageId,
      migratedFromChatId: null,
      fetchingFromMigrated: false,
      identityReady: true,
    });
    // Collects batches until the page is full, each one older than the last message held. An empty
    // batch means the start of the chat, and the page then stays short.
    while (messages.length < HISTORY_PAGE_SIZE) {
      const wanted = HISTORY_PAGE_SIZE - messages.length;
      const batch = await answerLater(() => {
        const from = page().cursor;
        const older = server.messages.filter(({ id }) => from === 0 || id < from);
        return older.slice(0, server.hasPagesAtHand ? wanted : random.between(1, wanted));
      });
      if (batch.length === 0) break;
      messages.push(...batch);
      // A batch that fills the page is not reported as progress, because the page itself follows
      // at once.
      if (progressId && batch.length < wanted)
        bridge.emit('entity:historyProgress', { progressId, page: page() });
    }
    return page();
  });
  bridge.answerTelegram('getChatHistory', ({ from_message_id = 0, offset = 0, limit = 0 }) =>
    answerLater(() => {
      if (from_message_id === 0) return { _: 'messages', messages: server.messages.slice(0, limit) };
      // Includes the message asked for. With a negative offset, slice then takes the messages
      // nearest to it: from 5 with offset -50 and limit 50 gives 54 down to 5 and nothing older,
      // while limit 100 adds up to 50 older ones.
      const newer = server.messages.filter(({ id }) => id >= from_message_id);
      const older = server.messages.filter(({ id }) => id < from_message_id);
      // The first request at a place may return a single message and the second the full answer,
      // which makes the session ask again as it must with Telegram.
      const isAtHand = server.hasPagesAtHand || placesAskedFor.has(from_message_id);
      placesAskedFor.add(from_message_id);
      const messages = isAtHand
        ? [...newer.slice(offset), ...older.slice(0, limit + offset)]
        : [newer.at(-1) ?? older[0]].filter((message) => message !== undefined);
      return { _: 'messages', messages };
    }),
  );
  // Runs one queued step, by default the oldest. Another index lets a later request overtake an
  // earlier one.
  const advance = async (index = 0) => {
    underWay.splice(index, 1)[0]?.();
    await turn();
  };
  // The first turn gives requests just made the time to queue their steps. Steps may queue further
  // ones, so the loop runs until none is left.
  const settle = async () => {
    await turn();
    while (underWay.length > 0) await advance();
  };
  const chat = () =>
    ({ id: CHAT, last_message: server.isOutOfSight ? undefined : server.messages[0] }) as Td.chat;
  // Opens a new session on the same server and queue, so requests of a closed session can still be
  // delivered. The history is read through a function, since each state replaces the one before.
  const reopen = (chatId = CHAT) => {
    const session = new HistorySession({ chatId, threadId: null }, chat, reportMissing);
    const history = () => session.view.getState().history;
    return { session, history, close: session.open() };
  };
  const tellLast = (last_message?: Td.message) =>
    bridge.emitUpdate({ _: 'updateChatLastMessage', chat_id: CHAT, last_message, positions: [] });
  return { server, underWay, advance, settle, reopen, tellLast, ...reopen() };
}

it('keeps the messages that the newest page only confirms, so that their rows are not drawn again', () => {
  const shown = { ...initialHistory(CHAT), messages: [made(2), made(1)] };
  const position = { cursor: 1, migratedFromChatId: null, fetchingFromMigrated: false, identityReady: true };
  // Message 1 is a new object with equal content, message 2 has changed. Only the former may be
  // replaced by the object already shown, which toBe checks by identity.
  const page = { ...position, messages: [made(2, 'edited'), made(1)] };
  const { messages } = reduceHistory(shown, {
    type: 'newest',
    page,
    keepsPlace: false,
    missed: [],
    hadGap: false,
  });
  expect(lines(messages)).toEqual(['2 edited', '1 1']);
  expect(messages[1]).toBe(shown.messages[1]);
});

it.each(Array.from({ length: ORDERS }, (_, seed) => seed))(
  'knows of every hole in what it shows, in any order of pages, jumps, updates, gaps and visits (seed %i)',
  async (seed) => {
    const random = createRandom(seed);
    // The same generator drives the server and the test, so a seed replays the whole order of
    // events.
    const { server, underWay, advance, settle, reopen, tellLast, ...first } = playTelegram(400, random);
    let { session, history, close } = first;
    let lastId = 400;
    // Mostly picks a message that is shown, because changes to those are the ones the history must
    // follow.
    const nearTheView = () =>
      random.pick(random.chance(0.7) && history().messages[0] ? history().messages : server.messages);
    const receive = () => {
      const message = made(++lastId);
      server.messages = [message, ...server.messages];
      // Out of sight, the message reaches the server's list but no update tells of it.
      if (!server.isOutOfSight) bridge.emitUpdate({ _: 'updateNewMessage', message });
    };
    const receiveMany = () => {
      // Up to 130 messages, more than two pages of 50, so that the newest page may not reach what
      // was shown before.
      for (let left = random.between(1, 130); left > 0; left--) receive();
    };
    // The last message is reported again, sometimes with a newer one before it. The session has to
    // find out from this what it was not told.
    const comeBack = () => {
      server.isOutOfSight = false;
      if (random.chance(0.5)) receive();
      tellLast(server.messages[0]);
    };
    const deeds = [
      () => void session.loadOlder(),
      () => void session.loadNewer(),
      () => void session.jumpTo(random.pick(server.messages)),
      () => void (random.chance(0.4) && session.goToLatest()),
      () => void (session.view.getState().error && session.retry()),
      () => session.followReader(random.chance(0.5)),
      receive,
      () => {
        const { id } = nearTheView();
        server.messages = server.messages.filter((message) => message.id !== id);
        bridge.emitUpdate({
          _: 'updateDeleteMessages',
          chat_id: CHAT,
          message_ids: [id],
          is_permanent: true,
        });
      },
      () => {
        const edited = made(nearTheView().id, `edit ${random.between(1, 1_000)}`);
        server.messages = server.messages.map((message) => (message.id === edited.id ? edited : message));
        bridge.emitUpdate({
          _: 'updateMessageContent',
          chat_id: CHAT,
          message_id: edited.id,
          new_content: edited.content,
        });
      },
      () => {
        if (random.chance(0.6)) return;
        close();
        if (random.chance(0.5)) receiveMany();
        // The outer variables are reassigned, so the later deeds and checks act on the new
        // session.
        ({ session, history, close } = reopen());
      },
      () => {
        if (server.isOutOfSight) return comeBack();
        server.isOutOfSight = true;
        tellLast();
        if (random.chance(0.5)) receiveMany();
      },
    ];
    for (let step = 0; step < 80; step++) {
      server.hasPagesAtHand = random.chance(0.5);
      server.failureRate = random.chance(0.2) ? 0.5 : 0;
      // Half of the time a random waiting step is run instead of a new deed, which mixes the order
      // of answers.
      if (underWay.length > 0 && random.chance(0.5)) await advance(random.between(0, underWay.length - 1));
      else random.pick(deeds)();

      const { messages, isJumped, gapAfter } = history();
      // Messages above the gap are left out, since some may be missing there. With gapAfter 400
      // and 403, 400, 399 shown, only 400 and 399 are compared.
      const sound = messages.filter(({ id }) => gapAfter === null || id <= gapAfter);
      const isAtEnd = !isJumped && gapAfter === null;
      // A history that claims to reach the newest end is compared from the server's first message,
      // so one it has missed makes the test fail. Otherwise the comparison starts where the shown
      // part does.
      const start = isAtEnd ? 0 : server.messages.findIndex(({ id }) => id === sound[0]?.id);
      expect(lines(sound).join()).toBe(lines(server.messages.slice(start, start + sound.length)).join());
    }

    // Whatever the state after that, scrolling to either end brings the whole chat.
    server.failureRate = 0;
    if (server.isOutOfSight) comeBack();
    await settle();
    // Loading newer messages has to end both a jump and a gap, so the loop goes on until neither
    // is left.
    for (
      let { isJumped, gapAfter } = history();
      isJumped || gapAfter !== null;
      { isJumped, gapAfter } = history()
    ) {
      void session.loadNewer();
      await settle();
    }
    while (history().hasMore) {
      void session.loadOlder();
      await settle();
    }
    expect(lines(history().messages)).toEqual(lines(server.messages));
    close();
  },
);

it('shows a reopened chat as it is now, and keeps the older messages that were loaded', async () => {
  const { server, settle, session, close, reopen } = playTelegram(400);
  await settle();
  // Together with the first page this makes three pages, 400 down to 251.
  for (const _page of [1, 2]) {
    void session.loadOlder();
    await settle();
  }
  close();
  for (const id of [400, 290]) {
    server.messages = server.messages.filter((message) => message.id !== id);
    bridge.emitUpdate({ _: 'updateDeleteMessages', chat_id: CHAT, message_ids: [id], is_permanent: true });
  }
  // No update announces 401, so only the newest page can bring it.
  server.messages = [made(401), ...server.messages];

  const again = reopen();
  // Checked before any answer is delivered, so it rests on the cached history alone.
  expect(again.history().messages.some(({ id }) => id === 400)).toBe(false);
  await settle();
  // The 150 cached messages less the two deleted, plus 401, make 149.
  expect(lines(again.history().messages)).toEqual(lines(server.messages.slice(0, 149)));
  void again.session.loadOlder();
  await settle();
  // The next 50 follow without a hole, which shows that the reopened chat kept its place for older
  // pages.
  expect(lines(again.history().messages)).toEqual(lines(server.messages.slice(0, 199)));
  again.close();
});

it('finds what came while Telegram did not know the last message of the chat', async () => {
  const { server, settle, tellLast, history, close } = playTelegram(400);
  await settle();
  tellLast();
  server.messages = [made(403), made(402), made(401), ...server.messages];
  // Only 403 is reported; 401 and 402 have to be fetched once the last message is known again.
  bridge.emitUpdate({ _: 'updateNewMessage', message: made(403) });
  tellLast(made(403));
  await settle();
  expect(lines(history().messages.slice(0, 4))).toEqual(['403 403', '402 402', '401 401', '400 400']);
  close();
});

it('repeats the request that failed', async () => {
  const { settle, session, history, close } = playTelegram(400);
  await settle();
  bridge.fail('entity:historyPage', 'No network');
  await session.loadOlder();
  expect(session.view.getState().error).toBe('No network');
  // Answers with the one message before the requested place. The shown messages end at 351, so 350
  // appears only if the retry asks from there again.
  bridge.answer('entity:historyPage', ({ fromMessageId = 0 }) => ({
    messages: [made(fromMessageId - 1)],
    cursor: fromMessageId - 1,
    migratedFromChatId: null,
    fetchingFromMigrated: false,
    identityReady: true,
  }));
  await session.retry();
  expect(
    history()
      .messages.map(({ id }) => id)
      .slice(-2),
  ).toEqual([351, 350]);
  expect(session.view.getState().error).toBeNull();
  close();
});

it('is loading again while the first page that failed is requested anew', async () => {
  const { server, settle, session, history, close } = playTelegram(400);
  const isLoading = () => session.view.getState().isLoading;
  // Set before the first step runs, because a request's failure is decided when it is read.
  server.failureRate = 1;
  await settle();
  expect([isLoading(), session.view.getState().error]).toEqual([false, 'No network']);
  server.failureRate = 0;
  void session.retry();
  // Read right after the call, before any answer can arrive.
  expect(isLoading()).toBe(true);
  await settle();
  expect([isLoading(), history().messages.length]).toEqual([false, HISTORY_PAGE_SIZE]);
  close();
});

it('repeats a failed way back to the newest messages by showing what has come since', async () => {
  const { server, settle, session, history, close } = playTelegram(400);
  await settle();
  void session.jumpTo(made(5));
  await settle();
  const receive = (message: Td.message) => {
    server.messages = [message, ...server.messages];
    bridge.emitUpdate({ _: 'updateNewMessage', message });
  };
  receive({ ...made(401), is_outgoing: true });
  void session.goToLatest();
  server.failureRate = 1;
  await settle();
  expect(session.view.getState().error).toBe('No network');
  server.failureRate = 0;
  // These 199 messages fill several pages, so the newest page alone would not reach back to 401.
  for (let id = 402; id <= 600; id++) receive(made(id));
  void session.retry();
  await settle();
  // The target is 402, the first message after the user's own 401, and not the newest one, 600.
  expect(session.view.getState()).toMatchObject({ error: null, target: { id: 402 } });
  expect(history().messages.some(({ id }) => id === 401)).toBe(true);
  void session.goToLatest();
  await settle();
  expect(history().messages[0]?.id).toBe(600);
  close();
});

describe('a jump', () => {
  it.each([
    ['fails', { error: 'No network' }, 'No network'],
    ['finds only other messages', { _: 'messages' as const, messages: [made(6), made(4)] }, null],
  ])('that %s leaves the chat following its newest end, and says so', async (_case, answer, error) => {
    const { settle, session, history, close } = playTelegram(400);
    await settle();
    bridge.answerTelegram('getChatHistory', answer);
    await session.jumpTo(made(5));
    // Message 401 can appear at the top only if the failed jump has not marked the history as
    // jumped.
    bridge.emitUpdate({ _: 'updateNewMessage', message: made(401) });
    expect(history().messages[0]?.id).toBe(401);
    expect(session.view.getState().error).toBe(error);
    // A missing message is reported only if Telegram did answer; a failed request shows up as an
    // error instead.
    expect(reportMissing).toHaveBeenCalledTimes(error ? 0 : 1);
    close();
  });

  it('to a message of another chat opens that chat there, but not over what the user does since', async () => {
    const { settle, session, history, close, reopen } = playTelegram(400);
    await settle();
    const elsewhere = made(5, 'elsewhere', -99);
    bridge.answer('entity:migratedHistory', null);
    const chatId = () => useMainChatStore.getState().mainSelectedChatId;

    const late = session.jumpTo(elsewhere);
    // Called while the jump is under way, this counts as something the user does since, so the
    // jump must no longer switch the chat.
    whileUserStays();
    await late;
    expect(chatId()).toBeNull();
    await session.jumpTo(elsewhere);
    expect(chatId()).toBe(-99);
    expect(history().isJumped).toBe(false);
    close();
    const other = reopen(-99);
    await settle();
    // The newly opened session of the other chat reads around message 5, so the place to show has
    // survived the change of chat.
    expect(bridge.telegramCalls('getChatHistory').at(-1)).toMatchObject({ chat_id: -99, from_message_id: 5 });
    other.close();
  });

  it('is not remembered as the chat’s newest end', async () => {
    const { settle, session, history, close } = playTelegram(400);
    await settle();
    void session.jumpTo(made(5));
    await settle();
    expect(history().isJumped).toBe(true);
    // The cached entry must still begin at 400. If the part around message 5 had been stored, a
    // reopened chat would take it for the newest messages.
    expect(takeHistoryEntry(historyCacheKey(CHAT))?.messages.messages[0]?.id).toBe(400);
    close();
  });
});

it('deletes by chat and id, and nothing that Telegram has only dropped from its cache', () => {
  const history = {
    ...initialHistory(CHAT),
    messages: [made(1), made(1, 'before the upgrade', BASIC_GROUP)],
  };
  const afterDeletion = (chat_id: number, from_cache: boolean) =>
    reduceHistory(history, {
      type: 'update',
      update: { _: 'updateDeleteMessages', chat_id, message_ids: [1], is_permanent: !from_cache, from_cache },
    });
  // toBe demands the very same history object, so an ignored update causes no change of state.
  expect(afterDeletion(CHAT, true)).toBe(history);
  // Both messages have id 1, so matching by id alone would also remove the one of the basic group.
  expect(lines(afterDeletion(CHAT, false).messages)).toEqual(['1 before the upgrade']);
});
