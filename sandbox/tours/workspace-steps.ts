/** Steps in the workspace switcher and the reports, used by the tour and by the test of the real window. */
import type { Page } from 'playwright-core';
import type { World } from '../world/types';

/**
 * Playwright ignores `exact` for a regular expression, so a pattern must bring its own anchors.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });

export const openSwitcher = (page: Page) => button(page, 'Switch Organization').click();

export async function switchTo(page: Page, name: string): Promise<void> {
  await openSwitcher(page);
  await page.getByRole('tab', { name: 'Workspaces' }).click();
  // Matches part of the button's name, so a workspace whose name is contained in another's would
  // find two buttons and fail.
  await page.getByRole('dialog').getByRole('button', { name }).click();
}

export async function chooseSetting(page: Page, item: 'Edit Workspace' | 'Delete Workspace'): Promise<void> {
  await openSwitcher(page);
  await button(page, 'Workspace settings').click();
  await page.getByRole('menuitem', { name: item }).click();
}

export async function confirmWith(page: Page, password: string): Promise<void> {
  await page.getByLabel('Password', { exact: true }).fill(password);
  await button(page, 'Confirm').click();
}

/** Adds everybody who may be added to the subgroup, and to all its chats. */
export async function fillSubgroup(page: Page, name: string): Promise<void> {
  await button(page, /Organization dashboard/).click();
  // "12 people" matches and "0 people" does not, so this waits for a dashboard that has counted
  // its members.
  await button(page, /^[1-9]\d* people/).waitFor();
  await page.getByRole('tab', { name: 'Subgroups' }).click();
  await page
    .getByRole('article', { name, exact: true })
    .getByRole('button', { name: 'More options' })
    .click();
  await page.getByRole('menuitem', { name: 'Add Users' }).click();
  // Both steps have buttons of the same names. Waiting for the step's own text keeps the second
  // round from pressing those of the first.
  for (const step of ['Select workspace members', 'Select Chats for New Members']) {
    await page.getByText(step).first().waitFor();
    await button(page, /^Add All/).click();
    await button(page, /^Add Members/).click();
  }
}

export const NEW_SUBGROUP = 'Harvest crew';

/** Gives the first workspace a subgroup with these chats, which lacks exactly `missing` of the workspace's members. */
export function addSubgroup(world: World, chatIds: string[], missing: number): string[] {
  const { userId, nowMs } = world;
  const workspace = world.workspaces[0]!;
  // Holds fewer than `missing` if the workspace has too few plain members; the owner and
  // administrators are never left out.
  const outsiders = workspace.members
    .filter(({ role, invitation }) => role === 'member' && invitation === 'accepted')
    .slice(0, missing);
  const id = 'harvest-crew';
  // Open invitations go, so that the outsiders are the only members the subgroup lacks: of 36
  // accepted members with `missing` 2, it gets 34.
  workspace.members = workspace.members.filter(({ invitation }) => invitation === 'accepted');
  // The spread is read before the insertion, so it copies the creator, date and avatar of the
  // subgroup that was first until now.
  workspace.subgroups.unshift({
    ...workspace.subgroups[0]!,
    id,
    name: NEW_SUBGROUP,
    members: workspace.members
      .filter((member) => !outsiders.includes(member))
      .map(({ telegramUserId }) => ({ telegramUserId, role: 'member', joinedAtMs: nowMs - 1000 })),
  });
  for (const telegramChatId of chatIds) {
    // Appending keeps the first chat as the template. Chat ids begin with a minus, which gives ids
    // like "harvest-crew-1001800000003"; a repeated chat id would repeat the whole id.
    workspace.chats.push({
      ...workspace.chats[0]!,
      id: `${id}${telegramChatId}`,
      telegramChatId,
      onboardedById: userId,
      subgroupId: id,
      subgroupAddedById: userId,
    });
  }
  return outsiders.map(({ telegramUserId }) => telegramUserId);
}
