/*
 * Changes settings through the app's workflow and direct requests, then reads them back from the
 * sandbox's Telegram. Each test opens its own page on one shared generated world, and run sends a
 * workflow input and gives its result. Some tests also look into the page's database, where a
 * mirror of chats and topics has to follow the changes. A workflow reports the requests it
 * completed and an error, so the tests can tell at which step it stopped.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { TelegramWorkflowInput, TelegramWorkflowResult } from '../../src/shared/telegram-commands';
import type { TestPage } from '../../src/telegram/gate/testing';
import { generateWorld } from '../world';
import type { SandboxTelegram } from './index';
import type { Td } from './td';
import { openPage } from './testing-page';

// Tests that changed settings are still there when they are read again, with the sandbox's Telegram.

const world = generateWorld({ workspaceSizes: [40], chats: 60 });
/**
 * Changing a group's name, rights or type takes its owner, so the tests choose from chats the user
 * created.
 */
const ownChats = world.chats.filter(({ creatorId }) => creatorId === world.userId);
/**
 * Gives both ids because a chat and its group are addressed by different numbers: getChat takes
 * the first, getSupergroup the second. It throws if the world has no such chat, so a test doesn't
 * go on with undefined.
 */
const ownChat = (kind: string) => {
  const chat = ownChats.find((it) => it.kind === kind);
  if (!chat) throw new Error(`The user owns no ${kind}`);
  return { chatId: Number(chat.id), groupId: Number(chat.groupId) };
};

let telegram: SandboxTelegram;
let page: TestPage;
let close: () => Promise<void>;
beforeEach(async () => {
  ({ telegram, page, close } = await openPage(world));
});
afterEach(() => close());

/**
 * Counts on across the tests, so no two workflows share a request id.
 */
let lastRequest = 0;
const run = (input: TelegramWorkflowInput) =>
  page.ask<TelegramWorkflowResult>('telegram:workflow', { requestId: `${++lastRequest}`, input });

describe('a group of the user', () => {
  it('changes its name, rights and type', async () => {
    const { chatId, groupId } = ownChat('supergroup');
    // Names a single permission; the check below expects the ones left out, such as sending
    // photos, to read as false.
    const permissions = { _: 'chatPermissions', can_send_basic_messages: true } as const;
    const results = [
      await run({ kind: 'groupInfo', chatId, title: ' Planning ', description: 'Every Monday' }),
      await run({ kind: 'groupPermissions', chatId, permissions, slowMode: 60 }),
      await run({
        kind: 'groupType',
        chatId,
        isPublic: true,
        username: 'planning_group',
        approveNewMembers: true,
        protectedContent: true,
      }),
    ];
    // Errors are compared before the state, so a refused step shows its message rather than a
    // puzzling difference in the chat.
    expect(results.map(({ error }) => error)).toEqual([null, null, null]);

    const chat = (await page.invoke('getChat', { chat_id: chatId })) as Td.chat;
    const group = (await page.invoke('getSupergroup', { supergroup_id: groupId })) as Td.supergroup;
    const info = (await page.invoke('getSupergroupFullInfo', {
      supergroup_id: groupId,
    })) as Td.supergroupFullInfo;
    // The title was sent with spaces around it and comes back trimmed.
    expect(chat).toMatchObject({ title: 'Planning', has_protected_content: true });
    expect(chat.permissions).toMatchObject({ can_send_basic_messages: true, can_send_photos: false });
    expect(group).toMatchObject({ join_by_request: true, is_slow_mode_enabled: true });
    expect(group.usernames?.active_usernames).toEqual(['planning_group']);
    expect(info).toMatchObject({ description: 'Every Monday', slow_mode_delay: 60 });
    // The change must also have reached the local database, where chat ids are stored as text.
    expect(page.db.prepare('SELECT title FROM td_chats WHERE chat_id = ?').pluck().get(String(chatId))).toBe(
      'Planning',
    );
  });

  it('is upgraded to become public', async () => {
    const { chatId } = ownChat('basicGroup');
    const { completed, chat, error } = await run({
      kind: 'groupType',
      chatId,
      isPublic: true,
      username: 'small_group',
      approveNewMembers: false,
      protectedContent: false,
    });
    // The upgrade has to come before the username, since a basic group can't have one. Only the
    // first three steps are compared, leaving the later ones free to change.
    expect([error, completed.slice(0, 3)]).toEqual([
      null,
      ['getChat', 'upgradeBasicGroupChatToSupergroupChat', 'setSupergroupUsername'],
    ]);
    expect(chat?.type._).toBe('chatTypeSupergroup');
    // The supergroup is a new chat with its own id, so callers must go on with the chat in the
    // result.
    expect(chat?.id).not.toBe(chatId);
  });

  it('gets topics, which show in the mirror as soon as they are made and changed', async () => {
    // The projection is started before the topics are made, so that their updates reach the tables
    // read below.
    page.runtime.startAccountProjection();
    const { chatId } = ownChat('supergroup');
    expect(await run({ kind: 'groupTopics', chatId, enabled: true, tabs: true })).toMatchObject({
      error: null,
    });
    expect(await page.ask('topics:watch', { subscriptionId: 'a', chatId })).toMatchObject({ ok: true });

    const icon = { _: 'forumTopicIcon', color: 0x6fb9f0, custom_emoji_id: '0' };
    const created = await page.invoke('createForumTopic', { chat_id: chatId, name: 'Plans', icon });
    const { forum_topic_id } = created as Td.forumTopicInfo;
    const topic = { chat_id: chatId, forum_topic_id };
    // Reads the mirrored row as an array of name and closed flag, such as Plans and 0, or
    // undefined once the row is gone.
    const stored = () =>
      page.db
        .prepare('SELECT name, is_closed FROM td_forum_topics WHERE chat_id = ? AND message_thread_id = ?')
        .raw()
        .get(String(chatId), String(forum_topic_id));
    // Checked straight after the request, without waiting: the row must be there by the time the
    // answer arrives.
    expect(stored()).toEqual(['Plans', 0]);
    await page.invoke('editForumTopic', { ...topic, name: 'Ideas' });
    await page.invoke('toggleForumTopicIsClosed', { ...topic, is_closed: true });
    expect(stored()).toEqual(['Ideas', 1]);
    await page.invoke('deleteForumTopic', topic);
    expect(stored()).toBeUndefined();
    // With so few listings, creating, renaming and closing must have reached the mirror through
    // updates and not by fetching the topics again.
    expect(telegram.requests('getForumTopics').length).toBeLessThanOrEqual(2); // to watch, and after the deletion
  });

  it('shows its new link as soon as the old one is revoked', async () => {
    const { chatId, groupId } = ownChat('supergroup');
    const link = async () => {
      const read = { kind: 'supergroupFullInfo', id: groupId };
      return (await page.ask<Td.supergroupFullInfo>('entity:read', read)).invite_link!.invite_link;
    };
    // Reading the link once before it is revoked matters: an answer kept from this read would give
    // the old link again below.
    const revoked = await link();
    await page.invoke('revokeChatInviteLink', { chat_id: chatId, invite_link: revoked });
    expect(await link()).not.toBe(revoked);
  });

  it('gives every administrator the same rights while it is a basic group', async () => {
    const { chatId } = ownChat('basicGroup');
    // Any member but the user will do, as the user's own status is not what is being changed.
    const other = world.chats
      .find(({ id }) => id === String(chatId))!
      .memberIds.find((id) => id !== world.userId);
    const member = { chat_id: chatId, member_id: { _: 'messageSenderUser', user_id: Number(other) } };
    // Asks for the opposite of what is expected below, which shows that a basic group ignores the
    // rights asked for and applies its own.
    const rights = { _: 'chatAdministratorRights', can_restrict_members: false, can_pin_messages: true };
    await page.invoke('setChatMemberStatus', {
      ...member,
      status: { _: 'chatMemberStatusAdministrator', rights },
    });
    expect(await page.invoke('getChatMember', member)).toMatchObject({
      status: { rights: { can_restrict_members: true, can_pin_messages: false } },
    });
  });

  it('keeps what Telegram refuses to change', async () => {
    const { chatId } = ownChat('supergroup');
    // The title is only a space and so empty once trimmed. Completed holds just the reading of the
    // chat, so the new description was not sent either.
    expect(await run({ kind: 'groupInfo', chatId, title: ' ', description: 'new' })).toMatchObject({
      completed: ['getChat'],
      error: "Title can't be empty",
    });
    const permissions = { _: 'chatPermissions' } as const;
    // A delay of 7 is refused after the permissions were set. Steps already done are reported as
    // completed, so a failed workflow may still have changed something.
    expect(await run({ kind: 'groupPermissions', chatId, permissions, slowMode: 7 })).toMatchObject({
      completed: ['getChat', 'setChatPermissions'],
      error: 'Invalid new value for slow mode delay',
    });
  });
});

it('a folder loses one of its chats', async () => {
  // The folder has more than one chat, so it isn't empty after the removal.
  const folder = world.telegram.folders.find(({ chatIds }) => chatIds.length > 1)!;
  const chatId = Number(folder.chatIds[0]);
  const listed = async () => {
    const chat_list = { _: 'chatListFolder', chat_folder_id: folder.id };
    return ((await page.invoke('getChats', { chat_list, limit: 100 })) as Td.chats).chat_ids.includes(chatId);
  };
  expect(await listed()).toBe(true);
  const take = { kind: 'folderMembership', folderId: folder.id, chatId, included: false } as const;
  expect(await run(take)).toMatchObject({ error: null, changed: true });
  expect(await listed()).toBe(false);
  // Puts the chat back with the same input reversed, which also shows that the removal didn't
  // damage the folder.
  expect(await run({ ...take, included: true })).toMatchObject({ error: null, changed: true });
  expect(await listed()).toBe(true);
});

it('settings of the account are kept', async () => {
  const settings = { _: 'newChatPrivacySettings', allow_new_chats_from_unknown_users: false } as const;
  const rules = {
    _: 'userPrivacySettingRules',
    rules: [{ _: 'userPrivacySettingRuleAllowContacts' }],
  } as const;
  // One workflow changes two separate settings, so each is read back by its own request.
  expect(await run({ kind: 'messagePrivacy', settings, rules })).toMatchObject({ error: null });
  expect(await page.invoke('getNewChatPrivacySettings')).toMatchObject(settings);
  const setting = { _: 'userPrivacySettingAllowUnpaidMessages' };
  expect(await page.invoke('getUserPrivacySettingRules', { setting })).toEqual(rules);

  const { high } = (await page.invoke('getAutoDownloadSettingsPresets')) as Td.autoDownloadSettingsPresets;
  // Saving one preset takes four completed requests.
  expect((await run({ kind: 'autoDownloadSettings', settings: high })).completed).toHaveLength(4);
});
