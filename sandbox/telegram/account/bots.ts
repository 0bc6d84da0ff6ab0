import type { Bot } from '../../world/types';
import type { Td } from '../td';
import type { Account } from '.';
import type { Chat } from './chats';
import { botKeyboard, oneTimeKeyboard, replyKeyboard } from './keyboards';
import { type Line, own } from './scripted-past';
import { textContent } from './text';

interface BotAnswer {
  text: string;
  markup?: Td.ReplyMarkup;
}

/** The answers of the bot with the keyboards, by the message's text; the first match is used. */
const plannerAnswers: [heard: RegExp, answer: BotAnswer][] = [
  [/^\/start/, { text: 'Hello! I help with meetups. What shall we plan?', markup: replyKeyboard }],
  [/^(\/plan|Plan a meetup)/, { text: 'Which day suits you?', markup: botKeyboard }],
  [/^(\/settings|Ask me once)/, { text: 'Shall I remind you the day before?', markup: oneTimeKeyboard }],
  [/^(Yes|No)$/, { text: 'As you wish.', markup: replyKeyboard }],
  [
    /^Remove keyboard/,
    {
      text: 'It is gone. /start brings it back.',
      markup: { _: 'replyMarkupRemoveKeyboard', is_personal: false },
    },
  ],
  [/^messageContact$/, { text: 'Thank you, I have your number now.' }],
  [/^messageLocation$/, { text: 'Thank you. The Harbour Café is closest to you.' }],
  [/^/, { text: 'I did not get that. Try /plan.' }],
];

/** For a message without text, `heard` is the name of its kind. */
function answerOf(bot: Bot, heard: string): BotAnswer | undefined {
  if (bot.hasKeyboards) return plannerAnswers.find(([pattern]) => pattern.test(heard))?.[1];
  return heard.startsWith('/start') ? { text: `Hello! ${bot.name} is at your service.` } : undefined;
}

/** The earlier messages between the user and a bot. */
export function botScript(bot: Bot): Line[] {
  return (bot.hasKeyboards ? ['/plan', '/start'] : ['/start']).flatMap((command): Line[] => {
    const { text, markup } = answerOf(bot, command)!;
    return [
      own(() => ({ content: textContent(command) })),
      () => ({ content: textContent(text), reply_markup: markup }),
    ];
  });
}

/** Sends the answer of the bot that the message is for: a private chat's partner, or one in the group. */
export function letBotAnswer(account: Account, chat: Chat, message: Td.message): void {
  const { content, topic_id, reply_to } = message;
  const replied = reply_to?._ === 'messageReplyToMessage' && chat.history.get(reply_to.message_id)?.sender_id;
  const heard = content._ === 'messageText' ? content.text.text : content._;
  const [, command, username] = /^\/(\w+)(?:@(\w+))?/.exec(heard) ?? [];
  const isReply = (id: number) => replied && replied._ === 'messageSenderUser' && replied.user_id === id;
  // By Telegram's default setting, a bot in a group gets nothing else.
  const isMeant = (id: number, bot: Bot) =>
    chat.group
      ? isReply(id) ||
        (bot.commands.some((it) => it.command === command) &&
          (username ?? bot.username) === bot.username &&
          chat.group.isMember(id))
      : chat.id === id;
  for (const [user_id, bot] of account.index.bots) {
    const answer = isMeant(user_id, bot) && answerOf(bot, heard);
    if (!answer) continue;
    account.mail.receive(chat, {
      content: textContent(answer.text),
      sender: { _: 'messageSenderUser', user_id },
      topic: topic_id,
      replyMarkup: answer.markup,
    });
  }
}
