/** Writes new words wherever the user can write, letter by letter, while everything else goes on. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Place } from './book';
import type { Scene } from './deeds';

const SLOWEST_LETTER_MS = 80;
const SUBMIT_CHANCE = 0.5;
/** They begin like entries of the menus: Delete, Pin, Archive, Leave. */
const wordsOverMenus = ['dinner', 'please', 'are', 'later'];

/** Returns a description. */
export async function writeWord({ app, random, book, meanwhile }: Scene): Promise<string> {
  const { page } = app;
  const [word, submits] = [book.newWord(), random.chance(SUBMIT_CHANCE)];
  if (!(await page.evaluate(notePlace))) {
    // An entry that the mouse or the arrow keys have marked may be meant.
    const isMenuOpen = await page.evaluate(
      () =>
        document.querySelector('[role=menu]') && !document.querySelector('[role=menu] [data-highlighted]'),
    );
    if (!isMenuOpen) return 'nowhere to write';
    const ignored = random.pick(wordsOverMenus);
    await page.keyboard.type(ignored);
    await page.keyboard.press('Enter');
    return `write ${ignored} over a menu`;
  }
  for (const [index, letter] of [...word].entries()) {
    await page.keyboard.press(letter);
    await delay(random.between(0, SLOWEST_LETTER_MS));
    if (index === Math.floor(word.length / 2)) await meanwhile();
  }
  const place = await page.evaluate(() => (window as unknown as Noted).placeOfWriting);
  if (!place) return `nowhere to write ${word}`;
  book.add(app, word, place);
  if (submits) await page.keyboard.press('Enter');
  return `write ${word}${submits ? ' and Enter' : ''} in ${place.field} of ${place.ownerId ?? 'nothing'}`;
}

interface Noted {
  placeOfWriting: (Place & { contactName: string | null }) | null;
}

/**
 * Runs in the page. Returns whether a letter would be written anywhere, and notes where the next one is: the user may be led
 * elsewhere until it is typed, but not by an answer that comes later.
 */
function notePlace(): boolean {
  const KINDS = {
    'Write a message...': 'message',
    'Edit message...': 'edit',
    Comment: 'comment',
    'Add a note': 'note',
    'Edit note': 'note',
  } as const;
  const TEXT_FIELDS = `input:is(:not([type]), [type=text], [type=search]), textarea, [contenteditable=true]`;
  const nameOf = (field: Element) =>
    field.getAttribute('aria-label') ?? (field as HTMLInputElement).labels?.[0]?.textContent ?? field.id;

  function findField(): Element | undefined {
    const focused = document.activeElement;
    if (focused?.matches(TEXT_FIELDS)) return focused;
    const conversation = document.querySelector('#chat-area');
    const isElsewhere = focused !== document.body && !conversation?.contains(focused);
    if (
      !conversation ||
      isElsewhere ||
      document.querySelector('[role=dialog], [role=alertdialog], [role=menu]')
    )
      return;
    // What is typed beside the fields of a conversation belongs to its message.
    return [...conversation.querySelectorAll(TEXT_FIELDS)].find(
      (field) => nameOf(field) in KINDS && field.checkVisibility() && !field.closest('[inert]'),
    );
  }

  if (!findField()) return false;
  const noted = window as unknown as Noted;
  noted.placeOfWriting = null;
  const listeners = new AbortController();
  window.addEventListener(
    'keydown',
    () => {
      listeners.abort();
      const field = findField();
      if (!field) return;
      const name = nameOf(field);
      const topic = document.querySelector('#chat-area nav[aria-label=Topics] [aria-current=true] bdi');
      const dialogId = field.closest('[role=dialog]')?.getAttribute('aria-labelledby');
      const dialog = dialogId && document.getElementById(dialogId);
      noted.placeOfWriting = {
        field: name,
        kind: KINDS[name as keyof typeof KINDS] ?? 'other',
        ownerId: document.querySelector('#chat-area')?.getAttribute('data-open-chat-id') ?? null,
        topic: topic?.textContent ?? null,
        contactName: /^(.*) contact details$/.exec(dialog ? dialog.textContent : '')?.[1] ?? null,
      };
    },
    { capture: true, signal: listeners.signal },
  );
  return true;
}
