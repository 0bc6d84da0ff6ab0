/** What the restless user has seen: nothing else may count as read that has come since its chat or topic was opened. */
import type { SandboxApp } from '../launch';
import type { Td } from '../telegram/td';
import type { Phone } from './phone';

/** A message that has come and was not on the screen yet. */
interface Unseen {
  chatId: number;
  id: number;
  topicId: number;
}

/** What is noted in the page. */
interface Watched {
  unseenMessages: Map<string, Unseen>;
}

/** How long a step of the user may go on to scroll the list. */
const SCROLLING_MS = 1_000;
/** Steps that lead down the list on purpose: whatever they pass over counts as read, as everywhere on Telegram. */
const LEADING_KEYS = ['End', 'PageDown', 'ArrowDown', 'Enter'];
const LEADING_CONTROLS = `[aria-label="Scroll to bottom"], [aria-label^="Send"], [data-testid=reply-message-preview],
  [role=option], [role=gridcell], [role=dialog] button`;

/** To be called whenever the program has started. */
export const watchSightings = ({ page }: SandboxApp) =>
  page.evaluate(watch, [SCROLLING_MS, LEADING_KEYS, LEADING_CONTROLS] as const);

/** The messages of a chat, or of all, may have been read on purpose without being seen. */
export const allowReading = ({ page }: SandboxApp, chatId?: number) =>
  page.evaluate((readId) => {
    const { unseenMessages } = window as unknown as Watched;
    for (const [key, message] of unseenMessages)
      if (!readId || message.chatId === readId) unseenMessages.delete(key);
  }, chatId);

/** Describes every message that counts as read although it was never on the screen while the user was there. */
export async function findUnseenRead({ page }: SandboxApp, { ask }: Phone): Promise<string[]> {
  const unseen = await page.evaluate(async () => {
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    return [...(window as unknown as Watched).unseenMessages.values()];
  });
  const lastRead = new Map<string, Promise<number>>();
  const readPlace = ({ chatId: chat_id, topicId: forum_topic_id }: Unseen): Promise<number> => {
    const request: Promise<Td.chat | Td.forumTopic> = forum_topic_id
      ? ask('getForumTopic', { chat_id, forum_topic_id })
      : ask('getChat', { chat_id });
    return request.then(
      (it) => it.last_read_inbox_message_id,
      () => 0, // the topic is gone
    );
  };
  const faults: string[] = [];
  for (const message of unseen) {
    const place = `${message.chatId}:${message.topicId}`;
    if (!lastRead.has(place)) lastRead.set(place, readPlace(message));
    if (message.id <= (await lastRead.get(place)!))
      faults.push(`Message ${message.id} in ${place} counts as read, but was never seen`);
  }
  return faults;
}

/** Runs in the page. */
function watch([scrollingMs, leadingKeys, leadingControls]: readonly [
  number,
  readonly string[],
  string,
]): void {
  const unseen = new Map<string, Unseen>();
  (window as unknown as Watched).unseenMessages = unseen;
  const forget = (isGone: (message: Unseen) => boolean) => {
    for (const [key, message] of unseen) if (isGone(message)) unseen.delete(key);
  };
  window.zulvo.chats.legacy.onUpdate((update) => {
    // Whoever is added to a group has read what says so.
    if (
      update._ === 'updateNewMessage' &&
      !update.message.is_outgoing &&
      update.message.content._ !== 'messageChatAddMembers'
    ) {
      const { chat_id: chatId, id, topic_id: topic } = update.message;
      const topicId = topic?._ === 'messageTopicForum' ? topic.forum_topic_id : 0;
      unseen.set(`${chatId}:${id}`, { chatId, id, topicId });
    } else if (update._ === 'updateDeleteMessages' && update.is_permanent)
      forget(({ chatId, id }) => chatId === update.chat_id && update.message_ids.includes(id));
  });

  let leadingUntil = 0;
  const lead = () => {
    leadingUntil = performance.now() + scrollingMs;
  };
  addEventListener('wheel', lead, true);
  addEventListener('keydown', ({ key }) => leadingKeys.includes(key) && lead(), true);
  addEventListener(
    'pointerdown',
    ({ target }) => (target as Element).closest(leadingControls) && lead(),
    true,
  );

  let place = '';
  const look = () => {
    const area = document.querySelector('#chat-area');
    const openId = Number(area?.getAttribute('data-open-chat-id'));
    const topic = area?.querySelector('nav[aria-label=Topics] [aria-current=true]')?.textContent;
    const log = area?.querySelector('[role=log][aria-label=Messages]');
    const list = log?.getBoundingClientRect();
    // Comments move the list out of the window.
    if (!list?.height || list.right <= 0) return;
    // A chat and a topic open at their end. What has come before may be read without being seen.
    const isOpening = place !== `${openId} ${topic}` || log?.ariaBusy === 'true';
    place = `${openId} ${topic}`;
    if (isOpening) forget(({ chatId }) => chatId === openId);
    if (!document.hasFocus()) return;
    for (const { chatId, id } of [...unseen.values()].reverse()) {
      if (chatId !== openId) continue;
      const row = log?.querySelector(`[data-message-id="${id}"]`)?.getBoundingClientRect();
      if (!row || row.bottom <= list.top || row.top >= list.bottom) continue;
      const isLed = performance.now() < leadingUntil;
      forget((other) => other.chatId === chatId && (isLed ? other.id <= id : other.id === id));
    }
  };
  addEventListener('focus', look);
  // Right after each frame, when the page is as it was painted.
  const lookOn = () => {
    look();
    requestAnimationFrame(() => setTimeout(lookOn));
  };
  lookOn();
}
