/*
 * Shows a group's info dialog and what can be reached from it: menus, members, settings, and
 * finally a second group where the user has few rights. `visit` is the building block: it opens
 * something, has a picture taken, optionally goes deeper, and presses Escape. Nested calls
 * therefore open and close dialogs like a stack, each level pressing Escape once for itself. The
 * `show…` functions serve as such inner steps or run directly from `walk`, and all of them expect
 * the dialog they work on to be open already.
 */
import type { Guide, Tour } from './tour';

/**
 * The label is matched from the start, so "Members" finds a row named "Members 40" but not
 * "Removed Members". It becomes part of a regular expression, so it must not contain characters
 * that are special there.
 */
const rowOf = ({ page }: Guide, label: string) =>
  page.getByRole('dialog').getByRole('button', { name: new RegExp(`^${label}`) });

async function openInfo({ page, button }: Guide, chatId: string): Promise<void> {
  // Runs inside the page: the new hash opens the chat, and the title is fetched because the button
  // that opens the info dialog is found by it.
  const title = await page.evaluate(async (id) => {
    location.assign(`#/?chatId=${id}`);
    const chat = await window.zulvo.chats.legacy.invoke('getChat', { chat_id: Number(id) });
    return (chat as { title: string }).title;
  }, chatId);
  await page.locator('#chat-area').getByRole('button').filter({ hasText: title }).first().click();
  await button('Manage').waitFor();
}

/** Opens a dialog, takes pictures of it and of its further steps, and closes it. */
async function visit(
  guide: Guide,
  name: string,
  opener: { click(): Promise<void> },
  inside?: () => Promise<void>,
) {
  await opener.click();
  await guide.show(name);
  // Runs while the dialog is still open, so Escape has to wait for it. For 'links' the order is:
  // open 'links', open 'new-link', Escape for 'new-link', Escape for 'links'.
  await inside?.();
  await guide.page.keyboard.press('Escape');
}

async function showMembers(guide: Guide): Promise<void> {
  const { page, show } = guide;
  // The first member without a rank, as the owner and the admins are filtered out by the text of
  // their rows.
  const member = page
    .getByRole('dialog')
    .locator('[data-index]')
    .filter({ hasNotText: /Owner|Admin/ })
    .first();
  const openMenu = () => member.click({ button: 'right' });
  await page.getByRole('heading', { name: /\d Members$/ }).scrollIntoViewIfNeeded();
  await show('member-menu', openMenu);
  const entries = {
    promote: 'Promote to admin',
    tag: 'Edit tag',
    restrict: 'Restrict user',
  };
  for (const [picture, name] of Object.entries(entries)) {
    // Every entry is chosen from a freshly opened menu.
    await openMenu();
    await visit(guide, picture, page.getByRole('menuitem', { name }));
  }
  await visit(guide, 'profile', member, () => showProfile(guide));
  await visit(guide, 'add-member', guide.button('Add member'));
}

async function showProfile(guide: Guide): Promise<void> {
  const profile = guide.page.getByRole('dialog', { name: 'User profile' });
  const openMenu = () => profile.getByRole('button', { name: 'More options' }).click();
  await guide.show('profile-menu', openMenu);
  await openMenu();
  // Fits both "Block user" and "Unblock user", whichever the menu offers.
  await visit(guide, 'block', guide.page.getByRole('menuitem', { name: /lock user$/ }));
  await profile.getByRole('button', { name: /Contact/ }).click();
  await guide.show('contact');
}

async function showGroupType(guide: Guide): Promise<void> {
  const { page, button, show } = guide;
  const openMenu = () => button('Link options').click();
  await show('link-menu', openMenu);
  await openMenu();
  await visit(guide, 'qr-code', page.getByRole('menuitem', { name: 'Get QR Code' }));
  await page.getByText('Public Group', { exact: true }).click();
  // Two characters are too few for a username, so the error appears and no public link is set.
  await page.getByPlaceholder('your_group_link').fill('ab');
  await page.getByText('This username is invalid').waitFor();
  await show('public');
}

async function showSettings(guide: Guide): Promise<void> {
  const row = (label: string) => rowOf(guide, label);
  await guide.button('Manage').click();
  await guide.show('manage');
  // Picture names are derived from the labels: 'Chat History' becomes 'chat-history'. Only the
  // first space is replaced, which is enough while no label has more than one.
  for (const label of [
    'Chat History',
    'Appearance',
    'Administrators',
    'Members',
    'Recent Actions',
    'Delete Group',
  ])
    await visit(guide, label.toLowerCase().replace(' ', '-'), row(label));
  await visit(guide, 'visibility', row('Visibility'), () => showGroupType(guide));
  await visit(guide, 'topics', row('Topics'), async () => {
    await guide.page.getByText('Enable Topics').click();
    await guide.show('topics-layout');
  });
  await visit(guide, 'reactions', row('Reactions'), async () => {
    await guide.page.getByText('Some Reactions').click();
    await guide.button('+ Add').click();
    await guide.button('🔥').click();
    await guide.show('some-reactions');
  });
  await visit(guide, 'links', row('Invite Links'), () => visit(guide, 'new-link', row('Create A New Link')));
  await visit(guide, 'permissions', row('Permissions'), async () => {
    await guide.button('5m').click();
    await guide.show('slow-mode');
    await visit(guide, 'removed', row('Removed Members'));
    // From here the dialogs go three deep on top of 'permissions': 'exceptions', 'add-exception',
    // 'exception'. As the calls return, three Escapes lead back.
    await visit(guide, 'exceptions', row('Exceptions'), () =>
      visit(guide, 'add-exception', row('Add Exception'), () =>
        visit(
          guide,
          'exception',
          guide.page.getByRole('dialog').locator('[data-long-list] button').first(),
          async () => {
            await guide.page.getByText('Custom...').click();
            await guide.show('exception-date');
          },
        ),
      ),
    );
  });
}

export const tour: Tour = {
  world: { workspaceSizes: [40], chats: 60 },
  async walk(guide) {
    const { app, page, button, show } = guide;
    await page.getByRole('navigation', { name: 'Main' }).waitFor();
    await openInfo(guide, app.world.world.landmarks.showcase);
    await show('info');
    const openMenu = () => rowOf(guide, 'More options').click();
    await show('menu', openMenu);
    // The dot in the first pattern stands for any character, so "Auto-delete" and "auto delete"
    // both fit.
    for (const [picture, name] of Object.entries({
      'auto-delete': /auto.delete/i,
      'add-to-folder': /folder/i,
    })) {
      await openMenu();
      await visit(guide, picture, page.getByRole('menuitem', { name }));
    }
    await visit(guide, 'photo', button('View group photo'));
    await visit(guide, 'media', rowOf(guide, 'Photos'));
    await visit(guide, 'leave', button('Leave'), async () => {
      await button('Appoint Another Owner').click();
      await page.getByRole('dialog').getByRole('listitem').first().click();
      await show('new-owner');
    });
    await showMembers(guide);
    await showSettings(guide);
    // Leaves the settings of the first group before the second one is opened.
    await page.keyboard.press('Escape');
    await openInfo(guide, app.world.world.landmarks.fewRightsGroup);
    await visit(guide, 'few-rights', button('Manage'));
  },
};
