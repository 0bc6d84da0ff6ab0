/*
 * Drives the contacts table of a workspace in a launched app and compares what the page shows with
 * what the simulated backend stores for the signed-in user. One app serves the whole run, and the
 * tests depend on their order: the import picks a contact whose id the later tests use to rename
 * it, add notes, read it offline, hand it over and delete it. Failures are armed at the backend
 * before the step that should meet them. After each test the collected faults must be an empty
 * list, so an unexpected one fails a test whose page looked right.
 */
import type { Locator } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

const organizationId = 'workspace-1';
const patiently = { timeout: 90_000 };
const ROAD_MS = 240_000;

let outside: Outside;
let app: SandboxApp;
let faults: ReturnType<typeof watchFaults>;

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
const dialog = (name: string | RegExp) => app.page.getByRole('dialog', { name });
const sees = (text: string | RegExp) => app.page.getByRole('dialog').getByText(text).first().waitFor();
const stored = () => app.backend.contacts.of(organizationId).visibleTo(outside.world.userId);
const search = (text: string) =>
  app.page.getByPlaceholder('Search contacts by name or username...').fill(text);

const colleague = () =>
  outside.world.workspaces[0]!.members.find(
    ({ role, invitation }) => role !== 'owner' && invitation === 'accepted',
  )!;

/**
 * The contact itself is the one match, so true means that no other visible name contains the text.
 * A later test searches for the chosen name and expects a single row.
 */
const hasOneMatch = (text: string) => stored().filter(({ name }) => name.includes(text)).length === 1;

/**
 * Presses a control if it is there and enabled, in one step. Each refresh disables the controls for a moment, and an
 * ordinary click, which looks first and presses afterwards, is lost when a refresh begins in between.
 */
const pressIfEnabled = (control: Locator) =>
  control.evaluateAll(([element]) => {
    // Without a match the array is empty and `element` is undefined, so the answer is false and a
    // poll can try again. Of several matches, the first is pressed.
    if (!element || element.matches(':disabled, [aria-disabled="true"]')) return false;
    (element as HTMLElement).click();
    return true;
  });
const press = (control: Locator) =>
  expect.poll(() => pressIfEnabled(control), { ...patiently, message: `pressing ${control}` }).toBe(true);

/** A refresh can also undo a choice, so it is made until `outcome` shows. */
const chooseUntil = (choice: Locator, outcome: () => Promise<boolean>) =>
  expect
    .poll(
      async () => {
        // The outcome is looked at before the press, so a choice that has already taken effect is
        // not made a second time.
        if (await outcome()) return true;
        await pressIfEnabled(choice);
        return false;
      },
      { ...patiently, message: `choosing ${choice}` },
    )
    .toBe(true);

async function chooseAction(name: string): Promise<void> {
  await button('More actions').click();
  await press(app.page.getByRole('menuitem', { name }));
}

beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [12], chats: 500 } });
  app = await launchApp({ world: outside });
  // The watch begins before signing in, so that faults during sign-in can be reported as well.
  faults = watchFaults(app);
  app.page.setDefaultTimeout(patiently.timeout);
  await app.signIn();
  await app.page.setViewportSize({ width: 1280, height: 900 });
  await button(/Organization dashboard/).click();
  await app.page.getByRole('tab', { name: 'Contacts' }).click();
}, ROAD_MS);
afterEach(async () => expect(await faults()).toEqual([]));
afterAll(async () => {
  await app.kill();
  await outside.close();
});

describe('the life of a contact', { timeout: ROAD_MS }, () => {
  // Set by the import test. The tests after it find nothing without it, so they cannot run alone.
  let contactId: string;
  // Read afresh from the backend on each call; undefined once the contact is gone or the user may
  // no longer see it.
  const contact = () => stored().find(({ id }) => id === contactId);

  it('is imported with more than a hundred others, of whom the last batch is refused', async () => {
    const before = new Set(stored().map(({ id }) => id));
    await press(button('Import Contacts'));
    await dialog('Import Contacts').getByPlaceholder('Search contacts').fill('a');
    const submit = button(/^Import \d+ Contacts$/);
    await chooseUntil(button('Add All'), () => submit.isVisible());
    const count = Number(/\d+/.exec(await submit.innerText()));
    expect(count).toBeGreaterThan(100);
    // Contacts travel in batches of 50, and the last batch holds the remainder, or a full 50 if
    // there is none. With 130 contacts, 30 are refused after (130 - 30) / 50 = 2 good batches;
    // with 150, the remainder 0 becomes 50, again after 2 good ones.
    const refused = count % 50 || 50;
    app.backend.answer('ImportContacts', ({ proceed }) => proceed(), (count - refused) / 50);
    // Armed after the passing answers, so that it meets the last batch and not the first.
    app.backend.fail('ImportContacts', { kind: 'graphql', message: 'Throttled' });
    await press(submit);

    await sees(/^Some contacts need attention\. .*: Throttled$/);
    expect(stored()).toHaveLength(before.size + count - refused);
    // The dialog now offers just the refused contacts, so the second import adds those without
    // repeating the others.
    await press(button(new RegExp(`^Import ${refused} Contacts?$`)));
    await dialog('Import Contacts').waitFor({ state: 'hidden' });
    expect(stored()).toHaveLength(before.size + count);
    // The contact has to be new, owned by the user, who later transfers it, and unmistakable in a
    // search.
    contactId = stored().find(
      ({ id, name, ownerId }) => !before.has(id) && ownerId === outside.world.userId && hasOneMatch(name),
    )!.id;
  });

  it('is named and labelled, while a colleague changes the workspace and the next look at it fails', async () => {
    const { name } = contact()!;
    await search(name);
    await expect
      .poll(() => app.page.locator('tbody tr').allInnerTexts(), patiently)
      .toEqual([expect.stringContaining(name)]);
    await button(`Actions for ${name}`).click();
    await press(app.page.getByRole('menuitem', { name: 'Edit fields' }));
    await app.page.getByLabel('First name').fill('Zenobia');
    // Armed before the colleague's change, which is what makes the app look at the workspace
    // again. It goes on failing until `endFailures` is called.
    const endFailures = app.backend.fail(
      'SyncContacts',
      { kind: 'http', status: 503 },
      Number.POSITIVE_INFINITY,
    );
    await app.backend.act(colleague().telegramUserId, 'addContactNote', {
      input: {
        organizationId,
        contactId: stored()[0]!.id,
        body: 'About somebody else',
        visibility: 'shared',
      },
    });
    await app.page.getByTitle('Contact permissions are refreshing').first().waitFor();
    endFailures();
    // Typed after the failed refresh, while the first name was typed before it. The full name
    // checked at the end shows that the open form kept both.
    await app.page.getByLabel('Last name').fill('Quill');
    await press(button('Company'));
    await app.page.getByLabel('Search or create company').fill('Inkworks');
    await app.page.getByText('Create:').click();
    await button('Remove Inkworks').first().waitFor();
    await app.page.getByLabel('Search or create company').press('Escape');
    await press(button('Save'));
    await button('Save').waitFor({ state: 'hidden' });
    await dialog('Zenobia Quill contact details').getByText('Inkworks').waitFor();
    expect([contact()?.name, contact()?.labelIds.company.length]).toEqual(['Zenobia Quill', 1]);
  });

  it("keeps a refused note's words, and shows a colleague's note at once", async () => {
    await button('Notes').click();
    const composer = app.page.getByPlaceholder('Add a note…');
    await composer.fill('Met at the fair');
    app.backend.fail('AddContactNote', { kind: 'graphql', message: 'CONTACT_SHARED_NOTE_LIMIT_EXCEEDED' });
    await press(button('Post'));
    await sees('This contact already has 20 shared notes.');
    expect(await composer.inputValue()).toBe('Met at the fair');
    // The failure was good for one request, so posting the same kept words again succeeds.
    await press(button('Post'));
    await app.page.getByRole('article').getByText('Met at the fair').waitFor();

    await app.backend.act(colleague().telegramUserId, 'addContactNote', {
      input: { organizationId, contactId, body: 'Prefers mornings', visibility: 'shared' },
    });
    await sees('Prefers mornings');
  });

  it('stays readable offline', async () => {
    await app.page.context().setOffline(true);
    await app.page.getByTitle('Reconnect to use this action').first().waitFor();
    await sees('Prefers mornings');
    await button('Back to contact').click();
    await sees('Inkworks');
    expect(await button('Edit Zulvo Contact').isDisabled()).toBe(true);
    // The next test changes the contact, which needs the connection.
    await app.page.context().setOffline(false);
  });

  it('is limited to two people, handed to a colleague and deleted', async () => {
    await chooseAction('Manage access…');
    await app.page.getByRole('combobox', { name: 'Visibility' }).click();
    await app.page.getByRole('option', { name: /^Limited/ }).click();
    const people = dialog(/^Manage access/).getByRole('checkbox');
    await sees('Choose at least one active workspace member');
    const place = await people.last().boundingBox();
    // Boxes that are already checked or cannot be changed are passed over, so this adds one person
    // and brings the number to two.
    await press(dialog(/^Manage access/).getByRole('checkbox', { checked: false, disabled: false }));
    await expect.poll(() => button('Save changes').isEnabled(), patiently).toBe(true);
    expect(await people.last().boundingBox()).toEqual(place); // or the next press would hit a neighbour
    await press(button('Save changes'));
    await dialog(/^Manage access/).waitFor({ state: 'hidden' });
    await sees('Limited access · 2 people');

    await chooseAction('Transfer ownership');
    const colleagues = dialog(/^Transfer ownership/).getByRole('button', { name: /Workspace member/ });
    // Here the outcome is itself a press. Each round first tries Transfer, which works once a
    // colleague is chosen, and chooses a colleague if it did not.
    await chooseUntil(colleagues, () => pressIfEnabled(button('Transfer')));
    await dialog(/^Transfer ownership/).waitFor({ state: 'hidden' });
    expect(contact()?.ownerId).not.toBe(outside.world.userId);

    await chooseAction('Delete from workspace');
    await button('Delete contact').click();
    await dialog(/contact details/).waitFor({ state: 'hidden' });
    await expect.poll(contact, patiently).toBeUndefined();
  });
});

it('shows every column in a small window, beside the row’s buttons', { timeout: ROAD_MS }, async () => {
  // The field still holds the name searched for earlier, which would narrow the rows.
  await search('');
  await app.page.setViewportSize({ width: 800, height: 600 });
  const menu = button(/^Actions for/).first();
  for (const name of ['Company', 'Position', 'Known by', 'Last message']) {
    // A trial click scrolls to the header and checks that it could receive the click, but does not
    // press it, so the sort order stays as it is. A header covered by something else fails here.
    await app.page.getByRole('columnheader', { name }).click({ trial: true });
    // With the table scrolled to this column, the row's menu must still begin inside the 800 pixel
    // window. A missing box gives undefined, which fails the comparison.
    expect((await menu.boundingBox())?.x).toBeLessThan(800);
  }
});
