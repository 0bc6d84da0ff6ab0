/** How much memory the page keeps after a day of switching between screens. */
import type { Locator } from 'playwright-core';
import type { SandboxApp } from '../sandbox/launch';
import { growth, loadSandbox, weighPage } from './real-window';
import type { BenchResult } from './result';

/**
 * Both counts must be multiples of the 30 entries of the round: the first weighing follows one
 * full round and the second follows ten, so both happen on the screen of the last entry.
 */
const EARLY_CHANGES = 30;
const LATE_CHANGES = 300;

/** One change of screen: the action, and what is visible once it is done. */
type Change = readonly [go: () => Promise<unknown>, shown: Locator];

export async function run(): Promise<BenchResult[]> {
  const app = await (await loadSandbox()).launchApp();
  try {
    await app.signIn();
    await app.page.setViewportSize({ width: 1440, height: 900 });
    const round = roundOfScreens(app);
    // Starts again at the first entry on each call, which fits because the call before it ended
    // with a full round.
    const change = async (count: number) => {
      for (let index = 0; index < count; index++) {
        // The next action relies on the screen that this one brings up, so the loop waits for
        // `shown` before it goes on.
        const [go, shown] = round[index % round.length]!;
        await go();
        // Not `waitFor`, whose handle would keep the element, and with it its whole screen.
        while (!(await shown.first().isVisible()))
          await app.page.evaluate(() => new Promise(requestAnimationFrame));
      }
    };
    await change(EARLY_CHANGES);
    const early = await weighPage(app.page);
    // The early changes count towards the total, so 270 more follow, which is nine rounds.
    await change(LATE_CHANGES - EARLY_CHANGES);
    return growth('after 300 changes of screen, against 30', early, await weighPage(app.page));
  } finally {
    await app.kill();
  }
}

/** Thirty changes through every screen, so that both measurements have the same code and screen. */
function roundOfScreens({ page, world }: SandboxApp): Change[] {
  const { landmarks } = world.world;
  // `exact` makes a string match the whole name, so that "Settings" does not also find a longer
  // name containing it. Regular expressions are not affected.
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
  const click = (target: Locator) => () => target.first().click();
  // Changing only the hash keeps the document loaded. A reload would start with a fresh heap and
  // hide what the earlier screens left behind.
  const visit = (path: string) => () => page.evaluate((to) => location.assign(`#${to}`), path);
  const leave: (shown: Locator) => Change = (shown) => [() => page.keyboard.press('Escape'), shown];
  const dialog = page.getByRole('dialog');
  const message = page.locator('#chat-area [data-message-id]');
  const card = page.getByRole('article');
  const tab = (name: string, shown: Locator): Change => [click(page.getByRole('tab', { name })), shown];
  const sections = page.getByRole('navigation', { name: 'Settings sections' });
  // The button is matched by the start of its name, so further text may follow the section's
  // title.
  const section = (name: string): Change => [
    click(sections.getByRole('button', { name: new RegExp(`^${name}`) })),
    page.getByRole('heading', { name }),
  ];
  // The order matters, since many entries start from the screen before them: the members button
  // belongs to the large group just opened, and each `leave` closes what the preceding entry
  // opened. The last entry leads back to the start of the next round.
  return [
    [visit(`/?chatId=${landmarks.showcase}`), message],
    [visit(`/?chatId=${landmarks.readOnlyChannel}`), message],
    [visit(`/?chatId=${landmarks.largeGroup}`), message],
    [click(page.locator('#chat-area').getByRole('button', { name: /members/ })), button('Manage')],
    leave(message),
    [click(button(/Organization dashboard/)), button(/^[1-9]\d* people/)],
    tab('Team', card),
    tab('Group Chats', card),
    tab('Contacts', page.locator('tbody tr')),
    [click(page.locator('tbody tr').getByRole('button')), button(/^Notes/)],
    leave(page.locator('tbody tr')),
    tab('Subgroups', card),
    tab('Overview', button(/^[1-9]\d* people/)),
    [click(button('Switch Organization')), dialog],
    leave(button('Settings')),
    [click(button(/^Open operation reports/)), dialog],
    leave(button('Settings')),
    [click(button(/^Settings/)), sections],
    ...[
      'Zulvo Account',
      'General',
      'Notifications and Sounds',
      'Privacy and Security',
      'Data and Storage',
      'Active Sessions',
      'Appearance',
      'Chat Folders',
      'Profile',
    ].map(section),
    [visit('/apps'), page.getByText('Apps')],
    [visit('/marketplace'), page.getByText('Marketplace')],
    [visit('/?chatId=clear'), page.locator('[data-list-row][data-chat-id]')],
  ];
}
