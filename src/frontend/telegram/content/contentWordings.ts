/*
 * Turns message content into a single line of text that depends on where it is shown. A table maps
 * content types to wordings per place, and a wording is either a fixed string or a function that
 * reads the content's fields. contentWording finds the entry by type and place, calls it or
 * returns it, and takes the place's fallback when there is none. The functions must cope with
 * missing fields, because content may have been rebuilt from stored text.
 */
import type * as Td from 'tdlib-types';
import { plainFileName } from '../../../shared/attachment-kinds';
import { pollPreviewText } from './polls';

/** Where a message is shown in one line: a chat's row, a topic's row, a reply preview, a search result. */
type WordingPlace = 'list' | 'topic' | 'reply' | 'search';

/**
 * The tag that tells TDLib's content types apart. As the key of the table it makes a misspelt type
 * a compile error.
 */
type ContentType = Td.MessageContent['_'];

/** Content rebuilt from stored text has little more than its type, so every field may be missing. */
type Wording<Content> = string | ((content: Partial<Content>, chatType?: Td.ChatType) => string);

/**
 * Extract gives the functions in a row the content type of that row, so they can read its fields
 * without a cast. Types and places are optional; what is left out gets the fallback of its place.
 */
type WordingTable = {
  [Type in ContentType]?: Partial<Record<WordingPlace, Wording<Extract<Td.MessageContent, { _: Type }>>>>;
};

/**
 * Gives an empty line for a message without text. The chat list has its own wording for that case.
 */
const ownText = ({ text }: Partial<Td.messageText>) => text?.text ?? '';
/**
 * The poll may be undefined here and is passed on as it is, so pollPreviewText has to accept that.
 */
const pollLine = ({ poll }: Partial<Td.messagePoll>) => pollPreviewText(poll);
const stickerLine = ({ sticker }: Partial<Td.messageSticker>) => `${sticker?.emoji ?? ''} Sticker`;
/**
 * Makes a wording that prefers the caption. The || also replaces an empty caption: a photo
 * captioned "Beach" reads "Beach" in a reply, one without a caption reads "Photo".
 */
const captionOr =
  (label: string) =>
  ({ caption }: { caption?: Td.formattedText }) =>
    caption?.text || label;

/**
 * The field has three states, so undefined must be tested before the truth value. Otherwise an
 * unknown setting would be announced as sharing enabled.
 */
function sharingLine({
  new_has_protected_content: isProtected,
}: {
  new_has_protected_content?: boolean;
}): string {
  // Stored text does not include whether sharing was enabled or disabled.
  if (isProtected === undefined) return '🔒 Sharing setting changed';
  return isProtected ? '🔒 Sharing disabled' : '🔓 Sharing enabled';
}

/** The fallback of each place for content without a wording there. */
const UNWORDED: Record<WordingPlace, string> = {
  list: '(Unsupported Message Type)',
  topic: '',
  reply: 'Unsupported message type',
  search: 'Message',
};

/**
 * Many rows word only the chat list. A dice, for instance, reads "🎲 Dice Rolled" there,
 * "Unsupported message type" in a reply, "Message" in a search result and nothing in a topic's
 * row. To word a type for another place, add that place to its row.
 */
const WORDINGS: WordingTable = {
  messageAnimatedEmoji: { list: '🎭 Animated Emoji', reply: ({ emoji }) => emoji || 'Emoji' },
  messageAnimation: {
    list: '🎞️ Animation',
    topic: 'GIF',
    reply: captionOr('GIF'),
    search: captionOr('Animation'),
  },
  messageAudio: {
    list: '🎵 Audio',
    topic: 'Audio',
    // The caption wins over the track title, and the plain label is used when both are missing or
    // empty.
    reply: ({ caption, audio }) => caption?.text || audio?.title || 'Audio',
    search: 'Audio',
  },
  messageBasicGroupChatCreate: { list: '👥 Group Created' },
  messageBotWriteAccessAllowed: { list: '🤖 Bot Write Access Allowed' },
  messageCall: { list: '📞 Call' },
  messageChatAddMembers: { list: '👥 Members Added', topic: 'Added members' },
  messageChatBoost: { list: '🚀 Chat Boosted' },
  messageChatChangePhoto: { list: '🖼️ Chat Photo Changed', topic: 'Changed photo' },
  messageChatChangeTitle: { list: '📝 Chat Title Changed', topic: 'Changed title' },
  messageChatDeleteMember: { list: '👤 Member Deleted', topic: 'Removed member' },
  messageChatDeletePhoto: { list: '🖼️ Chat Photo Deleted' },
  messageChatHasProtectedContentToggled: { list: sharingLine },
  messageChatJoinByLink: { list: '🔗 Joined by Link' },
  messageChatJoinByRequest: { list: '📩 Join Request' },
  messageChatSetBackground: { list: '🖼️ Background Set' },
  messageChatSetMessageAutoDeleteTime: { list: '⏱️ Auto-Delete Set' },
  messageChatSetTheme: { list: '🎨 Theme Set' },
  messageChatShared: { list: '🔗 Chat Shared' },
  messageChatUpgradeFrom: { list: '⬆️ Chat Upgraded From' },
  messageChatUpgradeTo: { list: '⬆️ Chat Upgraded To' },
  messageContact: { list: '📞 Contact', topic: 'Contact', reply: 'Contact', search: 'Contact' },
  messageContactRegistered: { list: '📞 Contact Registered' },
  messageCustomServiceAction: { list: '⚙️ Custom Service Action' },
  messageDice: { list: '🎲 Dice Rolled' },
  messageDocument: {
    // Trimming turns a name made of blanks into an empty string, so the || can put "Document" in
    // its place instead of leaving the icon alone on the line.
    list: ({ document }) => `📄 ${plainFileName(document?.file_name).trim() || 'Document'}`,
    topic: 'Document',
    // What the sender wrote comes first, then the file name, then the label.
    reply: ({ caption, document }) => caption?.text || plainFileName(document?.file_name) || 'Document',
    search: captionOr('Document'),
  },
  messageExpiredPhoto: { list: '🖼️ Expired Photo' },
  messageExpiredVideo: { list: '🎥 Expired Video' },
  messageExpiredVideoNote: { list: '🎥 Expired Video Note' },
  messageExpiredVoiceNote: { list: '🎙️ Expired Voice Note' },
  messageForumTopicCreated: { list: '🗣️ Forum Topic Created', topic: 'Topic created' },
  messageForumTopicEdited: { list: '✏️ Forum Topic Edited', topic: 'Topic edited' },
  messageForumTopicIsClosedToggled: { list: '🔒 Forum Topic Closed', topic: 'Topic closed' },
  messageForumTopicIsHiddenToggled: { list: '👁️ Forum Topic Hidden', topic: 'Topic hidden' },
  messageGame: { list: '🎮 Game' },
  messageGameScore: { list: '🏆 Game Score' },
  messageGift: { list: '🎁 Gift' },
  messageGiftedPremium: { list: '🎁 Premium Gifted' },
  messageGiftedStars: { list: '⭐ Stars Gifted' },
  messageGiveaway: { list: '🎉 Giveaway' },
  messageGiveawayCompleted: { list: '🎉 Giveaway Completed' },
  messageGiveawayCreated: { list: '🎉 Giveaway Created' },
  messageGiveawayPrizeStars: { list: '⭐ Giveaway Prize Stars' },
  messageGiveawayWinners: { list: '🏆 Giveaway Winners' },
  messageInviteVideoChatParticipants: { list: '📹 Video Chat Invite' },
  messageInvoice: { list: '🧾 Invoice' },
  messageLocation: { list: '📍 Location', topic: 'Location', reply: 'Location', search: 'Location' },
  messagePaidMedia: { list: '💰 Paid Media' },
  messagePassportDataReceived: { list: '📄 Passport Data Received' },
  messagePassportDataSent: { list: '📄 Passport Data Sent' },
  messagePaymentRefunded: { list: '💸 Payment Refunded' },
  messagePaymentSuccessful: { list: '💰 Payment Successful' },
  messagePaymentSuccessfulBot: { list: '🤖 Payment Successful (Bot)' },
  messagePhoto: { list: '📷 Photo', topic: 'Photo', reply: captionOr('Photo'), search: captionOr('Photo') },
  messagePinMessage: { list: '📌 Pinned Message', topic: 'Pinned message' },
  messagePoll: { list: pollLine, topic: 'Poll', reply: pollLine, search: 'Poll' },
  messagePremiumGiftCode: { list: '🎁 Premium Gift Code' },
  messageProximityAlertTriggered: { list: '📍 Proximity Alert' },
  messageRefundedUpgradedGift: { list: '💸 Refunded Upgraded Gift' },
  messageScreenshotTaken: { list: '📸 Screenshot Taken' },
  messageSticker: { list: '🌟 Sticker', topic: 'Sticker', reply: stickerLine, search: stickerLine },
  messageStory: { list: '📖 Story' },
  messageSuggestProfilePhoto: { list: '📷 Profile Photo Suggested' },
  messageSupergroupChatCreate: {
    // The same content type announces new groups and new channels, and only the chat's type tells
    // them apart. A caller that leaves out the chat type gets the group wording, also for a
    // channel.
    list: (_content, chatType) =>
      chatType?._ === 'chatTypeSupergroup' && chatType.is_channel ? '📢 Channel Created' : '👥 Group Created',
  },
  messageText: {
    // Unlike the other places, the list names an empty text, so that the row does not look blank.
    // The || covers both a missing text and an empty one.
    list: ({ text }) => text?.text || '(Empty Message)',
    topic: ownText,
    reply: ownText,
    search: ownText,
  },
  messageUnsupported: { list: '❓ Unsupported Message' },
  messageUpgradedGift: { list: '🎁 Upgraded Gift' },
  messageUsersShared: { list: '👥 Users Shared' },
  messageVenue: { list: '📍 Venue', reply: ({ venue }) => venue?.title || 'Venue' },
  messageVideo: { list: '🎥 Video', topic: 'Video', reply: captionOr('Video'), search: captionOr('Video') },
  messageVideoChatEnded: { list: '📹 Video Chat Ended' },
  messageVideoChatScheduled: { list: '📅 Video Chat Scheduled' },
  messageVideoChatStarted: { list: '📹 Video Chat Started' },
  messageVideoNote: {
    list: '🎥 Video Message',
    topic: 'Video message',
    reply: 'Video message',
    search: 'Video message',
  },
  messageVoiceNote: {
    list: '🎙️ Voice Message',
    topic: 'Voice message',
    reply: captionOr('Voice message'),
    search: 'Voice message',
  },
  messageWebAppDataReceived: { list: '🌐 Web App Data Received' },
  messageWebAppDataSent: { list: '🌐 Web App Data Sent' },
};

/** A one-line description of a message's content for the given place. */
export function contentWording(
  content: Td.MessageContent | null | undefined,
  place: WordingPlace,
  chatType?: Td.ChatType,
): string {
  // A chat without a last message, for example, has no content and gets the fallback of the place.
  if (!content) return UNWORDED[place];
  // The key is read from the content itself, so a function found here receives the type it was
  // written for. TypeScript cannot follow that link, hence the cast. The optional chaining covers
  // types that have no row at all.
  const wording = WORDINGS[content._]?.[place] as Wording<Td.MessageContent> | undefined;
  // The result of a function is returned even if it is empty, so a text message without text stays
  // blank in a reply instead of being called unsupported. The fallback applies only where the
  // table has no wording.
  return typeof wording === 'function' ? wording(content, chatType) : (wording ?? UNWORDED[place]);
}
