/*
 * Opens entries of the component catalogue in a browser and works them by keyboard and mouse, to
 * check where the focus goes, which layer reacts to a key or a press, and whether controls have
 * accessible names. The catalogue is started once for the file, while each test puts a page of its
 * own into the shared `page`, which is closed afterwards. The helpers read that variable when they
 * are called, so a test has to open its page first. Key presses and closing layers are followed by
 * a short pause, because the focus moves in timers.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { restOfAnimations } from '../sandbox/catalogue/animations';
import { browseCatalogue, type CatalogueBrowser } from '../sandbox/catalogue/browse';

let catalogue: CatalogueBrowser;
let page: Page;

beforeAll(async () => {
  catalogue = await browseCatalogue({ root: process.cwd() });
});
// The optional calls here and below keep the cleanup from throwing when the setup failed before
// there was anything to close.
afterAll(() => catalogue?.close());
afterEach(() => page?.close());

const button = (name: string) => page.getByRole('button', { name, exact: true });
/** The accessible name of what has the focus. */
const focused = () =>
  page.evaluate(
    () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent,
  );
/**
 * Waits for the next frame and the timers that were due. The component kit hands the focus back in a timer when a
 * layer closes, and the browser holds timers back while input comes faster than it draws, as only a test's does.
 */
const settle = () =>
  page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
/**
 * The removal of an element alone doesn't mean that the focus is back, hence the pause before the
 * caller goes on.
 */
const isGone = async (element: Locator) => {
  await element.waitFor({ state: 'detached' });
  await settle();
};
/**
 * Pausing after each key lets a menu opened by the first Enter take the focus before a second
 * Enter is sent to it.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) {
    await page.keyboard.press(key);
    await settle();
  }
};

describe('a menu in a dialog', () => {
  it('closes by itself; the dialog keeps the focus and gives it back at its end', async () => {
    page = await catalogue.open('dialog');
    const dialog = page.getByRole('dialog', { name: 'New subgroup' });
    const menu = page.getByRole('menu');
    await button('New subgroup').focus();
    await press('Enter');
    await dialog.waitFor();
    expect(await focused()).toBe('Subgroup options');

    // Escape reaches only the upper layer: the menu goes, and the focus returns to its button
    // inside the dialog.
    await press('Enter');
    await menu.waitFor();
    await press('Escape');
    await isGone(menu);
    await expect.poll(focused).toBe('Subgroup options');

    // The menu is closed in two more ways, by choosing an entry, first with keys and then with the
    // mouse, and by pressing on another field of the dialog. The dialog has to survive each of
    // them.
    await press('Enter', 'Enter');
    await isGone(menu);
    await button('Subgroup options').click();
    await page.getByRole('menuitem', { name: 'Copy settings' }).click();
    await button('Subgroup options').click();
    await page.getByRole('textbox', { name: 'Name' }).click();
    await isGone(menu);
    expect(await dialog.isVisible()).toBe(true);

    // Twelve steps of Tab must not lead out of the dialog. Focus that falls back to the page's
    // body counts as outside, since the dialog doesn't contain it.
    for (let step = 0; step < 12; step += 1) {
      await press('Tab');
      const isInside = await dialog.evaluate((element) => element.contains(document.activeElement));
      expect(isInside).toBe(true);
    }
    await press('Escape');
    await isGone(dialog);
    await expect.poll(focused).toBe('New subgroup');
  });

  it('may have opened the dialog, which gives the focus back to the menu’s button', async () => {
    page = await catalogue.open('dialog');
    await button('Add').focus();
    // The first Enter opens the menu and the second chooses the entry that opens the dialog. That
    // entry is gone when the dialog closes, so the focus has to go to the button that opened the
    // menu.
    await press('Enter', 'Enter');
    await page.getByRole('dialog').waitFor();
    await press('Escape');
    await isGone(page.getByRole('dialog'));
    await expect.poll(focused).toBe('Add');
  });

  it('leaves presses beside the dialog to close it, and those on a toast not', async () => {
    page = await catalogue.open('dialog');
    const dialog = page.getByRole('dialog');
    await button('New subgroup').click();
    await button('Create subgroup').click();
    // The toast lies outside the dialog, where a press would normally close it. `count` doesn't
    // wait, but `isGone` has already given a wrongly closing dialog time to go.
    await button('Dismiss notification').click();
    await isGone(page.getByRole('status'));
    expect(await dialog.count()).toBe(1);

    await button('Create subgroup').click();
    // Tab must reach the toast from within the dialog, and dismissing it must lead back to the
    // button that had the focus before.
    await press('Tab');
    expect(await focused()).toBe('Dismiss notification');
    await press('Enter');
    await isGone(page.getByRole('status'));
    expect(await focused()).toBe('Create subgroup');
    // A point near the lower left corner, beside the dialog and without a toast on it, so this
    // press does close the dialog.
    await page.mouse.click(20, 780);
    await isGone(dialog);
  });
});

describe('a dialog', () => {
  it('takes the focus and gives it back, with a ring only for who works by keyboard', async () => {
    page = await catalogue.open('dialog');
    const dialog = page.getByRole('dialog', { name: 'New subgroup' });
    const hasRing = () => page.evaluate(() => document.activeElement!.matches(':focus-visible'));
    // The order counts: the second round presses Enter on the button to which the first round
    // returned the focus. In the first round Escape is a key press too, yet no ring may appear,
    // because the dialog was opened by mouse.
    for (const [open, isRinged] of [
      [() => button('New subgroup').click(), false],
      [() => press('Enter'), true],
    ] as const) {
      await open();
      await expect.poll(focused).toBe('Subgroup options');
      expect(await hasRing()).toBe(isRinged);
      await press('Escape');
      await isGone(dialog);
      await expect.poll(focused).toBe('New subgroup');
      expect(await hasRing()).toBe(isRinged);
    }
  });
});

describe('a disabled button', () => {
  it('leaves the focus in the text when it is pressed', async () => {
    page = await catalogue.open('dialog');
    await button('New subgroup').click();
    await page.getByRole('textbox', { name: 'Name' }).fill('Night ');
    // Disabled directly in the page, so that the button changes while the text field keeps the
    // focus that `fill` gave it.
    await button('Create subgroup').evaluate((element: HTMLButtonElement) => {
      element.disabled = true;
    });
    // `force` skips Playwright's wait for the button to be enabled, which would end in a timeout.
    // The typing afterwards goes to whatever has the focus, so "shift" reaches the field only if
    // the press left the focus there.
    await button('Create subgroup').click({ force: true });
    await settle();
    await page.keyboard.type('shift');
    expect(await page.getByRole('textbox', { name: 'Name' }).inputValue()).toBe('Night shift');
  });
});

describe('a switch and a choice', () => {
  const cases = [
    ['rows', 'switch', ['Desktop notifications']],
    ['more-fields', 'radio', ['Private', 'Public']],
  ] as const;
  it.each(cases)('takes a press on its words from a hand that slips (%s)', async (entry, role, words) => {
    page = await catalogue.open(entry);
    const isOn = () => page.getByRole(role).first().isChecked();
    // Eleven presses spread over the width of the words. With a label 120 pixels wide, the first
    // goes from x + 6 to x + 10 and the last from x + 106 to x + 110. While the button is down the
    // pointer slips 4 pixels to the right and 1 down, which must still count as a press.
    for (let step = 1; step < 12; step += 1) {
      const before = await isOn();
      // The single switch label is used in every round. The radio words alternate, beginning with
      // "Public" (1 % 2 = 1), so the first radio, which `isOn` reads, changes with each press just
      // as the switch does.
      const label = page.getByText(words[step % words.length]!, { exact: true }).first();
      const { x, y, width, height } = (await label.boundingBox())!;
      const end = x + (width * step) / 12;
      await page.mouse.move(end - 4, y + height / 2);
      await page.mouse.down();
      await page.mouse.move(end, y + height / 2 + 1, { steps: 2 });
      await page.mouse.up();
      await settle();
      expect(await isOn()).toBe(!before);
    }
  });
});

describe('a tag picker in a drawer', () => {
  it('has the keyboard, the wheel and Escape to itself', async () => {
    page = await catalogue.open('drawer');
    // A low window leaves the list too little room, so that there is something for the wheel to
    // scroll.
    await page.setViewportSize({ width: 1280, height: 360 });
    const drawer = page.getByRole('dialog', { name: 'Contact details' });
    const search = page.getByRole('combobox', { name: 'Search or create company' });
    const field = button('Company');
    await button('Open contact').focus();
    await press('Enter');
    await drawer.waitFor();
    await field.focus();
    await press('Enter');
    await expect.poll(() => search.evaluate((input) => input === document.activeElement)).toBe(true);

    await page.keyboard.type('Quiet Harbour');
    // Enter has to take the typed company and clear the search, while the drawer underneath stays
    // open.
    await press('Enter');
    await expect.poll(() => search.inputValue()).toBe('');

    const more = button('Load more');
    const before = await more.boundingBox();
    await page.getByRole('listbox').hover();
    await page.mouse.wheel(0, 80);
    // "Load more" moving up proves that the wheel scrolled the list, though a drawer lies beneath
    // it.
    await expect.poll(async () => (await more.boundingBox())!.y).toBeLessThan(before!.y);

    // The layers close one at a time. The first Escape ends the picker, keeps the choice and
    // returns to its field; the second closes the drawer and returns to the button that opened it.
    await press('Escape');
    await isGone(search);
    expect(await field.textContent()).toContain('Quiet Harbour');
    await expect.poll(focused).toBe('Company');
    await press('Escape');
    await isGone(drawer);
    await expect.poll(focused).toBe('Open contact');
  });

  it('keeps the options in place while the chosen ones fill another line', async () => {
    page = await catalogue.open('drawer');
    await button('Open contact').click();
    await button('Company').click();
    const options = page.getByRole('option', { selected: false });
    // The parent element of the search input, which grows as chosen companies are added to it.
    const field = page.getByRole('combobox', { name: 'Search or create company' }).locator('..');
    await page.evaluate(restOfAnimations);
    const heightOfField = async () => (await field.boundingBox())!.height;
    const [place, height] = [await page.getByRole('listbox').boundingBox(), await heightOfField()];
    // How many choices fill a line depends on their widths, so options are chosen until the field
    // grows. The locator matches unselected ones, so `first` finds a new option in each round.
    while ((await heightOfField()) === height) {
      await options.first().click();
      await settle();
    }
    // Compares position and size alike: the list may neither move down nor shrink when the field
    // gets taller.
    expect(await page.getByRole('listbox').boundingBox()).toEqual(place);
  });
});

describe('the two-column picker', () => {
  it('builds a selection by keys alone', async () => {
    page = await catalogue.open('two-column-picker');
    await button('Add members').focus();
    await press('Enter');
    // A click outside this dialog doesn't discard the choices.
    await page.mouse.click(20, 780);
    const search = page.getByPlaceholder('Search by name');
    await search.focus();
    await press('Tab');
    expect(await focused()).toContain('Marta Okafor');
    // Choosing moves the focus on to the next person, so a selection can be built without Tab.
    // Space must work as Enter does.
    await press('Enter');
    expect(await focused()).toContain('Jun Watanabe');
    await press('Space');
    // The number is part of the exact name, so finding this button also checks the count after
    // both choices.
    await button('Add 4').focus();
    await press('Enter');
    await isGone(page.getByRole('dialog'));
  });
});

describe('the accessibility tree', () => {
  const controls = new Set(
    [
      'button checkbox combobox dialog link listbox menuitem option progressbar searchbox switch tab textbox',
    ].flatMap((roles) => roles.split(' ')),
  );

  it('names every control of the catalogue', async () => {
    const unnamed: string[] = [];
    let count = 0;
    page = await catalogue.open('');
    // The accessibility tree comes over Chromium's debugging protocol, and the session is bound to
    // this page. The entries are therefore posed one after another in the same page instead of
    // each being opened in a new one.
    const session = await page.context().newCDPSession(page);
    for (const { id } of catalogue.entries) {
      await catalogue.pose(page, id);
      const { nodes } = await session.send('Accessibility.getFullAXTree');
      for (const { ignored, role, name } of nodes) {
        // Nodes hidden from assistive technology and roles outside the set, such as plain text,
        // don't need a name here.
        if (ignored || !controls.has(role?.value)) continue;
        count += 1;
        // Collected instead of failing at once, so that one run reports every nameless control
        // with its entry, in the form "rows: switch".
        if (!name?.value) unnamed.push(`${id}: ${role?.value}`);
      }
    }
    expect(unnamed).toEqual([]);
    // Empty trees would leave `unnamed` empty as well. Asking for more controls than entries, at
    // least 31 for 30, keeps the test from passing when little or nothing was read.
    expect(count).toBeGreaterThan(catalogue.entries.length);
  });
});
