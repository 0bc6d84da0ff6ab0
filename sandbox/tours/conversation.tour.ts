import type { Guide, Tour } from './tour';

const pane = ({ page }: Guide) => page.getByRole('region', { name: 'Conversation' });
const press = (guide: Guide, name: string) =>
  pane(guide).getByRole('button', { name, exact: true }).first().click();
const pick = ({ page }: Guide, name: string | RegExp) => page.getByRole('menuitem', { name }).click();

async function open(guide: Guide, chatId: string): Promise<void> {
  const title = await guide.page.evaluate(async (id) => {
    location.hash = `/?chatId=${id}`;
    return (await window.zulvo.chats.lookup.getChat({ chatId: id })).title;
  }, Number(chatId));
  await pane(guide).locator('header').first().getByText(title, { exact: true }).waitFor();
}

/** Shows the dialog behind an entry of the header's menu, and closes it. */
async function showDialog(guide: Guide, entry: string | RegExp, name: string): Promise<void> {
  await press(guide, 'More options');
  await pick(guide, entry);
  await guide.show(name);
  await guide.page.keyboard.press('Escape');
}

async function group(guide: Guide): Promise<void> {
  const { app, page, show } = guide;
  await open(guide, app.world.world.landmarks.showcase);
  await show('menu', () => press(guide, 'More options'));
  await showDialog(guide, 'View group info', 'group-info');
  await showDialog(guide, 'Clear history', 'clear-history');
  await showDialog(guide, /^Delete.* group$/, 'leave');
  await press(guide, 'Search');
  await show('calendar', () => press(guide, 'Jump to date'));
  await press(guide, 'Search by member');
  await show('members');
  await pane(guide).locator('search').getByRole('button').nth(1).click();
  await page.getByRole('list', { name: 'Search results' }).waitFor();
  await show('results');
  await press(guide, 'Close search');
  await show('emoji', () => press(guide, 'Toggle emoji picker'));
  await pane(guide).getByRole('button', { name: 'More options' }).last().click();
  await pick(guide, 'Create poll');
  await show('poll');
  await page.keyboard.press('Escape');
}

async function bot(guide: Guide): Promise<void> {
  await open(guide, guide.app.world.world.landmarks.keyboardBot);
  await guide.show('bot');
  await showDialog(guide, 'View profile', 'profile');
  await showDialog(guide, 'Delete chat', 'delete-chat');
}

async function forum(guide: Guide): Promise<void> {
  const { app, page, show } = guide;
  const { chatId } = app.world.world.telegram.forums[0]!;
  const topic = page.getByRole('navigation', { name: 'Topics' }).getByRole('button').nth(2);
  await open(guide, chatId);
  await topic.click();
  await show('topic-list', () => topic.click({ button: 'right' }));
  await showDialog(guide, 'Create Topic', 'create-topic');
  await app.invoke('tdlib-invoke', {
    method: 'toggleSupergroupIsForum',
    params: {
      supergroup_id: Number(app.world.world.chats.find(({ id }) => id === chatId)?.groupId),
      is_forum: true,
      has_forum_tabs: true,
    },
  });
  await guide.button('All').last().waitFor();
  await show('topic-tabs', () => press(guide, 'Topic options'));
  await press(guide, 'Topic options');
  await pick(guide, 'Manage');
  await show('manage-topic');
  await page.keyboard.press('Escape');
}

async function discussion(guide: Guide): Promise<void> {
  await open(guide, guide.app.world.world.telegram.discussions[0]!.channelId);
  await pane(guide)
    .getByRole('button', { name: /11 comments/i })
    .last()
    .click();
  await guide.page.getByText('Discussion started').waitFor();
  await guide.show('discussion');
}

export const tour: Tour = {
  world: { workspaceSizes: [40] },
  async walk(guide) {
    await guide.page.locator('[data-chat-id]').first().waitFor();
    for (const stage of [group, bot, forum, discussion]) await stage(guide);
  },
};
