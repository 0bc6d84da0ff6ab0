/** Where one can write: how to get there, and the field. */
import type { Locator, Page } from 'playwright-core';
import type { SandboxApp } from '../launch';
import { openSwitcher } from '../tours/workspace-steps';

/**
 * `open` has to come first: it brings the app to the place and resolves when the field is visible.
 * `field` only describes where to look, and the page is searched anew whenever the locator is
 * used.
 */
export interface Desk {
  name: string;
  open(app: SandboxApp): Promise<unknown>;
  field(page: Page): Locator;
  /** What is written first; a search must find something. */
  start: string;
}

/**
 * Makes each address new. Opening chat 5 twice gives `chatId=5&notificationAt=1` and then
 * `notificationAt=2`; the same address again would change nothing, and the page would not hear of
 * it.
 */
let openings = 0;

/** Like a press on a notification, which opens a chat even if the address names it already. */
async function openChat(page: Page, chatId: string): Promise<void> {
  openings += 1;
  await page.getByRole('navigation', { name: 'Main' }).waitFor(); // a page that still loads would go elsewhere
  await page.evaluate(
    (query) => location.assign(`#/?${query}`),
    `chatId=${chatId}&notificationAt=${openings}`,
  );
  // Until the area names the new chat, the next step could still act on the one shown before.
  await page.locator(`#chat-area[data-open-chat-id="${chatId}"]`).waitFor();
}

/**
 * The makers below only describe a step, and nothing happens before it gets an app. So the lists
 * can be built while the module loads, and ids are looked up in the world that is running.
 */
type Step = (app: SandboxApp) => Promise<unknown>;

/**
 * Several buttons may share a name, and Playwright refuses to click when more than one matches;
 * hence `last` here and `first` in the next maker. `exact` counts for strings only, a pattern
 * decides for itself.
 */
const button =
  (name: string | RegExp): Step =>
  ({ page }) =>
    page.getByRole('button', { name, exact: true }).last().click();
const first =
  (name: string | RegExp): Step =>
  ({ page }) =>
    page.getByRole('button', { name, exact: true }).first().click();
/**
 * A string matches any part of an entry's name here, in either case, and exactly one entry may
 * match. Where a longer entry could contain the word, pass an anchored pattern such as `/^Edit$/`.
 */
const item =
  (name: string | RegExp): Step =>
  ({ page }) =>
    page.getByRole('menuitem', { name }).click();
const tab =
  (name: string): Step =>
  ({ page }) =>
    page.getByRole('tab', { name }).last().click();
/**
 * Only the beginning of the name has to fit, so a row may go on with other text after
 * "Visibility". The name becomes a pattern unescaped: characters such as "(" or "?" would change
 * its meaning.
 */
const row =
  (name: string): Step =>
  ({ page }) =>
    page
      .getByRole('dialog')
      .getByRole('button', { name: new RegExp(`^${name}`) })
      .click();
const text =
  (name: string): Step =>
  ({ page }) =>
    page.getByText(name, { exact: true }).last().click();

const dashboard = (name: string): Step[] => [first(/^Organization dashboard/), tab(name)];
const section = (name: string): Step[] => [
  first(/^Settings/),
  ({ page }) =>
    page
      .getByRole('navigation', { name: 'Settings sections' })
      .getByRole('button', { name: new RegExp(`^${name}`) })
      .click(),
];
const chat =
  (landmark: 'showcase' | 'largeGroup' | 'slowModeGroup' | 'keyboardBot'): Step =>
  ({ page, world: { world } }) =>
    openChat(page, world.landmarks[landmark]);
/**
 * Stays within the conversation, since names such as "More options" also occur elsewhere, as on
 * the cards of subgroups.
 */
const inChat =
  (name: string | RegExp, which: 'first' | 'last' = 'last'): Step =>
  ({ page }) =>
    page
      .getByRole('region', { name: 'Conversation' })
      .getByRole('button', { name, exact: typeof name === 'string' })
      [which]()
      .click();
/** Chooses an entry from the menu of a message that the user has just written on the phone. */
const message =
  (entry: RegExp): Step =>
  async (app) => {
    const { showcase } = app.world.world.landmarks;
    // The id of the new message finds exactly its element below. The showcase chat must already be
    // open, as its message is looked for in the chat area.
    const { id } = app.telegram.as(app.world.world.userId).send(showcase, 'Shall we start at seven?');
    const toBottom = app.page.getByRole('button', { name: 'Scroll to bottom' });
    if (await toBottom.isVisible()) await toBottom.click(); // a press may have led to older messages
    await app.page.locator(`#chat-area [data-message-id="${id}"]`).click({ button: 'right' });
    await item(entry)(app);
  };
/**
 * Opens the group's dialog from the header of its chat; `manage` and `member` go on from there.
 */
const group: Step[] = [
  chat('largeGroup'),
  ({ page }) => page.locator('#chat-area header').first().getByRole('button').first().click(),
];
const manage: Step[] = [...group, button('Manage')];
const member =
  (entry: RegExp): Step =>
  async (app) => {
    const { page } = app;
    await page.getByRole('heading', { name: /\d Members$/ }).scrollIntoViewIfNeeded();
    // Skips the rows that mention an owner or administrator, because the entry wanted is the one
    // that promotes a plain member. A member whose name contains "Admin" would be skipped as well.
    await page
      .getByRole('dialog')
      .locator('[data-index]')
      .filter({ hasNotText: /Owner|Admin/ })
      .first()
      .click({ button: 'right' });
    await item(entry)(app);
  };
const contact: Step[] = [
  ...dashboard('Contacts'),
  ({ page }) => page.locator('tbody tr').first().getByRole('button').first().click(),
];
const subgroupCard =
  (entry: string): Step =>
  async (app) => {
    await app.page.getByRole('article').first().getByRole('button', { name: 'More options' }).click();
    await item(entry)(app);
  };

const desk = (name: string, field: string, steps: Step[], start = 'Dear '): Desk => ({
  name,
  // One step after the other, as each acts on what the one before has opened. A step that fails
  // ends the opening, and its error reaches the caller.
  async open(app) {
    for (const step of steps) await step(app);
    await fieldOf(app.page, field).waitFor();
  },
  field: (page) => fieldOf(page, field),
  start,
});
/**
 * A "#" or "[" marks a CSS selector, as in `#chat-area .ProseMirror`; anything else, such as
 * "Group Name", is the exact accessible name of a text box. A label that contains one of these
 * characters would therefore be taken for a selector. `last` applies to both kinds.
 */
const fieldOf = (page: Page, field: string) =>
  (/[#[]/.test(field) ? page.locator(field) : page.getByRole('textbox', { name: field, exact: true })).last();

const MESSAGE = '#chat-area .ProseMirror';
const SEARCH = 'a';

/**
 * The order matters at the end, where the session is given up. Desks do not close what they have
 * opened, so a dialog may still be there when the next one begins.
 */
export const desks: Desk[] = [
  desk('a message', MESSAGE, [chat('showcase')]),
  desk('a poll', 'Question', [chat('showcase'), inChat('More options', 'last'), item('Create poll')]),
  desk('a caption', MESSAGE, [chat('showcase'), attachFile]),
  desk('a reply', MESSAGE, [chat('showcase'), message(/^Reply$/)]),
  desk('a correction', MESSAGE, [chat('showcase'), message(/^Edit$/)]),
  desk('a search for emoji', 'Search emoji', [chat('showcase'), inChat('Toggle emoji picker')], SEARCH),
  desk('a link', 'Link URL', [chat('showcase'), inChat('Link')]),
  desk('a message to a bot', MESSAGE, [chat('keyboardBot')]),
  desk('a comment', 'Comment', [
    ({ page, world: { world } }) => openChat(page, world.telegram.discussions[0]!.channelId),
    inChat(/comment/i),
  ]),
  desk('a search for messages', 'Search messages', [chat('showcase'), openSearch], SEARCH),
  desk('a search for chats', 'Search chats', [chat('showcase')], SEARCH),
  desk('a folder', 'Folder name', [button('Create folder')]),
  desk(
    'a search for chats of a folder',
    'Search chats...',
    [button('Create folder'), button('Add chats')],
    SEARCH,
  ),
  desk(
    'a search for whom to forward to',
    'Search chats...',
    [chat('showcase'), message(/^Forward$/)],
    SEARCH,
  ),
  desk('a new group', 'Name', [first('Create new chat'), item('New Group')]),

  desk('the name of a group', 'Group Name', manage),
  desk('a description of a group', 'Description (Optional)', manage),
  desk('the address of a group', 'Link', [...manage, row('Visibility'), text('Public Group')]),
  desk('an invite link', 'Link Name', [...manage, row('Invite Links'), row('Create A New Link')]),
  desk('the title of an administrator', 'Custom title', [...group, member(/Promote to admin/)]),
  desk('a search for members', 'Search members', [...group, button('Add member')], SEARCH),

  desk('an invitation', 'Invitation note (optional)', [...dashboard('Team'), button('Invite Member')]),
  desk(
    'a search for whom to invite',
    '[role=dialog] input[enterkeyhint=search]',
    [...dashboard('Team'), button('Invite Member')],
    SEARCH,
  ),
  desk('a search for colleagues', 'Search members by name or username...', dashboard('Team'), SEARCH),
  desk('a quick link', 'Display text', [...dashboard('Overview'), button('Add quick link')]),
  desk('a subgroup', 'Name', [...dashboard('Subgroups'), subgroupCard('Edit')]),
  desk('a password', 'Password', [...dashboard('Subgroups'), subgroupCard('Delete')]),
  desk('a chat for a workspace', 'Name', [...dashboard('Group Chats'), button('Create Chat')]),
  desk(
    'a search for chats to import',
    'Search chats',
    [...dashboard('Group Chats'), button('Import Chats')],
    SEARCH,
  ),
  desk('a workspace', 'Name', [({ page }) => openSwitcher(page), button('New workspace')]),
  desk('feedback', 'Feedback title', [button('Send beta feedback')]),

  desk('a search for contacts', 'Search contacts', dashboard('Contacts'), SEARCH),
  desk(
    'a search for contacts to import',
    'Search contacts',
    [...dashboard('Contacts'), button('Import Contacts')],
    SEARCH,
  ),
  desk('a note', 'Add a note', [...contact, button(/^Notes/)]),
  desk('the name of a contact', 'First name', [...contact, button('Edit Zulvo Contact')]),
  desk(
    'a search for companies',
    '[aria-label="Search or create company"]',
    [...contact, button('Edit Zulvo Contact'), button('Company')],
    SEARCH,
  ),
  desk(
    'a search for subgroups',
    'Search subgroups',
    [...dashboard('Contacts'), first(/^Actions for /), item(/^(Add|Move) to /)],
    SEARCH,
  ),

  desk('a bio', 'Bio', section('Profile')),
  desk('a recovery address', 'Recovery email', section('Zulvo Account')),
  desk(
    'a search for people who may',
    '[role=dialog] input[enterkeyhint=search]',
    [...section('Privacy'), button(/^Last Seen/), button(/^(Always|Never) /)],
    SEARCH,
  ),
  // The last one: it ends the session.
  desk('a forgotten password', 'New Zulvo password', [
    async ({ backend }) => {
      // The click that follows waits until the page shows "Forgot password?", so the page has time
      // to notice that its session is gone.
      backend.signIn.revokeSessions();
      backend.expireTokens();
      backend.dropSockets();
    },
    button('Forgot password?'),
    button('Send reset code'),
  ]),
];

/** For a program where nobody is signed in. */
export const firstDesk = desk('a first password', 'Zulvo password', [
  async ({ page, world }) => {
    // The form takes the number without its country code: "+19175550123" is typed as "9175550123".
    const { phone, code } = world.credentialsOf(world.world.newcomerId);
    await page.getByPlaceholder('(917) 555-0123').fill(phone.replace('+1', ''));
    await page.keyboard.press('Enter');
    // Only the first digit's box is clicked; the page itself has to move on from box to box while
    // the code is typed.
    await page.getByLabel('Code digit 1').click();
    await page.keyboard.type(code);
  },
  button('Submit'),
]);

/** The button would close it again. */
async function openSearch(app: SandboxApp): Promise<void> {
  // `isVisible` answers at once and does not wait, so the chat must be open before this step.
  if (!(await fieldOf(app.page, 'Search messages').isVisible())) await inChat('Search')(app);
}

async function attachFile({ page }: SandboxApp): Promise<void> {
  // The button that removes the file shows that it is attached. If it is there already, a second
  // paste would add the file again.
  const attached = page.getByRole('button', { name: 'Remove Minutes.pdf' }).first();
  if (await attached.isVisible()) return;
  await page.getByRole('region', { name: 'Conversation' }).evaluate((pane) => {
    // The file is made in the page, because a `DataTransfer` cannot be handed over from here. The
    // event does not bubble by default, so it is dispatched on the conversation's region itself
    // and not on something inside it.
    const data = new DataTransfer();
    data.items.add(new File([new Uint8Array(9)], 'Minutes.pdf'));
    pane.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data }));
  });
  await attached.waitFor();
}
