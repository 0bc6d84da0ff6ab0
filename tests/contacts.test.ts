import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { watchFaults } from '../sandbox/faults';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

const organizationId = 'workspace-1';
const patiently = { timeout: 30_000 };
const ROAD_MS = 180_000;

let outside: Outside;
let app: SandboxApp;
let faults: Awaited<ReturnType<typeof watchFaults>>;

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });
const dialog = (name: string | RegExp) => app.page.getByRole('dialog', { name });
const sees = (text: string | RegExp) => app.page.getByRole('dialog').getByText(text).first().waitFor();
const stored = () => app.backend.contacts.of(organizationId).visibleTo(outside.world.userId);
const search = (text: string) =>
  app.page.getByPlaceholder('Search contacts by name or username...').fill(text);

const hasOneMatch = (text: string) => stored().filter(({ name }) => name.includes(text)).length === 1;

async function chooseAction(name: string): Promise<void> {
  await button('More actions').click();
  await app.page.getByRole('menuitem', { name }).click();
}

beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [12], chats: 500 } });
  app = await launchApp({ world: outside });
  faults = await watchFaults(app);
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
  let contactId: string;
  const contact = () => stored().find(({ id }) => id === contactId);

  it('is imported with more than a hundred others, of whom the last batch is refused', async () => {
    const before = new Set(stored().map(({ id }) => id));
    await button('Import Contacts').click();
    await dialog('Import Contacts').getByPlaceholder('Search contacts').fill('a');
    const submit = button(/^Import \d+ Contacts$/);
    // "Add All" does nothing until the search is answered, and gives up when the people change under it.
    const addAll = dialog('Import Contacts').getByText('Add All', { exact: true });
    const pressUntilSelected = async () => {
      if (await submit.isVisible()) return true;
      await addAll.evaluateAll((found) => (found[0] as HTMLElement | undefined)?.click());
      return false;
    };
    await expect.poll(pressUntilSelected, { timeout: 90_000, interval: 500 }).toBe(true);
    const count = Number(/\d+/.exec(await submit.innerText()));
    expect(count).toBeGreaterThan(100);
    const refused = count % 50 || 50;
    app.backend.answer('ImportContacts', ({ proceed }) => proceed(), (count - refused) / 50);
    app.backend.fail('ImportContacts', { kind: 'graphql', message: 'Throttled' });
    await submit.click();

    await sees(/Some contacts need attention: \d+: Throttled/);
    expect(stored()).toHaveLength(before.size + count - refused);
    await button(new RegExp(`^Import ${refused} Contacts?$`)).click();
    await dialog('Import Contacts').waitFor({ state: 'hidden' });
    expect(stored()).toHaveLength(before.size + count);
    contactId = stored().find(
      ({ id, name, ownerId }) => !before.has(id) && ownerId === outside.world.userId && hasOneMatch(name),
    )!.id;
  });

  it('is named and labelled', async () => {
    const { name } = contact()!;
    await search(name);
    await expect.poll(() => app.page.locator('tbody tr').count(), patiently).toBe(1);
    await button(`Actions for ${name}`).click();
    await app.page.getByRole('menuitem', { name: 'Edit fields' }).click();
    await app.page.getByLabel('First name').fill('Zenobia');
    await app.page.getByLabel('Last name').fill('Quill');
    await button('Company').click();
    await app.page.getByLabel('Search or create company').fill('Inkworks');
    await app.page.getByText('Create:').click();
    await button('Remove Inkworks').first().waitFor();
    await app.page.getByLabel('Search or create company').press('Escape');
    await button('Save').click();
    await button('Save').waitFor({ state: 'hidden' });
    await dialog('Zenobia Quill contact details').getByText('Inkworks').waitFor();
    expect([contact()?.name, contact()?.labelIds.company.length]).toEqual(['Zenobia Quill', 1]);
  });

  it("keeps a refused note's words, and shows a colleague's note at once", async () => {
    await button('Notes').click();
    const composer = app.page.getByPlaceholder('Add a note…');
    await composer.fill('Met at the fair');
    app.backend.fail('AddContactNote', { kind: 'graphql', message: 'CONTACT_SHARED_NOTE_LIMIT_EXCEEDED' });
    await button('Post').click();
    await sees('This contact already has 20 shared notes.');
    expect(await composer.inputValue()).toBe('Met at the fair');
    await button('Post').click();
    await app.page.getByRole('article').getByText('Met at the fair').waitFor();

    const colleague = outside.world.workspaces[0]!.members.find(
      ({ role, invitation }) => role !== 'owner' && invitation === 'accepted',
    )!;
    await app.backend.act(colleague.telegramUserId, 'addContactNote', {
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
    await app.page.context().setOffline(false);
  });

  it('is limited to two people, handed to a colleague and deleted', async () => {
    await chooseAction('Manage access…');
    await app.page.getByRole('combobox', { name: 'Visibility' }).click();
    await app.page.getByRole('option', { name: /^Limited/ }).click();
    await app.page.getByRole('checkbox', { checked: false, disabled: false }).first().click();
    await button('Save changes').click();
    await sees('Limited access · 2 people');

    await chooseAction('Transfer ownership');
    await dialog(/^Transfer ownership/)
      .getByRole('button', { name: /Workspace member/ })
      .first()
      .click();
    await button('Transfer').click();
    await dialog(/^Transfer ownership/).waitFor({ state: 'hidden' });
    expect(contact()?.ownerId).not.toBe(outside.world.userId);

    await chooseAction('Delete from workspace');
    await button('Delete contact').click();
    await dialog(/contact details/).waitFor({ state: 'hidden' });
    await expect.poll(contact, patiently).toBeUndefined();
  });
});
