import type { Td } from '../td';

const button = (text: string, type: Td.InlineKeyboardButtonType): Td.inlineKeyboardButton => ({
  _: 'inlineKeyboardButton',
  text,
  icon_custom_emoji_id: '0',
  style: { _: 'buttonStyleDefault' },
  type,
});

/** The buttons under a bot's message, one of every kind that the sandbox's bots answer. */
export const botKeyboard: Td.replyMarkupInlineKeyboard = {
  _: 'replyMarkupInlineKeyboard',
  rows: [
    [
      button('Friday', {
        _: 'inlineKeyboardButtonTypeCallback',
        data: Buffer.from('friday').toString('base64'),
      }),
      button('Saturday', {
        _: 'inlineKeyboardButtonTypeCallback',
        data: Buffer.from('saturday').toString('base64'),
      }),
    ],
    [
      button('Hand over', {
        _: 'inlineKeyboardButtonTypeCallbackWithPassword',
        data: Buffer.from('transfer').toString('base64'),
      }),
      button('Open calendar', { _: 'inlineKeyboardButtonTypeUrl', url: 'https://calendar.sandbox.invalid/' }),
    ],
    [
      button('Sign in', {
        _: 'inlineKeyboardButtonTypeLoginUrl',
        url: 'https://calendar.sandbox.invalid/login',
        id: 1,
        forward_text: '',
      }),
    ],
  ],
};
