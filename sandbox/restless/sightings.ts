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
  /** The last message of each chat that was on the screen or read on the phone: the page may be told of it later. */
  readUpTo: Map<number, number>;
}

/** How long a step of the user may go on to scroll the list. */
const SCROLLING_MS = 1_000;
/** A notice above the composer may just have covered the last message. */
const COVERED_PX = 50;
/** Steps that lead down the list on purpose: whatever they pass over counts as read, as everywhere on Telegram. */
const LEADING_KEYS = ['End', 'PageDown', 'ArrowDown'];
const LEADING_CONTROLS = `[aria-label="Scroll to bottom"], [data-testid=reply-message-preview]`;

/** To be called whenever the program has started. */
export const watchSightings = ({ page }: SandboxApp) =>
  page.evaluate(watch, { COVERED_PX, SCROLLING_MS, LEADING_KEYS, LEADING_CONTROLS });

/** The messages of a chat, or of all, may have been read on purpose without being seen. */
export const allowReading = ({ page }: SandboxApp, chatId?: number, lastId?: number) =>
  page.evaluate(
    ([readId, lastReadId]) => {
      const { unseenMessages, readUpTo } = window as unknown as Watched;
      if (readId && lastReadId) readUpTo.set(readId, lastReadId);
      for (const [key, message] of unseenMessages)
        if (!readId || message.chatId === readId) unseenMessages.delete(key);
    },
    [chatId, lastId] as const,
  );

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
function watch(steps: {
  COVERED_PX: number;
  SCROLLING_MS: number;
  LEADING_KEYS: readonly string[];
  LEADING_CONTROLS: string;
}): void {
  const unseen = new Map<string, Unseen>();
  const readUpTo = new Map<number, number>();
  Object.assign(window, { unseenMessages: unseen, readUpTo } satisfies Watched);
  const forget = (isGone: (message: Unseen) => boolean) => {
    for (const [key, message] of unseen) if (isGone(message)) unseen.delete(key);
  };
  let leadingUntil = 0;
  const lead = () => {
    leadingUntil = performance.now() + steps.SCROLLING_MS;
  };
  window.zulvo.chats.legacy.onUpdate((update) => {
    // A message that is sent leads to the end once Telegram has taken it, be the user still there or not.
    if (update._ === 'updateNewMessage' && update.message.sending_state) {
      forget(({ chatId }) => chatId === update.message.chat_id);
      lead();
    }
    // Whoever is added to a group has read what says so.
    if (
      update._ === 'updateNewMessage' &&
      !update.message.is_outgoing &&
      update.message.content._ !== 'messageChatAddMembers'
    ) {
      const { chat_id: chatId, id, topic_id: topic } = update.message;
      const topicId = topic?._ === 'messageTopicForum' ? topic.forum_topic_id : 0;
      if (id > (readUpTo.get(chatId) ?? 0)) unseen.set(`${chatId}:${id}`, { chatId, id, topicId });
    } else if (update._ === 'updateDeleteMessages' && update.is_permanent)
      forget(({ chatId, id }) => chatId === update.chat_id && update.message_ids.includes(id));
  });

  const listen = <Type extends keyof WindowEventMap>(
    type: Type,
    isLeading: (event: WindowEventMap[Type]) => boolean,
  ) => addEventListener(type, (event) => isLeading(event) && lead(), true);
  listen('wheel', () => true);
  listen('keydown', ({ key }) => steps.LEADING_KEYS.includes(key));
  listen('pointerdown', ({ target }) => (target as Element).closest(steps.LEADING_CONTROLS) !== null);

  let place = '';
  let wasLoading = false;
  let wasCovered = false;
  const look = () => {
    const area = document.querySelector('#chat-area');
    const openId = Number(area?.getAttribute('data-open-chat-id'));
    const topic = area?.querySelector('nav[aria-label=Topics] [aria-current=true]')?.textContent;
    const log = area?.querySelector('[role=log][aria-label=Messages]');
    const list = log?.getBoundingClientRect();
    // Comments move the list out of the window.
    if (!list?.height || list.right <= 0) return;
    const isAnother = place !== `${openId} ${topic}`;
    const hasLoaded = wasLoading || log?.ariaBusy === 'true';
    place = `${openId} ${topic}`;
    wasLoading = log?.ariaBusy === 'true';
    // Who goes to the end from far above may wait for the messages there.
    const isOnTheWay = /^Loading messages/m.test(area?.querySelector('[role=status]')?.textContent ?? '');
    if (isOnTheWay && performance.now() < leadingUntil) lead();
    // What came right before a dialog opened was on the screen.
    const isCovered = document.querySelector('[aria-modal=true]') !== null;
    const isHere = document.hasFocus() && !(isCovered && wasCovered);
    wasCovered = isCovered;
    // A chat and a topic open at their end. What has come until then may be read without being seen.
    if (isAnother || (isHere && hasLoaded)) forget(({ chatId }) => chatId === openId);
    if (!isHere) return;
    const isInView = (row: Element) => {
      const { top, bottom } = row.getBoundingClientRect();
      return bottom > list.top && top < list.bottom + steps.COVERED_PX;
    };
    const shown = [...log!.querySelectorAll<HTMLElement>('[data-message-id]')]
      .filter(isInView)
      .map(({ dataset }) => Number(dataset.messageId));
    const last = shown.at(-1) ?? 0;
    readUpTo.set(openId, Math.max(readUpTo.get(openId) ?? 0, last));
    const isLed = performance.now() < leadingUntil;
    forget(({ chatId, id }) => chatId === openId && (isLed ? id <= last : shown.includes(id)));
  };
  addEventListener('focus', look);
  // Right after each frame, when the page is as it was painted.
  const lookOn = () => {
    look();
    requestAnimationFrame(() => setTimeout(lookOn));
  };
  lookOn();
}
