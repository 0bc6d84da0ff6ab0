/** Compares what the program shows with what is true on Telegram and at the backend. */
import { setTimeout as delay } from 'node:timers/promises';
import type { ContactRecord } from '../../src/shared/contact-records';
import type { SandboxApp } from '../launch';
import type { Td } from '../telegram/td';
import type { Book } from './book';
import { openWorkspace } from './company';
import type { Phone } from './phone';

/**
 * Both lists are asked for with this same limit, so they are cut off at the same length.
 */
const COMPARED_CHATS = 40;
/**
 * Counts for each subject separately. Missing lines are put first, so a long run of them can push
 * the wrong ones out of the report.
 */
const MAX_REPORTED = 12;
const LOOK_AGAIN_MS = 250;

/** What the program shows of a subject, and what is true: one line for each item. */
type Comparison = Record<string, { shown: string[]; actual: string[] }>;

/** Waits until the program agrees with the world. Returns what still differs after the time. */
export async function awaitAgreement(
  app: SandboxApp,
  phone: Phone,
  book: Book,
  timeoutMs: number,
): Promise<string[]> {
  // The deadline is looked at only after a full comparison, so there is at least one pass even
  // with a timeout of 0, and a slow pass may end later than the deadline.
  const deadline = performance.now() + timeoutMs;
  for (;;) {
    // The two comparisons use different subjects as keys, so merging them loses nothing.
    // Everything is read anew in each pass.
    const comparison = { ...(await compareChats(app, phone)), ...(await compareWorkspaces(app)) };
    const differences = Object.entries(comparison).flatMap(describeDifference);
    differences.push(...(await book.misplaced(app)));
    // Only the differences of the latest pass are returned. What was merely late, and agreed in a
    // later pass, is never reported.
    if (differences.length === 0 || performance.now() > deadline) return differences;
    await delay(LOOK_AGAIN_MS);
  }
}

/**
 * Lines are compared as whole strings. An item with one changed value therefore gives two lines:
 * its actual state as not shown, and its shown state as not true.
 */
function describeDifference([subject, { shown, actual }]: [string, Comparison[string]]): string[] {
  const missing = actual.filter((line) => !shown.includes(line));
  const wrong = shown.filter((line) => !actual.includes(line));
  if (missing.length + wrong.length === 0) {
    // The order is judged only when neither side has a line that the other lacks, because one
    // missing item would shift all that follow. With A, B shown and B, A actual, the first
    // mismatch is at 0 and reads "A instead of B".
    const place = shown.findIndex((line, index) => line !== actual[index]);
    return place < 0 ? [] : [`${subject} are in another order: ${shown[place]} instead of ${actual[place]}`];
  }
  const lines = [...missing.map((line) => `not shown: ${line}`), ...wrong.map((line) => `not true: ${line}`)];
  return lines.slice(0, MAX_REPORTED).map((line) => `${subject}, ${line}`);
}

async function compareChats(app: SandboxApp, { ask }: Phone): Promise<Comparison> {
  const isMuted = await readMuting(ask);
  // The order of these ids is what the shown list is measured against, and Promise.all keeps it
  // although the chats are fetched at the same time.
  const { chat_ids } = await ask('getChats', { chat_list: { _: 'chatListMain' }, limit: COMPARED_CHATS });
  const chats = await Promise.all(chat_ids.map((chat_id) => ask('getChat', { chat_id })));
  const { items } = await app.invoke('td:listChats', { listKey: 'main', limit: COMPARED_CHATS });
  // the program counts what is unread in a forum by its topics
  const forumIds = new Set(
    items.filter(({ chatTypeMeta }) => chatTypeMeta?.isForum).map(({ chatId }) => chatId),
  );
  // Blanks the count of a forum on both sides, so that the two lines can still be equal.
  const unreadIn = (id: string, count: number | string | null) => (forumIds.has(id) ? '' : count);
  // Keyed by text, since the program and the rows give ids as strings while Telegram gives
  // numbers.
  const chatById = new Map(chats.map((chat) => [String(chat.id), chat]));
  // Rows of chats beyond the compared ones are dropped, as there is nothing to hold them against.
  // This also guarantees that the lookup by row id below finds its chat.
  const rows = (await readRows(app)).filter(({ id }) => chatById.has(id));
  return {
    'the chats': {
      shown: items.map((item) =>
        JSON.stringify([
          item.chatId,
          item.title,
          unreadIn(item.chatId, item.unreadCount),
          Boolean(item.isMarkedAsUnread),
          Boolean(item.isMuted),
          item.lastMessageId,
          draftText(item.draftJson && JSON.parse(item.draftJson)),
        ]),
      ),
      actual: chats.map((chat) =>
        JSON.stringify([
          String(chat.id),
          chat.title,
          unreadIn(String(chat.id), chat.unread_count),
          chat.is_marked_as_unread,
          isMuted(chat),
          chat.last_message ? String(chat.last_message.id) : null,
          draftText(chat.draft_message),
        ]),
      ),
    },
    'the rows in view': {
      shown: rows.map((row) =>
        JSON.stringify([row.id, row.title, unreadIn(row.id, row.unread), row.isMuted]),
      ),
      actual: rows.map(({ id }) => {
        const chat = chatById.get(id)!;
        // The count becomes text because the row's count is read from its badges as text, and JSON
        // would tell "3" from 3.
        return JSON.stringify([id, chat.title, unreadIn(id, String(chat.unread_count)), isMuted(chat)]);
      }),
    },
  };
}

/**
 * A draft whose content is not text gives the same empty string as no draft, so such drafts are
 * not compared.
 */
function draftText(draft: Td.draftMessage | null | undefined | ''): string {
  const content = draft ? draft.input_message_text : undefined;
  return content?._ === 'inputMessageText' ? content.text.text : '';
}

/** Returns whether a chat is muted, by its own settings or by those for all of its kind. */
async function readMuting(ask: Phone['ask']): Promise<(chat: Td.chat) => boolean> {
  // The defaults are fetched once for each of the three scopes, so that the returned function can
  // judge every chat without asking again.
  const muteFor = async (_: Td.NotificationSettingsScope['_']) =>
    (await ask('getScopeNotificationSettings', { scope: { _ } })).mute_for;
  const privateChats = await muteFor('notificationSettingsScopePrivateChats');
  const groups = await muteFor('notificationSettingsScopeGroupChats');
  const channels = await muteFor('notificationSettingsScopeChannelChats');
  return ({ type, notification_settings: own }) => {
    // A chat's own setting wins even when it says not muted: with an own value of 0 and a default
    // of 3600, the chat is not muted.
    if (!own.use_default_mute_for) return own.mute_for > 0;
    if (type._ === 'chatTypePrivate') return privateChats > 0;
    // Only a supergroup marked as a channel uses the channel default; whatever else is left here
    // uses that of groups.
    return (type._ === 'chatTypeSupergroup' && type.is_channel ? channels : groups) > 0;
  };
}

/**
 * The rows of chats in the window, whatever its list is narrowed to. While another page is shown, those of a search are as old
 * as the list that was loaded.
 */
function readRows({ page }: SandboxApp) {
  // The callback runs in the page and can use nothing from this module, so it returns plain
  // values. A row without a badge counts as "0", which matches an unread count of zero.
  return page.locator('[data-list-row][data-chat-id]').evaluateAll((rows) =>
    rows
      .filter((row) => row.checkVisibility())
      .map((row) => ({
        id: row.getAttribute('data-chat-id') ?? '',
        title: row.querySelector('bdi[title]')?.textContent ?? '',
        unread:
          [...row.querySelectorAll('[class*=_badge_]')].map((badge) => badge.textContent).join('') || '0',
        isMuted: row.querySelector('[aria-label=Muted]') !== null,
      })),
  );
}

async function compareWorkspaces(app: SandboxApp): Promise<Comparison> {
  const { backend, world } = app;
  const { userId } = world.world;
  const name = (unit: { id: string; name: string }) => `${unit.id} ${unit.name}`;
  // An invitation that is still open counts as a workspace to be shown; one that the user has
  // ignored does not.
  const theirs = backend.world.activeWorkspaces().filter((workspace) => {
    const place = workspace.memberOf(userId);
    return place && place.invitationStatus !== 'ignored';
  });
  // Both sides are sorted, here and below, so the order of these lists is not judged.
  const workspaces = {
    shown: (await app.invoke('db:organizations:list')).map(name).sort(),
    actual: theirs.map(({ organization }) => name(organization)).sort(),
  };
  const orgId = openWorkspace(app);
  const workspace = backend.world.workspace(orgId)!;
  // Until the user has accepted the invitation to the open workspace, only the list of workspaces
  // is compared.
  if (workspace.memberOf(userId)?.invitationStatus !== 'accepted') return { 'the workspaces': workspaces };

  // The revision is part of the line, so an outdated copy is noticed too: "s1 2" shown against "s1
  // 3" actual gives one missing and one wrong line.
  const versions = (records: { id: string; rev: string }[]) =>
    records.map(({ id, rev }) => `${id} ${rev}`).sort();
  // Members are narrowed to memberships in the workspace itself, since the active ones may also
  // belong to subgroups. Subgroups without users are left out of the actual sizes, so the program
  // must list no count for them.
  return {
    'the workspaces': workspaces,
    'the subgroups': {
      shown: versions(await app.invoke('db:org:subgroups:list', { orgId })),
      actual: versions(workspace.active('subgroup')),
    },
    'the workspace’s chats': {
      shown: versions(await app.invoke('db:org:groupChats:list', { orgId })),
      actual: versions(workspace.active('group_chat')),
    },
    'the members': {
      shown: versions(await app.invoke('db:org:memberships:list', { orgId })),
      actual: versions(workspace.active('membership').filter(({ entityId }) => entityId === orgId)),
    },
    'the sizes of the subgroups': {
      shown: (await app.invoke('db:org:memberships:subgroupCounts', { orgId }))
        .map(({ entityId, count }) => `${entityId} ${count}`)
        .sort(),
      actual: workspace
        .active('subgroup')
        .filter(({ usersCount }) => usersCount > 0)
        .map(({ id, usersCount }) => `${id} ${usersCount}`)
        .sort(),
    },
    'the contacts': {
      shown: (await readContacts(app, orgId))
        .map((contact) => `${contact.id} ${contact.name} ${contact.visibilityMode}`)
        .sort(),
      actual: backend.contacts
        .of(orgId)
        .visibleTo(userId)
        .map((contact) => `${contact.id} ${contact.name} ${contact.visibility}`)
        .sort(),
    },
  };
}

async function readContacts(app: SandboxApp, organizationId: string): Promise<ContactRecord[]> {
  const contacts: ContactRecord[] = [];
  let nextToken: string | null = null;
  // The first request carries a null token, and each later one the token of the page before, until
  // a page comes without one. A contact that changes between two pages can cause a passing
  // difference, which the next look settles.
  do {
    const page = (await app.invoke('contacts:list', { organizationId, limit: 200, nextToken })) as {
      items: ContactRecord[];
      nextToken: string | null;
    };
    contacts.push(...page.items);
    nextToken = page.nextToken;
  } while (nextToken);
  return contacts;
}
