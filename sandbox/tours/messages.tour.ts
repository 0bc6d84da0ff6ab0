/*
 * Shows a showcase chat in its two layouts, bubbles and list, along with message menus, sending,
 * transcription and downloads. `openShowcase` stores the layout, reloads the page and waits for
 * the chat's last text, so each part that begins with it starts from a fresh page at the newest
 * messages, from where the scrolling helpers work their way up. The order in `walk` matters:
 * history and actions come before anything is sent, while 'Seven it is.' is still the last text.
 * After `answerWithEverything` the wait is for `LAST_WORDS` instead.
 */
import type { Locator } from 'playwright-core';
import { normalizeAutoDownloadSettings } from '../../src/shared/preferences';
import type { ContentKind } from '../telegram/account/contents';
import type { Td } from '../telegram/td';
import type { Guide, Tour } from './tour';

/**
 * The share of the list's height by which it is scrolled: pictures overlap a little, so that every row is
 * complete in one of them.
 */
const PAGE_SHARE = 0.85;
/**
 * Pictures of the history per layout. Each step is 0.85 of the list's height, so 13 pictures cover
 * about 12 × 0.85 + 1 = 11.2 heights.
 */
const CONTENT_PAGES = 13;
/**
 * Keeps `pageUpTo` from scrolling forever when the sought text never turns up; 60 steps reach 51
 * heights of the list.
 */
const MAX_SKIPPED_PAGES = 60;
const SKIP_PAUSE_MS = 100;
/** Of a hundred messages each; they reach back to the first link previews. */
const HISTORY_PAGES = 3;
const ANSWER_PAGES = 8;
/** What is shown as more than a line of service. */
const IN_BUBBLES =
  /^message(Text|Photo|Video|Animation|VideoNote|VoiceNote|Audio|Document|Location|Venue|Contact|Sticker|AnimatedEmoji|Poll)$/;
/**
 * Sent after all the answers, so once it is on the page, `openShowcase` can take the chat as
 * complete.
 */
const LAST_WORDS = 'That was all.';

const listOf = ({ page }: Guide) => page.getByRole('log', { name: 'Messages' });

async function openShowcase(guide: Guide, bubbleMode: boolean, lastText = 'Seven it is.'): Promise<void> {
  const { app, page } = guide;
  // Written before the reload, because the app has to find the setting when it starts.
  await page.evaluate((prefs) => localStorage.setItem('zulvo.settings.appearance', JSON.stringify(prefs)), {
    bubbleMode,
  });
  await page.reload();
  // The hash is set only once the chat list is there, that is, when the app has started.
  await page.locator('[data-chat-id]').first().waitFor();
  await page.evaluate((id) => {
    location.hash = `/?chatId=${id}`;
  }, app.world.world.landmarks.showcase);
  await listOf(guide).getByText(lastText).last().waitFor();
}

/**
 * With a list 800 pixels high this moves up by 680, leaving 120 pixels that appear in both
 * pictures.
 */
const pageUp = (list: Locator) =>
  list.evaluate((element, share) => element.scrollBy(0, -element.clientHeight * share), PAGE_SHARE);

async function pageUpTo(guide: Guide, sought: Locator): Promise<void> {
  // Visibility is checked before each step, so nothing moves if the element is already there. When
  // the steps run out the function simply returns, and the caller goes on from wherever the list
  // then stands.
  for (let left = MAX_SKIPPED_PAGES; left > 0 && !(await sought.isVisible()); left -= 1) {
    await pageUp(listOf(guide));
    await guide.page.waitForTimeout(SKIP_PAUSE_MS);
  }
}

async function showHistory(guide: Guide, layout: string): Promise<void> {
  const list = listOf(guide);
  for (let place = 1; place <= CONTENT_PAGES; place += 1) {
    // Padded to two digits so that the names sort in order: 'bubbles-01' to 'bubbles-13'.
    await guide.show(`${layout}-${String(place).padStart(2, '0')}`);
    await pageUp(list);
  }
  // Dozens of link previews, all much alike, lie between these and the service lines.
  await pageUpTo(guide, list.getByText('Gift auction', { exact: true }));
  // Playwright also calls an element visible when it is rendered outside the viewport, so it may
  // still need to be scrolled into the picture.
  await list.getByText('Gift auction', { exact: true }).scrollIntoViewIfNeeded();
  await guide.show(`${layout}-link-previews`);
  await pageUpTo(guide, list.getByText('Photo has expired'));
  await guide.show(`${layout}-service-lines`);
}

async function showActions(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  const item = (name: string | RegExp) => page.getByRole('menuitem', { name, exact: true });
  const openMenu = async (text: string) => {
    const message = listOf(guide).getByText(text).last();
    // Once the message is in the middle, the click itself has no need to scroll the list.
    await message.evaluate((element) => element.scrollIntoView({ block: 'center' }));
    await page.waitForTimeout(SKIP_PAUSE_MS); // a menu closes when the list scrolls under it
    await message.click({ button: 'right' });
  };

  await show('menu', async () => {
    await openMenu('Seven it is.');
    await item('Show more reactions').click();
  });
  await show('own-menu', () => openMenu('Then let us start at seven.'));
  await openMenu('Seven it is.');
  await item('Select').click();
  await listOf(guide).getByText('Then let us start at seven.').click();
  await show('selection');
  await page.getByRole('toolbar', { name: 'Selected messages' }).getByText('Delete').click();
  await show('delete');
  // Two things are to be left here: first the delete dialog, then the selection beneath it.
  await button('Cancel').click();
  await button('Cancel selection').click();

  await openMenu('Seven it is.');
  await item('Report').click();
  await show('report');
  await page.keyboard.press('Escape');
  await button(/^Forwarded from/).click();
  await show('profile');
  await page.keyboard.press('Escape');
  await page.getByTitle('Pinned messages').click();
  await show('pinned');
  await page.keyboard.press('Escape');
}

async function showOwnMessages(guide: Guide): Promise<void> {
  const { app, page, button, show } = guide;
  for (const kind of ['link', 'poll', 'audio', 'photo'] as const) {
    await write(guide, kind);
    await show(`own-${kind}`);
  }
  await button('View photo').last().click();
  await show('full-size');
  await page.keyboard.press('Escape');

  // Set just before a message is typed in the app itself; the messages above came from the phone
  // through `write`.
  app.telegram.sending.fail({ code: 403, message: 'CHAT_WRITE_FORBIDDEN' });
  await page.locator('.ProseMirror').fill('Can anybody hear me?');
  await page.keyboard.press('Enter');
  await button('Failed to send. Retry').waitFor();
  await show('failed', () => listOf(guide).getByText('Can anybody hear me?').click({ button: 'right' }));
}

/** Writes into the showcase from the user's phone; returns the message's row. */
async function write({ app, page }: Guide, kind: ContentKind): Promise<Locator> {
  const { userId, landmarks } = app.world.world;
  const { id } = app.telegram.as(userId).send(landmarks.showcase, { kind });
  // Found by its id, since a photo or a voice note has no text to look for.
  const row = page.locator(`[data-message-id="${id}"]`);
  await row.waitFor();
  return row;
}

/** Answers a question with each kind of message that the group holds, and pins the answers. */
async function answerWithEverything({ app }: Guide): Promise<void> {
  const { landmarks, userId } = app.world.world;
  const chatId = Number(landmarks.showcase);
  // One entry per type and per presence of a caption, so 'messagePhoto true' and 'messagePhoto
  // false' are kept apart. A later message with the same key replaces the earlier one.
  const kinds = new Map<string, Td.MessageContent>();
  // Zero stands for the newest message. The cursor of each page is the start of the next, so the
  // pages have to be fetched one after another.
  for (let fromMessageId = 0, left = HISTORY_PAGES; left > 0; left -= 1) {
    const page = await app.invoke('entity:historyPage', { chatId, fromMessageId, limit: 100 });
    for (const { content } of page.messages) {
      // Not every type of content has a caption, hence the check with `in` before it is read.
      const hasCaption = 'caption' in content && content.caption.text !== '';
      if (IN_BUBBLES.test(content._)) kinds.set(`${content._} ${hasCaption}`, content);
    }
    fromMessageId = page.cursor;
  }
  const user = app.telegram.as(userId);
  const question = user.send(chatId, 'Shall we print this one?');
  user.send(chatId, 'Or the sunset?');
  const where = { replyTo: question.id };
  const answers = [...kinds.values()].map((content) => user.send(chatId, content, where));
  // The shared `albumId` joins these three messages into one album.
  for (const kind of ['photo', 'photo', 'video'] as const) {
    answers.push(user.send(chatId, { kind }, { ...where, albumId: '1' }));
  }
  for (const { id } of answers) user.pins(chatId, id);
  user.send(chatId, LAST_WORDS);
}

async function showAnswers(guide: Guide, layout: string): Promise<void> {
  const { page, show } = guide;
  const pins = page.getByRole('dialog', { name: 'Pinned Messages' });
  // Goes up to the message sent right before the answers; the loop then pages down through them,
  // the opposite way to `showHistory`.
  await pageUpTo(guide, listOf(guide).getByText('Or the sunset?'));
  for (let place = 1; place <= ANSWER_PAGES; place += 1) {
    await show(`answers-${layout}-${place}`);
    await listOf(guide).evaluate((list, share) => list.scrollBy(0, list.clientHeight * share), PAGE_SHARE);
  }
  await page.getByTitle('Pinned messages').click();
  await pins.getByTestId('reply-message-preview').first().waitFor();
  await show(`pinned-answers-${layout}`);
  await page.keyboard.press('Escape');
}

async function showAlbumVideo(guide: Guide): Promise<void> {
  const play = guide.button('Play video');
  await pageUpTo(guide, play);
  await play.click();
  await guide.page.getByRole('dialog').locator('video').waitFor();
  await guide.show('album-video');
  await guide.page.keyboard.press('Escape');
}

async function showTranscription(guide: Guide): Promise<void> {
  const { app, button, show } = guide;
  // Only the premium flag is changed, the rest is the real answer. It must be in place before
  // `openShowcase` reloads the page, so that the restarted app gets it.
  app.telegram.answer('getMe', async ({ proceed }) => ({ ...(await proceed()), is_premium: true }));
  await openShowcase(guide, true);
  await write(guide, 'voiceNote');
  await button('Transcribe voice message').click();
  await listOf(guide).getByText('I will call again later.').waitFor();
  // Held only after the voice note's text has arrived, so the second transcription is still
  // running when the picture is taken.
  const release = app.telegram.hold('recognizeSpeech');
  await (await write(guide, 'videoNote')).getByLabel('Transcribe voice message').click();
  await show('transcription');
  release();
}

async function showManualDownloads(guide: Guide): Promise<void> {
  const { app, button, show } = guide;
  // Switched off before the two messages are sent, so that they wait for a click instead of
  // loading by themselves.
  const cachedAutoDownloadSettings = normalizeAutoDownloadSettings({ is_auto_download_enabled: false });
  await app.invoke('settings:setDataStorage', { cachedAutoDownloadSettings });
  const video = await write(guide, 'video');
  await write(guide, 'photo');
  await button('Download photo').waitFor();
  await show('manual-download');
  // Holding transfers before the click keeps the download unfinished for the picture. After the
  // release, the `video` element shows that it has completed.
  const release = app.telegram.transfers.hold();
  await button('Download video').click();
  await show('downloading');
  release();
  await video.locator('video').waitFor();
}

export const tour: Tour = {
  async walk(guide) {
    await openShowcase(guide, true);
    await showActions(guide);
    await openShowcase(guide, true);
    await showHistory(guide, 'bubbles');
    await openShowcase(guide, false);
    await showHistory(guide, 'list');
    await openShowcase(guide, true);
    await showAlbumVideo(guide);
    await showTranscription(guide);
    await showOwnMessages(guide);
    await showManualDownloads(guide);
    await answerWithEverything(guide);
    await openShowcase(guide, true, LAST_WORDS);
    await showAnswers(guide, 'bubbles');
    await openShowcase(guide, false, LAST_WORDS);
    await showAnswers(guide, 'list');
  },
};
