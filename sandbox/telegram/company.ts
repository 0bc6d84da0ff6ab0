import { createRandom } from '../world/random';
import type { Account } from './account';
import type { Chat } from './account/chats';
import { isService } from './account/message-parts';
import { answers } from './account/phrases';
import { textContent } from './account/text';
import { actsOf } from './acts';
import type { Td } from './td';

const READING_MS = 1200;
const TYPING_MS = 2500;

/**
 * Makes people read the user's messages, type, and answer, for somebody who tries the program. Returns a
 * function that stops this.
 */
export function keepCompany(account: Account): () => void {
  const { clock, people, viewerId } = account;
  const random = createRandom(account.index.world.seed);
  /** Cancels the pending answer in each chat, so that several messages in a row get one answer. */
  const underWay = new Map<number, () => void>();

  function partnerIn({ id, group }: Chat): number | undefined {
    const candidates = group ? group.writerIds(8).filter((it) => group.isMember(it)) : [id];
    const able = candidates.filter((it) => it !== viewerId && !people.isBot(it) && !people.blocked.has(it));
    return able.length > 0 && group?.kind !== 'channel' ? random.pick(able) : undefined;
  }

  function hear({ chat_id, content, topic_id }: Td.message): void {
    const chat = account.chats.get(chat_id);
    const user_id = isService(content) ? undefined : partnerIn(chat);
    if (user_id === undefined) return;
    const sender: Td.MessageSender = { _: 'messageSenderUser', user_id };
    const show = (action: Td.ChatAction) =>
      account.emit({ _: 'updateChatAction', chat_id, topic_id, sender_id: sender, action });
    const later = (ms: number, step: () => void) => {
      underWay.get(chat_id)?.();
      // unless the person, or the user, has left the group meanwhile
      const isStillThere = () => chat.list !== null && (chat.group?.isMember(user_id) ?? true);
      underWay.set(
        chat_id,
        clock.after(ms, () => isStillThere() && step()),
      );
    };
    later(READING_MS, () => {
      const partner = actsOf(account, user_id);
      partner.comes();
      partner.reads(chat_id);
      show({ _: 'chatActionTyping' });
      later(TYPING_MS, () => {
        show({ _: 'chatActionCancel' });
        account.mail.receive(chat, { content: textContent(random.pick(answers)), sender, topic: topic_id });
      });
    });
  }

  account.correspondents.add(hear);
  return () => {
    account.correspondents.delete(hear);
    for (const cancel of underWay.values()) cancel();
  };
}
