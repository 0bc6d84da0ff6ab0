/*
 * Drives the panels of groups in a running window and compares what is done there with what the
 * sandbox's Telegram was asked or has stored. One world and one app serve all the tests, so
 * renamed groups, revoked links and recorded requests carry over from one test to the next. A test
 * opens a card, works through its rows and dialogs, and then looks at the record of requests or
 * asks Telegram itself from within the page. Since that record keeps growing, most checks compare
 * the part added during an action, or the last entry. Tests that need a fresh group create one
 * first.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type * as Td from 'tdlib-types';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { restOfAnimations } from '../sandbox/catalogue/animations';
import { watchFaults } from '../sandbox/faults';
import { createOutside, launchApp, type Outside, type SandboxApp } from './launch';

// A group's panels in the real window: what is saved there is found in the sandbox's Telegram.

const patience = { timeout: 20_000 };
let outside: Outside;
let app: SandboxApp;
let faults: () => Promise<string[]>;

// The watch for faults begins before the sign-in, so that faults during it count as well. The
// world has to exist first, since the app is launched into it.
beforeAll(async () => {
  outside = await createOutside({ world: { workspaceSizes: [40], chats: 60 } });
  app = await launchApp({ world: outside });
  faults = watchFaults(app);
  await app.signIn();
  await app.page.getByRole('navigation', { name: 'Main' }).waitFor();
});
// If the start failed, one or both are still undefined; the question marks keep a second error
// from covering the first. The app goes before the world it talks to.
afterAll(async () => {
  await app?.kill();
  await outside?.close();
});

/**
 * Calls Telegram by the page's own bridge. The function runs in the page and sees no variables
 * from here, and evaluate passes on a single argument, hence the pair.
 */
const ask = (method: string, fields: Record<string, unknown>) =>
  app.page.evaluate(([name, params]) => window.zulvo.chats.legacy.invoke(name, params), [
    method,
    fields,
  ] as const);
const chatOf = async (id: string) => (await ask('getChat', { chat_id: Number(id) })) as Td.chat;
const dialog = (name: string) => app.page.getByRole('dialog', { name, exact: true });
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
/**
 * The name is matched at its beginning, because a row's button also holds its present value, such
 * as "None" after "Reactions". The label becomes part of a pattern, so signs like brackets in it
 * would need escaping.
 */
const row = (label: string) =>
  app.page.getByRole('dialog').getByRole('button', { name: new RegExp(`^${label}`) });

/**
 * Matches setChatPhoto or toggleSupergroupIsForum, but not addChatMember, deleteChat or
 * revokeChatInviteLink. Tests about those ask for the requests of that one method.
 */
const changes = () => app.telegram.requests().filter(({ _ }) => /^(set|toggle)(Chat|Supergroup)/.test(_));
const menuItem = (name: string) => app.page.getByRole('menuitem', { name, exact: true });
/**
 * Tests repeat the refused action straight away and expect it to succeed, so they count on a
 * refusal that holds for one call.
 */
const refuse = (method: string, message: string) => app.telegram.fail(method, { code: 400, message });

/** All changes of a group that the program requests during the action, once `last` has reached Telegram. */
async function sentBy(last: string, action: () => Promise<unknown>) {
  // Both counts have to be taken before the action. If `last` was requested twice before, this
  // waits for the third. A change requested after `last` may be missing from the result, so `last`
  // should name the final one.
  const before = changes().length;
  const count = app.telegram.requests(last).length;
  await action();
  await app.telegram.arrived(last, count + 1);
  return changes().slice(before);
}

/** Opens the information about the chat's group or person. */
async function openCard(chatId: string) {
  // Dialogs can lie on top of each other, so Escape is pressed until none with a Close or Cancel
  // button is left. Otherwise the click on the chat's title below would hit a dialog.
  const close = app.page.getByRole('dialog').getByRole('button', { name: /^(Close|Cancel)$/ });
  while (await close.count()) await app.page.keyboard.press('Escape');
  // Asked anew each time, because a test here renames a group and the button is found by its
  // title.
  const { title } = await chatOf(chatId);
  await app.page.evaluate((id) => location.assign(`#/?chatId=${id}`), chatId);
  await app.page.locator('#chat-area').getByRole('button').filter({ hasText: title }).first().click();
}

async function openInfo(chatId: string) {
  // Waiting for "Leave" ties this to groups that the user belongs to. For a person's card the
  // first test uses openCard.
  await openCard(chatId);
  await button('Leave').waitFor();
}

/**
 * A closed dialog does not prove that Telegram agreed: the refused change of the chat history
 * closes its dialog too. What was saved has to be checked separately.
 */
async function save(title: string) {
  await dialog(title).getByRole('button', { name: 'Save' }).click();
  await dialog(title).waitFor({ state: 'detached' });
}

it('leaves "Message" below the words about a group or a person while their media are counted', async () => {
  const { items } = await app.invoke('td:listChats', {
    listKey: 'main',
    filters: { category: 'direct_messages' },
    limit: 50,
  });
  // Bots are passed over, since the test wants the card of a person.
  const friend = items.find(({ chatId }) => !outside.world.telegram.bots.some(({ id }) => id === chatId))!;
  const bio = { _: 'formattedText', text: 'Ask me about tea.', entities: [] };
  // Gives the same bio for whichever user is asked about, until forgetBio takes the answer back at
  // the end. Later tests then get the ordinary information again.
  const forgetBio = app.telegram.answer('getUserFullInfo', () => ({ _: 'userFullInfo', bio }));
  const words = {
    [outside.world.landmarks.showcase]: 'One message of every kind.',
    [friend.chatId]: bio.text,
  };
  for (const [chatId, text] of Object.entries(words)) {
    // Has to be in place before the card opens, or the count could arrive before the first
    // measurement.
    const release = app.telegram.hold('getChatMessageCount');
    await openCard(chatId);
    const about = app.page.getByRole('dialog').getByText(text);
    await about.waitFor();
    // A position measured in the middle of an animation would differ for no good reason, so
    // animations are dealt with in the page before each measurement.
    const place = async () => {
      await app.page.evaluate(restOfAnimations);
      return (await button('Message').boundingBox())!;
    };
    const before = await place();
    expect(before.y).toBeGreaterThan((await about.boundingBox())!.y);
    release();
    await row('Photos').waitFor();
    // The Photos row shows that the counts have arrived. The button must be where it was without
    // them, to the pixel.
    expect(await place()).toEqual(before);
  }
  forgetBio();
});

it("sends nothing for views saved untouched, and the creator's changes for the others", async () => {
  const { showcase } = outside.world.landmarks;
  await openInfo(showcase);
  await button('Manage').click();
  // Taken once the panel is open, so that nothing requested on the way there is blamed on the
  // saving.
  const before = changes().length;
  for (const label of ['Chat History for New Members', 'Topics', 'Reactions', 'Permissions']) {
    await row(label).click();
    await save(label);
  }
  // Stands outside the loop because its dialog has another name than its row.
  await row('Visibility').click();
  await save('Group Type');
  expect(changes().slice(before)).toEqual([]);

  // Kept for the comparison below: the whole set has to come back with one right turned round, so
  // a right lost or added by the dialog would show.
  const { permissions } = await chatOf(showcase);
  await row('Permissions').click();
  await dialog('Permissions').getByText('Pin Messages').click();
  await button('5m').click();
  await save('Permissions');
  // Five minutes arrive as 300 seconds. The permissions are read right after this, which relies on
  // the slow mode being the last of the two changes.
  await expect.poll(() => changes().at(-1), patience).toMatchObject({ slow_mode_delay: 300 });
  expect((await chatOf(showcase)).permissions).toEqual({
    ...permissions,
    can_pin_messages: !permissions.can_pin_messages,
  });

  await row('Reactions').click();
  await dialog('Reactions').getByText('No Reactions').click();
  await save('Reactions');
  await row('Reactions').getByText('None').waitFor();

  await row('Invite Links').click();
  await row('Create A New Link').click();
  await app.page.getByLabel('Link Name').fill('Friends');
  await button('Create').click();
  await dialog('Invite Links').getByText('Friends').waitFor();
  await button('Done').click();

  await row('Recent Actions').click();
  // Finds the entry left by the change of reactions above, so that step has to come first.
  await dialog('Recent Actions').getByText('Changed allowed reactions').first().waitFor();
  await button('Done').click();

  await app.page.getByLabel('Group Name').fill('Show and sell');
  await app.page.mouse.click(5, 300); // outside the dialog, which keeps the typed text
  await app.page.getByLabel('Group Name').press('Enter');
  await expect.poll(async () => (await chatOf(showcase)).title, patience).toBe('Show and sell');
  // The panel itself has the focus, so that another Enter does not mute the group.
  await expect.poll(() => app.page.locator('[role="dialog"] > div:focus').count(), patience).toBe(1);
});

it('offers an administrator with few rights, and a member, only what they may do', async () => {
  await openInfo(outside.world.landmarks.fewRightsGroup);
  await button('Manage').click();
  // Once this row is there, a count of 0 means that the others are not offered. Without the wait
  // it could also mean that nothing has been drawn yet. The menu button below serves the same end.
  await row('Invite Links').waitFor();
  for (const label of ['Visibility', 'Permissions', 'Delete Group']) expect(await row(label).count()).toBe(0);

  await openInfo(outside.world.landmarks.slowModeGroup);
  await app.page.getByRole('dialog').getByRole('button', { name: 'More options' }).waitFor();
  expect(await button('Manage').count()).toBe(0);
  expect(await faults()).toEqual([]);
});

it('promotes a member with a title, and restricts another without taking unseen rights', async () => {
  const chatId = outside.world.landmarks.largeGroup;
  await openInfo(chatId);
  const members = app.page.getByRole('dialog').getByRole('heading', { name: /\d Members$/ });
  await button('Add member').waitFor();
  await members.evaluate((heading) => heading.scrollIntoView());
  // Evaluated anew at each use. Rows of the owner and of administrators do not count, so nth(5) is
  // the sixth ordinary member, and nth(6) below is the one after.
  const plain = app.page
    .getByRole('dialog')
    .locator('[data-index]')
    .filter({ hasNotText: /Owner|Admin/ });
  // Takes the member from the latest request instead of from the row that was clicked, so it needs
  // a save that has already sent one.
  const statusAfterSave = async () => {
    const { member_id } = app.telegram.requests('setChatMemberStatus').at(-1)!;
    return ask('getChatMember', { chat_id: Number(chatId), member_id });
  };

  await plain.nth(5).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: 'Restrict user' }).click();
  await dialog('Restrict User').getByText('Send Photos').click();
  await save('Restrict User');
  expect(await statusAfterSave()).toMatchObject({
    status: { permissions: { can_send_photos: false, can_send_basic_messages: true } },
  });
  // Looks at the request itself, not at the stored state: this right was not touched in the dialog
  // and has to be sent along as granted.
  expect(app.telegram.requests('setChatMemberStatus').at(-1)).toMatchObject({
    status: { permissions: { can_edit_tag: true } },
  });

  await plain.nth(6).click({ button: 'right' });
  await app.page.getByRole('menuitem', { name: /admin/ }).click();
  await app.page.getByLabel('Custom title').fill('host');
  await save('Add Administrator');
  expect(await statusAfterSave()).toMatchObject({
    tag: 'host',
    status: { _: 'chatMemberStatusAdministrator' },
  });
});

it('tags, removes and adds a member, and tells of a refused addition', async () => {
  // Those listed as reluctant are left out, so that the one refusal in this test is the one it
  // arranges itself.
  const [stays, comes] = outside.world.contactIds
    .filter((id) => !outside.world.telegram.reluctantIds.includes(id))
    .map(Number);
  const { id: chat_id } = (await ask('createNewSupergroupChat', { title: 'Choir' })) as Td.chat;
  await ask('addChatMember', { chat_id, user_id: stays });
  const memberOf = (user_id?: number) =>
    ask('getChatMember', { chat_id, member_id: { _: 'messageSenderUser', user_id } });
  // The new group has at most one member besides the owner, so this finds a single row. With two,
  // Playwright would refuse to click.
  const others = app.page.getByRole('dialog').locator('[data-index]').filter({ hasNotText: 'Owner' });
  await openInfo(String(chat_id));
  await button('Manage').waitFor();

  await others.click({ button: 'right' });
  await menuItem('Edit tag').click();
  await dialog('Edit Tag').getByRole('textbox').fill('alto');
  await save('Edit Tag');
  await others.getByText('alto').waitFor();
  expect(await memberOf(stays)).toMatchObject({ tag: 'alto' });

  await others.click({ button: 'right' });
  await menuItem('Remove from chat').click();
  await button('Remove').click();
  await expect.poll(() => memberOf(stays), patience).toMatchObject({ status: { _: 'chatMemberStatusLeft' } });
  await others.waitFor({ state: 'detached' });

  const { first_name, last_name } = (await ask('getUser', { user_id: comes })) as Td.user;
  // Without a last name, "Ama " would not match the exact text that is looked for, hence the trim.
  const name = `${first_name} ${last_name}`.trim();
  const add = async () => {
    await button('Add member').click();
    await dialog('Add Members').getByText(name, { exact: true }).first().click();
    await button('Add Members').click();
    await dialog('Add Members').waitFor({ state: 'detached' });
  };
  refuse('addChatMember', 'USER_CHANNELS_TOO_MUCH');
  // The wait for the notice runs beside the addition. Begun afterwards, it could miss a notice
  // that has already gone while add still waited for its dialog to close.
  await Promise.all([add(), app.page.getByText(`Couldn't add ${name}`).first().waitFor()]);
  await add();
  await others.getByText(name, { exact: true }).waitFor();
});

it('goes on in the supergroup when a basic group is made public', async () => {
  const user_ids = outside.world.contactIds.slice(0, 1).map(Number);
  const { chat_id } = (await ask('createNewBasicGroupChat', {
    title: 'Allotment',
    user_ids,
  })) as Td.createdBasicGroupChat;
  await openInfo(String(chat_id));
  await button('Manage').click();
  await row('Visibility').click();
  await dialog('Group Type').getByText('Public Group', { exact: true }).click();
  // A whole link is typed, with a capital letter in the host. The search below finds the group by
  // the bare name, so the rest has to be cut off on the way.
  await app.page.getByPlaceholder('your_group_link').fill('https://T.me/allotment_people');
  await save('Group Type');

  // The basic group's id is of no use from here on; the supergroup is found by its public name and
  // has kept the title.
  const upgraded = (await ask('searchPublicChat', { username: 'allotment_people' })) as Td.chat;
  expect(upgraded).toMatchObject({ title: 'Allotment', type: { _: 'chatTypeSupergroup' } });
  await app.page.locator('#chat-area').getByRole('button').filter({ hasText: 'Allotment' }).first().click();
  await app.page.getByRole('link', { name: 't.me/allotment_people' }).waitFor();
  expect(await faults()).toEqual([]);
});

it('loses no letter when a colleague turns the basic group into a supergroup', async () => {
  const { chats, userId } = outside.world;
  // Another member has to be the creator, because it is that colleague who upgrades the group
  // below.
  const group = chats.find((it) => it.kind === 'basicGroup' && it.creatorId !== userId)!;
  await openInfo(group.id);
  await app.page.keyboard.press('Escape');
  await app.page.locator('#chat-area [contenteditable="true"]').click();
  const text = 'See you all on Saturday at the harbour, and bring a towel';
  // Not awaited on purpose: 57 letters at 30 ms each take about 1.7 seconds, and the upgrade on
  // the next line falls into that time.
  const typing = app.page.keyboard.type(text, { delay: 30 });
  const chat_id = app.telegram.as(group.creatorId).upgrades(group.id);
  await typing;
  // Enter has to wait until the program has opened the successor, whose id `upgrades` returned.
  // The message must then go there with every letter, those typed before the change included.
  const opened = () => app.telegram.requests('openChat').map((request) => request.chat_id);
  await expect.poll(opened, patience).toContain(chat_id);
  await app.page.keyboard.press('Enter');
  await expect
    .poll(() => app.telegram.requests('sendMessage').at(-1), patience)
    .toMatchObject({ chat_id, input_message_content: { text: { text } } });
});

it('sends no half of a description that was being written when the group became a supergroup', async () => {
  const { contactIds, userId } = outside.world;
  const { chat_id } = (await ask('createNewBasicGroupChat', {
    title: 'Night walks',
    user_ids: contactIds.slice(0, 1).map(Number),
  })) as Td.createdBasicGroupChat;
  await openInfo(String(chat_id));
  await button('Manage').click();
  const description = app.page.getByLabel('Description (Optional)');
  await description.pressSequentially('On Thursdays');
  const sent = app.telegram.requests('sendMessage').length;
  // Each line break is typed as Enter. Should the focus slip from the description into the message
  // field when the group changes, Enter would send half of the text to everybody, which the count
  // at the end would reveal.
  const typing = app.page.keyboard.type(' at the pier\nBring a torch\nand a friend', { delay: 30 });
  app.telegram.as(userId).upgrades(chat_id);
  await typing;
  // The old group's panel goes away with the upgrade. The description is then read in the panel of
  // the new group, opened afresh.
  await description.waitFor({ state: 'detached' });
  await app.page.locator('#chat-area').getByRole('button').filter({ hasText: 'Night walks' }).first().click();
  await button('Manage').click();
  await expect.poll(() => description.inputValue(), patience).toContain('On Thursdays');
  expect(app.telegram.requests('sendMessage')).toHaveLength(sent);
});

it('changes history, topics and the photo, each alone, and tells of a refusal', async () => {
  const { id } = (await ask('createNewSupergroupChat', { title: 'Beekeepers' })) as Td.chat;
  await openInfo(String(id));
  await button('Manage').click();
  // The present value is read first and the opposite chosen, so that there is a change whatever a
  // new group starts with. If it was "Hidden", "Visible" is chosen and is_all_history_available
  // has to be true, which equals wasHidden.
  const wasHidden =
    (await row('Chat History')
      .getByText(/^(Hidden|Visible)$/)
      .textContent()) === 'Hidden';
  const choice = wasHidden ? 'Visible' : 'Hidden';
  const chooseHistory = async () => {
    await row('Chat History').click();
    await dialog('Chat History for New Members').getByText(choice, { exact: true }).click();
    await save('Chat History for New Members');
  };
  refuse('toggleSupergroupIsAllHistoryAvailable', 'CHAT_ADMIN_REQUIRED');
  await chooseHistory();
  await app.page.getByText("Couldn't save the chat history setting").first().waitFor();
  // The same choice is sent a second time, so the panel must have gone back to the old value after
  // the refusal. The list has to match in length too: one change and no more.
  expect(await sentBy('toggleSupergroupIsAllHistoryAvailable', chooseHistory)).toMatchObject([
    { is_all_history_available: wasHidden },
  ]);
  await row('Chat History').getByText(choice, { exact: true }).waitFor();

  const topics = await sentBy('toggleSupergroupIsForum', async () => {
    await row('Topics').click();
    await dialog('Topics').getByText('Enable Topics').click();
    await dialog('Topics').getByText('List', { exact: true }).click();
    await save('Topics');
  });
  expect(topics).toMatchObject([{ is_forum: true, has_forum_tabs: false }]);
  await row('Topics').getByText('On', { exact: true }).waitFor();

  const path = join(app.profile, '..', 'hive.png');
  writeFileSync(path, await app.page.screenshot());
  // The answer to the file dialog is laid ready before the click that opens it. A screenshot
  // serves as the picture, since any valid image will do.
  app.dialogs.next({ path });
  expect(await sentBy('setChatPhoto', () => button('Change group photo').click())).toHaveLength(1);
  await expect.poll(async () => (await chatOf(String(id))).photo, patience).toBeTruthy();
});

it('revokes only the chosen link, and erases no history when the deletion is refused', async () => {
  const { id } = (await ask('createNewSupergroupChat', { title: 'Night market' })) as Td.chat;
  const link = (await ask('createChatInviteLink', { chat_id: id, name: 'Poster' })) as Td.chatInviteLink;
  await openInfo(String(id));
  await button('Manage').click();
  await row('Invite Links').click();
  // Found by the link itself, so that the menu opened through its parent belongs to this link and
  // not to another of the group.
  const shownLink = dialog('Invite Links').getByTitle(link.invite_link, { exact: true });
  await shownLink.locator('..').getByRole('button', { name: 'Link options' }).click();
  await menuItem('Revoke').click();
  await expect
    .poll(() => app.telegram.requests('revokeChatInviteLink'), patience)
    .toMatchObject([{ invite_link: link.invite_link }]);
  await shownLink.waitFor({ state: 'detached' });
  await button('Done').click();

  const deleteGroup = async () => {
    await row('Delete Group').click();
    await button('Delete').click();
  };
  refuse('deleteChat', 'CHANNEL_TOO_LARGE');
  await deleteGroup();
  await app.page.getByText("Couldn't delete the group").first().waitFor();
  // The refused attempt must not have emptied the group on the way. The second attempt is allowed
  // to go through, so this has to be checked before it.
  expect(app.telegram.requests('deleteChatHistory')).toEqual([]);
  await deleteGroup();
  await app.page.getByLabel('Group Name').waitFor({ state: 'detached' });
  expect(app.telegram.requests('deleteChat')).toMatchObject([{ chat_id: id }, { chat_id: id }]);
});

it('leaves an untouched administrator alone, and adds an exception that ends', async () => {
  await openInfo(outside.world.landmarks.showcase);
  await button('Manage').click();
  // The owner and the administrator are saved without a change and the exception comes last. As
  // one request is expected in all, anything sent for those two would make the list too long.
  const sent = await sentBy('setChatMemberStatus', async () => {
    await row('Administrators').click();
    for (const role of ['Owner', 'Admin']) {
      await dialog('Administrators')
        .getByText(role, { exact: true })
        .locator('../..')
        .getByRole('button')
        .click();
      await save('Add Administrator');
    }
    await button('Done').click();

    await row('Permissions').click();
    await row('Exceptions').click();
    await button('Add Exception').click();
    // The empty alternative at the end of the pattern also rules out buttons without text, such as
    // those with just an icon. What remains first is a person.
    await dialog('Add Exception')
      .getByRole('button')
      .filter({ hasNotText: /^(Back|Load more|)$/ })
      .first()
      .click();
    await dialog('Set Permissions').getByText('Send Polls').click();
    await dialog('Set Permissions').getByText('Custom...').click();
    // "Custom..." by itself names no end, so saving has to wait until a duration is chosen.
    expect(await button('Save').isDisabled()).toBe(true);
    await dialog('Set Permissions').getByText('1 week').click();
    await save('Set Permissions');
  });
  expect(sent).toMatchObject([{ status: { permissions: { can_send_polls: false, can_send_photos: true } } }]);
  expect(sent).not.toMatchObject([{ status: { restricted_until_date: 0 } }]);
  await dialog('Exceptions').getByText('Restricted', { exact: true }).first().waitFor();
});

it('mutes a group without touching its other notification settings, and leaves it', async () => {
  const chatId = outside.world.landmarks.slowModeGroup;
  // Muting must change mute_for alone. The preview is set apart from the default here, so a
  // request built from defaults instead of the group's own values would not match.
  const notification_settings = {
    ...(await chatOf(chatId)).notification_settings,
    use_default_mute_for: false,
    mute_for: 0,
    use_default_show_preview: false,
    show_preview: true,
  };
  await ask('setChatNotificationSettings', { chat_id: Number(chatId), notification_settings });
  await openInfo(chatId);
  expect(await sentBy('setChatNotificationSettings', () => row('Mute').click())).toMatchObject([
    { notification_settings: { ...notification_settings, mute_for: 31_622_401 } },
  ]);

  await button('Leave').click();
  await button('Leave group').click();
  await dialog('Leave Group?').waitFor({ state: 'detached' });
  expect(app.telegram.requests('leaveChat')).toMatchObject([{ chat_id: Number(chatId) }]);
});
