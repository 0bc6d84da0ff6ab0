/*
 * Hands what the bot hears to the sign-in service in a plain form, and turns the service's outcome
 * into the bot's reply.
 */
import type { SignInService } from './backend/sign-in';
import type { SandboxTelegram } from './telegram';

const VERIFIED_TEXT = 'Your Telegram account is verified. You can go back to Zulvo now.';
const REFUSED_TEXT = 'This Telegram account could not be verified for that Zulvo account.';

/**
 * Simulates the bot with which a Telegram account is linked at the backend; returns a function that stops it.
 */
export function runSignInBot(username: string, telegram: SandboxTelegram, signIn: SignInService): () => void {
  return telegram.onBotMessage(username, ({ message: { id, content, reply_to }, senderId, reply }) => {
    // A message that is neither text nor a contact is passed on too, with both fields undefined.
    const outcome = signIn.hearBot({
      id,
      senderId: String(senderId),
      text: content._ === 'messageText' ? content.text.text : undefined,
      contact:
        content._ === 'messageContact'
          ? { userId: String(content.contact.user_id), phoneNumber: content.contact.phone_number }
          : undefined,
      replyToId: reply_to?._ === 'messageReplyToMessage' ? reply_to.message_id : undefined,
    });
    // Without an outcome the bot stays silent; any status other than `verified` gets the refusal.
    if (outcome) reply(outcome.status === 'verified' ? VERIFIED_TEXT : REFUSED_TEXT);
  });
}
