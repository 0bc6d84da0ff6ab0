/** The Telegram people whom the user can pick from: the Telegram contacts and the peers of listed private chats. */

import { sha256 } from '../../../platform/sha256';
import { type Db, prepared, readPage } from '../../../services/sqlite';
import { clamp } from '../../../shared/clamp';
import { foldText } from '../../../shared/fold';
import type {
  PeopleDirectoryEntry,
  PeopleDirectoryPage,
  PeopleDirectoryQuery,
  PeopleReadiness,
} from '../../../shared/people-directory';
import { createTdUsersRepository } from '../../../telegram/mirror';
import { loadChatSummariesByIds } from '../../../telegram/reads';

const DEFAULT_PAGE_SIZE = 50;
const MAX_PAGE_SIZE = 100;

/** Narrows the directory, and names the other data that its pages depend on. */
export interface DirectoryScope {
  scope?: string;
  revision?: string;
  /** An SQL condition on the `td_users` row `person`, and its named parameters. */
  predicate?: string;
  params?: Record<string, string>;
}

interface PersonRow {
  user_id: string;
  name: string;
  sort_name: string;
  first_name: string | null;
  last_name: string | null;
  username: string | null;
  is_bot: number;
  chat_id: string | null;
}

/**
 * A correlated subquery: it works only inside a query that names its `td_users` row `person`. A
 * private chat has the id of its peer, hence the comparison with `user_id`. Used as a value it
 * gives null for a person without a listed chat, and one id even if several positions match.
 */
const listedPrivateChat = `
  SELECT chat_id FROM td_chats JOIN td_chat_positions USING (chat_id)
  WHERE chat_id = person.user_id AND type = 'chatTypePrivate' AND list_kind IN ('main', 'archive') AND folder_id = -1`;

function peopleSql(predicate: string): string {
  return `
    SELECT user_id, first_name, last_name, NULLIF(username, '') AS username, is_bot, (${listedPrivateChat}) AS chat_id,
      COALESCE(NULLIF(trim(IFNULL(first_name, '') || ' ' || IFNULL(last_name, '')), ''), NULLIF(username, ''),
        'Unnamed contact') AS name,
      CASE WHEN json_valid(raw_json) THEN raw_json ->> '$.profile_photo.id' END AS photo_id
    FROM td_users person
    WHERE user_id <> @viewerId AND (is_contact = 1 OR EXISTS (${listedPrivateChat})) AND ${predicate}`;
}

/** What the directory shows of a person, as one text. */
const personLine = 'json_array(user_id, name, username, is_bot, chat_id, photo_id)';

/** Tells whether changes in Telegram affect the directory. Most don't: a new message changes no person. */
export class DirectoryChanges {
  /**
   * The last seen line of each person by user id, null until the first comparison. The viewer
   * isn't recorded here, so these lines must be forgotten before another viewer's are compared.
   */
  private lines: Map<string, string> | null = null;

  constructor(private readonly getDb: () => Db) {}

  /** Compares these people, and the peers of these private chats, with what was last seen of them. */
  touches(viewerId: string, ids: readonly string[]): boolean {
    // With nothing to compare against, the first call reads the whole directory and reports a
    // change.
    const { lines } = this;
    if (!lines) {
      this.lines = this.read(viewerId, 'TRUE');
      return true;
    }
    if (ids.length === 0) return false;
    const now = this.read(viewerId, 'user_id IN (SELECT value FROM json_each(@ids))', ids);
    // Someone who joined or left the directory has a line on one side only and counts as changed.
    // An id unknown to both gives undefined twice and doesn't, as with a chat that isn't listed.
    const changed = ids.filter((id) => now.get(id) !== lines.get(id));
    // Storing the new lines makes the same change count once.
    for (const id of changed) {
      const line = now.get(id);
      if (line === undefined) lines.delete(id);
      else lines.set(id, line);
    }
    return changed.length > 0;
  }

  forget(): void {
    this.lines = null;
  }

  private read(viewerId: string, predicate: string, ids: readonly string[] = []): Map<string, string> {
    const rows = prepared<{ id: string; line: string }>(
      this.getDb(),
      `SELECT user_id AS id, ${personLine} AS line FROM (${peopleSql(predicate)})`,
    ).all({ viewerId, ...(ids.length > 0 && { ids: JSON.stringify(ids) }) });
    return new Map(rows.map(({ id, line }) => [id, line]));
  }
}

/** One page, by name. A cursor is valid only until the directory changes, so that nobody is skipped. */
export function queryPeopleDirectory(
  db: Db,
  viewerId: string,
  query: PeopleDirectoryQuery,
  readiness: PeopleReadiness,
  { scope, revision: scopeRevision, predicate = 'TRUE', params }: DirectoryScope = {},
): PeopleDirectoryPage {
  const { cursor } = query;
  const search = foldText((query.search ?? '').trim());
  const people = peopleSql(predicate);
  // `viewerId` comes last, so that the scope's parameters can't replace it.
  const values = { ...params, viewerId };
  // Covers everybody in the scope, not just the matches of the search. The fixed order keeps the
  // text equal for equal data, and an aggregate without groups returns a row even for an empty
  // directory.
  const { text } = prepared<{ text: string }>(
    db,
    `SELECT json_group_array(${personLine} ORDER BY user_id) AS text
     FROM (${people})`,
  ).get(values)!;
  // The search is part of the revision, so a cursor from one search is refused in another.
  const revision = sha256(JSON.stringify([viewerId, scope ?? null, scopeRevision ?? null, search, text]));
  if (cursor && cursor.revision !== revision) {
    return { items: [], nextCursor: null, revision, readiness, restartRequired: true };
  }

  // A missing, zero or non-numeric limit gives 50; 500 is cut to 100, and -3 is raised to 1.
  const limit = clamp(Math.floor(Number(query.limit) || DEFAULT_PAGE_SIZE), 1, MAX_PAGE_SIZE);
  const { rows, hasMore } = readPage(limit, (rowCount) =>
    prepared<PersonRow>(
      db,
      `SELECT user_id, name, fold(name) AS sort_name, first_name, last_name, username, is_bot, chat_id FROM (${people})
       WHERE (@search = '' OR instr(sort_name, @search) OR instr('@' || fold(username), @search))
         AND (@afterId IS NULL OR (sort_name, user_id) > (@afterName, @afterId))
       ORDER BY sort_name, user_id LIMIT @rowCount`,
    ).all({ ...values, search, afterName: cursor?.name ?? null, afterId: cursor?.userId ?? null, rowCount }),
  );
  const last = hasMore ? rows.at(-1) : undefined;
  return {
    items: toEntries(db, rows),
    nextCursor: last ? { revision, name: last.sort_name, userId: last.user_id } : null,
    revision,
    readiness,
    restartRequired: false,
  };
}

function toEntries(db: Db, rows: readonly PersonRow[]): PeopleDirectoryEntry[] {
  // Profiles and chats are loaded once for the page and matched by id, which keeps the order of
  // the rows; a person without one gets null.
  const profiles = createTdUsersRepository(db).listByIds(rows.map((row) => row.user_id));
  const chats = loadChatSummariesByIds(
    db,
    rows.flatMap((row) => row.chat_id ?? []),
  );
  return rows.map((row) => ({
    telegramUserId: row.user_id,
    name: row.name,
    firstName: row.first_name ?? '',
    lastName: row.last_name ?? '',
    username: row.username,
    isBot: Boolean(row.is_bot),
    profile: profiles.find(({ userId }) => userId === row.user_id) ?? null,
    chat: chats.find(({ chatId }) => chatId === row.chat_id) ?? null,
  }));
}
