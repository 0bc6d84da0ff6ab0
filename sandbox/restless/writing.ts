/** Writes new words wherever the user can write, letter by letter, while everything else goes on. */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { Entry, Field } from './book';
import type { Scene } from './deeds';
import { openChatId } from './places';

const SLOWEST_LETTER_MS = 80;
const SUBMIT_CHANCE = 0.5;
const FORMAT_CHANCE = 0.3;
const PASTE_CHANCE = 0.3;
/** They come with pasted texts. Telegram replaces, removes or cuts them off. */
const STRAY_CHARACTERS = ['\t', ' ', '\u202c'];
/** They begin like entries of the menus: Delete, Pin, Archive, Leave. */
const wordsOverMenus = ['dinner', 'please', 'are', 'later'];
/** For a format to show. */
const SHOWN_MS = 500;
/** A dialog takes no letters while it saves. */
const TEXT_FIELDS = `:is(input:is(:not([type]), [type=text], [type=search]), textarea, [contenteditable=true]):read-write`;

/**
 * The next letter replaces what is selected in the field, such as by "Select All" in its menu, and parts a word if an arrow key
 * has led into it.
 */
export async function allowOverwriting({ app: { page }, book }: Scene): Promise<void> {
  const mayLose = await page.evaluate(() => {
    const field = document.activeElement as HTMLInputElement | null;
    if (!field?.matches('input, textarea, [contenteditable=true]')) return false;
    const { anchorNode, anchorOffset, type } = getSelection()!;
    const isInput = field.matches('input, textarea');
    const isSelected = isInput ? field.selectionStart !== field.selectionEnd : type === 'Range';
    const text = (isInput ? field.value : anchorNode?.textContent) ?? '';
    const caret = (isInput ? field.selectionStart : anchorOffset) ?? 0;
    return isSelected || (/v(u\d{0,3})?$/.test(text.slice(0, caret)) && /^u?\d/.test(text.slice(caret)));
  });
  if (mayLose) book.allowLoss(await openChatId(page));
}

/** Returns a description. */
export async function writeWord(scene: Scene): Promise<string> {
  const { app, random, book, meanwhile } = scene;
  const { page } = app;
  await allowOverwriting(scene);
  const [word, submits, formats, pastes] = [
    book.newWord(),
    random.chance(SUBMIT_CHANCE),
    random.chance(FORMAT_CHANCE),
    random.chance(PASTE_CHANCE),
  ];
  if (!(await page.evaluate(watchWriting, TEXT_FIELDS))) {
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
  let entry: Entry | null = null;
  let field: Field | null = null;
  for (const [index, letter] of [...word].entries()) {
    await page.keyboard.press(letter);
    if (index === 0) {
      field = await page.evaluate(() => (window as unknown as Watched).fieldOfWriting);
      entry = field && book.add(app, word, field);
    }
    await delay(random.between(0, SLOWEST_LETTER_MS));
    if (index === Math.floor(word.length / 2)) await meanwhile();
  }
  if (!entry) return `nowhere to write ${word}`;
  entry.fault = await page.evaluate(findTornWord, [word, TEXT_FIELDS] as const);
  if (formats) entry.format = await formatWord(page, word, random.chance(0.5));
  const stray = pastes && field?.textId ? random.pick(STRAY_CHARACTERS) : '';
  if (stray) await page.keyboard.insertText(stray);
  if (submits) {
    await page.evaluate(watchSending);
    await page.keyboard.press('Enter');
    if (await page.evaluate(() => (window as unknown as Watched).isUnsent))
      entry.fault ??= 'stays in the editor after Enter';
  }
  const format = entry.format ? ` as ${entry.format._}` : '';
  const ending = (stray && ` and ${JSON.stringify(stray)}`) + (submits ? ' and Enter' : '');
  return `write ${word}${format}${ending} in ${entry.field} (${entry.place})`;
}

/**
 * Makes the word before the caret bold or a link, and passes over it with the mouse. Returns the format once the editor shows it;
 * the word may not be in a field that has formats, or not before the caret any more.
 */
async function formatWord(page: Page, word: string, isLink: boolean): Promise<Entry['format']> {
  const isBeforeCaret = await page.evaluate((text) => {
    const { anchorNode, anchorOffset, isCollapsed } = getSelection()!;
    const isInEditor = document.activeElement?.matches('[contenteditable=true][data-text-id]');
    return isInEditor && isCollapsed && anchorNode?.textContent?.slice(0, anchorOffset).endsWith(text);
  }, word);
  if (!isBeforeCaret) return;
  for (const _letter of word) await page.keyboard.press('Shift+ArrowLeft');
  await page.keyboard.press(isLink ? 'Control+k' : 'Control+b');
  const url = `https://${word.replace('vu', 'link')}.invalid/`;
  const form = page.getByLabel('Link URL', { exact: true });
  if (isLink && (await form.isVisible())) {
    await form.fill(url);
    await form.press('Enter');
  }
  // The next letter would replace a selected word.
  const isSelected = await page.evaluate(() => getSelection()?.type === 'Range');
  if (isSelected) await page.keyboard.press('ArrowRight');
  const formatted = page
    .locator(`[data-text-id] ${isLink ? 'a' : 'strong'}`)
    .getByText(word, { exact: true });
  const place = await formatted.boundingBox({ timeout: SHOWN_MS }).catch(() => null); // it may not be there
  if (!place) return;
  await page.mouse.move(place.x + place.width / 2, place.y + place.height / 2);
  return isLink ? { _: 'textEntityTypeTextUrl', url } : { _: 'textEntityTypeBold' };
}

/** What is noted in the page. */
interface Watched {
  fieldOfWriting: Field | null;
  /** The element of that field. */
  writtenIn: Element | null;
  isUnsent: boolean;
}

/**
 * Runs in the page. Returns whether a letter would be written anywhere, and notes where the next one is: the user may be led
 * elsewhere until it is typed, but not by an answer that comes later.
 */
function watchWriting(textFields: string): boolean {
  const nameOf = (field: Element) =>
    field.getAttribute('aria-label') ?? (field as HTMLInputElement).labels?.[0]?.textContent ?? field.id;

  function findField(): Element | undefined {
    const focused = document.activeElement;
    if (focused?.matches(textFields)) return focused;
    const conversation = document.querySelector('#chat-area');
    const isElsewhere = focused !== document.body && !conversation?.contains(focused);
    if (
      !conversation ||
      isElsewhere ||
      document.querySelector('[role=dialog], [role=alertdialog], [role=menu]')
    )
      return;
    // What is typed beside the fields of a conversation belongs to its message.
    return [...conversation.querySelectorAll('[data-text-id]')].find(
      (field) => field.checkVisibility() && !field.closest('[inert]'),
    );
  }

  if (!findField()) return false;
  const watched = window as unknown as Watched;
  watched.fieldOfWriting = null;
  const listeners = new AbortController();
  window.addEventListener(
    'keydown',
    () => {
      listeners.abort();
      const field = findField();
      if (!field) return;
      const name = nameOf(field);
      const conversation = document.querySelector('#chat-area');
      const topic = conversation?.querySelector('nav[aria-label=Topics] [aria-current=true] bdi');
      const dialog = field.closest('[role=dialog]');
      const heading = document.getElementById(dialog?.getAttribute('aria-labelledby') ?? '')?.textContent;
      watched.writtenIn = field;
      const isNote = name === 'Add a note' || name === 'Edit note';
      watched.fieldOfWriting = {
        name,
        textId: field.getAttribute('data-text-id'),
        chatId: conversation?.getAttribute('data-open-chat-id') ?? null,
        topic: topic?.textContent ?? null,
        contact: (isNote && /^(.*) contact details$/.exec(heading ?? '')?.[1]) || null,
        isFree: !/search/i.test(name) && Boolean(dialog || conversation?.contains(field)),
      };
    },
    { capture: true, signal: listeners.signal },
  );
  return true;
}

/**
 * Runs in the page. The word that was just typed must be whole in the focused field. If its own field has closed by itself, the
 * rest must not have gone to another one.
 */
function findTornWord([word, textFields]: readonly [string, string]): string | null {
  const field = document.activeElement as HTMLInputElement;
  if (!field.matches(textFields)) return null;
  const text = field.value ?? field.textContent;
  if (!(window as unknown as Watched).writtenIn?.isConnected) {
    const others = text.replaceAll(/vu\d{4}/g, '');
    const isStray = [1, 2, 3, 4].some((start) => others.endsWith(word.slice(start)));
    return isStray ? `went on in another field, which has “${text}”` : null;
  }
  // "0" left, or "12/12 characters"
  const counter = field.closest('[class*=_field_]')?.querySelector('[class*=_counter_]')?.textContent ?? '';
  const isFull = field.maxLength === text.length || /^(0$|(\d+)\/\2\b)/.test(counter);
  return text.includes(word) || isFull || field.inputMode ? null : `was torn: the field has “${text}”`;
}

/**
 * Runs in the page, before Enter. Notes whether a text that can be sent has left its field: the next words would join it. If
 * Telegram refuses it, it may be back already.
 */
function watchSending(): void {
  const watched = window as unknown as Watched;
  const field = document.activeElement!;
  const textId = field.getAttribute('data-text-id');
  const button = textId?.startsWith('post') ? 'Send comment' : 'Send message';
  // Whoever writes in a search that closes sends nothing by an Enter that was meant for it.
  const isMeant = field === watched.writtenIn;
  watched.isUnsent =
    isMeant && Boolean(textId && document.querySelector(`#chat-area [aria-label="${button}"]:enabled`));
  const observer = new MutationObserver(() => {
    watched.isUnsent = false;
  });
  const attributeFilter = ['value', 'data-text-id'];
  observer.observe(field, { childList: true, characterData: true, subtree: true, attributeFilter });
}
