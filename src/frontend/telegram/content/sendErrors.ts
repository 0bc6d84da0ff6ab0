/**
 * Turns the error of a failed send into a sentence for the user. `describeSendError` tries a
 * missing message first, then two kinds of wait whose text carries a number of seconds, then this
 * table, and at last falls back to the raw message. A key has to equal the whole error text, case
 * included, so a code that ends in a varying number needs a pattern in the function and not an
 * entry here.
 */
const TELEGRAM_SEND_ERROR_MESSAGES: Readonly<Record<string, string>> = {
  CHAT_SEND_PHOTOS_FORBIDDEN: "Sending photos isn't allowed in this group.",
  CHAT_SEND_VIDEOS_FORBIDDEN: "Sending videos isn't allowed in this group.",
  CHAT_SEND_ROUNDVIDEOS_FORBIDDEN: "Sending video messages isn't allowed in this group.",
  CHAT_SEND_MEDIA_FORBIDDEN: "Sending media isn't allowed in this group.",
  CHAT_SEND_GIFS_FORBIDDEN: "Sending GIFs isn't allowed in this group.",
  CHAT_SEND_STICKERS_FORBIDDEN: "Sending stickers isn't allowed in this group.",
  CHAT_SEND_DOCS_FORBIDDEN: "Sending files isn't allowed in this group.",
  CHAT_SEND_AUDIOS_FORBIDDEN: "Sending audio files isn't allowed in this group.",
  CHAT_SEND_VOICES_FORBIDDEN: "Sending voice messages isn't allowed in this group.",
  CHAT_SEND_PLAIN_FORBIDDEN: "Sending text messages isn't allowed in this group.",
  CHAT_SEND_POLL_FORBIDDEN: "Sending polls isn't allowed in this group.",
  CHAT_WRITE_FORBIDDEN: "Sending messages isn't allowed in this group.",
  TOPIC_CLOSED: 'This topic is closed.',
  MESSAGE_TOO_LONG: 'This message is too long for Telegram. Send it in parts.',
  MEDIA_CAPTION_TOO_LONG: 'This caption is too long for Telegram.',
  MESSAGE_EDIT_TIME_EXPIRED: 'This message is too old to be edited.',
  MESSAGE_NOT_MODIFIED: 'Nothing has changed in this message.',
  LOCAL_FILE_NOT_ALLOWED: "A file can't be found or read any more.",
  USER_BANNED_IN_CHANNEL: "You're banned from sending messages here.",
  CHAT_RESTRICTED: "You're restricted from sending messages here.",
  USER_IS_BLOCKED: 'This person has blocked you.',
  YOU_BLOCKED_USER: 'You have blocked this person.',
  INPUT_USER_DEACTIVATED: 'This account has been deleted.',
  PRIVACY_PREMIUM_REQUIRED: 'Only Telegram Premium users can write to this person.',
  VOICE_MESSAGES_FORBIDDEN: "This person doesn't accept voice messages.",
};

/** The message shown for Telegram's refusal to send; unknown errors are shown unchanged. */
export function describeSendError(error: { message?: string | null } | null | undefined): string {
  const message = error?.message;
  if (!message) return 'Message failed to send.';
  // Anchored at both ends: `SLOWMODE_WAIT_30` gives 30, but the same code inside a longer text is
  // passed over.
  const waitSeconds = /^SLOWMODE_WAIT_(\d+)$/.exec(message)?.[1];
  if (waitSeconds) return `Slow mode is active. Try again in ${waitSeconds}s.`;
  // Anchored at the end only and blind to case, so "Too Many Requests: retry after 17" and
  // `FLOOD_WAIT_17` both give 17.
  const floodSeconds = /(?:retry after |FLOOD_WAIT_)(\d+)$/i.exec(message)?.[1];
  if (floodSeconds) return `Telegram asks for a pause. Try again in ${floodSeconds}s.`;
  // A plain index would also find inherited members: for the message "constructor" it would return
  // a function instead of a text.
  return Object.hasOwn(TELEGRAM_SEND_ERROR_MESSAGES, message)
    ? TELEGRAM_SEND_ERROR_MESSAGES[message]!
    : message;
}
