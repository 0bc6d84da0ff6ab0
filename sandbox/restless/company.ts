/** The others: colleagues who change the workspace, people who write, and the user's own phone. */
import { stirContacts } from '../backend/contacts/stir';
import { isRefusal } from '../backend/errors';
import { stirWorkspace } from '../backend/stir';
import type { SandboxApp } from '../launch';
import type { Td } from '../telegram/td';
import type { Random } from '../world/random';
import type { Book } from './book';
import type { Phone } from './phone';
import { openChatId } from './places';
import { allowReading } from './sightings';

const MINUTE_S = 60;
/** The others act where the user may see it: in the open chat or in one of this many from the top of the list. */
const TOP_CHATS = 12;
/** More than a screen of them. */
const MOST_AT_ONCE = 40;

/**
 * What a deed gets to work with. `letOthersAct` builds it anew for each deed, so `chat` is a
 * snapshot taken just before. Deeds that toggle something read the old state from it instead of
 * asking again.
 */
interface Scene {
  app: SandboxApp;
  phone: Phone;
  book: Book;
  random: Random;
  /** Where it happens. */
  chat: Td.chat;
  organizationId: string;
}

/**
 * The part of a scene that sending needs. With only an id for the chat, `fillOpenChat` can use
 * `sendMany` without a phone, a book or a fetched chat.
 */
type Place = Pick<Scene, 'app' | 'random'> & { chat: Pick<Td.chat, 'id'> };

type Deed = (scene: Scene) => unknown;

const someText = (random: Random) =>
  `${random.pick(['Hello', 'Shall we?', 'مرحبا', '🙂'])} ${random.between(1, 999)}`;

/** Somebody else in the chat. */
function partner({ app: { world, telegram }, chat, random }: Place) {
  // Ids are strings in the world but numbers in `Td.chat`, hence the `String` in the comparison. A
  // chat that isn't among `chats` counts as private, where the chat's id is also that of the other
  // person.
  const { userId, chats } = world.world;
  const group = chats.find(({ id }) => id === String(chat.id));
  const others = group?.memberIds.filter((id) => id !== userId) ?? [String(chat.id)];
  return telegram.as(random.pick(others));
}

/** Lets several messages come into a chat at once. */
function sendMany(scene: Place): void {
  // `partner` is called for each message, so in a group the messages of one burst can come from
  // different members.
  for (let left = scene.random.between(1, MOST_AT_ONCE); left > 0; left -= 1)
    partner(scene).send(scene.chat.id, someText(scene.random));
}

/** The same for the open chat, if there is one where others may write. */
export async function fillOpenChat(app: SandboxApp, random: Random): Promise<void> {
  // Without an open chat this becomes 0, since `Number(null)` is 0, and nothing is sent.
  const id = Number(await openChatId(app.page));
  try {
    if (id) sendMany({ app, random, chat: { id } });
  } catch (error) {
    // Not every open chat lets others write. Such a refusal is an ordinary outcome here, while
    // other errors must still end the run.
    if (!isDenied(error)) throw error;
  }
}

/** The user's phone and the people on Telegram. */
const telegramDeeds: Record<string, Deed> = {
  'somebody writes': (scene) => partner(scene).send(scene.chat.id, someText(scene.random)),
  'somebody writes again': (scene) => partner(scene).send(scene.chat.id, someText(scene.random)),
  'many write at once': sendMany,
  'somebody types': (scene) => partner(scene).typing(scene.chat.id),
  'somebody reads': (scene) => partner(scene).reads(scene.chat.id),
  'somebody changes a message': (scene) => {
    // Kept in a variable because a second call of `partner` might pick another member, who would
    // then be changing a message that isn't theirs.
    const somebody = partner(scene);
    const { id } = somebody.send(scene.chat.id, someText(scene.random));
    if (scene.random.chance(0.5)) somebody.deletes(scene.chat.id, [id]);
    else somebody.edits(scene.chat.id, id, `${someText(scene.random)}, I mean`);
  },
  'an owner removes the user, or adds them again': async ({ app, phone, random }) => {
    const { telegram, world } = app;
    const { chats, userId } = world.world;
    // Only groups that somebody else created qualify, because the creator acts here and must not
    // be the user.
    const group = random.pick(
      chats.filter(({ creatorId, memberIds }) => creatorId !== userId && memberIds.includes(userId)),
    );
    const owner = telegram.as(group.creatorId);
    await allowReading(app, Number(group.id)); // whoever returns begins anew
    // The filter above already requires the user in `memberIds`, so that can't tell which way to
    // go. The phone's view does: a chat that is still in some list leads to removal, one in no
    // list to adding.
    const { chat_lists } = await phone.ask('getChat', { chat_id: Number(group.id) });
    if (chat_lists.length > 0) owner.removes(group.id, userId);
    else owner.adds(group.id, userId);
  },
  'the phone writes': ({ app, chat, random }) =>
    app.telegram.as(app.world.world.userId).send(chat.id, someText(random)),
  'the phone reads': async ({ app, phone, chat }) => {
    const message_ids = chat.last_message ? [chat.last_message.id] : [];
    await phone.ask('viewMessages', { chat_id: chat.id, message_ids, force_read: true });
    // Comes after the request, so a refused one throws first and allows nothing.
    await allowReading(app, chat.id, chat.last_message?.id);
  },
  'the phone marks as unread': ({ phone, chat }) =>
    phone.ask('toggleChatIsMarkedAsUnread', {
      chat_id: chat.id,
      is_marked_as_unread: !chat.is_marked_as_unread,
    }),
  'the phone drafts': ({ app, book, chat, random }) => {
    // What is only in the program waits there beside a new draft.
    if (chat.draft_message) book.allowLoss(String(chat.id));
    app.telegram.as(app.world.world.userId).drafts(chat.id, chat.draft_message ? '' : someText(random));
  },
  'the phone mutes': ({ phone, chat: { id, notification_settings }, random }) => {
    // `mute_for` counts only when the chat doesn't follow the default. With `mute_for` 600 and the
    // default off, the chat is muted and gets 0. With the default on, the same 600 is ignored and
    // the chat is muted for 600 to 3600 seconds.
    const isMuted = !notification_settings.use_default_mute_for && notification_settings.mute_for > 0;
    const mute_for = isMuted ? 0 : random.between(10, 60) * MINUTE_S;
    // The request replaces the settings as a whole, so the others are copied from the snapshot to
    // stay as they are.
    return phone.ask('setChatNotificationSettings', {
      chat_id: id,
      notification_settings: { ...notification_settings, use_default_mute_for: false, mute_for },
    });
  },
  'the phone mutes all': ({ app, random }) =>
    app.telegram
      .as(app.world.world.userId)
      .mutesAll(random.pick(['private', 'groups', 'channels']), random.pick([0, 0, 60 * MINUTE_S])),
  'the phone archives': ({ phone, chat }) => {
    const isArchived = chat.chat_lists.some((list) => list._ === 'chatListArchive');
    // Telegram keeps a chat in either the main list or the archive, so adding it to one takes it
    // out of the other and no removal is needed.
    const chat_list = { _: isArchived ? 'chatListMain' : 'chatListArchive' } as const;
    return phone.ask('addChatToList', { chat_id: chat.id, chat_list });
  },
  'the phone pins': ({ phone, chat }) => {
    // A pin in any list counts as pinned, though the request is about the main list only.
    const is_pinned = !chat.positions.some((position) => position.is_pinned);
    return phone.ask('toggleChatIsPinned', { chat_list: { _: 'chatListMain' }, chat_id: chat.id, is_pinned });
  },
};

/** The colleagues. */
const workspaceDeeds: Record<string, Deed> = {
  'colleagues change the workspace': ({ app: { backend, world }, organizationId, random }) =>
    stirWorkspace(backend, organizationId, {
      random,
      count: random.between(1, 4),
      spare: [world.world.userId],
    }),
  'colleagues change contacts': ({ app: { backend }, organizationId, random }) =>
    stirContacts(backend, organizationId, { random, count: random.between(1, 4) }),
  'a colleague deletes a subgroup': async ({ app: { backend }, organizationId, random }) => {
    const workspace = backend.world.workspace(organizationId)!;
    const subgroups = workspace.active('subgroup');
    const owner = ownerOf(workspace.active('membership'), organizationId);
    // At least two active subgroups are left after a deletion, so repeated runs don't use them up.
    // With two or fewer nothing happens, yet `letOthersAct` still reports the deed by its name.
    if (subgroups.length < 3 || !owner) return;
    // The deletion carries the id of a session opened for this very scope and workspace, so the
    // session has to come first.
    const { id: privSessionId } = (await backend.act(owner, 'startPrivilegedSession', {
      input: { scope: 'SUBGROUP_DELETE', organizationId },
    })) as { id: string };
    const input = { organizationId, subgroupId: random.pick(subgroups).id, privSessionId };
    await backend.act(owner, 'deleteSubgroup', { input });
  },
  'a colleague changes the user’s role': async ({ app: { backend, world }, organizationId }) => {
    const { userId } = world.world;
    const workspace = backend.world.workspace(organizationId)!;
    const owner = ownerOf(workspace.active('membership'), organizationId);
    const role = workspace.memberOf(userId)?.role;
    // Nobody else can act if the user is the owner, and there is no role to change while the user
    // isn't a member.
    if (!owner || owner === userId || !role) return;
    // An admin becomes a member, and any other role becomes admin, so repeating the deed swings
    // back and forth.
    const newRole = role === 'admin' ? 'member' : 'admin';
    const input = { organizationId, targetUserTelegramId: userId, newRole };
    await backend.act(owner, 'updateOrgMemberRole', { input });
  },
  'a colleague removes the user, or invites them again': async ({
    app: { backend, world },
    organizationId,
  }) => {
    const { userId } = world.world;
    const workspace = backend.world.workspace(organizationId)!;
    const owner = ownerOf(workspace.active('membership'), organizationId);
    if (!owner || owner === userId) return;
    if (workspace.memberOf(userId)) {
      await backend.act(owner, 'removeUserFromOrg', {
        input: { organizationId, targetUserTelegramId: userId },
      });
      return;
    }
    // Coming back takes two steps by two people: the owner invites, then the user accepts.
    // Accepting has nothing to refer to before the invitation exists.
    await backend.act(owner, 'addUsersToOrg', { input: { organizationId, targetUserTelegramIds: [userId] } });
    await backend.act(userId, 'acceptWorkspaceInvitation', { input: { organizationId } });
  },
};

/**
 * Compares `entityId` too, so that an owner of something other than the organization isn't taken
 * for its owner. Gives undefined if there is none, which callers must check. Being a `const`, it
 * may only be called once the module has loaded, as the deeds do.
 */
const ownerOf = (
  members: { entityId: string; role: string; telegramUserId: string }[],
  organizationId: string,
) => members.find(({ entityId, role }) => entityId === organizationId && role === 'owner')?.telegramUserId;

/**
 * Names are the keys, so a workspace deed named like a Telegram one would replace it.
 */
const deeds = { ...telegramDeeds, ...workspaceDeeds };

/** Lets one of the others do something. Returns its description. */
export async function letOthersAct(
  app: SandboxApp,
  phone: Phone,
  book: Book,
  random: Random,
): Promise<string> {
  const name = random.pick(Object.keys(deeds));
  try {
    // Both lookups are inside the `try`, and a chat is fetched even for workspace deeds. If the
    // phone fails there, the chosen deed is reported as refused without having begun.
    const organizationId = openWorkspace(app);
    const chat = await pickChat(app, phone, random);
    // Deeds may return a promise or a plain value. Awaiting either brings late rejections as well
    // as immediate errors to the `catch`.
    await deeds[name]!({ app, phone, book, random, chat, organizationId });
    return `${name} (${name in telegramDeeds ? chat.title : organizationId})`;
  } catch (error) {
    // The person may lack the right, and the phone suffers from the same troubles as the program.
    if (!isDenied(error)) throw error;
    return `${name}, which is refused`;
  }
}

/**
 * Covers both sides: refusals by the backend and errors from Telegram, the latter recognized by
 * name rather than by class.
 */
const isDenied = (error: unknown) =>
  isRefusal(error) || (error instanceof Error && error.name === 'TDLibError');

/** The workspace that the program keeps up to date. */
export function openWorkspace(app: SandboxApp): string {
  // The latest sync event that names a workspace wins, since the user may have switched. Before
  // any such event it is the first workspace of the world.
  return app.events('sync:state').findLast(({ orgId }) => orgId)?.orgId ?? app.world.world.workspaces[0]!.id;
}

async function pickChat({ page }: SandboxApp, { ask }: Phone, random: Random): Promise<Td.chat> {
  const openId = Number(await openChatId(page));
  const { chat_ids } = await ask('getChats', { chat_list: { _: 'chatListMain' }, limit: TOP_CHATS });
  // With a chat open, about half the picks go straight to it, even if it is below the top of the
  // list. An `openId` of 0 always leads to the list.
  return ask('getChat', { chat_id: openId && random.chance(0.5) ? openId : random.pick(chat_ids) });
}
