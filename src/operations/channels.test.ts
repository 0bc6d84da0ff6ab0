/*
 * Exercises the workspace channels from end to end: a session asks a channel, and the assertions
 * look at the answer, at the requests that reached the simulated backend or Telegram, at the rows
 * in the database and at the broadcasts. One world, one stage and one session serve the whole run,
 * so rows and request logs carry over from test to test. Some assertions compare a complete
 * request log and therefore depend on which tests ran before. Scripted faults on the stage stand
 * for lost, broken or incomplete answers. The deletion of the account comes last because it ends
 * what the other tests need.
 */
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { createStage, type Stage } from '../../sandbox/in-process';
import {
  addOwnGroups,
  organizationId,
  plainMembers,
  type Session,
  startSession,
} from '../../sandbox/workspace-session';
import { generateWorld } from '../../sandbox/world';
import { getDb } from '../services/sqlite';
import type { ChatCommand } from '../shared/workspace-commands';

/**
 * The first workspace has to be large: the bulk test takes 51 plain members and reads members[50].
 * The small ones give the invitation test and the activity test a workspace other than the open
 * one.
 */
const world = generateWorld({ workspaceSizes: [70, 12, 12, 12] });
/**
 * Index 0 is kept out of the workspace for the tests that need an unmanaged chat. The remaining 55
 * go to the bulk test, which needs more than fifty.
 */
const supergroups = addOwnGroups(world, 'supergroup', 56);
/**
 * An upgrade uses a basic group up, so the two upgrade tests take one each.
 */
const basicGroups = addOwnGroups(world, 'basicGroup', 2);
const [channel] = addOwnGroups(world, 'channel', 1);
const members = plainMembers(world);
let stage: Stage;
let session: Session;
/**
 * Filled in by beforeAll, so it can be called inside tests and hooks but not while the describe
 * blocks are being collected.
 */
let ask: Session['ask'];

beforeAll(async () => {
  stage = await createStage({ world });
  session = await startSession(stage);
  ({ ask } = session);
  await session.open(organizationId);
});
// The session was started on the stage, so it quits before the stage closes beneath it.
afterAll(async () => {
  await session.quit();
  await stage.close();
});

/**
 * The log is never emptied between tests. Comparing the whole list also proves that no earlier
 * test sent this operation; where one did, look at the last entry with at(-1).
 */
const inputsOf = (operation: string) =>
  stage.backend.requests(operation).map(({ variables }) => variables.input);
/**
 * Reads rows without going through a channel, so that a wrong answer from a handler cannot hide a
 * wrong row. The values bind to the question marks in order.
 */
const stored = (sql: string, ...values: unknown[]) =>
  getDb()
    .prepare(sql)
    .all(...values);
/**
 * Gives undefined when the chat has no active row, which is how the tests recognize an offboarded
 * or replaced chat.
 */
const storedChat = (chatId: string) =>
  stored(
    "SELECT subgroupId, type FROM group_chats WHERE telegramChatId = ? AND status = 'active'",
    chatId,
  )[0];
/**
 * The entity may be a workspace or a subgroup, as both keep their members in this table. An empty
 * list means that the person has no active membership there.
 */
const storedRole = (entityId: string, userId: string) =>
  stored(
    "SELECT role FROM memberships WHERE entityId = ? AND telegramUserId = ? AND status = 'active'",
    entityId,
    userId,
  );
/**
 * Returns an object to be spread into the request that needs the session. The parameter hides the
 * imported organizationId, so leaving it out, as the account deletion does, sends undefined and
 * not the shared workspace.
 */
const privileged = async (
  scope: 'ORG_DELETE' | 'SUBGROUP_DELETE' | 'ACCOUNT_DELETE',
  organizationId?: string,
) => ({
  privSessionId: (await ask('org:startPrivilegedSession', { scope, organizationId })).id,
});

describe('workspaces and subgroups', () => {
  // The declared type and size agree with the bytes. A test that wants a refused upload changes
  // one of them.
  async function picture() {
    const create = { width: 8, height: 8, channels: 3, background: 'teal' } as const;
    const bytes = new Uint8Array(await sharp({ create }).png().toBuffer());
    return { bytes, contentType: 'image/png', fileSizeBytes: bytes.length };
  }

  it('saves a workspace with its avatar once, however often it is asked, and deletes it', async () => {
    // This process does not trust the store's certificate, but the same port also serves plain HTTP.
    stage.backend.answer('CreateAvatarUploadUrl', async ({ proceed }) =>
      JSON.parse(JSON.stringify(await proceed()).replace('https:', 'http:')),
    );
    const request = { requestId: 'save-1', name: 'Choir', upload: await picture() };
    // Both calls carry the id 'save-1' and are started together, so the second arrives while the
    // first is still running. Equal answers and a single CreateOrganization show that the work was
    // shared.
    const [saved, again] = await Promise.all([1, 2].map(() => ask('org:saveOrganization', request)));
    expect(saved).toMatchObject({ ok: true, completed: ['create', 'uploadAvatar'], error: null });
    expect(again).toEqual(saved);
    expect(inputsOf('CreateOrganization')).toEqual([{ name: 'Choir' }]);
    expect(session.heard('db:changed')).toContainEqual({
      tables: ['organizations', 'memberships'],
      revision: expect.any(Number),
    });
    // A known request id with different fields is an error. Answering it with the stored result
    // would tell the caller that 'Band' had been saved.
    await expect(ask('org:saveOrganization', { ...request, name: 'Band' })).rejects.toThrow(
      'REQUEST_ID_REUSED',
    );

    const orgId = saved!.orgId!;
    const read = () =>
      stored("SELECT name, avatarType FROM organizations WHERE id = ? AND status = 'active'", orgId);
    expect(read()).toEqual([{ name: 'Choir', avatarType: 'image' }]);
    // The bytes are still a PNG, so the declared JPEG type makes the upload step fail after the
    // other steps have succeeded.
    const upload = { ...request.upload, contentType: 'image/jpeg' };
    const change = { requestId: 'save-2', organizationId: orgId, name: 'Band', removeAvatar: true, upload };
    // A step that fails does not reject the call or undo the steps before it. The answer lists
    // what was completed, and the row below accordingly has the new name and no image.
    expect(await ask('org:saveOrganization', change)).toEqual({
      ok: false,
      orgId,
      completed: ['removeAvatar', 'update'],
      error: 'Image format or size does not match the selected file.',
    });
    expect(read()).toEqual([{ name: 'Band', avatarType: 'initials' }]);

    await ask('org:deleteOrganization', {
      organizationId: orgId,
      ...(await privileged('ORG_DELETE', orgId)),
    });
    expect(read()).toEqual([]);
  });

  it('stores and announces a change before it answers, and sends only the fields that it was given', async () => {
    const subgroupId = await session.createSubgroup();
    const subgroup = { organizationId, subgroupId };
    // The cast lets a field through that the request type does not have. It must be dropped, while
    // the null must be sent, since null is a given value and differs from a missing field.
    await ask('org:updateSubgroup', { ...subgroup, name: 'Tenors', avatarIcon: null, stray: 1 } as never);
    expect(inputsOf('UpdateSubgroup')).toEqual([{ ...subgroup, name: 'Tenors', avatarIcon: null }]);
    // Read without waiting: the row has to be there by the time the command answers.
    expect(stored('SELECT name FROM subgroups WHERE id = ?', subgroupId)).toEqual([{ name: 'Tenors' }]);
    expect(session.heard('db:changed')).toContainEqual({
      orgId: organizationId,
      tables: ['subgroups', 'org_sync_state'],
    });

    const deletion = { ...subgroup, ...(await privileged('SUBGROUP_DELETE', organizationId)) };
    await vi.waitFor(() => ask('org:deleteSubgroup', deletion)); // refused while the workspace is being prepared
    // The first deletion has gone through by now, so this waits until the same request is refused
    // because the subgroup is gone.
    await vi.waitFor(() =>
      expect(ask('org:deleteSubgroup', deletion)).rejects.toThrow('Subgroup no longer exists.'),
    );
    // Both waits may have asked several times, yet one request reached the backend. The refusals
    // are therefore made before anything is sent.
    expect(inputsOf('DeleteSubgroup')).toHaveLength(1);
  });

  it("makes only the user's own change of the quick links, and says when there is no room", async () => {
    // The text defaults to the id, so link('a') and link('a', 'Mine') differ in their text alone.
    const link = (id: string, displayText = id) => ({ id, displayText, url: 'https://a.invalid/' });
    const save = (quickLinks: object[], knownQuickLinks: object[]) =>
      ask('org:updateOrganization', { organizationId, quickLinks, knownQuickLinks } as never);
    // The state at the backend, which differs from what the user is about to claim to have seen:
    // 'a' has another address and 'theirs' is new.
    await ask('org:updateOrganization', {
      organizationId,
      quickLinks: [{ ...link('a'), url: 'https://moved.invalid/' }, link('b'), link('theirs')],
    });
    // The user saw a and b, renamed a, dropped b and added new. Merged into a, b and theirs, that
    // gives a with the new text but the moved address, then theirs, then new. Saving the user's
    // list as it stands would have undone the other changes.
    await save([link('a', 'Mine'), link('new')], [link('a'), link('b')]);
    expect(inputsOf('UpdateOrganization').at(-1)).toMatchObject({
      quickLinks: [{ displayText: 'Mine', url: 'https://moved.invalid/' }, { id: 'theirs' }, { id: 'new' }],
    });
    // With nothing known, the link counts as added and nothing as removed: three links become
    // four. The next one would be the fifth and is refused.
    await save([link('d')], []);
    await expect(save([link('e')], [])).rejects.toThrow('A workspace has room for 4 quick links.');
  });

  it('tells a broken connection in a sentence', async () => {
    stage.backend.fail('OnboardChats', { kind: 'http', status: 502 });
    stage.backend.fail('UpdateOrganization', { kind: 'unreached' });
    // This onboarding has to fail for good, because a later test relies on the first supergroup
    // not being in the workspace.
    const request = { organizationId, telegramChatIds: [supergroups[0]!] };
    await expect(ask('org:onboardChats', request)).rejects.toThrow(
      'The Zulvo server did not answer properly.',
    );
    await expect(ask('org:updateOrganization', { organizationId, name: 'x' })).rejects.toThrow(
      'The Zulvo server could not be reached.',
    );
  });

  it('reports what was done as done when only the answer is lost, and does it once', async () => {
    const { backend } = stage;
    // The backend carries out the change, but its reply never arrives. The commands must find out
    // what happened and not report a failure or do it again.
    const loseAnswer = (operation: string) => backend.fail(operation, { kind: 'answer-lost' });
    loseAnswer('CreateOrganization');
    // The id is in the answer although the reply that carried it was lost.
    const { orgId } = await ask('org:saveOrganization', { requestId: 'lost', name: 'Rowing' });
    const created = { organizationId: orgId! };
    expect(stored('SELECT name FROM organizations WHERE id = ?', orgId)).toEqual([{ name: 'Rowing' }]);
    loseAnswer('DeleteOrganization');
    await ask('org:deleteOrganization', { ...created, ...(await privileged('ORG_DELETE', orgId!)) });
    expect(stored("SELECT 1 FROM organizations WHERE id = ? AND status = 'active'", orgId)).toEqual([]);

    loseAnswer('OnboardChats');
    // Taken from the end of the list. The bulk test onboards these two again, so neither the
    // offboarding nor the subgroup below may stand in its way.
    const telegramChatIds = supergroups.slice(-2);
    await ask('org:onboardChats', { organizationId, telegramChatIds });
    expect(telegramChatIds.map(storedChat)).toMatchObject([{ subgroupId: null }, { subgroupId: null }]);
    loseAnswer('CreateSubgroup');
    await ask('org:createSubgroup', { organizationId, name: 'Coxes' });
    // Looked up by name, so no other subgroup in this world may be called Coxes.
    const [coxes] = stored("SELECT id FROM subgroups WHERE name = 'Coxes'") as [{ id: string }];

    loseAnswer('AddChatsToSubgroup');
    await ask('org:addChatsToSubgroup', { organizationId, subgroupId: coxes.id, chatIds: telegramChatIds });
    expect(telegramChatIds.map(storedChat)).toMatchObject(Array(2).fill({ subgroupId: coxes.id }));
    loseAnswer('OffboardChat');
    await ask('org:offboardChat', { organizationId, chatId: telegramChatIds[0]! });
    // The first chat has no active row any more, while the second keeps its subgroup.
    expect(telegramChatIds.map(storedChat)).toMatchObject([undefined, { subgroupId: coxes.id }]);
  });

  it('reports what was done as done when the backend could not put its answer together', async () => {
    // The change is made, but a name inside its first event cannot be delivered. The failure is in
    // the answer and not in the operation, so the command has to succeed.
    const failAnswer = (operation: string, field: string) =>
      stage.backend.fail(operation, {
        kind: 'field',
        path: [field, 'events', 0, 'payload', 'name'],
        message: 'Cannot return null for non-nullable type',
        emptied: 1,
      });
    failAnswer('CreateSubgroup', 'createSubgroup');
    await ask('org:createSubgroup', { organizationId, name: 'Sculls' });
    expect(stored("SELECT 1 FROM subgroups WHERE name = 'Sculls'")).toHaveLength(1);
    failAnswer('UpdateOrganization', 'updateOrganization');
    await ask('org:updateOrganization', { organizationId, name: 'Rowing' });
    // The shared workspace is called Rowing from here on, so later tests should find it by its id
    // and not by its name.
    expect(stored('SELECT name FROM organizations WHERE id = ?', organizationId)).toEqual([
      { name: 'Rowing' },
    ]);
  });

  it('gets the changes that the answer lacks', async () => {
    const subgroupId = await session.createSubgroup();
    // The path ends at the event itself, so the answer lacks the whole event and not just a field
    // of it. The membership still has to be stored when the command answers.
    const path = ['addUsersToSubgroup', 'events', 0];
    stage.backend.fail('AddUsersToSubgroup', { kind: 'field', path, message: 'Task timed out' });
    const targetUserTelegramIds = [members[3]!];
    await ask('org:addUsersToSubgroup', { organizationId, subgroupId, targetUserTelegramIds });
    expect(storedRole(subgroupId, members[3]!)).toHaveLength(1);
  });

  it('takes an answer without its batch for a failure', async () => {
    // A null with no error beside it does not show whether anything was changed, so it must not
    // pass for success.
    stage.backend.answer('UpdateOrganization', () => ({ updateOrganization: null }), 1);
    await expect(ask('org:updateOrganization', { organizationId, name: 'x' })).rejects.toThrow(
      'INVALID_SERVER_RESPONSE',
    );
  });
});

describe('chats', () => {
  it('onboards a basic group as its supergroup, and names the chats that cannot be managed', async () => {
    const basic = basicGroups[0]!;
    // The first two are the same group, as a string and as a number, and must lead to one upgrade
    // and one mapping. The other three cannot be managed: a channel, the user's own id and an
    // unknown chat.
    const telegramChatIds = [basic, Number(basic), channel!, world.userId, '-42'];
    const { chatIdMappings, upgradeFailures } = await ask('org:onboardChats', {
      organizationId,
      telegramChatIds,
    });
    const upgraded = chatIdMappings[basic]!;
    expect(stage.telegram.requests('upgradeBasicGroupChatToSupergroupChat')).toHaveLength(1);
    // The backend sees the id of the supergroup and none of the refused chats.
    expect(inputsOf('OnboardChats').at(-1)).toEqual({
      organizationId,
      telegramChatIds: [upgraded],
      type: 'external',
    });
    // The reasons come in the order of the request: the channel, the user, the unknown chat.
    expect(upgradeFailures.map(({ code }) => code)).toEqual([
      'channel_not_supported',
      'unsupported_chat_type',
      'chat_inaccessible',
    ]);

    const chat = { organizationId, chatId: upgraded };
    const subgroupId = await session.createSubgroup();
    await ask('org:updateChatType', { ...chat, type: 'internal' });
    await ask('org:addChatToSubgroup', { ...chat, subgroupId });
    expect(storedChat(upgraded)).toEqual({ subgroupId, type: 'internal' });
    await ask('org:removeChatFromSubgroup', { ...chat, subgroupId });
    expect(storedChat(upgraded)).not.toMatchObject({ subgroupId });
    await ask('org:offboardChat', chat);
    // The first call left no active record, so the second is refused by name and does not pass as
    // a harmless repetition.
    await expect(ask('org:offboardChat', chat)).rejects.toThrow(
      `Organization chat record not found for Telegram chat ${upgraded}`,
    );
  });

  it('follows a managed basic group into its supergroup, subgroup and all, and reports it', async () => {
    const basic = basicGroups[1]!;
    const subgroupId = await session.createSubgroup([basic]);
    // The upgrade happens at Telegram without a command of this app, which has to notice it and
    // repair its own records.
    const canonicalChatId = String(stage.telegram.as(world.userId).upgrades(basic));
    // The old row disappears once the repair is done, so the new row can be read afterwards
    // without another wait.
    await vi.waitFor(() => expect(storedChat(basic)).toBeUndefined());
    expect(storedChat(canonicalChatId)).toEqual({ subgroupId, type: 'internal' });
    // The search gives undefined until the report exists, and waitUntil keeps trying until it gets
    // a truthy value, which it returns.
    const report = await vi.waitUntil(async () =>
      (await ask('org:listLegacyChatRepairReports')).find(({ outcomes }) =>
        outcomes.some((it) => it.originalChatId === basic && it.status === 'repaired'),
      ),
    );
    expect(session.heard('org:legacyChatRepairReport')).toContainEqual(report);
    // The handler reads only the operationId of the report. It answers true when there was
    // something to dismiss and false on a repetition.
    expect(await ask('org:dismissLegacyChatRepairReport', report)).toBe(true);
    expect(await ask('org:dismissLegacyChatRepairReport', report)).toBe(false);
  });

  it('creates a chat in a subgroup, and deletes only a chat that the workspace has', async () => {
    const subgroupId = await session.createSubgroup();
    const create: ChatCommand = {
      requestId: 'create',
      kind: 'create',
      organizationId,
      subgroupId,
      title: 'Altos',
    };
    const time = 604_800;
    // The setting comes from Telegram, and the request that creates the group has to carry it.
    stage.telegram.answer('getDefaultMessageAutoDeleteTime', () => ({ _: 'messageAutoDeleteTime', time }));
    const created = await ask('org:chatWorkflow', create);
    expect(created).toMatchObject({ completed: ['create', 'onboard', 'attach'], error: null });
    // The same request id gives the stored answer. The list below would have two entries if a
    // second group had been created.
    expect(await ask('org:chatWorkflow', create)).toEqual(created);
    expect(stage.telegram.requests('createNewSupergroupChat')).toMatchObject([
      { message_auto_delete_time: time },
    ]);
    expect(storedChat(String(created.chatId))).toEqual({ subgroupId, type: 'external' });

    const remove = (requestId: string, chatId: string | number) =>
      ask('org:chatWorkflow', { requestId, kind: 'delete', organizationId, chatId });
    // The first supergroup was never onboarded, so the check for a record stops the command before
    // its first step.
    expect(await remove('foreign', supergroups[0]!)).toMatchObject({
      completed: [],
      error: expect.stringContaining('record not found'),
    });
    // Deleting a chat cannot be taken back, so the refusal must come before any request to
    // Telegram.
    expect(stage.telegram.requests('deleteChat')).toEqual([]);
    expect(await remove('own', created.chatId!)).toMatchObject({
      completed: ['delete', 'offboard'],
      error: null,
    });
  });

  it('tells the job of an attachment about the chats that could not be onboarded', async () => {
    const subgroupId = await session.createSubgroup();
    const scope = { organizationId, subgroupId };
    const userIds = members.slice(0, 2);
    await ask('org:addUsersToSubgroup', { ...scope, targetUserTelegramIds: userIds });
    // The channel is to be onboarded and attached, but channels are not supported. No chat is
    // left, which is why the answer has no chats and 'attach' is missing from the completed steps.
    const chats = { chatIds: [channel!], newChatIds: [channel!] };
    expect(
      await ask('org:chatWorkflow', { requestId: 'attach', kind: 'attach', ...scope, ...chats, userIds }),
    ).toMatchObject({
      chatIds: [],
      completed: ['onboard', 'membership'],
    });
    // Two people times one refused chat makes two failed assignments. Trying again cannot turn a
    // channel into a supported chat, so none of them is retryable.
    await vi.waitFor(async () =>
      expect(await ask('td:bulkMembershipJobs:list')).toMatchObject([
        { subgroupId, status: 'completed', failedAssignments: 2, retryableFailedAssignments: 0 },
      ]),
    );
  });
});

it('hands more than fifty items to jobs at the backend, whose changes are stored when they answer', async () => {
  // 55 chats, among them the one that an earlier test put into Coxes. It has to move for the count
  // below to reach 55.
  const chatIds = supergroups.slice(1);
  const subgroupId = await session.createSubgroup();
  const scope = { organizationId, subgroupId };
  const known = new Set(world.workspaces[0]!.members.map(({ telegramUserId }) => telegramUserId));
  // The ids run from 7000 to 7050. The filter must not drop a single one: with 50 left the request
  // would no longer exceed fifty, and strangers[50] would be undefined.
  const strangers = Array.from({ length: 51 }, (_, index) => String(7_000 + index)).filter(
    (id) => !known.has(id),
  );
  // The three chains run side by side. Within the first, attaching waits for onboarding, since a
  // chat must be in the workspace before it can join a subgroup.
  await Promise.all([
    ask('org:onboardChats', { organizationId, telegramChatIds: chatIds }).then(async () => {
      await ask('org:addChatsToSubgroup', { ...scope, chatIds });
      expect(stored('SELECT 1 FROM group_chats WHERE subgroupId = ?', subgroupId)).toHaveLength(55);
    }),
    ask('org:addUsersToOrg', { organizationId, targetUserTelegramIds: strangers }).then(() =>
      expect(storedRole(organizationId, strangers[50]!)).toHaveLength(1),
    ),
    ask('org:addUsersToSubgroup', { ...scope, targetUserTelegramIds: members.slice(0, 51) }).then(() =>
      expect(storedRole(subgroupId, members[50]!)).toHaveLength(1),
    ),
  ]);
  // One commit each for onboarding, attaching, adding to the workspace and adding to the subgroup.
  expect(stage.backend.requests().filter((it) => it.operationName.startsWith('CommitBulk'))).toHaveLength(4);
});

describe('members', () => {
  it('changes roles and removes people', async () => {
    const subgroupId = await session.createSubgroup();
    const userId = members[0]!;
    const person = { organizationId, targetUserTelegramId: userId };
    await ask('org:assignSubgroupTeamLead', {
      ...person,
      subgroupIds: [subgroupId],
      expectedWorkspaceRole: 'member',
      requestId: 'lead',
    });
    expect(storedRole(subgroupId, userId)).toEqual([{ role: 'team_lead' }]);
    await ask('org:updateSubgroupMemberRole', { ...person, subgroupId, newRole: 'member' });
    expect(storedRole(subgroupId, userId)).toEqual([{ role: 'member' }]);
    await ask('org:removeUserFromSubgroup', { ...person, subgroupId });
    expect(storedRole(subgroupId, userId)).toEqual([]);
    // The new role has to be stored even though the reply with it is lost.
    stage.backend.fail('UpdateOrgMemberRole', { kind: 'answer-lost' });
    await ask('org:updateOrgMemberRole', { ...person, newRole: 'admin' });
    expect(storedRole(organizationId, userId)).toEqual([{ role: 'admin' }]);
    await ask('org:removeUserFromOrg', person);
    expect(storedRole(organizationId, userId)).toEqual([]);

    await ask('org:addUsersToOrg', {
      organizationId,
      targetUserTelegramIds: [` ${userId}`, Number(userId), ''],
    });
    // The three entries shrink to one: the space is trimmed, the number becomes the same string,
    // and the empty entry is dropped. The log holds nothing else because the 51 strangers went
    // through a bulk job.
    expect(inputsOf('AddUsersToOrg')).toEqual([
      { organizationId, targetUserTelegramIds: [userId], invitationNote: null },
    ]);
    await expect(ask('org:updateOrgMemberRole', { ...person, newRole: 'owner' })).rejects.toThrow(
      /^OWNERSHIP_TRANSFER_TARGET_INELIGIBLE: Ownership can only/,
    );
    // A blank id is dropped, which leaves an empty list. That is refused and not answered as a
    // success that added nobody.
    await expect(ask('org:addUsersToOrg', { organizationId, targetUserTelegramIds: [' '] })).rejects.toThrow(
      'members cannot be empty',
    );
  });

  it('answers an invitation once', async () => {
    const invitation = { organizationId: 'workspace-4' };
    stage.backend.fail('AcceptWorkspaceInvitation', { kind: 'answer-lost' }); // which changes nothing
    await ask('org:acceptWorkspaceInvitation', invitation);
    // The acceptance took effect although its reply was lost, so there is no invitation left to
    // ignore.
    await expect(ask('org:ignoreWorkspaceInvitation', invitation)).rejects.toThrow(
      /^INVITATION_UNAVAILABLE: /,
    );
  });
});

it('serves the change log and the activity of the open workspace', async () => {
  const orgId = organizationId;
  const { items = [] } = await ask('org:listOrgChangeLog', { orgId, limit: 0 });
  // The listing also stores what it returns. The single row has the cursor of the first item,
  // which the call below marks as read.
  expect(stored('SELECT cursor FROM org_notifications')).toEqual([{ cursor: items[0]?.cursor }]);
  expect((await ask('org:getOrgNotificationReadState', { orgId })).unreadCount).toBeGreaterThan(0);
  await ask('org:markOrgNotificationsRead', { orgId, cursor: items[0]!.cursor });
  expect(stored('SELECT unreadCount FROM org_notification_state')).toEqual([{ unreadCount: 0 }]);

  // The cache is filled in the background, hence the wait. The second workspace is not open and
  // has no entries.
  await vi.waitFor(async () => expect((await ask('org:activityCache', { orgId })).entries).not.toEqual([]));
  expect((await ask('org:activityCache', { orgId: 'workspace-2' })).entries).toEqual([]);
});

it('keeps a window informed of what blocks the deletion of the account, and cleans up only once it is granted', async () => {
  // The newest snapshot that was broadcast, or undefined before the first one.
  const latest = () => session.heard('account:deletionEligibility').at(-1)?.snapshot;
  // The marker that the cleanup leaves in the database. It must not appear while the deletion is
  // blocked.
  const isMarked = () =>
    stored("SELECT 1 FROM app_meta WHERE k = 'deleted_account_cleanup_pending'").length > 0;
  const deleteAccount = async () =>
    (await ask('account:deleteMyAccount', await privileged('ACCOUNT_DELETE'))).status;
  await expect(ask('account:watchDeletionEligibility', '')).rejects.toThrow('INVALID_SUBSCRIPTION');
  await ask('account:watchDeletionEligibility', 'settings');
  await vi.waitFor(() =>
    expect(latest()?.value?.blockingOwnedWorkspaces).toMatchObject([{ id: organizationId }]),
  );
  // The elements of an array are evaluated in order, so the marker is read after the deletion has
  // been answered.
  expect([await deleteAccount(), isMarked()]).toEqual(['BLOCKED', false]);

  // Handing over the only blocking workspace clears the way. The new owner is members[1], as the
  // test above removed members[0].
  await ask('org:updateOrgMemberRole', {
    organizationId,
    targetUserTelegramId: members[1]!,
    newRole: 'owner',
  });
  // Nobody asks again: the subscription has to push the new state by itself.
  await vi.waitFor(() => expect(latest()?.value?.eligible).toBe(true));
  expect([await deleteAccount(), isMarked()]).toEqual(['REQUESTED', true]);
});
