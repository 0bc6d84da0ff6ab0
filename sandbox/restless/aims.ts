/** What the restless user has aimed at, and whether the program's requests name the same. */
import type { SandboxApp } from '../launch';

export interface Aim {
  /** The name of the control. */
  name: string;
  /** The text of the row, card or dialog with the control. */
  row: string;
  /** The message on whose row the control is, or those of its album. */
  messageIds: readonly number[];
  /** The chat whose row it is in the list of chats. */
  rowChatId: string | null;
  /** The open chat. */
  chatId: string | null;
}

/** A menu or a dialog may still speak of what was pressed this many presses ago. */
const REMEMBERED_AIMS = 30;

/** Requests to Telegram and the backend that only a press may cause, and the names of its controls. */
const DELIBERATE: Record<string, RegExp> = {
  deleteMessages: /delete/i,
  pinChatMessage: /pin/i,
  unpinChatMessage: /pin/i,
  forwardMessages: /forward|send/i,
  addMessageReaction: /[^\p{ASCII}]/u,
  removeMessageReaction: /[^\p{ASCII}]/u,
  setPollAnswer: /./,
  getCallbackQueryAnswer: /./,
  leaveChat: /leave/i,
  deleteChat: /delete/i,
  deleteChatHistory: /delete|clear|leave/i,
  addChatToList: /archive/i,
  toggleChatIsPinned: /pin/i,
  setChatNotificationSettings: /mute|notif/i,
  createPrivateChat: /./,
  setMessageSenderBlockList: /block/i,
  setChatMemberStatus: /./,
  UpdateOrgMemberRole: /./,
  UpdateSubgroupMemberRole: /./,
  RemoveUserFromOrg: /remove|leave/i,
  RemoveUserFromSubgroup: /remove|leave/i,
};

interface Fields {
  message_id?: number;
  message_ids?: number[];
  user_id?: number;
  member_id?: { user_id?: number; chat_id?: number };
  sender_id?: { user_id?: number; chat_id?: number };
  chat_id?: number;
  input?: { targetUserTelegramId?: string };
}

export class Aims {
  private readonly aims: Aim[] = [];
  private readonly misled: string[] = [];
  private seen = { telegram: 0, backend: 0 };

  add(aim: Aim): void {
    this.aims.push(aim);
  }

  /** To be called after the press, with the chat that is open then. */
  pressed({ name, rowChatId, chatId }: Aim, openId: string | null): void {
    const expected = [null, chatId, rowChatId];
    if (rowChatId && !expected.includes(openId)) this.misled.push(`“${name}” has opened the chat ${openId}`);
  }

  /** Describes the wrong chats that have opened, and the requests since the last call that nobody has meant so. */
  missed({ telegram, backend, world: { world } }: SandboxApp): string[] {
    const [asked, ordered] = [telegram.requests(), backend.requests()];
    const recent: [name: string, fields: Fields][] = [
      ...asked.slice(this.seen.telegram).map((it) => [it._, it] as [string, Fields]),
      ...ordered.slice(this.seen.backend).map((it) => [it.operationName, it.variables] as [string, Fields]),
    ];
    this.seen = { telegram: asked.length, backend: ordered.length };
    this.aims.splice(0, this.aims.length - REMEMBERED_AIMS);

    const isNamed = ({ message_id, message_ids, ...fields }: Fields): boolean => {
      const named = message_ids ?? (message_id ? [message_id] : []);
      if (named.length > 0)
        return named.every((id) => this.aims.some(({ messageIds }) => messageIds.includes(id)));
      const sender = fields.member_id ?? fields.sender_id;
      const userId = fields.user_id ?? sender?.user_id ?? fields.input?.targetUserTelegramId;
      const id = String(userId ?? sender?.chat_id ?? fields.chat_id);
      const person = world.people.find((it) => it.id === id);
      const bot = world.telegram.bots.find((it) => it.id === id);
      const chat = world.chats.find((it) => it.id === id);
      // Whoever Telegram has not described is called unknown.
      const names = [person?.firstName, person?.username, bot?.name, bot?.username, chat?.title, 'Unknown'];
      return this.aims.some(
        ({ name, row, rowChatId, chatId }) =>
          [rowChatId, chatId].includes(id) || names.some((it) => it && `${name} ${row}`.includes(it)),
      );
    };
    const unmeant = recent
      .filter(([name]) => name in DELIBERATE)
      .filter(
        ([name, fields]) => !isNamed(fields) || !this.aims.some((aim) => DELIBERATE[name]!.test(aim.name)),
      )
      .map(([name, fields]) => `Nobody aimed at ${name} ${JSON.stringify(fields)}`);
    return [...this.misled, ...unmeant];
  }
}
