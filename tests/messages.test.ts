/*
 * Drives the message list of a running window: playing media, sending, menus, keys, scrolling and
 * what counts as read. One app and one world are shared, and after each test the faults seen so
 * far must be none. Messages come from the sandbox's Telegram in the name of the user's phone or
 * of a friend, and the checks look at the rows in the page and at the requests the app made. Where
 * timing matters, a test holds back an answer, acts, and then lets it go. The tests about reading
 * each take a private chat of their own, so that nothing read earlier gets in the way.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import type * as Td from 'tdlib-types';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { setUserHere } from '../sandbox/presence';
import type { Words } from '../sandbox/telegram/acts';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

const folder = mkdtempSync(join(tmpdir(), 'zulvo-messages-'));
let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

const list = () => app.page.getByRole('log', { name: 'Messages' });
const button = (row: Locator, name: string) => row.getByRole('button', { name, exact: true });

// The viewport gets a fixed size because many tests depend on what fits on one screen. The first
// tests need the showcase chat open, which is where `receive` writes.
beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40] } });
  app = await launchApp({ world: outside });
  await app.signIn();
  await app.page.setViewportSize({ width: 1200, height: 800 });
  await app.page.locator('[data-chat-id]').first().waitFor();
  faults = watchFaults(app);
  await openChat(outside.world.landmarks.showcase);
  await list().getByText('Seven it is.').waitFor();
});
afterEach(async () => expect(await faults()).toEqual([]));
afterAll(async () => {
  await app.kill();
  await outside.close();
  rmSync(folder, { recursive: true, force: true });
});

async function openChat(chatId: string): Promise<void> {
  // Changing the hash goes to the chat without loading the page again. The wait for the attribute
  // matters, since until then the list may still be that of the chat before.
  await app.page.evaluate((id) => {
    location.hash = `/?chatId=${id}`;
  }, chatId);
  await app.page.locator(`#chat-area[data-open-chat-id="${chatId}"]`).waitFor();
}

/** Writes into the open chat from the user's phone. */
async function receive(words: Words) {
  const message = app.telegram.as(outside.world.userId).send(outside.world.landmarks.showcase, words);
  // Found by its id, because several tests send the same kind of message and a search by text or
  // kind would find older ones too.
  const row = list().locator(`[data-message-id="${message.id}"]`);
  await row.waitFor();
  return { message, row };
}

/** In one step, since rows come and go while the list scrolls. */
const isInView = (text: string) =>
  list().evaluate((log, sought) => {
    const view = log.getBoundingClientRect();
    return [...log.querySelectorAll('[data-message-id]')].some((row) => {
      const { top, bottom } = row.getBoundingClientRect();
      return row.textContent.includes(sought) && top < view.bottom && bottom > view.top;
    });
  }, text);

/**
 * The highest id that was reported as viewed in the chat, leaving out reports whose source is
 * messageSourceOther. Without a report the result is -Infinity, so a check with "less than" also
 * passes when nothing was read.
 */
const lastReadIn = (chatId: string) =>
  Math.max(
    ...app.telegram
      .requests('viewMessages')
      .filter(
        ({ chat_id, source }) =>
          chat_id === Number(chatId) && (source as Td.MessageSource$Input | null)?._ !== 'messageSourceOther',
      )
      .flatMap(({ message_ids }) => message_ids as number[]),
  );

/** Writes one message after another until the list has gone on to the last. */
async function leadOn(friendId: string): Promise<void> {
  // Each round sends one more message, so polling itself moves the conversation on. The numbers
  // keep the texts apart: "Question 1" has been looked for before a "Question 10" exists.
  let count = 0;
  const isLastInView = async () => {
    count += 1;
    app.telegram.as(friendId).send(friendId, `Question ${count}`);
    await list().getByText(`Question ${count}`).waitFor();
    return isInView(`Question ${count}`);
  };
  await expect.poll(isLastInView, { interval: 1000 }).toBe(true);
}

/** Lets the user go to another program, and waits until this one knows. */
async function leave(): Promise<void> {
  await setUserHere(app.page, false);
  // Looks at the latest setOption, so that an earlier report of the same kind does not pass for
  // this one.
  const offline = { name: 'online', value: { value: false } };
  await expect.poll(() => app.telegram.requests('setOption').at(-1)).toMatchObject(offline);
}

/** What has been in view for a second counts as seen. */
async function awaitSight({ page }: SandboxApp): Promise<void> {
  // Measured by the page's own clock. If it shows 5000 now, the wait ends after 6000, however
  // slowly the test itself is running.
  const since = await page.evaluate(() => performance.now());
  await page.waitForFunction((start) => performance.now() - start > 1000, since);
}

/** The browser records the ranges that were played, so this also works when a busy machine checks late. */
const hasPlayed = (media: Locator) =>
  expect.poll(() => media.evaluate(({ played }: HTMLMediaElement) => played.length > 0)).toBe(true);
/**
 * Paused first, or playback would move on from 0 at once and the checks for a position would have
 * no firm start.
 */
const rewind = (media: Locator) =>
  media.evaluate((element: HTMLMediaElement) => {
    element.pause();
    element.currentTime = 0;
  });
/** In tenths of the duration. */
const position = (media: Locator) =>
  expect.poll(() =>
    media.evaluate(({ currentTime, duration, seeking }: HTMLMediaElement) =>
      seeking ? null : Math.round((currentTime / duration) * 10),
    ),
  );

it.each([
  ['audio', 'Seek'],
  ['voiceNote', 'Seek'],
  ['videoNote', 'Position'],
] as const)('plays and seeks: %s', async (kind, sliderName) => {
  const { row } = await receive({ kind });
  const media = row.locator('audio, video');
  // A song that is too large for an automatic download is fetched only now.
  await button(row, 'Play').click();
  // An audio element without controls is never visible, so waiting for it to be attached has to
  // do.
  await media.waitFor({ state: 'attached' });
  await hasPlayed(media);
  await rewind(media);

  const slider = row.getByRole('slider', { name: sliderName });
  // A click on the thumb moves nothing, so that has to be out of the way first.
  await expect
    .poll(() => slider.evaluate((input: HTMLInputElement) => input.ariaValueNow ?? input.value))
    .toBe('0');
  // Playwright clicks the middle of an element, so the slider goes to half of the duration, which
  // is 5 tenths.
  await slider.click();
  await position(media).toBe(5);
});

it('plays a video by itself, and seeks in it', async () => {
  const { row } = await receive({ kind: 'video' });
  const video = row.locator('video');
  await video.waitFor();
  await hasPlayed(video);
  await rewind(video);
  // Sets the time directly, since the controls of this video are the browser's own and cannot be
  // found as elements of the page.
  await video.evaluate((element: HTMLVideoElement) => {
    element.currentTime = element.duration / 2;
  });
  await position(video).toBe(5);
});

it('leaves the keys to the text beside which a video was pressed, and to whoever came to the video by key', async () => {
  const { keyboard, mouse } = app.page;
  const { row } = await receive({ kind: 'video' });
  const video = row.locator('video');
  await hasPlayed(video);
  const message = app.page.getByRole('textbox', { name: 'Write a message...' });
  await message.pressSequentially('Hello @Ama');
  await app.page.getByRole('option', { name: /^Amara/ }).waitFor();
  // Accepts the suggested name. A space follows it, which is why the text typed next has to end in
  // " and all" although no space was typed.
  await keyboard.press('Tab');
  await video.hover();
  const { x, y, width, height } = (await video.boundingBox())!;
  await mouse.click(x + width - 120, y + height - 48); // only the browser knows its button for the sound
  // Proves that the click hit the button for the sound, whose place was worked out from the lower
  // right corner. Only then do the keys typed next tell anything.
  await expect.poll(() => video.evaluate(({ muted }: HTMLVideoElement) => muted)).toBe(false);
  await keyboard.type('and all');
  await expect.poll(() => message.textContent()).toMatch(/ and all$/);

  await video.evaluate((element: HTMLVideoElement) => {
    element.loop = true; // at its end it would stop by itself
  });
  const isPaused = () => video.evaluate(({ paused }: HTMLVideoElement) => paused);
  // Turned round on purpose: if the video was playing, this is true, and after the click on the
  // picture `paused` has to be true as well.
  const wasPlaying = !(await isPaused());
  await mouse.click(x + 40, y + 40);
  await expect.poll(isPaused).toBe(wasPlaying);
  await keyboard.type(' of you');
  await expect.poll(() => message.textContent()).toMatch(/ and all of you$/);
  // The text typed just now contains spaces, and a space would start or stop a video that had
  // taken the keys.
  expect(await isPaused()).toBe(wasPlaying);

  // A key comes before the focus, so that the browser takes the video as reached by keyboard and
  // not by pointer. From here the keys belong to the video.
  await keyboard.press('Shift+Tab');
  await video.focus();
  // Each press has to turn the state round once. Enter twice shows that it both starts and stops,
  // and Space has to do the same.
  for (const key of ['Enter', 'Enter', 'Space']) {
    const wasPaused = await isPaused();
    await keyboard.press(key);
    await expect.poll(isPaused).toBe(!wasPaused);
  }
  // The tests after this one use the same field, so no text may stay behind.
  await message.fill('');
});

it('votes in a poll by key', async () => {
  const pane = app.page.getByRole('region', { name: 'Conversation' });
  await button(pane, 'More options').last().click();
  await app.page.getByRole('menuitem', { name: 'Create poll' }).click();
  const dialog = app.page.getByRole('dialog');
  // The question is the first field and the answers follow: place 0 is "Lunch?", 1 is "Soup", 2 is
  // "Salad".
  for (const [place, text] of ['Lunch?', 'Soup', 'Salad'].entries()) {
    await dialog.getByRole('textbox').nth(place).fill(text);
  }
  await button(dialog, 'Create').click();

  // The arrow key moves from "Soup" to "Salad" and Enter casts the vote. Answers count from 0, so
  // the request has to name option 1.
  await list().getByRole('radio', { name: 'Soup' }).focus();
  await app.page.keyboard.press('ArrowDown');
  await app.page.keyboard.press('Enter');
  const result = list().getByRole('listitem', { name: 'Salad: 100%, 1 vote' });
  await result.getByRole('img', { name: 'Your vote' }).waitFor();
  expect(app.telegram.requests('setPollAnswer')).toMatchObject([{ option_ids: [1] }]);
});

it('saves a file where the user wants it', async () => {
  const { message, row } = await receive({ kind: 'document' });
  // The check of the kind is there for the types; another kind would give 0. The last line of the
  // test makes sure that an empty file never matches an empty size.
  const size = message.content._ === 'messageDocument' ? message.content.document.document.size : 0;
  const path = join(folder, 'saved');
  app.dialogs.next({ path });
  await row.getByRole('button', { name: /^(DOWNLOAD|SAVE AS)$/ }).click();
  // Reading fails as long as there is no file. The poll takes that as one more miss and tries
  // again.
  await expect.poll(() => readFileSync(path).length).toBe(size);
  expect(size).toBeGreaterThan(0);
});

it('sends a failed message again, once however often it is asked', async () => {
  const delivered: unknown[] = [];
  // Collects what really gets delivered, apart from what was requested. The failed first attempt
  // should leave nothing here.
  app.telegram.onSent(({ content }) => delivered.push(content));
  app.telegram.sending.fail({ code: 500, message: 'Internal Server Error' });
  await app.page.locator('.ProseMirror').fill('Second time lucky');
  await app.page.keyboard.press('Enter');

  const row = list().locator('[data-message-id]', { hasText: 'Second time lucky' });
  // Holding the answer keeps the first attempt under way, so that the second click of the double
  // click falls on a message that is already being sent again.
  const release = app.telegram.hold('resendMessages');
  await button(row, 'Failed to send. Retry').dblclick();
  await button(row, 'Retrying…').waitFor();
  release();

  await expect.poll(() => delivered).toMatchObject([{ text: { text: 'Second time lucky' } }]);
  await button(row, 'Retrying…').waitFor({ state: 'detached' });
  // The sent message has to take the place of the failed one, not stand beside it.
  await expect.poll(() => row.count()).toBe(1);
  expect(app.telegram.requests('resendMessages')).toHaveLength(1);
});

/** The ends of a text, and that of its message's time. */
const endsOf = (row: Locator, text: string) =>
  row.evaluate((element, wanted) => {
    // Walks through the bare text nodes until one equals the text, so the text must be the whole
    // content of one node. The range then measures the words themselves, not the bubble around
    // them.
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    while (texts.nextNode()?.textContent !== wanted);
    const words = document.createRange();
    words.selectNode(texts.currentNode);
    const { left, right } = words.getBoundingClientRect();
    return { left, right, time: element.querySelector('time')!.getBoundingClientRect().right };
  }, text);

it.each(['On my way', 'אני בדרך'])('moves neither "%s" nor its time when it is sent', async (text) => {
  const { userId, landmarks, chats } = outside.world;
  // Anyone in the group but the user, whose message then stands on the other side and has no
  // sending mark of its own.
  const friendId = chats.find(({ id }) => id === landmarks.showcase)!.memberIds.find((id) => id !== userId)!;
  const answer = app.telegram.as(friendId).send(landmarks.showcase, 'Who has the key?');
  // Keeps the message in its pending state long enough to measure it. The measurement after the
  // release has to be equal in all three numbers.
  const release = app.telegram.sending.hold();
  await app.page.locator('.ProseMirror').fill(text);
  await app.page.keyboard.press('Enter');
  const row = list().locator('[data-message-id]', { hasText: text });
  const clock = row.getByRole('img', { name: 'Sending' });
  await clock.waitFor();
  const pending = await endsOf(row, text);
  release();
  await clock.waitFor({ state: 'detached' });
  expect(await endsOf(row, text)).toEqual(pending);
  const above = await endsOf(list().locator(`[data-message-id="${answer.id}"]`), 'Who has the key?');
  // Compared with a message that never was pending: the times of both have to end on the same
  // vertical line.
  expect(pending.time).toBe(above.time);
});

it('shows what was written while Telegram had lost sight of the chat', async () => {
  const { userId, landmarks } = outside.world;
  // The message is written between the loss and the return, so the app has to fetch it by itself
  // once it finds the chat again.
  const findAgain = app.telegram.loseSightOf(landmarks.showcase);
  app.telegram.as(userId).send(landmarks.showcase, 'Written meanwhile');
  findAgain();
  await list().getByText('Written meanwhile').waitFor();
});

it("opens a message's menu by keyboard", async () => {
  const { row } = await receive('Answer me');
  // The list follows new messages only once the pointer has rested.
  await expect
    .poll(() =>
      row.evaluate(
        (element) =>
          element.getBoundingClientRect().bottom <=
          element.closest('[role="log"]')!.getBoundingClientRect().bottom + 1,
      ),
    )
    .toBe(true);
  await list().focus();
  // From the list itself, the first step upwards has to lead to the newest message, here the one
  // just received.
  await app.page.keyboard.press('ArrowUp');
  await expect.poll(() => row.evaluate((element) => element === document.activeElement)).toBe(true);
  await app.page.keyboard.press('ContextMenu');
  await app.page.getByRole('menuitem', { name: 'Reply' }).waitFor();
  await app.page.keyboard.press('Escape');
});

it('goes on with the text that is being written while the menu of a message opens late', async () => {
  const { page, telegram } = app;
  const field = page.locator('.ProseMirror');
  const { row } = await receive('See you there');
  await field.click();
  await page.keyboard.type('Dear');
  // On a busy machine the menu may be closed again by the next letter before anybody looks.
  const menuHasOpened = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        // Watches from before the right click and notes the first menu it sees, even one that is
        // gone a moment later. It then stops watching, so it settles just once.
        new MutationObserver((_, observer) => {
          if (!document.querySelector('[role=menu]')) return;
          observer.disconnect();
          resolve();
        }).observe(document.body, { childList: true, subtree: true });
      }),
  );
  // With the properties held back, the menu cannot be complete at first. Letters are typed both
  // before and after the release, and none may be lost to the menu.
  const release = telegram.hold('getMessageProperties');
  await row.getByText('See you there').click({ button: 'right' });
  await page.keyboard.type(' all');
  await menuHasOpened;
  release();
  await page.keyboard.type(' of you');
  await expect.poll(() => field.textContent()).toBe('Dear all of you');
  // The typing has to close the menu, or the keys after it would be shared between the two.
  await page.getByRole('menu').waitFor({ state: 'detached' });
  await field.fill('');
});

it('follows the newest messages again after a jump to an old one and the way back', async () => {
  const { userId, landmarks } = outside.world;
  const chat = landmarks.largeGroup;
  const phone = app.telegram.as(userId);
  // The 120 lines put enough between this message and the reply to it that a click on the
  // quotation has to jump far back.
  const old = phone.send(chat, 'Long ago');
  for (let line = 1; line <= 120; line++) phone.send(chat, `Line ${line}`);
  const last = phone.send(chat, 'As I said', { replyTo: old.id });
  await openChat(chat);
  await list().locator('[data-message-id]', { hasText: 'As I said' }).getByText('Long ago').click();
  await list().getByText('Line 1', { exact: true }).waitFor();

  // Telegram says only after the last scroll that nothing follows.
  let sayEnd = () => {};
  // A gate: the answer to one request waits here until the test calls sayEnd.
  const end = new Promise<void>((resolve) => {
    sayEnd = resolve;
  });
  let isAsked = false;
  app.telegram.answer('getChatHistory', async ({ request, proceed }) => {
    // Holds back just the request that starts at the last message, which is the one to tell that
    // nothing newer exists. Others pass, so the list can load its way down.
    if (request.from_message_id === last.id) {
      isAsked = true;
      await end;
    }
    return proceed();
  });
  await expect
    .poll(async () => {
      // Measures before it scrolls, in one step. With a height of 5000, a view of 700 and a scroll
      // position of 4300 the distance is 0: the last scroll had reached the end and nothing was
      // added below since.
      const distance = await list().evaluate((scroller) => {
        const before = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
        scroller.scrollTo(0, scroller.scrollHeight);
        return before;
      });
      // Both are needed: the list can be at its bottom before the last part was asked for, and the
      // request alone does not mean that the scrolling is over.
      return isAsked && distance < 1;
    })
    .toBe(true);
  sayEnd();
  await app.page.getByRole('button', { name: 'Scroll to bottom' }).waitFor({ state: 'detached' });

  phone.send(chat, 'Just now');
  const row = list().getByText('Just now');
  await row.waitFor();
  // Zero or less means that the lower edge of the row is not below that of the list, so the new
  // message is wholly scrolled up into view.
  const distanceBelowView = () =>
    row.evaluate(
      (element) =>
        element.getBoundingClientRect().bottom -
        element.closest('[role="log"]')!.getBoundingClientRect().bottom,
    );
  await expect.poll(distanceBelowView).toBeLessThanOrEqual(0);
});

it('leaves unread what the user has not seen: while they are away, and below the first screen of what came meanwhile', async () => {
  const { page } = app;
  // The tests about reading use the private chats 1 to 5, each a different one. A shared chat
  // would bring in ids that an earlier test had already reported.
  const friendId = outside.world.telegram.privateChatIds[1]!;
  const friend = app.telegram.as(friendId);
  const lastRead = () => lastReadIn(friendId);
  await openChat(friendId);
  const first = friend.send(friendId, 'Are you in?');
  await expect.poll(lastRead).toBe(first.id);

  await leave();
  // Counted before the message is sent, so that exactly one more notification can be expected from
  // it.
  const shown = app.notifications.shown.length;
  const second = friend.send(friendId, 'I am at your door');
  await list().getByText('I am at your door').waitFor();
  await expect.poll(() => app.notifications.shown.length).toBe(shown + 1);
  // The message is in the list and has been announced, yet with the user away it must not have
  // been reported as seen.
  expect(lastRead()).toBe(first.id);
  await setUserHere(page, true);
  await expect.poll(lastRead).toBe(second.id);
  await awaitSight(app);

  // While a message is selected the list does not run after new ones, so the 60 lines gather below
  // and the button appears. Escape ends the selection.
  await list().getByText('I am at your door').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Select', exact: true }).click();
  const lines = Array.from({ length: 60 }, (_, index) => friend.send(friendId, `Line ${index + 1}`));
  await page.getByRole('button', { name: 'Scroll to bottom' }).waitFor();
  await page.keyboard.press('Escape');
  await expect.poll(() => isInView('Line 20')).toBe(true);
  expect([lastRead() < lines[40]!.id, await isInView('Line 60')]).toEqual([true, false]);

  await page.getByRole('button', { name: 'Scroll to bottom' }).click();
  await expect.poll(lastRead).toBe(lines.at(-1)!.id);
});

it('keeps in view what came first while the user was at another program, and goes on after the return', async () => {
  const friendId = outside.world.telegram.privateChatIds[3]!;
  const friend = app.telegram.as(friendId);
  await openChat(friendId);
  await leave();
  const first = friend.send(friendId, 'The hall is flooded');
  await list().getByText('The hall is flooded').waitFor();
  // The first message stays in view for more than a second before the rest arrive. That alone must
  // not make it count as seen, nor let the list move past it.
  await awaitSight(app);
  const lines = Array.from({ length: 25 }, (_, index) => friend.send(friendId, `Line ${index + 1}`));
  await app.page.getByRole('button', { name: 'Scroll to bottom' }).waitFor();
  expect(await isInView('The hall is flooded')).toBe(true);

  await setUserHere(app.page, true);
  // The first message counts as read after the return, perhaps with some lines below it, but not
  // the last of the 25. The exact end depends on what fits on the screen.
  await expect.poll(() => lastReadIn(friendId)).toBeGreaterThanOrEqual(first.id);
  expect(lastReadIn(friendId)).toBeLessThan(lines.at(-1)!.id);
  await leadOn(friendId);
});

it('leaves unread and in view what came behind a picture', async () => {
  const { page } = app;
  const friendId = outside.world.telegram.privateChatIds[5]!;
  const friend = app.telegram.as(friendId);
  await openChat(friendId);
  const picture = friend.send(friendId, { kind: 'photo' });
  await expect.poll(() => lastReadIn(friendId)).toBe(picture.id);
  await button(list().locator(`[data-message-id="${picture.id}"]`), 'View photo').click();
  const viewer = page.getByRole('dialog');
  await viewer.waitFor();

  // From here on the viewer covers the list, so nothing that arrives may count as seen until it is
  // closed.
  const first = friend.send(friendId, 'The hall is dry again');
  await page.locator(`[data-message-id="${first.id}"]`).waitFor();
  await awaitSight(app);
  const lines = Array.from({ length: 40 }, (_, index) => friend.send(friendId, `Line ${index + 1}`));
  // Searched for by attribute and not by role, as an open dialog may hide what is behind it from
  // searches by role.
  await page.locator('[aria-label="Scroll to bottom"]').waitFor();
  expect(lastReadIn(friendId)).toBe(picture.id);
  await page.keyboard.press('Escape');
  await viewer.waitFor({ state: 'detached' });
  expect(await isInView('The hall is dry again')).toBe(true);
  await expect.poll(() => lastReadIn(friendId)).toBeGreaterThanOrEqual(first.id);
  expect(lastReadIn(friendId)).toBeLessThan(lines.at(-1)!.id);
});

it('leaves unread what others wrote while an own message was on its way', async () => {
  const friendId = outside.world.telegram.privateChatIds[4]!;
  const friend = app.telegram.as(friendId);
  await openChat(friendId);
  const release = app.telegram.sending.hold();
  await app.page.locator('.ProseMirror').fill('Where do we meet?');
  await app.page.keyboard.press('Enter');
  const row = list().locator('[data-message-id]', { hasText: 'Where do we meet?' });
  const clock = row.getByRole('img', { name: 'Sending' });
  await clock.waitFor();
  const lines = Array.from({ length: 40 }, (_, index) => friend.send(friendId, `Line ${index + 1}`));
  await app.page.getByRole('button', { name: 'Scroll to bottom' }).waitFor();
  // Brings the own message back into view before it is sent, since the 40 lines arrived below it
  // and the button shows that the list is not at its end.
  await row.scrollIntoViewIfNeeded();
  release();
  await clock.waitFor({ state: 'detached' });
  await awaitSight(app);
  expect(await isInView('Where do we meet?')).toBe(true);
  // Delivery must neither scroll the list down nor mark the lines below as read.
  expect(lastReadIn(friendId)).toBeLessThan(lines.at(-1)!.id);
  await app.page.getByRole('button', { name: 'Scroll to bottom' }).click();
  // At least, not exactly: the own message was delivered after the lines, so its id may be the
  // higher one.
  await expect.poll(() => lastReadIn(friendId)).toBeGreaterThanOrEqual(lines.at(-1)!.id);
});

it('shows an album from its beginning, and goes on with the next message', async () => {
  const friendId = outside.world.telegram.privateChatIds[2]!;
  const friend = app.telegram.as(friendId);
  for (let line = 1; line <= 40; line++) friend.send(friendId, `Line ${line}`);
  await openChat(friendId);
  await list().getByText('Line 40').waitFor();
  const pictures = Array.from({ length: 10 }, () =>
    friend.send(friendId, { kind: 'photo' }, { albumId: '7' }),
  );
  // The album is one row, found by the id of its last picture.
  const album = list().locator(`[data-message-id="${pictures.at(-1)!.id}"]`);
  // Zero means that the album starts at the upper edge of the list. Had the list simply gone to
  // its end, the top of a tall album would lie above that edge and the number would be negative.
  const distanceFromTop = () =>
    album.evaluate((row) =>
      Math.round(row.getBoundingClientRect().top - row.closest('[role="log"]')!.getBoundingClientRect().top),
    );
  await expect.poll(distanceFromTop).toBe(0);

  // Those that come at once still belong to the news.
  await leadOn(friendId);
});

it('draws none of the shown messages anew when older ones come in above', async () => {
  const { userId, landmarks } = outside.world;
  const phone = app.telegram.as(userId);
  const sent = Array.from({ length: 250 }, (_, index) =>
    phone.send(landmarks.largeGroup, `Message ${index}`),
  );
  await openChat(landmarks.largeGroup);
  await list().getByText('Message 249').waitFor();
  // The whole loop runs inside the page. Steps sent one by one from the test would leave frames
  // between them in which a row could be replaced unnoticed.
  const drawnAnew = await list().evaluate(async (scroller, firstId) => {
    const view = scroller.getBoundingClientRect();
    const rowsInView = () =>
      [...scroller.querySelectorAll<HTMLElement>('[data-row]')].filter((row) => {
        const { top, bottom } = row.getBoundingClientRect();
        return top < view.bottom && bottom > view.top;
      });
    const replaced: unknown[] = [];
    // Goes on upwards until the first of the 250 messages is in the list, so older ones have to be
    // loaded several times on the way or at least once.
    while (!scroller.querySelector(`[data-message-id="${firstId}"]`)) {
      const shown = rowsInView();
      scroller.scrollTop -= 60;
      // Between two frames, as a wheel scrolls: the list then hears of it before anything else.
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      // The elements were remembered before the scroll. One that has left the page while another
      // element carries the same data-row was drawn anew; a row that is gone altogether does not
      // count.
      for (const { isConnected, dataset } of shown)
        if (!isConnected && scroller.querySelector(`[data-row="${dataset.row}"]`)) replaced.push(dataset.row);
    }
    return replaced;
  }, sent[0]!.id);
  expect(drawnAnew).toEqual([]);
});

it('keeps a bubble as it is when the title of its sender loads late', async () => {
  const { userId, landmarks, chats } = outside.world;
  const { id: chatId, memberIds } = chats.find(({ id }) => id === landmarks.fewRightsGroup)!;
  // Someone other than the user, because the title is looked for beside a sender's name in a
  // message from another member.
  const founderId = memberIds.find((id) => id !== userId)!;
  const { id } = app.telegram.as(founderId).send(chatId, 'Please bring the ladder back on Sunday.');
  app.telegram.answer('getChatAdministrators', () => ({
    _: 'chatAdministrators',
    administrators: [
      { _: 'chatAdministrator', user_id: Number(founderId), custom_title: 'Founder', is_owner: true },
    ],
  }));
  // Answer and hold are both set before the page loads again, so the list is first drawn without
  // the title. The setting for bubbles is stored beforehand too, as it has to be there when the
  // page starts.
  const release = app.telegram.hold('getChatAdministrators');
  await app.page.evaluate(() => localStorage.setItem('zulvo.settings.appearance', '{"bubbleMode":true}'));
  await app.page.reload();
  await app.page.locator('[data-chat-id]').first().waitFor();
  await app.page.evaluate((hash) => {
    location.hash = hash;
  }, `/?chatId=${chatId}`);
  const row = list().locator(`[data-message-id="${id}"]`);
  // This button stands at the end of the line, so a bubble that grew or wrapped differently
  // because of the title would move it. Its box has to be equal before and after.
  const lineEnd = button(row, 'Reply');
  await lineEnd.waitFor();
  const before = await lineEnd.boundingBox();
  release();
  await row.getByText('Founder').waitFor();
  expect(await lineEnd.boundingBox()).toEqual(before);
});
