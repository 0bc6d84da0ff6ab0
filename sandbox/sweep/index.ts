/**
 * Somebody who writes, presses something beside the text with the mouse, and writes on without looking. The words must go
 * on in that text, unless the press has led elsewhere, and nothing else may come of them.
 */
import type { ElementHandle, JSHandle } from 'playwright-core';
import type { SandboxApp } from '../launch';
import { findTargets, LIST_ITEMS, type Target } from '../restless/deeds';
import { closeLayers } from '../restless/places';
import { awaitRest } from '../restless/rest';
import type { Td } from '../telegram/td';
import type { Random } from '../world/random';
import type { Desk } from './desks';
import { awaitStill, type Look, lookAround, type Scene, sceneOf, type TextChange } from './look';

export { type Desk, desks, firstDesk } from './desks';

/** In a list of choices, the first letter would choose "Shared"; the space would press what has the focus. */
const WORDS = 's o';
const CONTROLS = `button, a[href], summary, label, [data-list-row], article[tabindex], [role=button],
  [role=tab], [role=option], [role=switch], [role=checkbox], [role=radio], [role=slider], [role^=menuitem],
  [data-message-id], video[controls]`;
/** Its buttons do the same with different things. */
const GRID = '[role=group][tabindex]';
/** Names of controls that delete, send or leave. */
const SPARED = [
  'delete|remove|discard|clear (?!search)|revoke|block|terminate|disconnect|reset|forget',
  'cancel|close|leave|sign out|log out|quit|restart|different|record',
  '^(send|report|save|create|add members|import|done|back|post|submit|confirm|next|continue|yes)\\b',
].join('|');
/** A menu, an entry of it, and what that shows. */
const DEEPEST = 3;
const REST_MS = 5_000;
const MOST_LOOKS = 20;
/** Requests that change nothing but what the user sees. */
const LOOKING = new RegExp(
  [
    '^(get|search|load|open|close|view|check|clean|parse|download|cancelDownload|setOption|sendChatAction|setChatDraft)',
    '^create(Private|Supergroup|BasicGroup)Chat$',
    '^(Bootstrap|Sync|Snapshot|Integrity|Organization|WorkspaceActivity|Contact|On[A-Z])',
  ].join('|'),
);

export interface Sweep {
  faults: string[];
  /** What was pressed, each with the presses that led there. */
  pressed: string[];
}

/** Presses up to `most` of the controls around the desk, each once. */
export async function sweep(app: SandboxApp, desk: Desk, random: Random, most: number): Promise<Sweep> {
  const writer = new Writer(app, desk);
  const seen = new Set<string>();
  const paths: string[][] = [];
  const add = (controls: Iterable<string>, path: string[]) => {
    for (const control of controls) {
      if (seen.has(control)) continue;
      seen.add(control);
      paths.push([...path, control]);
    }
  };
  const result: Sweep = { faults: [], pressed: [] };
  await app.page.reload(); // what was opened beside another desk would be in the way
  while (result.pressed.length < most) {
    await writer.begin();
    // A list may show its first rows a little later.
    for (let look = 0; look < MOST_LOOKS && (look === 0 || seen.size === 0); look++) {
      await awaitStill(app.page);
      add((await writer.controls()).keys(), []);
    }
    if (paths.length === 0) break;
    const path = paths.splice(random.between(0, paths.length - 1), 1)[0]!;
    const outcome = await writer.writeOnAfter(path);
    if (!outcome) continue;
    const name = path.join(', ');
    result.pressed.push(name);
    if (path.length < DEEPEST) add(outcome.revealed, path);
    if (!outcome.fault) continue;
    // An answer that comes in the middle of the word looks like a fault, but only once.
    await writer.begin();
    const again = await writer.writeOnAfter(path);
    if (again?.fault) result.faults.push(`Beside ${desk.name}, after a press on ${name}, ${again.fault}`);
  }
  return result;
}

/** Some fields take none. */
const withoutSpaces = (text: string) => text.replaceAll(' ', '');

class Writer {
  private field: ElementHandle<Element> | null = null;
  private home: Scene | null = null;

  constructor(
    private readonly app: SandboxApp,
    private readonly desk: Desk,
  ) {}

  /** Goes to the desk, unless one is there, and writes the first words. */
  async begin(): Promise<void> {
    const { page } = this.app;
    if (!(await this.isHome())) {
      await page.keyboard.press('Escape');
      await awaitStill(page);
    }
    if (!(await this.isHome())) await this.goHome();
    const field = this.desk.field(page);
    if (!(await field.evaluate((element) => element === document.activeElement))) await field.click();
    await page.keyboard.press('Control+a');
    await page.keyboard.insertText(this.desk.start);
    await awaitRest(page, REST_MS); // for what is found
  }

  /** By name, or by appearance if they are many. */
  async controls(): Promise<Map<string, Target>> {
    const groups = await this.app.page.evaluate(findTargets, [
      CONTROLS,
      SPARED,
      `${LIST_ITEMS}, ${GRID}`,
    ] as const);
    return new Map(groups.map(([target]) => [target!.kind.replace(/\d+/g, '#'), target!]));
  }

  /** Returns null if the controls are not there any more. */
  async writeOnAfter(path: string[]): Promise<{ fault: string; revealed: string[] } | null> {
    const { page } = this.app;
    let look: JSHandle<Look> | null = null;
    for (const control of path) {
      const target = (await this.controls()).get(control);
      if (!target) return null;
      look = await lookAround(this.field!, look);
      await page.mouse.move(target.x, target.y);
      await page.mouse.down();
      await page.mouse.up();
      await awaitStill(page);
    }
    const revealed = [...(await this.controls()).keys()];
    const after = await lookAround(this.field!, look);
    const scene = await sceneOf(after);
    const changed = this.watchRequests();
    const isCorrected = scene.hasField && scene.isLeftMessage;
    if (isCorrected) await page.keyboard.press('Backspace');
    await page.keyboard.type(WORDS);
    await awaitStill(page);
    const { texts, choices } = await after.evaluate((it) => it.changes());
    const faults = changed();
    if (scene.hasField) faults.push(...choices.map((choice) => `the letters change ${choice}`));
    faults.push(
      ...texts
        .filter(({ isCovered }) => isCovered)
        .map(({ name }) => `the letters go to the covered “${name}”`),
    );
    const leadsElsewhere =
      !scene.hasField ||
      scene.hasNewField ||
      scene.dialogs > this.home!.dialogs ||
      scene.chatId !== this.home!.chatId;
    if (!leadsElsewhere && !texts.some(({ isOwn }) => isOwn))
      faults.push(texts[0] ? `the letters go to “${texts[0].name}”` : 'the letters are lost');
    for (const { before, after, isOwn, isNew } of texts) {
      if (isCorrected && isOwn && after !== [...before].slice(0, -1).join('') + WORDS)
        faults.push(`Backspace and the letters turn “${before}” into “${after}”`);
      const isWhole = withoutSpaces(after).replace(withoutSpaces(WORDS), '') === withoutSpaces(before);
      if (!isNew && !isWhole) faults.push(`the letters turn “${before}” into “${after}”`);
    }
    const { dialogs } = await sceneOf(await lookAround(this.field!));
    if (dialogs < scene.dialogs) faults.push('the letters close a dialog');
    // In another field, Enter may well create what was named.
    const isInForm = texts.length > 0 ? !texts.every(({ isMessage }) => isMessage) : scene.hasNewField;
    if (leadsElsewhere && !isInForm) faults.push(...(await this.pressEnter(texts)));
    const isNear = scene.hasField && scene.dialogs === this.home!.dialogs;
    return { fault: faults.join(', '), revealed: isNear ? revealed : [] };
  }

  /** Only what has been seen may be sent. Returns what else comes of it. */
  private async pressEnter(seen: readonly TextChange[]): Promise<string[]> {
    const { page, telegram } = this.app;
    const [changed, sent] = [this.watchRequests(), telegram.requests('sendMessage').length];
    await page.keyboard.press('Enter');
    await awaitStill(page);
    if (seen.length === 0) return changed().map((change) => `with Enter ${change}`);
    return telegram
      .requests('sendMessage')
      .slice(sent)
      .map(({ input_message_content: content }) => {
        const { text, caption = text } = content as { text?: Td.formattedText; caption?: Td.formattedText };
        return caption?.text ?? '';
      })
      .filter((text) => !seen.some(({ after, isCovered }) => !isCovered && after.trim() === text))
      .map((text) => `Enter sends “${text}”`);
  }

  private async isHome(): Promise<boolean> {
    if (!this.field || !this.home) return false;
    const now = await sceneOf(await lookAround(this.field));
    return (
      now.hasField &&
      (['dialogs', 'popUps', 'chatId'] as const).every((part) => now[part] === this.home![part])
    );
  }

  private async goHome(): Promise<void> {
    const { app, desk } = this;
    const { page } = app;
    await closeLayers(page);
    await page.evaluate(spareBlur);
    await desk.open(app);
    this.field = (await desk.field(page).elementHandle()) as ElementHandle<Element>;
    this.home = await sceneOf(await lookAround(this.field));
  }

  /** Returns a function that describes what was changed by requests since. */
  private watchRequests(): () => string[] {
    const { telegram, backend } = this.app;
    const seen = [telegram.requests().length, backend.requests().length];
    return () =>
      [
        ...telegram
          .requests()
          .slice(seen[0])
          .map(({ _: name, ...fields }) => ({ name, fields })),
        ...backend
          .requests()
          .slice(seen[1])
          .map(({ operationName: name, variables: fields }) => ({ name, fields })),
      ]
        .filter(({ name }) => !LOOKING.test(name))
        .map(({ name, fields }) => `they cause ${name} ${JSON.stringify(fields)}`);
  }
}

/** Runs in the page. Without a graphics card, each frame behind a blurred backdrop takes a quarter of a second. */
function spareBlur(): void {
  const style = new CSSStyleSheet();
  style.insertRule('* { backdrop-filter: none !important; }');
  document.adoptedStyleSheets = [style];
}
