/*
 * These tests call the sign-in functions over HTTP and play the person's side of Telegram with a
 * real client connection. The nonce ties both sides together: `start` hands it out, `prove` sends
 * it to the bot, and `check` then reads what became of it. A new outside and a new device folder
 * for every test keep accounts and links of one test out of the next.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createOutside, type Outside } from './outside';
import type { Td } from './telegram/td';
import { connect, deviceFolder, reached } from './telegram/testing';

// Both sign-in functions and the bot, as the page uses them.

let outside: Outside;
let device: ReturnType<typeof deviceFolder>;

beforeEach(async () => {
  outside = await createOutside({ world: { workspaceSizes: [10] } });
  device = deviceFolder();
});
afterEach(async () => {
  await outside.close();
  device.remove();
});

type Fields = Record<string, unknown>;

/**
 * The answer must be JSON, also when it is a refusal, or this rejects. The status joins the body's
 * fields as `http`, so one `toMatchObject` can look at both.
 */
async function call(path: string, init: RequestInit): Promise<Fields> {
  const response = await fetch(new URL(path, outside.backend.url), init);
  return { http: response.status, ...((await response.json()) as Fields) };
}

/** Both functions, with the access token of the account that has the phone number. */
function functionsAs(phone?: string) {
  // The token is read once, here, so the account must exist before this is called with its number.
  // Without a number there are no items and the header reads "Bearer undefined", which serves for
  // the calls of somebody who is not signed in.
  const { accounts, storedSession } = outside.backend.signIn;
  const items = Object.entries(phone ? storedSession(accounts.named(phone)!) : {});
  const headers = { authorization: `Bearer ${items.find(([key]) => key.endsWith('.accessToken'))?.[1]}` };
  return {
    start: (body: Fields) =>
      call('/start/', { method: 'POST', headers, body: JSON.stringify({ version: 2, ...body }) }),
    check: (query: string) => call(`/check/?version=2&${query}`, { headers }),
  };
}

/** Signs the person in to Telegram, and sends the bot the nonce and a card with the given number. */
async function prove(personId: string, nonce: unknown, cardPhone: string): Promise<void> {
  // Only the code follows the phone number, so this suits a person whose Telegram sign-in needs no
  // password; for another one the ready state would not come.
  const { phone, code } = outside.credentialsOf(personId);
  const client = connect(outside.telegram.port, device.folder);
  await reached(client, 'authorizationStateWaitPhoneNumber');
  await client.send('setAuthenticationPhoneNumber', { phone_number: phone });
  await client.send('checkAuthenticationCode', { code });
  await reached(client, 'authorizationStateReady');
  const bot = await client.send('searchPublicChat', { username: 'zulvo_beta_sign_in_bot' });
  // `sendMessage` answers with a provisional id. The final one comes with the update whose
  // `old_message_id` is the provisional one, and the card below needs the final one to reply to.
  const deliver = async (fields: Omit<Td.sendMessage, '_'>) => {
    const { id } = await client.send('sendMessage', { chat_id: bot.id, ...fields });
    return (await client.until('updateMessageSendSucceeded', (update) => update.old_message_id === id))
      .message;
  };
  const text = { _: 'formattedText', text: `auth2#${nonce}` } as const;
  const proof = await deliver({ input_message_content: { _: 'inputMessageText', text } });
  // The card carries the person's own user id, so the number is the only part that a caller can
  // make differ.
  const contact = {
    _: 'contact',
    phone_number: cardPhone,
    user_id: Number(personId),
    first_name: 'A',
  } as const;
  await deliver({
    reply_to: { _: 'inputMessageReplyToMessage', message_id: proof.id },
    input_message_content: { _: 'inputMessageContact', contact },
  });
}

it('makes an account, takes its owner’s consent and links it by the bot', async () => {
  const { newcomerId } = outside.world;
  const { phone: phoneNumber } = outside.credentialsOf(newcomerId);
  const anybody = functionsAs();
  // A function, because the second identical call must be refused while the first makes the
  // account.
  const signUp = () => anybody.start({ operation: 'signup', phoneNumber, zulvoPassword: 'Newcomer-Pass-1' });
  expect(await anybody.start({ flowType: 'detect', phoneNumber })).toMatchObject({ status: 'missing' });
  expect(await anybody.start({ operation: 'start' })).toMatchObject({ http: 401 });
  await signUp();
  expect(await signUp()).toMatchObject({ error: 'phone_account_exists' });

  const { start, check } = functionsAs(phoneNumber);
  // Sends back the version and hash of the very answer it is given, so an answer from before a
  // revision is refused as outdated.
  const accept = ({ releaseId, consents }: Fields) => {
    const { version, sha256 } = (consents as Record<string, Fields>).signup_checkbox!;
    const consent = { consentVersion: version, consentHash: sha256, method: 'signup_checkbox' };
    return start({ operation: 'acceptLegal', releaseId, ...consent, ageConfirmed: true });
  };
  const earlier = await anybody.check('operation=legal');
  outside.backend.signIn.reviseLegal();
  expect(await accept(earlier)).toMatchObject({ error: 'legal_version_outdated' });
  await accept(await anybody.check('operation=legal'));
  expect(await check('operation=account&includeLegal=true')).toMatchObject({
    status: 'unlinked',
    legal: { acceptanceRequired: false },
  });

  const { nonce, requiresContact } = await start({ operation: 'start' });
  expect(requiresContact).toBe(true);
  expect(await check(`operation=status&nonce=${nonce}`)).toMatchObject({ status: 'pending' });
  await prove(newcomerId, nonce, phoneNumber);
  expect(await check(`operation=status&nonce=${nonce}`)).toMatchObject({ status: 'verified' });
  // Once verified, another start makes no new attempt: it returns the same nonce in the phase
  // `committing`. The acknowledgement follows, and then the account shows its Telegram user.
  expect(await start({ operation: 'start' })).toMatchObject({ phase: 'committing', nonce });
  expect(await start({ operation: 'acknowledge', nonce })).toMatchObject({ http: 200 });
  expect(await check('operation=account')).toMatchObject({ status: 'verified', telegramUserId: newcomerId });
});

// `place` is an index into the world's accounts. In both cases the newcomer proves their own true
// number, so the refusal comes from the account that asked: 1 gives `mismatch`, 2 gives
// `contact_mismatch`.
it.each([
  ['a linked account', 1, { status: 'mismatch' }],
  ['an account with another number', 2, { status: 'failed', error: 'contact_mismatch' }],
])('links no stranger to %s', async (_case, place, outcome) => {
  const { newcomerId, accounts } = outside.world;
  const { start, check } = functionsAs(accounts[place]!.phoneNumber!);
  const { nonce } = await start({ operation: 'start' });
  await prove(newcomerId, nonce, outside.credentialsOf(newcomerId).phone);
  expect(await check(`operation=status&nonce=${nonce}`)).toMatchObject(outcome);
  // The status alone would not show whether a link was stored in spite of the refusal.
  expect(outside.backend.signIn.accounts.linkedTo(newcomerId)).toBeUndefined();
});
