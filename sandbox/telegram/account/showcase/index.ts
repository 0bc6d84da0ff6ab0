/*
 * Builds the script of one group chat as a flat list of functions, each of which makes one
 * message. The small helpers here return such functions, so files and stickers are looked up when
 * a message is read, not when the list is built. Service messages and link previews come first,
 * then media, polls and texts, and a short conversation closes the list. Order matters: the pin
 * message and the reply use `previousId`, so they must directly follow the line they point at, and
 * the parts of the album must stay together.
 */
import type { Td } from '../../td';
import { animatedEmojiContent, type ContentKind, contentOf, photoContent, pollContent } from '../contents';
import { fullKeyboard } from '../keyboards';
import { type Line, own, type Props } from '../scripted-past';
import { plain, textContent } from '../text';
import { linkPreviewLines } from './link-previews';
import { serviceLines } from './services';
import { textLines } from './texts';

const of =
  (kind: ContentKind): Line =>
  (props) => ({ content: contentOf(kind, props) });

/**
 * The fields from `more` are spread last, so they may replace the content as well as add to it.
 * Without `more` the spread adds nothing.
 */
const says =
  (text: string, more?: (props: Props) => Partial<Td.message>): Line =>
  (props) => ({ content: textContent(text), ...more?.(props) });

/**
 * Takes the first sticker of the set. An unknown set id is refused by `stickers.set` when the
 * message is read, not when the script is built.
 */
const sticker =
  (setId: string): Line =>
  ({ stickers }) => ({
    content: { _: 'messageSticker', sticker: stickers.set(setId).stickers[0]!, is_premium: false },
  });

const poll =
  (question: string, options: string[], fields: Partial<Td.poll> = {}): Line =>
  ({ random }) => {
    // `as const` keeps the type name a literal, which the union of poll types needs to accept it.
    const regular = {
      type: { _: 'pollTypeRegular', allow_multiple_answers: false },
      is_closed: false,
    } as const;
    const content = pollContent(random, [question, options]);
    // Later spreads win: the generated poll comes first, then the regular, open defaults, then the
    // caller's fields. So the quiz replaces `type` and stays open, while the closed poll replaces
    // `is_closed` and stays regular.
    return { content: { ...content, poll: { ...content.poll, ...regular, ...fields } } };
  };

/**
 * The script puts a video with this same id right after the three photos, which makes an album of
 * four.
 */
const ALBUM_ID = '1007';
/**
 * Only the first photo has a caption; the others get empty text. Each part is the user's own, so
 * the album has one sender.
 */
const album = [4, 9, 14].map((variant, place) =>
  own(({ files }) => ({
    content: photoContent(files, variant, plain(place === 0 ? 'Three views of the same walk' : '')),
    media_album_id: ALBUM_ID,
  })),
);

/**
 * The counts fall by three from 7, giving 7, 4 and 1. A fourth emoji would get −2, so the formula
 * has to change before the list grows.
 */
const reactions: Td.messageReactions = {
  _: 'messageReactions',
  reactions: ['👍', '❤', '🎉'].map((emoji, place) => ({
    _: 'messageReaction',
    type: { _: 'reactionTypeEmoji', emoji },
    total_count: 7 - 3 * place,
    is_chosen: false,
    recent_sender_ids: [],
  })),
  are_tags: false,
  paid_reactors: [],
  can_get_added_reactions: true,
};

/** The history of the group with every kind of message, oldest first; the given bot writes there too. */
export const showcaseScript = (botId: number): Line[] => [
  ...serviceLines,
  ...linkPreviewLines,
  says('Everything that a message can be is in this chat. Scroll up!', () => ({ is_pinned: true })),
  ({ previousId }) => ({ content: { _: 'messagePinMessage', message_id: previousId } }),
  ...(['video', 'animation', 'videoNote', 'voiceNote', 'audio', 'document'] as const).map(of),
  ...(['location', 'venue', 'contact'] as const).map(of),
  own(of('voiceNote')),
  own(of('document')),
  ({ files }) => ({ content: photoContent(files, 1, plain('')) }),
  ({ files }) => ({ content: photoContent(files, 3, plain('The view from up there 😍')) }),
  ...album,
  own((props) => ({ content: contentOf('video', props), media_album_id: ALBUM_ID })),
  // still, animated, video, and as heavy as real ones
  ...['7001', '7002', '7003', '7006'].map(sticker),
  ({ stickers }) => ({ content: animatedEmojiContent(stickers, '🎉') }),
  ({ stickers }) => ({ content: animatedEmojiContent(stickers, '🦉') }), // has no animation
  poll('When shall we meet?', ['Friday evening', 'Saturday morning', 'Sunday']),
  poll('What can you bring?', ['Cake', 'Cups', 'Chairs'], {
    type: { _: 'pollTypeRegular', allow_multiple_answers: true },
  }),
  poll('How many bridges does our town have?', ['Twelve', 'Forty', 'Over two thousand'], {
    type: { _: 'pollTypeQuiz', correct_option_id: 2, explanation: plain('Most of them are very small.') },
  }),
  poll('Shall we keep the old name?', ['Yes', 'No'], { is_closed: true }),
  says('Summer party: here is everything that a button can do.', ({ writers }) => ({
    sender_id: { _: 'messageSenderUser', user_id: botId },
    reply_markup: fullKeyboard(writers[0]!),
  })),
  ...textLines,
  says('The hall is free from six.', ({ writers, date }) => ({
    forward_info: {
      _: 'messageForwardInfo',
      origin: { _: 'messageOriginUser', sender_user_id: writers[0]! },
      date: date - 3600,
      public_service_announcement_type: '',
    },
  })),
  own(
    says('Then let us start at seven.', ({ chatId, previousId, date }) => ({
      edit_date: date + 30,
      reply_to: {
        _: 'messageReplyToMessage',
        chat_id: chatId,
        message_id: previousId,
        checklist_task_id: 0,
        origin_send_date: 0,
      },
    })),
  ),
  says('Seven it is. See you all there! 🎉', () => ({
    interaction_info: { _: 'messageInteractionInfo', view_count: 0, forward_count: 0, reactions },
  })),
];
