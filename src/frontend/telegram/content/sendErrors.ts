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
  USER_BANNED_IN_CHANNEL: "You're banned from sending messages here.",
};

/** Words Telegram's refusal of a message; one that is not known is shown as it came. */
export function describeSendError(error: { message?: string | null } | null | undefined): string {
  const message = error?.message;
  if (!message) return 'Message failed to send.';
  const waitSeconds = /^SLOWMODE_WAIT_(\d+)$/.exec(message)?.[1];
  if (waitSeconds) return `Slow mode is active. Try again in ${waitSeconds}s.`;
  return Object.hasOwn(TELEGRAM_SEND_ERROR_MESSAGES, message)
    ? TELEGRAM_SEND_ERROR_MESSAGES[message]!
    : message;
}
