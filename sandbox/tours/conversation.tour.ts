/*
 * Goes through the conversation pane in its different states: a group, the composer, attachments,
 * a bot, a forum, a channel's discussion and the footers that replace the composer. Stages reach a
 * chat through `open`, act through the visible controls, and take a picture after each step. Where
 * the interface is no quick way to a state, they send a Telegram request through the app instead.
 * Some stages change the world for good, so their order matters.
 */
import sharp from 'sharp';
import type { Guide, Tour } from './tour';

const pane = ({ page }: Guide) => page.getByRole('region', { name: 'Conversation' });
/**
 * Takes the first match, which for "More options" is the header's button rather than the
 * composer's.
 */
const press = (guide: Guide, name: string) =>
  pane(guide).getByRole('button', { name, exact: true }).first().click();
const pick = ({ page }: Guide, name: string | RegExp) => page.getByRole('menuitem', { name }).click();

/**
 * Sets the address, asks the program for the chat's title and waits until the header shows it.
 * Without the wait, the next click could land in the chat that was open before.
 */
async function open(guide: Guide, chatId: string): Promise<void> {
  const title = await guide.page.evaluate(async (id) => {
    location.hash = `/?chatId=${id}`;
    return (await window.zulvo.chats.lookup.getChat({ chatId: id })).title;
  }, Number(chatId));
  await pane(guide).locator('header').first().getByText(title, { exact: true }).waitFor();
}

const editor = (guide: Guide) => pane(guide).locator('.ProseMirror');
const dismiss = ({ page }: Guide) => page.keyboard.press('Escape');
const askTelegram = ({ app }: Guide, method: string, params: Record<string, unknown>) =>
  app.invoke('tdlib-invoke', { method, params });

/** Opens a dialog with a button of the conversation, takes a picture, and closes it. */
async function showPrompt(guide: Guide, label: string, name: string): Promise<void> {
  await pane(guide).getByRole('button', { name: label }).last().click();
  await guide.page.getByRole('dialog').waitFor();
  await guide.show(name);
  await dismiss(guide);
}

/** Pastes or drops a file into the conversation. */
function bringFile(
  guide: Guide,
  type: 'paste' | 'dragenter' | 'dragleave',
  name = '',
  bytes: Iterable<number> = [0],
) {
  // The file is built inside the page, because a File can't be passed to `evaluate`; its bytes
  // travel as a plain array. A call without a name or bytes brings a nameless file of one zero
  // byte, which is enough for the drag events.
  return pane(guide).evaluate(
    (element, given) => {
      const data = new DataTransfer();
      data.items.add(new File([new Uint8Array(given.bytes)], given.name));
      element.dispatchEvent(
        given.type === 'paste'
          ? new ClipboardEvent(given.type, { clipboardData: data })
          : new DragEvent(given.type, { dataTransfer: data }),
      );
    },
    { type, name, bytes: [...bytes] },
  );
}

/** Opens a dialog from the header's menu, takes a picture, and closes it. */
async function showDialog(guide: Guide, entry: string | RegExp, name: string): Promise<void> {
  await press(guide, 'More options');
  await pick(guide, entry);
  await guide.show(name);
  await dismiss(guide);
}

async function group(guide: Guide): Promise<void> {
  const { app, page, show } = guide;
  await open(guide, app.world.world.landmarks.showcase);
  await show('menu', () => press(guide, 'More options'));
  await show('mute-menu', async () => {
    await press(guide, 'More options');
    await pick(guide, 'Mute notifications');
  });
  await showDialog(guide, 'View group info', 'group-info');
  await showDialog(guide, 'Clear history', 'clear-history');
  await showDialog(guide, 'Leave group', 'leave');
  // Each triple holds a menu entry, the button to press in the dialog that it opens, and the
  // picture's name.
  for (const [entry, step, name] of [
    ['Clear history', 'Enable Auto-Delete', 'auto-delete'],
    ['Leave group', 'Appoint Another Owner', 'appoint-owner'],
  ] as const) {
    await press(guide, 'More options');
    await pick(guide, entry);
    await guide.button(step).click();
    await show(name);
    await dismiss(guide);
    // This step gets a second Escape, so that nothing is left open over the header's menu in the
    // next pass.
    if (name === 'auto-delete') await dismiss(guide);
  }
  await show('calendar', async () => {
    await press(guide, 'Search');
    await press(guide, 'Jump to date');
  });
  await press(guide, 'Search');
  await press(guide, 'Search by member');
  await show('members');
  // The index starts at 0, so this is the second button in the search area.
  await pane(guide).locator('search').getByRole('button').nth(1).click();
  await page.getByRole('list', { name: 'Search results' }).waitFor();
  await show('results');
  await press(guide, 'Close search');
}

async function writing(guide: Guide): Promise<void> {
  const { page, show } = guide;
  // The header and the composer both have a "More options" button in the pane; the last one is the
  // composer's.
  const openAttachMenu = () => pane(guide).getByRole('button', { name: 'More options' }).last().click();
  await press(guide, 'Toggle emoji picker');
  for (const name of ['Emoji', 'Stickers', 'GIFs']) {
    await page.getByRole('tab', { name }).click();
    await show(name.toLowerCase());
  }
  await dismiss(guide);
  await show('attach-menu', openAttachMenu);
  await openAttachMenu();
  await pick(guide, 'Create poll');
  await show('poll');
  await page.getByRole('switch', { name: 'Quiz mode' }).click();
  await show('quiz');
  await dismiss(guide);

  // Typing "@" or ":smi" brings up a list of suggestions, and the picture waits for that list.
  for (const [name, text] of Object.entries({ mentions: '@', shortcode: ':smi' })) {
    await editor(guide).fill(text);
    await pane(guide).getByRole('listbox').waitFor();
    await show(name);
  }
  await editor(guide).fill('');
  await show('link', () => press(guide, 'Link'));

  // The texts here and below must match messages in the showcase group, which `group` has left
  // open; rewording them in the world would stall this stage.
  await pane(guide).getByText('Then let us start at seven.').last().click({ button: 'right' });
  await pick(guide, /^Edit$/);
  await show('edit');
  // Sending ends the edit, so the reply below starts with the composer in its normal state.
  await press(guide, 'Send message');
  await pane(guide).getByText('Seven it is.').last().click({ button: 'right' });
  await pick(guide, /^Reply$/);
  await show('reply');

  await press(guide, 'Record voice message');
  await guide.button('Cancel recording').waitFor();
  await show('recording');
  await press(guide, 'Cancel recording');
}

async function attachments(guide: Guide): Promise<void> {
  // Generates a real PNG in memory, since this attachment is also opened in a preview; the other
  // two files get only the default single byte.
  const picture = sharp({ create: { width: 640, height: 400, channels: 3, background: 'teal' } });
  await bringFile(guide, 'dragenter');
  await guide.show('drop');
  // Ends the drag, so that the drop overlay is gone before files are pasted.
  await bringFile(guide, 'dragleave');
  await bringFile(guide, 'paste', 'poster.png', await picture.png().toBuffer());
  for (const name of ['Minutes of the spring meeting.pdf', 'jingle.mp3'])
    await bringFile(guide, 'paste', name);
  await guide.button('Remove jingle.mp3').waitFor();
  await guide.show('attachments');
  await showPrompt(guide, 'Preview poster.png', 'attachment-preview');
}

/** The states in which the composer is replaced or disabled. */
async function footers(guide: Guide): Promise<void> {
  const { app, page, show } = guide;
  const { landmarks } = app.world.world;
  await open(guide, landmarks.slowModeGroup);
  // The first message starts the countdown, and the second is entered while it runs. The pattern
  // matches a button such as "00:30".
  for (const text of ['Count me in.', 'And one more thing']) {
    await editor(guide).fill(text);
    await page.keyboard.press('Enter');
    await guide.button(/^\d\d:\d\d$/).waitFor();
  }
  await show('slow-mode');

  await open(guide, landmarks.readOnlyChannel);
  await show('channel');
  // The user really leaves the channel here, so nothing after this can rely on membership.
  await askTelegram(guide, 'leaveChat', { chat_id: Number(landmarks.readOnlyChannel) });
  await guide.button('Join Channel').waitFor();
  await show('join');

  app.telegram.acquaintDevices(); // nobody has met these two yet
  // Creates the chat first, because `open` asks for its title and waits for it in the header.
  await askTelegram(guide, 'createPrivateChat', { user_id: Number(landmarks.blockedPeople[0]) });
  await open(guide, landmarks.blockedPeople[0]!);
  await show('blocked');

  // The request takes a public name rather than an id, so the bot's username is looked up in the
  // world.
  const { username } = app.world.world.telegram.bots.find(({ id }) => id === landmarks.unstartedBot)!;
  await askTelegram(guide, 'searchPublicChat', { username });
  await open(guide, landmarks.unstartedBot);
  await show('start');
}

async function bot(guide: Guide): Promise<void> {
  await open(guide, guide.app.world.world.landmarks.keyboardBot);
  await guide.show('bot');
  await guide.show('commands', () => press(guide, 'Bot menu'));
  await showPrompt(guide, 'Share my number', 'share');
  await showPrompt(guide, 'Hand over', 'password');
  // `showPrompt` has dismissed the password dialog, so it is opened again, this time to be
  // completed with the world's password. The world must have one.
  await press(guide, 'Hand over');
  await guide.page
    .getByLabel('Password', { exact: true })
    .fill(guide.app.world.world.telegram.password!.text);
  await guide.button('Confirm').click();
  await guide.button('OK').waitFor();
  await guide.show('bot-alert');
  await dismiss(guide);
  await showPrompt(guide, 'Open calendar', 'open-link');
  await showPrompt(guide, 'Sign in', 'log-in');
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
  // Switches the forum from a topic list to tabs. The request wants the supergroup's own id, not
  // the chat's, hence the lookup; the "All" button shows that the new layout has arrived.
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
  await dismiss(guide);
  await press(guide, 'Topic options');
  await pick(guide, 'More topic actions');
  await pick(guide, 'Delete topic');
  await show('delete-topic');
  await dismiss(guide);
}

async function discussion(guide: Guide): Promise<void> {
  await open(guide, guide.app.world.world.telegram.discussions[0]!.channelId);
  // The world's first discussion needs a post with this number of comments; the label is matched
  // in part and without regard to case.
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
    // `writing` and `attachments` don't open a chat themselves: they continue in the group that
    // `group` has opened. `footers` comes last because it leaves a channel and acquaints the
    // devices with more people.
    for (const stage of [group, writing, attachments, bot, forum, discussion, footers]) await stage(guide);
  },
};
