/**
 * Reading in the real window: how soon a chat shows, whether the list stays in place, and how much memory a
 * long day of use leaves occupied.
 */
import type * as Sandbox from '../sandbox/launch';
import { growth, loadSandbox, type ScrolledFrame, scrollFrames, weighPage } from './real-window';
import { type BenchResult, limited, median } from './result';

const CHATS = 30;
/** Fewer than the number of histories that the page keeps. */
const REVISITED_CHATS = 10;
const SWITCHES = 300;
const MAX_OPENING_FRAMES = 600;
const MESSAGES = 2_000;
const SCROLL_PX_PER_FRAME = 60;
/** The frames between two checks of the list's position. */
const FRAMES_PER_LEG = 200;
/** A frame that takes this long has caused a dropped one. */
const DROPPED_FRAME_MS = 25;
const SETTLE_MS = 1_000;
const LIST = '[role=log][aria-label=Messages]';
const mixedKinds = ['photo', 'document', 'poll', 'voiceNote'] as const;

type App = Sandbox.SandboxApp;

export async function run(): Promise<BenchResult[]> {
  const { launchApp } = await loadSandbox();
  const app = await launchApp();
  try {
    await app.signIn();
    await app.page.setViewportSize({ width: 1200, height: 800 });
    await app.page.locator('[data-chat-id]').first().waitFor();
    return [...(await measureSwitching(app)), ...(await measureList(app))];
  } finally {
    await app.kill();
  }
}

interface Opening {
  /** The frames from the click up to the first with the last message in its place. */
  frames: number;
  /** From the click until that frame is painted. */
  ms: number;
}

/** Clicks a chat in the chat list, and waits until its last message is seen at the bottom. */
function open({ page }: App, chatId: string, lastMessageId: string): Promise<Opening> {
  return page.evaluate(
    async ([chatRow, list, messageRow, maxFrames]) => {
      // A frame's callbacks run before its layout; a task posted from one runs once the frame is painted.
      const painted = async () => {
        await new Promise(requestAnimationFrame);
        await scheduler.postTask(() => {}, { priority: 'user-blocking' });
      };
      const chats = document.querySelector('[data-virtuoso-scroller]')!;
      if (!document.querySelector(chatRow)) chats.scrollTop = 0;
      for (let frames = 0; !document.querySelector(chatRow) && frames < maxFrames; frames++) {
        await painted();
        if (frames % 2 === 1 && !document.querySelector(chatRow)) chats.scrollTop += chats.clientHeight / 2;
      }
      await new Promise((resolve) => requestIdleCallback(resolve));
      await painted();

      const earlier = document.querySelector(list);
      const begin = performance.now();
      document.querySelector<HTMLElement>(chatRow)!.click();
      for (let frames = 1; frames < maxFrames; frames++) {
        await painted();
        const shown = document.querySelector(list);
        const row = shown?.querySelector(messageRow);
        if (!shown || shown === earlier || !row?.checkVisibility({ visibilityProperty: true })) continue;
        const isInView = row.getBoundingClientRect().top < shown.getBoundingClientRect().bottom;
        if (isInView) return { frames, ms: performance.now() - begin };
      }
      throw new Error(`${chatRow} does not show its last message`);
    },
    [`[data-chat-id="${chatId}"]`, LIST, `[data-message-id="${lastMessageId}"]`, MAX_OPENING_FRAMES] as const,
  );
}

function openingResults(name: string, openings: Opening[], limit: number): BenchResult[] {
  return [
    limited(name, median(openings.map(({ frames }) => frames)), 'frames', limit),
    {
      name: `${name}, from click to paint`,
      value: median(openings.map(({ ms }) => ms)),
      unit: 'ms',
      ok: true,
    },
  ];
}

async function measureSwitching(app: App): Promise<BenchResult[]> {
  const { items } = await app.invoke('td:listChats', { listKey: 'main', limit: 200 });
  const chats = items
    .filter(({ lastMessageId, chatTypeMeta }) => lastMessageId && !chatTypeMeta?.isForum)
    .filter(({ chatId }) => chatId !== app.world.world.landmarks.largeGroup)
    .slice(0, CHATS);
  const visit = async (count: number, among: number) => {
    const openings: Opening[] = [];
    for (let index = 0; index < count; index++) {
      const chat = chats[index % among]!;
      openings.push(await open(app, chat.chatId, chat.lastMessageId!));
    }
    return openings;
  };

  const first = await visit(CHATS, CHATS);
  const early = await weighPage(app.page);
  await visit(SWITCHES - CHATS, CHATS);
  const late = await weighPage(app.page);
  await visit(REVISITED_CHATS, REVISITED_CHATS);
  const again = await visit(3 * REVISITED_CHATS, REVISITED_CHATS);
  return [
    ...openingResults('a chat that was open before shows its messages', again, 2),
    // Three frames, and one for the answer of the sandbox's Telegram.
    ...openingResults('another chat shows its messages', first, 4),
    ...growth('after 300 switches, against 30', early, late),
  ];
}

async function measureList(app: App): Promise<BenchResult[]> {
  const { page, telegram } = app;
  const { userId, landmarks } = app.world.world;
  const phone = telegram.as(userId);
  const chatId = landmarks.largeGroup;
  const sent = Array.from({ length: MESSAGES }, (_, index) =>
    phone.send(
      chatId,
      index % 5 === 0 ? { kind: mixedKinds[(index / 5) % mixedKinds.length]! } : `Message ${index}`,
    ),
  );
  // All of them have reached the page once the mirror has the last.
  const lastMessageId = async () =>
    (await app.invoke('td:getChatSummaries', { chatIds: [chatId] })).items[0]?.lastMessageId;
  while ((await lastMessageId()) !== String(sent.at(-1)!.id)) await page.waitForTimeout(SETTLE_MS);
  await page.waitForTimeout(SETTLE_MS);
  const releasePictures = telegram.transfers.hold();
  await open(app, chatId, String(sent.at(-1)!.id));
  await page.waitForTimeout(SETTLE_MS);

  // Scrolls to where the next older page is requested, which then arrives together with other changes.
  const release = telegram.hold('getChatHistory');
  const list = page.locator(LIST);
  await list.evaluate((scroller) => scroller.scrollTo({ top: 600 }));
  await page.waitForTimeout(SETTLE_MS);
  const readId = await list.evaluate((scroller) => {
    const { top } = scroller.getBoundingClientRect();
    const rows = [...scroller.querySelectorAll<HTMLElement>('[data-message-id]')];
    return rows.find((row) => row.getBoundingClientRect().top >= top)?.dataset.messageId;
  });
  const topOfRead = async () =>
    (await list.locator(`[data-message-id="${readId}"]`).boundingBox())?.y ?? Number.NaN;
  const before = await topOfRead();
  const readIndex = sent.findIndex(({ id }) => String(id) === readId);
  let drift = 0;
  for (const change of [
    release,
    releasePictures,
    () => phone.send(chatId, 'A new one'),
    () => phone.deletes(chatId, [sent[readIndex - 3]!.id]),
    () => phone.deletes(chatId, [sent[readIndex - 6]!.id, sent.at(-2)!.id]),
  ]) {
    change();
    await page.waitForTimeout(SETTLE_MS);
    drift = Math.max(drift, Math.abs((await topOfRead()) - before));
  }

  const changedRows = await list.evaluateHandle((scroller) => {
    const rows = new Set<unknown>();
    new MutationObserver((records) => {
      for (const { target } of records) {
        const row = (target instanceof Element ? target : target.parentElement)?.closest('[data-message-id]');
        if (row) rows.add(row);
      }
    }).observe(scroller, { subtree: true, childList: true, attributes: true, characterData: true });
    return rows;
  });
  const rowsChangedBy = async (change: () => void) => {
    await changedRows.evaluate((rows) => rows.clear());
    change();
    await page.waitForTimeout(SETTLE_MS);
    return (await changedRows.evaluate((rows) => rows.size)) || Number.NaN; // none: the change has not shown
  };
  const byReaction = await rowsChangedBy(() => phone.reacts(chatId, Number(readId), '👍'));
  const text = sent.slice(readIndex).find(({ content }) => content._ === 'messageText')!;
  const byEdit = await rowsChangedBy(() => phone.edits(chatId, text.id, 'On second thought'));

  const frames: ScrolledFrame[] = [];
  const topId = async () =>
    Number(await list.locator('[data-message-id]').first().getAttribute('data-message-id'));
  while ((await topId()) > sent[0]!.id)
    frames.push(...(await scrollFrames(list, FRAMES_PER_LEG, -SCROLL_PX_PER_FRAME)));
  const dropped = frames.filter(({ ms }) => ms > DROPPED_FRAME_MS).length;
  return [
    limited('the row being read moves while others come and go and pictures finish', drift, 'px', 1),
    limited('rows changed by a reaction', byReaction, 'rows', 1),
    limited('rows changed by an edit', byEdit, 'rows', 1),
    limited(
      'frames dropped while scrolling back through 2,000 mixed messages',
      (100 * dropped) / frames.length,
      '%',
      1,
    ),
  ];
}
