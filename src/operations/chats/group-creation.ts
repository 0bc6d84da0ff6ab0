import type { AccountStoreGuard } from '../../core/account';
import { type Db, durably, prepared } from '../../services/sqlite';
import type { ChatCommand } from '../../shared/workspace-commands';
import type { SendRequest } from '../../telegram/requests';

type CreateCommand = ChatCommand & { kind: 'create' };

/** Telegram's errors below this code are refusals; above, it is not known what became of the request. */
const SERVER_ERROR = 500;
/** Later, the user may have put the group of an abandoned attempt to another use. */
const ATTEMPT_COUNTS_SECONDS = 86_400;
const SEARCH_LIMIT = 50;

export interface GroupCreationOptions {
  getDb: () => Db;
  account: Pick<AccountStoreGuard, 'commit'>;
  send: SendRequest;
}

/**
 * Creates a workspace's groups in Telegram. Each creation is on record until the group is in its place: whoever
 * repeats it, even after a restart, goes on with the group that Telegram has made.
 */
export class GroupCreation {
  constructor(private readonly options: GroupCreationOptions) {}

  /** Returns the chat's id. */
  async create(command: CreateCommand): Promise<number> {
    const { send } = this.options;
    const { title, description } = command;
    const now = await this.telegramTime();
    const begunAt = this.readBegunAt(command);
    if (begunAt !== undefined && now - begunAt < ATTEMPT_COUNTS_SECONDS) {
      const made = await this.findMade(command, begunAt);
      if (made !== null) return made;
    } else {
      const insert =
        'INSERT OR REPLACE INTO group_creations VALUES (@organizationId, @subgroupId, @title, @now)';
      this.write(insert, { ...keyOf(command), now });
    }
    const { time } = await send('getDefaultMessageAutoDeleteTime');
    try {
      const { id } = await send('createNewSupergroupChat', {
        title,
        description,
        is_forum: false,
        is_channel: false,
        location: null,
        message_auto_delete_time: time,
        for_import: false,
      });
      return id;
    } catch (error) {
      const { code = SERVER_ERROR } = error as { code?: number };
      if (code < SERVER_ERROR) this.finish(command); // nothing was made
      throw error;
    }
  }

  /** Ends the record: another group of that name is a new one. To be called when the group is in its place. */
  finish(command: CreateCommand): void {
    this.write(`DELETE FROM group_creations ${ofCommand}`, keyOf(command));
  }

  private readBegunAt(command: CreateCommand): number | undefined {
    const sql = `SELECT begun_at AS begunAt FROM group_creations ${ofCommand}`;
    return prepared<{ begunAt: number }>(this.options.getDb(), sql).get(keyOf(command))?.begunAt;
  }

  private write(sql: string, parameters: object): void {
    const { account, getDb } = this.options;
    durably(getDb(), () => account.commit(getDb(), (db) => prepared(db, sql).run(parameters)));
  }

  /**
   * The first group that was made since then, or null: the user's own, with that title, and not yet put to use, since
   * others may have the same title.
   */
  private async findMade(command: CreateCommand, sinceSeconds: number): Promise<number | null> {
    const { send } = this.options;
    const { title } = command;
    const { chat_ids } = await send('searchChats', { query: title, limit: SEARCH_LIMIT });
    const made: Array<{ chat_id: number; date: number }> = [];
    for (const chat_id of chat_ids) {
      const chat = await send('getChat', { chat_id });
      if (chat.title !== title || chat.type._ !== 'chatTypeSupergroup' || chat.type.is_channel) continue;
      const { supergroup_id } = chat.type;
      const { date, status } = await send('getSupergroup', { supergroup_id });
      if (status._ !== 'chatMemberStatusCreator' || date < sinceSeconds) continue;
      const { member_count } = await send('getSupergroupFullInfo', { supergroup_id });
      if (member_count <= 1 && !this.isElsewhere(command, chat_id)) made.push({ chat_id, date });
    }
    return made.sort((one, other) => one.date - other.date)[0]?.chat_id ?? null;
  }

  /** Whether a workspace has the chat in another place than the one that it is wanted for. */
  private isElsewhere(command: CreateCommand, chatId: number): boolean {
    const sql = `SELECT 1 FROM group_chats AS record
      LEFT JOIN subgroups AS subgroup ON subgroup.id = record.subgroupId AND subgroup.status = 'active'
      WHERE record.telegramChatId = @chatId AND record.status = 'active'
        AND (record.organizationId <> @organizationId OR subgroup.id <> @subgroupId)`;
    const parameters = { ...keyOf(command), chatId: String(chatId) };
    return prepared(this.options.getDb(), sql).get(parameters) !== undefined;
  }

  /** In seconds; this computer's clock may be wrong. */
  private async telegramTime(): Promise<number> {
    const time = await this.options.send('getOption', { name: 'unix_time' });
    if (time._ !== 'optionValueInteger') throw new Error("Telegram's time is unknown");
    return Number(time.value);
  }
}

const ofCommand = 'WHERE organization_id = @organizationId AND subgroup_id = @subgroupId AND title = @title';
const keyOf = ({ organizationId, subgroupId, title }: CreateCommand) => ({
  organizationId,
  subgroupId: subgroupId ?? '',
  title,
});
