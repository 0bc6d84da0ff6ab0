/** What a keystroke in the composer costs with a long history, against an empty one. */
import type * as Sandbox from '../sandbox/launch';
import { loadSandbox } from './real-window';
import { type BenchResult, limited, median } from './result';

const LOADED_MESSAGES = 2_000;
const KEYSTROKES = 100;
const MESSAGE_ID_STEP = 2 ** 20;
const MAX_SCROLLS = 600;
const FRAME_MS = 16.7;

/**
 * Types in a chat without history first, then scrolls the other chat until its oldest message was
 * served, and types there in the same way. The order matters, because the empty case has to be
 * measured before the 2,000 messages are loaded.
 */
export async function run(): Promise<BenchResult[]> {
  const { launchApp } = await loadSandbox();
  const app = await launchApp();
  try {
    await app.signIn();
    const { userId, landmarks } = app.world.world;
    const { page, telegram } = app;
    // Only the fragment of the address changes, so the page is not loaded anew. The click puts the
    // focus into the editor, which the typing commands act on.
    const open = async (chatId: string) => {
      await page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
      await page.locator('.ProseMirror').click();
    };

    await page.locator('[data-chat-id]').first().waitFor();
    const sample = telegram.as(userId).send(landmarks.largeGroup, 'Sample');
    // Newest first: age 0 has the id sample.id + 2,000 steps and the sample's own date, age 1,999
    // has sample.id + 1 step and a date 1,999 lower. The answer below relies on this order when it
    // cuts off a page.
    const history = Array.from({ length: LOADED_MESSAGES }, (_, age) => ({
      ...sample,
      id: sample.id + (LOADED_MESSAGES - age) * MESSAGE_ID_STEP,
      date: sample.date - age,
    }));
    let isOldestRead = false;
    // The other chat's history is empty.
    telegram.answer('getChatHistory', ({ request }) => {
      // A start of 0 or none means from the newest message, so it becomes infinity and the
      // comparison lets all ids through.
      const from = Number(request.from_message_id) || Number.POSITIVE_INFINITY;
      const older = history.filter(({ id, chat_id }) => chat_id === request.chat_id && id < from);
      const messages = older.slice(0, Number(request.limit));
      // Compares the objects themselves. An empty answer gives undefined, which is not the oldest
      // message, so the empty chat cannot end the scrolling below.
      isOldestRead ||= messages.at(-1) === history.at(-1);
      return { _: 'messages', total_count: messages.length, messages };
    });

    await open(landmarks.fewRightsGroup);
    // The result of this first run is dropped, so one-time costs of the first keystrokes stay out
    // of the figure that counts.
    await measureTyping(app);
    const empty = await measureTyping(app);

    await open(landmarks.largeGroup);
    const list = page.getByLabel('Messages', { exact: true });
    // The flag set by the answer above ends the loop, and the limit turns a list that stops asking
    // for more into an error instead of an endless loop.
    for (let attempt = 0; !isOldestRead; attempt += 1) {
      if (attempt === MAX_SCROLLS) throw new Error('The list did not load the whole history');
      await list.evaluate(async (scroller) => {
        scroller.scrollTop = 0;
        await new Promise(requestAnimationFrame);
        await new Promise(requestAnimationFrame);
      });
    }
    await page.locator('.ProseMirror').click();
    await measureTyping(app);
    const full = await measureTyping(app);

    return [
      limited('a keystroke with 2,000 messages loaded, against none', full.ms / empty.ms, 'x', 1.2, empty.ms),
      limited('a keystroke until it is laid out', full.ms, 'ms', FRAME_MS),
      limited('changes to the message list while typing', full.listChanges, 'times', 0),
    ];
  } finally {
    await app.kill();
  }
}

/** Types one character a frame, and times each up to the end of its layout. */
async function measureTyping({ page }: Sandbox.SandboxApp): Promise<{ ms: number; listChanges: number }> {
  // The function runs inside the page and sees no constants of this module, so the count is passed
  // in.
  const { times, listChanges } = await page.evaluate(async (count) => {
    const list = document.querySelector('[aria-label="Messages"]');
    let listChanges = 0;
    const observer = new MutationObserver((records) => {
      listChanges += records.length;
    });
    if (list)
      observer.observe(list, { subtree: true, childList: true, attributes: true, characterData: true });
    const times: number[] = [];
    // Strokes 0 to 4 of each ten insert a letter and strokes 5 to 9 delete one, so the text is
    // back at its old length after every ten.
    for (let stroke = 0; stroke < count; stroke += 1) {
      await new Promise(requestAnimationFrame);
      const begin = performance.now();
      // Typing and deleting in turn keeps the composer one line high.
      document.execCommand(stroke % 10 < 5 ? 'insertText' : 'delete', false, 'a');
      // The editor reads the change in a microtask, and React draws in the next.
      await Promise.resolve().then(() => undefined);
      // Reading a box forces the browser to do the pending layout now. Without it the layout would
      // come after the clock is read.
      document.body.getBoundingClientRect();
      times.push(performance.now() - begin);
    }
    observer.disconnect();
    return { times, listChanges };
  }, KEYSTROKES);
  return { ms: median(times), listChanges };
}
