import { type Db, prepared } from '../../services/sqlite';
import type { TelegramId } from '../../shared/workspace-commands';

/** Finds the record ids by which the backend knows a workspace's chats. */
export interface OrgChatIdResolver {
  /** Takes a Telegram chat id or a record id; fails when the workspace has no active record of the chat. */
  resolve(organizationId: string, chatId: TelegramId): string;
  /** The unique record ids, in the order of their first appearance. */
  resolveMany(organizationId: string, chatIds: readonly TelegramId[]): string[];
}

// Two look-ups rather than an OR, which would scan all chats of the workspace for each id.
const findRecord = `
  SELECT id FROM group_chats WHERE organizationId = @organizationId AND telegramChatId = @id AND status = 'active'
  UNION ALL
  SELECT id FROM group_chats WHERE id = @id AND organizationId = @organizationId AND status = 'active'
  LIMIT 1`;

export function createOrgChatIdResolver(getDb: () => Db): OrgChatIdResolver {
  const resolve: OrgChatIdResolver['resolve'] = (organizationId, chatId) => {
    const row = prepared<{ id: string }>(getDb(), findRecord).get({ organizationId, id: String(chatId) });
    if (!row) throw new Error(`Organization chat record not found for Telegram chat ${chatId}`);
    return String(row.id);
  };
  return {
    resolve,
    resolveMany: (organizationId, chatIds) => [...new Set(chatIds.map((id) => resolve(organizationId, id)))],
  };
}
