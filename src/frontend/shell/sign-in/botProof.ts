/** The messages that prove to the sign-in bot which Telegram account started a link attempt. */
import type * as Td from 'tdlib-types';
import { failAfter } from '../../../shared/concurrency';
import type { SignInServices } from './flowContext';

const DELIVERY_TIMEOUT_MS = 30_000;
const PROOF_PREFIX = 'auth2#';

type Messenger = Pick<SignInServices, 'telegram' | 'clock'>;
/** A message id if the message was delivered, null if sending failed. */
type Outcome = number | null;

const isMessageId = (id: unknown): id is number => Number.isSafeInteger(id) && id !== 0;

/** Sends the bot the attempt's nonce and, if required, the user's own contact card as a reply to it. */
export async function sendVerificationMessage(
  services: Messenger & Pick<SignInServices, 'authBotUsername'>,
  nonce: string,
  requiresContact = false,
): Promise<void> {
  const { telegram, authBotUsername: username } = services;
  const chat = (await telegram.invoke('searchPublicChat', { username })) as Partial<Td.chat>;
  // If a group or channel has taken over the name, it must never receive the proof or the phone number.
  if (!chat.id || chat.type?._ !== 'chatTypePrivate') throw new Error(`Could not find the bot @${username}`);

  const proof = await sendMessageConfirmed(services, chat.id, {
    _: 'inputMessageText',
    text: { _: 'formattedText', text: PROOF_PREFIX + nonce, entities: [] },
    clear_draft: false,
  });
  if (!requiresContact) return;

  const me = (await telegram.invoke('getMe', {})) as Partial<Td.user>;
  if (!me.id || !me.phone_number) throw new Error('telegram_contact_unavailable');
  const contact: Td.contact = {
    _: 'contact',
    phone_number: me.phone_number,
    user_id: me.id,
    first_name: me.first_name || 'Zulvo verification',
    last_name: me.last_name || '',
    vcard: '',
  };
  const replyTo = { _: 'inputMessageReplyToMessage', message_id: proof.id } as const;
  await sendMessageConfirmed(services, chat.id, { _: 'inputMessageContact', contact }, replyTo);
}

/** Sends one message and resolves, with its final id, once Telegram has delivered it. */
async function sendMessageConfirmed(
  { telegram, clock }: Messenger,
  chatId: number,
  content: Td.InputMessageContent$Input,
  replyTo: Td.InputMessageReplyTo$Input | null = null,
): Promise<{ id: number }> {
  // Recorded by temporary id before the request, since the result can arrive before the response.
  const outcomes = new Map<number, Outcome>();
  let onOutcome = () => {};
  const unsubscribe = telegram.onUpdate((update) => {
    if (update._ !== 'updateMessageSendSucceeded' && update._ !== 'updateMessageSendFailed') return;
    if (update.message.chat_id !== chatId) return;
    outcomes.set(update.old_message_id, update._ === 'updateMessageSendSucceeded' ? update.message.id : null);
    onOutcome();
  });

  async function deliver(): Promise<Outcome | undefined> {
    const { id, sending_state } = (await telegram.invoke('sendMessage', {
      chat_id: chatId,
      reply_to: replyTo,
      options: null,
      reply_markup: null,
      input_message_content: content,
    })) as Partial<Td.message>;
    if (!isMessageId(id) || sending_state?._ === 'messageSendingStateFailed') return null;
    if (!sending_state && !outcomes.has(id)) return id;
    while (!outcomes.has(id)) {
      await new Promise<void>((resolve) => {
        onOutcome = resolve;
      });
    }
    return outcomes.get(id);
  }

  try {
    const id = await failAfter(
      clock,
      DELIVERY_TIMEOUT_MS,
      deliver(),
      () => new Error('telegram_delivery_timeout'),
    );
    if (!isMessageId(id)) throw new Error('telegram_delivery_failed');
    return { id };
  } finally {
    unsubscribe();
  }
}
