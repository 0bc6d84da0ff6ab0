/** What can be seen of texts and choices, and how they change while somebody types. */
import type { ElementHandle, JSHandle, Page } from 'playwright-core';
import { TEXT_FIELD } from '../../src/frontend/foundation/ui/focus/keyStops';

/** Whatever shows that something is chosen or on. */
const CHOICE = `[role=switch], [role=checkbox], [role=radio], [role=combobox], [role=slider], [role=tab], [aria-pressed],
  input:is([type=checkbox], [type=radio], [type=range])`;

/** What is around the text that one is writing. */
export interface Scene {
  /** Whether one can write on: the field is on screen, and no dialog covers it. */
  hasField: boolean;
  /** Whether it is a message or comment from which the press has taken the focus. */
  isLeftMessage: boolean;
  dialogs: number;
  /** Menus, pop-overs and lists of choices. */
  popUps: number;
  chatId: string | null;
  /** Whether the press has hit the label or toolbar of another field, or has brought or changed it. */
  hasNewField: boolean;
}

export interface TextChange {
  name: string;
  before: string;
  after: string;
  /** Whether it is the text that one was writing. */
  isOwn: boolean;
  /** Whether Enter sends it to a chat. */
  isMessage: boolean;
  isCovered: boolean;
  /** Whether the last press has brought it, maybe with its text selected. */
  isNew: boolean;
}

/** Lives in the page. */
export interface Look {
  scene: Scene;
  /** The focused text field, or else the one that had the focus last. */
  written: Element;
  fields: Map<Element, string>;
  /** What has changed since. */
  changes(): { texts: TextChange[]; choices: string[] };
}

export const lookAround = (
  field: ElementHandle<Element>,
  last: JSHandle<Look> | null = null,
): Promise<JSHandle<Look>> =>
  field.evaluateHandle(look, { last, textField: TEXT_FIELD, choice: CHOICE }) as Promise<JSHandle<Look>>;

export const sceneOf = (look: JSHandle<Look>): Promise<Scene> => look.evaluate(({ scene }) => scene);

/** Runs in the page. */
function look(
  field: Element,
  { last, textField, choice }: { last: Look | null; textField: string; choice: string },
): Look {
  const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  const nameOf = (element: Element) =>
    (
      element.getAttribute('aria-label') ||
      (element as HTMLInputElement).labels?.[0]?.textContent ||
      element.getAttribute('placeholder') ||
      element.textContent
    )?.slice(0, 60) ?? '';
  const textOf = (element: HTMLElement) =>
    ((element as HTMLInputElement).value ?? element.textContent).replaceAll('\u00a0', ' ');
  const stateOf = (element: HTMLElement) =>
    element.matches('input:is([type=checkbox], [type=radio])')
      ? String((element as HTMLInputElement).checked)
      : element.matches('input[type=range]')
        ? (element as HTMLInputElement).value
        : ['aria-checked', 'aria-pressed', 'aria-selected', 'aria-valuenow']
            .map((name) => element.getAttribute(name) ?? '')
            .concat(element.matches('button[role=combobox]') ? element.textContent : '')
            .join('');
  const isCovered = (element: Element) => {
    const dialog = all('[aria-modal=true]').at(-1);
    const isBehind =
      dialog && !dialog.contains(element) && !element.closest('[data-radix-popper-content-wrapper]');
    return isBehind || !element.checkVisibility() || element.closest('[inert]') !== null;
  };

  const own = last?.written ?? field;
  const texts = new Map(all(textField).map((element) => [element as Element, textOf(element)]));
  const choices = new Map(all(choice).map((element) => [element, stateOf(element)]));
  const focused = document.activeElement?.matches(textField) ? document.activeElement : null;
  return {
    scene: {
      hasField: own.isConnected && !own.matches(':disabled') && !isCovered(own),
      isLeftMessage: focused !== own && own.matches('[data-text-id]'),
      dialogs: all('[aria-modal=true]').length,
      popUps: all('[data-radix-popper-content-wrapper] > :is([role=dialog], [role=menu], [role=listbox])')
        .length,
      chatId: document.querySelector('#chat-area')?.getAttribute('data-open-chat-id') ?? null,
      hasNewField:
        focused !== null &&
        focused !== own &&
        (last?.fields.get(focused) !== texts.get(focused) ||
          [...((focused as HTMLInputElement).labels ?? []), ...all('[role=toolbar]')].some((it) =>
            it.matches(':hover'),
          )),
    },
    written: focused ?? own,
    fields: texts,
    changes: () => ({
      texts: all(textField).flatMap((element) => {
        const [before, after] = [texts.get(element) ?? '', textOf(element)];
        if (before === after) return [];
        return {
          name: nameOf(element),
          before,
          after,
          isOwn: element === own,
          isMessage: element.matches('[data-text-id]'),
          isCovered: isCovered(element),
          isNew: !last?.fields.has(element),
        };
      }),
      choices: [...choices].flatMap(([element, before]) => {
        const after = stateOf(element);
        return element.isConnected && before !== after
          ? `“${nameOf(element)}” from ${before} to ${after}`
          : [];
      }),
    }),
  };
}

const STILL_FRAMES = 3;
/** A video or a clock never stands still. */
const MOST_FRAMES = 40;

/** Resolves once nothing has changed in the page for some frames. */
export const awaitStill = (page: Page): Promise<void> =>
  page.evaluate(
    async ([still, most]) => {
      let unchanged = 0;
      const observer = new MutationObserver(() => {
        unchanged = 0;
      });
      observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
      for (let frame = 0; frame < most && unchanged < still; frame++) {
        unchanged += 1;
        await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      }
      observer.disconnect();
    },
    [STILL_FRAMES, MOST_FRAMES] as const,
  );
