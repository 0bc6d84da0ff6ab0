/*
 * Checks sending, drafts, media, file access, notifications and bulk membership changes against a
 * simulated Telegram whose requests can be counted, held back or answered by the test itself. The
 * setup builds that world, launches the app on it, signs in and picks one private chat, whose id
 * the sending helper and most tests share. Since the tests use the same running app, requests left
 * by earlier ones stay in the record, so counts are compared with one taken just before.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { TdlibAnswer } from '../src/shared/telegram-gate';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// One signed-in program for all: everything here goes from its page through the main process to Telegram and back.

const patience = { interval: 20, timeout: 20_000 };
/** The program's limit for simultaneous membership changes. */
const CHANGES_AT_ONCE = 3;
const folder = mkdtempSync(join(tmpdir(), 'zulvo-telegram-'));

let outside: Outside;
let app: SandboxApp;
let friendId: number;

beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40], chats: 60 } });
  app = await launchApp({ profile: folder, world: outside });
  await app.signIn();
  const { contactIds, telegram } = outside.world;
  // The chat must be unmuted because a later test expects a notification from it. If no contact
  // qualifies, this yields NaN rather than an error here.
  friendId = Number(
    contactIds.find((id) => telegram.privateChatIds.includes(id) && !telegram.mutedChatIds.includes(id)),
  );
  // Signing in does not mean the chat is known yet, so this polls every 20 ms, for up to 20 s,
  // until its summary has a title.
  await vi.waitFor(async () => {
    const { items } = await app.invoke('td:getChatSummaries', { chatIds: [friendId] });
    expect(items[0]?.title).toBeTruthy();
  }, patience);
});
afterAll(async () => {
  // Optional calls let the cleanup reach the folder even when the setup failed before assigning
  // these. The app goes first, as it uses both the world and the folder.
  await app?.kill();
  await outside?.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * With clear_draft set, sending asks Telegram to drop the chat's draft, which is what the draft
 * test puts at risk.
 */
const text = (words: string) => ({
  _: 'inputMessageText',
  text: { _: 'formattedText', text: words, entities: [] },
  clear_draft: true,
});
/**
 * Reads friendId when called, so it works only after the setup has run.
 */
const sending = (requestId: string, input_message_content: object) => ({
  requestId,
  method: 'sendMessage' as const,
  params: { chat_id: friendId, input_message_content },
});
/**
 * The Answer type is merely asserted by the cast; nothing checks the reply's shape at run time.
 */
const ask = <Answer = TdlibAnswer>(method: string, params: Record<string, unknown>) =>
  app.invoke('tdlib-invoke', { method, params }) as Promise<Answer>;

it('two sends with one request id give one message', async () => {
  const before = app.telegram.requests('sendMessage').length;
  const request = sending('greeting', text('Hello there'));
  // Both calls start before either is awaited, so the repeat does not wait for the first to
  // finish.
  const [one, other] = await Promise.all([
    app.invoke('messaging:send', request),
    app.invoke('messaging:send', request),
  ]);
  expect(one).toMatchObject({ result: { _: 'message' }, draftCleanupError: null });
  expect(other).toEqual(one);
  expect(app.telegram.requests('sendMessage')).toHaveLength(before + 1);
});

it('a draft saved during a send survives it', async () => {
  const saveDraft = (words: string) =>
    ask('setChatDraftMessage', {
      chat_id: friendId,
      message_thread_id: 0,
      draft_message: { _: 'draftMessage', date: 1, input_message_text: text(words) },
    });
  await saveDraft('On my way');
  // Must come before the send: the held request keeps it unfinished while the draft changes.
  const release = app.telegram.hold('sendMessage');
  const before = app.telegram.requests('sendMessage').length;
  const sent = app.invoke('messaging:send', sending('on my way', text('On my way')));
  // Waits until the message has reached Telegram, so the next draft is certainly saved after the
  // request left and before its answer.
  await app.telegram.arrived('sendMessage', before + 1);
  await saveDraft('Shall I bring');
  release();
  expect(await sent).toMatchObject({ result: { _: 'message' }, draftCleanupError: null });
  expect(await ask('getChat', { chat_id: friendId })).toMatchObject({
    draft_message: { input_message_text: { text: { text: 'Shall I bring' } } },
  });
});

it('a chat’s photo downloads, shows in the page, and is exported once for each chosen file', async () => {
  const { chat_ids } = await ask<{ chat_ids: number[] }>('getChats', { chat_list: null, limit: 20 });
  const chats = await Promise.all(
    chat_ids.map((chat_id) => ask<{ photo?: { big: { id: number } } }>('getChat', { chat_id })),
  );
  const fileId = chats.find(({ photo }) => photo)!.photo!.big.id;
  await app.invoke('media:watch', { subscriptionId: 'photo', fileId, intent: 'photo' });
  // Several snapshots may come for one file, so the latest counts. Before the first one,
  // destructuring undefined throws, which waitFor treats as a reason to try again.
  const localPath = await vi.waitFor(() => {
    const { snapshot } = app.events('media:snapshot').findLast((event) => event.snapshot.fileId === fileId)!;
    expect(snapshot).toMatchObject({ fileId, complete: true });
    return snapshot.localPath!;
  }, patience);

  const address = await app.invoke('get-image-path', localPath);
  const width = await app.page.evaluate(async (source) => {
    const image = new Image();
    image.src = source;
    // decode() rejects when the picture cannot be loaded or read, so a bad address fails here and
    // not only at the width.
    await image.decode();
    return image.naturalWidth;
  }, address);
  expect(width).toBeGreaterThan(0);

  const destination = join(app.profile, 'photo.jpg');
  // The dialog's answer has to be set before the dialog is opened.
  app.dialogs.next({ path: destination });
  expect(await app.invoke('dialog:saveFile', { defaultFileName: 'photo.jpg' })).toBe(destination);
  expect(await app.invoke('media:export', { fileId, destination })).toBe(destination);
  expect(readFileSync(destination)).toEqual(readFileSync(localPath));
  // One choice in the save dialog covers one export: the same file and destination are refused the
  // second time.
  await expect(app.invoke('media:export', { fileId, destination })).rejects.toThrow(
    'DESTINATION_NOT_GRANTED',
  );
});

it('a file outside the allowed folders is refused before anything reaches Telegram', async () => {
  const path = join(app.profile, 'diary.txt');
  writeFileSync(path, 'Dear diary');
  const document = { _: 'inputMessageDocument', document: { _: 'inputFileLocal', path } };
  const request = sending('diary', document);
  const before = app.telegram.requests('sendMessage').length;
  expect(await app.invoke('messaging:send', request)).toMatchObject({
    result: { error: 'LOCAL_FILE_NOT_ALLOWED' },
  });
  // The same request through the general channel is refused too, though there the code is at the
  // top level and not inside a result.
  expect(await ask(request.method, request.params)).toMatchObject({ code: 'LOCAL_FILE_NOT_ALLOWED' });
  expect(app.telegram.requests('sendMessage')).toHaveLength(before);

  // Choosing the file in the open dialog is what makes the same path acceptable in the next send.
  app.dialogs.next({ path });
  await app.invoke('dialog:openFile');
  expect(await app.invoke('messaging:send', sending('picked diary', document))).toMatchObject({
    result: { _: 'message' },
  });
});

it('a message in an unmuted chat raises one notification, and a click on it opens that chat', async () => {
  const { notifications, telegram } = app;
  const { mutedChatIds, privateChatIds } = outside.world.telegram;
  const mutedId = mutedChatIds.find((id) => privateChatIds.includes(id) && id !== outside.world.userId)!;
  // In a private chat the chat's id is the other person's id, hence the same number twice. The
  // muted message goes first, so a notification wrongly raised for it would spoil the exact list
  // below.
  telegram.as(mutedId).send(mutedId, 'Psst');
  const { id: messageId } = telegram.as(friendId).send(friendId, 'Are you there?');
  await vi.waitFor(() => expect(notifications.shown).not.toEqual([]), patience);
  await app.invoke('notifications:consumePendingOpenChat'); // the page can open chats now
  expect(notifications.shown).toEqual([expect.objectContaining({ body: 'Are you there?' })]);

  notifications.click(0);
  await vi.waitFor(
    () => expect(app.events('notifications:openChat')).toEqual([{ chatId: friendId, messageId }]),
    patience,
  );
});

it('every membership change waits for as long as Telegram demands', async () => {
  const { chats, contactIds, people, telegram, userId } = outside.world;
  const groups = chats
    .filter(({ creatorId, kind }) => creatorId === userId && kind === 'supergroup')
    .slice(0, CHANGES_AT_ONCE);
  // Two contacts who are in none of the three groups and are not reluctant, so each of the 2 × 3 =
  // 6 additions can succeed.
  const newcomers = people
    .filter(({ id }) => contactIds.includes(id) && !telegram.reluctantIds.includes(id))
    .filter(({ id }) => groups.every(({ memberIds }) => !memberIds.includes(id)))
    .slice(0, 2);

  let open = 0;
  let refusals = 0;
  const stop = app.telegram.answer('addChatMember', ({ proceed }) => {
    // Only the first request sets the time: if it comes at 5,000 ms, everything before 6,000 is
    // refused and everything from then on goes through.
    open ||= Date.now() + 1_000;
    if (Date.now() >= open) return proceed();
    refusals += 1;
    return { _: 'error', code: 429, message: 'Too Many Requests: retry after 1' };
  });
  const answer = await app.invoke('td:bulkAddUsersToChats', {
    userIds: newcomers.map(({ id }) => id),
    chatIds: groups.map(({ id }) => id),
    delayMs: 0,
  });
  stop();
  expect(answer).toMatchObject({ total: 2 * CHANGES_AT_ONCE, succeeded: 2 * CHANGES_AT_ONCE, failed: 0 });
  // A change that started during the wait would be refused as well and push the count above 3,
  // even if all six succeeded in the end.
  expect(refusals).toBe(CHANGES_AT_ONCE); // only those in progress when Telegram first refused
});
