import type { Td } from '../td';

const look = { icon_custom_emoji_id: '0', style: { _: 'buttonStyleDefault' } } as const;
const calendar = 'https://calendar.sandbox.invalid/';

const button = (text: string, type: Td.InlineKeyboardButtonType): Td.inlineKeyboardButton => ({
  _: 'inlineKeyboardButton',
  text,
  ...look,
  type,
});
const key = (
  text: string,
  type: Td.KeyboardButtonType = { _: 'keyboardButtonTypeText' },
): Td.keyboardButton => ({
  _: 'keyboardButton',
  text,
  ...look,
  type,
});
const dataOf = (text: string) => Buffer.from(text).toString('base64');
const callback = (text: string, data: string) =>
  button(text, { _: 'inlineKeyboardButtonTypeCallback', data: dataOf(data) });

/** The buttons under a bot's plan for a meetup. */
export const botKeyboard: Td.replyMarkupInlineKeyboard = {
  _: 'replyMarkupInlineKeyboard',
  rows: [
    [callback('Friday', 'friday'), callback('Saturday', 'saturday')],
    [
      button('Hand over', { _: 'inlineKeyboardButtonTypeCallbackWithPassword', data: dataOf('transfer') }),
      button('Open calendar', { _: 'inlineKeyboardButtonTypeUrl', url: calendar }),
    ],
    [
      button('Sign in', {
        _: 'inlineKeyboardButtonTypeLoginUrl',
        url: `${calendar}login`,
        id: 1,
        forward_text: '',
      }),
    ],
  ],
};

/** A button of every kind; one of them leads to the given person. */
export function fullKeyboard(organiserId: number): Td.replyMarkupInlineKeyboard {
  const anyChat: Td.TargetChat = {
    _: 'targetChatChosen',
    types: {
      _: 'targetChatTypes',
      allow_user_chats: true,
      allow_bot_chats: false,
      allow_group_chats: true,
      allow_channel_chats: false,
    },
  };
  const switchInline = (text: string, target_chat: Td.TargetChat) =>
    button(text, { _: 'inlineKeyboardButtonTypeSwitchInline', query: 'next meetup', target_chat });
  return {
    _: 'replyMarkupInlineKeyboard',
    rows: [
      ...botKeyboard.rows,
      [callback('House rules', 'rules'), callback('Count me in', 'join')],
      [
        button('Copy door code', { _: 'inlineKeyboardButtonTypeCopyText', text: '4711' }),
        button('Organiser', { _: 'inlineKeyboardButtonTypeUser', user_id: organiserId }),
      ],
      [switchInline('Search here', { _: 'targetChatCurrent' }), switchInline('Share', anyChat)],
      [
        button('Seating plan', { _: 'inlineKeyboardButtonTypeWebApp', url: `${calendar}seats` }),
        button('Play', { _: 'inlineKeyboardButtonTypeCallbackGame' }),
        button('Buy ticket', { _: 'inlineKeyboardButtonTypeBuy' }),
      ],
    ],
  };
}

/** A bot's reply keyboard below the message box, with a key of every kind. */
export const replyKeyboard: Td.replyMarkupShowKeyboard = {
  _: 'replyMarkupShowKeyboard',
  rows: [
    [key('Plan a meetup'), key('Ask me once'), key('Remove keyboard')],
    [
      key('Share my number', { _: 'keyboardButtonTypeRequestPhoneNumber' }),
      key('Share my location', { _: 'keyboardButtonTypeRequestLocation' }),
    ],
    [
      key('Make a poll', { _: 'keyboardButtonTypeRequestPoll', force_regular: false, force_quiz: false }),
      key('Invite a friend', {
        _: 'keyboardButtonTypeRequestUsers',
        id: 1,
        restrict_user_is_bot: false,
        user_is_bot: false,
        restrict_user_is_premium: false,
        user_is_premium: false,
        max_quantity: 1,
        request_name: true,
        request_username: false,
        request_photo: false,
      }),
      key('Choose a group', {
        _: 'keyboardButtonTypeRequestChat',
        id: 2,
        chat_is_channel: false,
        restrict_chat_is_forum: false,
        chat_is_forum: false,
        restrict_chat_has_username: false,
        chat_has_username: false,
        chat_is_created: false,
        bot_is_member: false,
        request_title: true,
        request_username: false,
        request_photo: false,
      }),
      key('Calendar', { _: 'keyboardButtonTypeWebApp', url: calendar }),
    ],
  ],
  is_persistent: false,
  resize_keyboard: true,
  one_time: false,
  is_personal: false,
  input_field_placeholder: 'What shall we plan?',
};

/** Disappears after its first use. */
export const oneTimeKeyboard: Td.replyMarkupShowKeyboard = {
  ...replyKeyboard,
  rows: [[key('Yes'), key('No')]],
  one_time: true,
  input_field_placeholder: '',
};
