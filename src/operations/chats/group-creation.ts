import type { AccountStoreGuard } from '../../core/account';
import { type Db, durably, prepared } from '../../services/sqlite';
import { isSameToTelegram } from '../../shared/telegram-text';
import type { ChatCommand } from '../../shared/workspace-commands';
import type { SendRequest } from '../../telegram/requests';

type CreateCommand = ChatCommand & { kind: 'create' };

/** Telegram's errors below this code are refusals; above, it is not known what became of the request. */
const SERVER_ERROR = 500;
/** Later, the user may have put the group of an abandoned attempt to another use. */
const ATTEMPT_COUNTS_SECONDS = 86_400;
const SEARCH_LIMIT = 50;

const isRefusal = (error: unknown) => Number((error as { code?: unknown }).code) < SERVER_ERROR;

function nullIfRefused(error: unknown): null {
  if (isRefusal(error)) return null;
  throw error;
}

interface Attempt {
  /** By Telegram's clock, in seconds. */
  begunAt: number;
  /** Null without an answer from Telegram. */
  chatId: string | null;
}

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
    const now = await this.telegramTime();
    const attempt = this.readAttempt(command);
    const isOpen = attempt && now - attempt.begunAt < ATTEMPT_COUNTS_SECONDS;
    if (!isOpen) {
      const insert = `INSERT OR REPLACE INTO group_creations (organization_id, subgroup_id, title, begun_at)
        VALUES (@organizationId, @subgroupId, @title, @now)`;
      this.write(insert, { ...keyOf(command), now });
    }
    const id = (isOpen && (await this.findMade(command, attempt))) || (await this.make(command));
    const note = `UPDATE group_creations SET chat_id = @chatId ${ofCommand}`;
    this.write(note, { ...keyOf(command), chatId: String(id) });
    return id;
  }

  private async make(command: CreateCommand): Promise<number> {
    const { send } = this.options;
    const { title, description } = command;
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
      if (isRefusal(error)) this.finish(command); // nothing was made
      throw error;
    }
  }

  /** Ends the record: another group of that name is a new one. To be called when the group is in its place. */
  finish(command: CreateCommand): void {
    this.write(`DELETE FROM group_creations ${ofCommand}`, keyOf(command));
  }

  private readAttempt(command: CreateCommand): Attempt | undefined {
    const sql = `SELECT begun_at AS begunAt, chat_id AS chatId FROM group_creations ${ofCommand}`;
    return prepared<Attempt>(this.options.getDb(), sql).get(keyOf(command));
  }

  private write(sql: string, parameters: object): void {
    const { account, getDb } = this.options;
    durably(getDb(), () => account.commit(getDb(), (db) => prepared(db, sql).run(parameters)));
  }

  /**
   * Returns the group that the attempt has made, or null. Without Telegram's answer it is the first one since then with
   * that title that nobody has put to use: another place's group may have the same.
   */
  private async findMade(command: CreateCommand, { begunAt, chatId }: Attempt): Promise<number | null> {
    const { send } = this.options;
    const { title } = command;
    const search = { query: title, limit: SEARCH_LIMIT };
    const chatIds = chatId ? [Number(chatId)] : (await send('searchChats', search)).chat_ids;
    const made: Array<{ chat_id: number; date: number }> = [];
    for (const chat_id of chatIds) {
      const chat = await send('getChat', { chat_id }).catch(nullIfRefused); // deleted meanwhile
      if (chat?.type._ !== 'chatTypeSupergroup' || chat.type.is_channel) continue;
      if (!chatId && !isSameToTelegram(chat.title, title)) continue;
      const { supergroup_id } = chat.type;
      const { date, status } = await send('getSupergroup', { supergroup_id });
      if (status._ !== 'chatMemberStatusCreator' || this.isTaken(command, chat_id)) continue;
      const isUnused = async () =>
        date >= begunAt && (await send('getSupergroupFullInfo', { supergroup_id })).member_count <= 1;
      if (chatId || (await isUnused())) made.push({ chat_id, date });
    }
    return made.sort((one, other) => one.date - other.date)[0]?.chat_id ?? null;
  }

  /** Whether a workspace has the chat in another place than the wanted one, or it was made for another. */
  private isTaken(command: CreateCommand, chatId: number): boolean {
    const sql = `SELECT 1 FROM group_chats AS record
      LEFT JOIN subgroups AS subgroup ON subgroup.id = record.subgroupId AND subgroup.status = 'active'
      WHERE record.telegramChatId = @chatId AND record.status = 'active'
        AND (record.organizationId <> @organizationId OR subgroup.id <> @subgroupId)
      UNION ALL
      SELECT 1 FROM group_creations WHERE chat_id = @chatId
        AND (organization_id, subgroup_id, title) <> (@organizationId, @subgroupId, @title)`;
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
