/*
 * Keeps Telegram users in `td_users`, each as separate columns beside the whole object as JSON,
 * and reads them back as summaries. A full update overwrites all columns but the key, while a
 * status change touches only the status within the JSON and the time. Both ways of reading pass
 * their rows through `toSummary`, which checks the avatar's file id.
 */
import { type Db, prepared } from '../../services/sqlite';
import type { UserSummary } from '../../shared/telegram-records';
import { avatarColumns, toFileId, withoutPhotoNumbers } from './file-numbers';
import { idText, type Loose, primaryUsername, type Td } from './td';
import { upsertInto } from './writes';

/** One row for each Telegram user that the account has seen. Times are milliseconds. */
export interface TdUsersRepository {
  upsertFromUpdate(user: Loose<Td.user> | undefined, now: number): void;
  /** Changes the status inside the stored user; a user not yet stored stays unknown. */
  updateStatus(userId: string, status: Td.UserStatus | undefined, now: number): void;
  getById(userId: string): UserSummary | undefined;
  /** The users that exist, in no particular order. */
  listByIds(userIds: readonly string[]): UserSummary[];
}

/**
 * The columns that a repeated write replaces; the key `user_id` is kept apart. A column added here
 * also needs a value in `upsertFromUpdate`.
 */
const userColumns = [
  'first_name',
  'last_name',
  'username',
  'phone_number',
  'avatar_small_file_id',
  'avatar_small_local_path',
  'is_contact',
  'raw_json',
  'updated_at',
] as const;

const selectUsers = `SELECT user_id AS userId, first_name AS firstName, last_name AS lastName, username,
    phone_number AS phoneNumber, avatar_small_file_id AS avatarSmallFileId,
    avatar_small_local_path AS avatarSmallLocalPath, is_contact AS isContact, raw_json AS rawJson,
    updated_at AS updatedAt
  FROM td_users`;

export function createTdUsersRepository(db: Db): TdUsersRepository {
  const writeUser = upsertInto(db, 'td_users', ['user_id'], userColumns);
  // The inner `json(?)` makes the status a nested object; a bare parameter would be stored as a
  // quoted string. `json_set` raises an error on malformed JSON, so a row with such text is passed
  // over.
  const writeStatus = prepared(
    db,
    `UPDATE td_users SET raw_json = json_set(raw_json, '$.status', json(?)), updated_at = ?
     WHERE user_id = ? AND json_valid(raw_json)`,
  );
  const readOne = prepared<UserSummary>(db, `${selectUsers} WHERE user_id = ?`);
  // The ids travel as one JSON array, so a single prepared statement serves any number of them. An
  // id given twice still yields one row, and an unknown one yields none.
  const readMany = prepared<UserSummary>(
    db,
    `${selectUsers} WHERE user_id IN (SELECT value FROM json_each(?))`,
  );

  return {
    upsertFromUpdate(user, now) {
      const userId = idText(user?.id);
      if (!user || !userId) return;
      // The row is replaced, not merged: a user who arrives without `last_name` loses the one
      // stored before.
      writeUser({
        user_id: userId,
        first_name: user.first_name ?? null,
        last_name: user.last_name ?? null,
        username: primaryUsername(user),
        phone_number: user.phone_number ?? null,
        ...avatarColumns(user.profile_photo),
        is_contact: user.is_contact ? 1 : 0,
        raw_json: JSON.stringify(user),
        updated_at: now,
      });
    },
    updateStatus(userId, status, now) {
      // An absent status is written as JSON null, since `JSON.stringify(undefined)` would give no
      // text to bind.
      writeStatus.run(JSON.stringify(status ?? null), now, userId);
    },
    getById(userId) {
      const stored = readOne.get(userId);
      return stored && toSummary(stored);
    },
    listByIds: (userIds) =>
      userIds.length === 0 ? [] : readMany.all(JSON.stringify(userIds)).map(toSummary),
  };
}

function toSummary(stored: UserSummary): UserSummary {
  const avatarSmallFileId = toFileId(stored.avatarSmallFileId);
  // When `toFileId` rejects a stored id, the raw JSON goes through `withoutPhotoNumbers` too, so
  // that both parts of the summary are treated alike. An id that was already null leaves the JSON
  // as it is.
  if (avatarSmallFileId === null && stored.avatarSmallFileId !== null) {
    return { ...stored, avatarSmallFileId, rawJson: withoutPhotoNumbers(stored.rawJson) };
  }
  return { ...stored, avatarSmallFileId };
}
