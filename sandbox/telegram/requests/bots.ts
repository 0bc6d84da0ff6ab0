/*
 * Plays the bots' side of a chat: inline keyboard buttons, login links, start messages and inline
 * results. Button requests first look up the message that holds the keyboard and then answer from
 * the button or its payload. Inline results are computed from the query and not stored; sending
 * one rebuilds its animation from the number in its id.
 */
import { animationObject } from '../account/media-objects';
import { plain, textContent } from '../account/text';
import type { Device } from '../device';
import { invalid } from '../refusal';
import type { Td } from '../td';
import type { Handlers } from './handlers';
import { findMessage } from './messages';
import { topicOf } from './sending';

const RESULTS_PER_PAGE = 20;
/**
 * A query thus yields 60 results in all.
 */
const RESULT_PAGES = 3;
/** The ids of inline results consist of the query and their position. */
const resultVariant = (resultId = '') => Number(resultId) || 1;

/**
 * Finds the login button with this id in the message's keyboard; a missing id counts as 0. Another
 * kind of markup gives no buttons and ends in the same refusal as an unknown id.
 */
function findButton(
  device: Device,
  request: { readonly chat_id?: number; readonly message_id?: number },
  id = 0,
) {
  const { message } = findMessage(device, request);
  const markup = message.reply_markup;
  const buttons = markup?._ === 'replyMarkupInlineKeyboard' ? markup.rows.flat() : [];
  const button = buttons.find(({ type }) => type._ === 'inlineKeyboardButtonTypeLoginUrl' && type.id === id);
  // Repeats the test of the search because the compiler does not carry it over; it covers the
  // undefined case as well.
  if (button?.type._ !== 'inlineKeyboardButtonTypeLoginUrl') throw invalid('Button not found');
  return { message, url: button.type.url };
}

const textOfPayload = (data = '') => Buffer.from(data, 'base64').toString();

export const botRequests = {
  getCallbackQueryAnswer({ payload, ...request }, device) {
    const { account, telegram } = device;
    const { chat, message } = findMessage(device, request);
    if (message.reply_markup?._ !== 'replyMarkupInlineKeyboard')
      throw invalid('Message has no inline keyboard');
    // Here the data is not read: with the right password, every such button gives the same answer.
    if (payload?._ === 'callbackQueryPayloadDataWithPassword') {
      const password = telegram.passwordOf(account.viewerId);
      if (!password) throw invalid('PASSWORD_MISSING');
      if (payload.password !== password.text) throw invalid('PASSWORD_HASH_INVALID');
      return { _: 'callbackQueryAnswer', text: 'It is yours now.', show_alert: true, url: '' };
    }
    if (payload?._ !== 'callbackQueryPayloadData') throw invalid('Payload must be non-empty');
    const data = textOfPayload(payload.data);
    const answer = { _: 'callbackQueryAnswer', text: '', show_alert: false, url: '' } as const;
    if (data === 'rules')
      return { ...answer, text: 'Be kind, and take your cup to the kitchen.', show_alert: true };
    // Data other than the two known words is echoed, so "tea" is answered with "Noted: tea".
    if (data !== 'join') return { ...answer, text: `Noted: ${data}` };
    // as many bots do, it answers by changing its message
    const { first_name } = account.people.viewer;
    account.mail.edit(chat, message, textContent(`Summer party: ${first_name} is coming.`));
    return answer;
  },

  getLoginUrlInfo(request, device) {
    const { message, url } = findButton(device, request, request.button_id);
    return {
      _: 'loginUrlInfoRequestConfirmation',
      url,
      domain: new URL(url).hostname,
      bot_user_id: message.sender_id._ === 'messageSenderUser' ? message.sender_id.user_id : 0,
      request_write_access: true,
    };
  },

  getLoginUrl(request, device) {
    const { url } = findButton(device, request, request.button_id);
    return { _: 'httpUrl', url: `${url}?id=${device.account.viewerId}&hash=sandbox` };
  },

  sendBotStartMessage({ bot_user_id = 0, chat_id, parameter = '' }, device) {
    const { account } = device;
    if (!account.people.isBot(bot_user_id)) throw invalid('Bot not found');
    const chat = device.chat(chat_id);
    const name = account.people.get(bot_user_id).usernames?.editable_username;
    // In a group the command names the bot it is meant for. With the parameter "abc", a private
    // chat gets "/start abc".
    const text = chat.group ? `/start@${name} ${parameter}` : `/start ${parameter}`;
    return account.mail.send(chat, { content: textContent(text) });
  },

  getInlineQueryResults({ bot_user_id = 0, chat_id, query = '', offset = '' }, device) {
    const { account } = device;
    // The result is not needed; the lookup refuses a chat that does not exist.
    device.chat(chat_id);
    const { type } = account.people.get(bot_user_id);
    if (type._ !== 'userTypeBot' || !type.is_inline) throw invalid("Bot doesn't support inline queries");
    // The offset is a page number as text: a missing one means page 0, whose next_offset is "1".
    // Page 2 is the last and returns an empty one.
    const page = Number(offset || 0);
    // The same query always gives the same results, and its pages do not overlap. For "ab" the
    // letters add up to 97 + 98 = 195, so page 0 has the ids 196 to 215 and page 1 starts at 216.
    const first =
      [...query].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) + page * RESULTS_PER_PAGE + 1;
    return {
      _: 'inlineQueryResults',
      inline_query_id: String(7_000_000 + first),
      results: Array.from({ length: RESULTS_PER_PAGE }, (_item, place) => ({
        _: 'inlineQueryResultAnimation',
        id: String(first + place),
        animation: animationObject(account.files, first + place),
        title: query,
      })),
      next_offset: page + 1 < RESULT_PAGES ? String(page + 1) : '',
    };
  },

  sendInlineQueryResultMessage(request, device) {
    const { account } = device;
    const chat = device.chat(request.chat_id);
    const content: Td.messageAnimation = {
      _: 'messageAnimation',
      animation: animationObject(account.files, resultVariant(request.result_id)),
      caption: plain(''),
      show_caption_above_media: false,
      has_spoiler: false,
      is_secret: false,
    };
    // 0 stands for no bot.
    const viaBotId = request.hide_via_bot ? 0 : account.index.userIdByName('gif');
    const topic = topicOf(chat, request);
    const message = account.mail.send(chat, { content, topic, viaBotId });
    // Sending from the inline results uses up the draft in the same topic.
    account.setDraft(chat, topic, undefined);
    return message;
  },
} satisfies Handlers;
