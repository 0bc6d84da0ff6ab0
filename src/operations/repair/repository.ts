import { type Db, prepared } from '../../services/sqlite';
import type { GroupChatType } from '../../shared/workspace-records';
import { MIN_BASIC_GROUP_ID, type SupergroupCandidate } from '../chats';
import type { DismissedFailures } from './reports';

/** A workspace's active record of a chat, with what the mirror knows of the chat. */
export interface ActiveChatProjection {
  groupChatId: string;
  organizationId: string;
  telegramChatId: string;
  type: GroupChatType;
  onboardedByUserId: string | null;
  /** Null or "uncategorized" for a chat in no subgroup. */
  subgroupId: string | null;
  /** Telegram's type of the chat; null when the mirror does not have it. */
  chatType: string | null;
  /** 1 for a channel. */
  isChannel: number | null;
}

/** A workspace chat that is a basic group, or may be one that the mirror does not have. */
export interface RepairCandidate extends ActiveChatProjection {
  basicGroupId: string | null;
  /** "0" when the group was not upgraded; null when the mirror does not have the group. */
  upgradedToSupergroupId: string | null;
  /** When the mirror last received an update of the group, in ms since the epoch. */
  basicGroupUpdatedAt: number | null;
}

/** The data that the repair reads from the local tables. */
export interface LegacyChatRepairRepository extends DismissedFailures {
  /** Those whose record was changed longest ago come first. */
  listRepairCandidates(organizationId: string): RepairCandidate[];
  /** Every supergroup that is no channel, the most recently changed first. */
  listSupergroupCandidates(): SupergroupCandidate[];
  findCanonicalSupergroupChatId(supergroupId: string): string | null;
  findCanonicalSupergroupChatIdForBasicGroup(basicGroupId: string): string | null;
  getActiveChatProjection(organizationId: string, telegramChatId: string): ActiveChatProjection | null;
  /** Whether the mirror knows the chat as a basic group that has become a supergroup. */
  isUpgradedGroup(telegramChatId: string): boolean;
}

const projectionColumns = `record.id AS groupChatId, record.organizationId, record.telegramChatId, record.type,
  record.onboardedByUserId, record.subgroupId, chat.type AS chatType, chat.is_channel AS isChannel`;
const activeRecords = (joins = '') => `
  FROM group_chats AS record LEFT JOIN td_chats AS chat ON chat.chat_id = record.telegramChatId ${joins}
  WHERE record.organizationId = ? AND record.status = 'active'`;

const supergroups = `
  SELECT chat.chat_id AS chatId, chat.supergroup_id AS supergroupId,
    info.upgraded_from_basic_group_id AS upgradedFromBasicGroupId
  FROM td_chats AS chat
  LEFT JOIN td_supergroups AS supergroup USING (supergroup_id)
  LEFT JOIN td_supergroup_full_info AS info USING (supergroup_id)
  WHERE chat.type = 'chatTypeSupergroup' AND chat.supergroup_id IS NOT NULL
    AND COALESCE(supergroup.is_channel, chat.is_channel, 0) = 0`;

/** Must match the expression of the index of chats by supergroup. */
const isChatOfSupergroup = (supergroupId: string) => `
  chat.raw_json IS NOT NULL AND json_extract(chat.raw_json, '$.type._') = 'chatTypeSupergroup'
  AND CAST(json_extract(chat.raw_json, '$.type.supergroup_id') AS TEXT) = ${supergroupId}`;

export function createLegacyChatRepairRepository(getDb: () => Db): LegacyChatRepairRepository {
  const findChatId = (sql: string, id: string) =>
    prepared<{ chatId: string }>(getDb(), sql).get(id)?.chatId ?? null;

  return {
    listRepairCandidates: (organizationId) =>
      prepared<RepairCandidate>(
        getDb(),
        `SELECT ${projectionColumns}, chat.basic_group_id AS basicGroupId, basic.updated_at AS basicGroupUpdatedAt,
           CAST(json_extract(basic.raw_json, '$.upgraded_to_supergroup_id') AS TEXT) AS upgradedToSupergroupId
         ${activeRecords('LEFT JOIN td_basic_groups AS basic ON basic.basic_group_id = chat.basic_group_id')}
           AND (chat.type = 'chatTypeBasicGroup' OR (chat.chat_id IS NULL AND
             CAST(record.telegramChatId AS INTEGER) BETWEEN ${MIN_BASIC_GROUP_ID} AND -1))
         ORDER BY record.updated_at_ms, record.id`,
      ).all(organizationId),

    listSupergroupCandidates: () =>
      prepared<SupergroupCandidate>(getDb(), `${supergroups} ORDER BY chat.updated_at DESC`).all(),

    findCanonicalSupergroupChatId: (supergroupId) =>
      findChatId(
        `SELECT chat_id AS chatId FROM td_chats AS chat
         WHERE ${isChatOfSupergroup('?')} AND COALESCE(is_channel, 0) = 0`,
        supergroupId,
      ),

    findCanonicalSupergroupChatIdForBasicGroup: (basicGroupId) =>
      findChatId(
        `SELECT chat.chat_id AS chatId FROM td_supergroup_full_info AS info
         JOIN td_chats AS chat ON ${isChatOfSupergroup('info.supergroup_id')}
         LEFT JOIN td_supergroups AS supergroup ON supergroup.supergroup_id = info.supergroup_id
         WHERE info.upgraded_from_basic_group_id = ? AND COALESCE(supergroup.is_channel, chat.is_channel, 0) = 0
         ORDER BY chat.updated_at DESC`,
        basicGroupId,
      ),

    getDismissedFailure: (organizationId, chatId) =>
      prepared<{ signature: string }>(
        getDb(),
        'SELECT signature FROM dismissed_chat_repairs WHERE organization_id = ? AND chat_id = ?',
      ).get(organizationId, chatId)?.signature ?? null,

    dismissFailure: (organizationId, chatId, signature) =>
      void prepared(
        getDb(),
        signature === null
          ? 'DELETE FROM dismissed_chat_repairs WHERE organization_id = @organizationId AND chat_id = @chatId'
          : 'INSERT OR REPLACE INTO dismissed_chat_repairs VALUES (@organizationId, @chatId, @signature)',
      ).run({ organizationId, chatId, signature }),

    isUpgradedGroup: (telegramChatId) =>
      prepared(
        getDb(),
        `SELECT 1 FROM td_chats JOIN td_basic_groups AS basic USING (basic_group_id)
         WHERE chat_id = ? AND json_extract(basic.raw_json, '$.upgraded_to_supergroup_id') > 0`,
      ).get(telegramChatId) !== undefined,

    getActiveChatProjection: (organizationId, telegramChatId) =>
      prepared<ActiveChatProjection>(
        getDb(),
        `SELECT ${projectionColumns} ${activeRecords()} AND record.telegramChatId = ?`,
      ).get(organizationId, telegramChatId) ?? null,
  };
}
