/*
 * Wraps the Telegram requests behind the privacy settings, so that callers get plain values such
 * as a flag, a number of days or rows ready to show. Requests go through `invokeOrThrow`, and a
 * failure reaches the caller, except for the name of a blocked sender, which has a fallback.
 * Nothing is cached here: each call asks again.
 */
import type * as Td from 'tdlib-types';
import { fullName } from '../../../foundation/format';
import { logFailure } from '../../../foundation/observability';
import { hydrateUsers, invokeOrThrow } from '../../../telegram/data';
import type { PrivacyKey, Rules } from './privacyRules';

export const readRules = (key: PrivacyKey) =>
  invokeOrThrow('getUserPrivacySettingRules', { setting: { _: key } });
export const saveRules = (key: PrivacyKey, rules: Rules) =>
  invokeOrThrow('setUserPrivacySettingRules', { setting: { _: key }, rules });

export async function readFlag(name: string): Promise<boolean> {
  const option = await invokeOrThrow('getOption', { name });
  // An option that is unset or of another type counts as false; only a failed request throws.
  return option._ === 'optionValueBoolean' && option.value;
}

/**
 * True turns the feature off, so a switch that shows it as on has to pass the opposite.
 */
export const saveTopChatsDisabled = (value: boolean) =>
  invokeOrThrow('setOption', { name: 'disable_top_chats', value: { _: 'optionValueBoolean', value } });

export const readHasPassword = async () => (await invokeOrThrow('getPasswordState')).has_password;

export const readAccountTtl = async () => (await invokeOrThrow('getAccountTtl')).days;
export const saveAccountTtl = (days: number) =>
  invokeOrThrow('setAccountTtl', { ttl: { _: 'accountTtl', days } });

export const saveAutoDeleteTime = (time: number) =>
  invokeOrThrow('setDefaultMessageAutoDeleteTime', {
    message_auto_delete_time: { _: 'messageAutoDeleteTime', time },
  });

export const readWebsites = async () => (await invokeOrThrow('getConnectedWebsites')).websites;
export const disconnectWebsite = (id: string) => invokeOrThrow('disconnectWebsite', { website_id: id });
export const disconnectAllWebsites = () => invokeOrThrow('disconnectAllWebsites');

/** Sorted by name. */
export async function readContacts(): Promise<Td.user[]> {
  // Telegram returns only ids for contacts, so the users are fetched in a second step.
  const users = await hydrateUsers((await invokeOrThrow('getContacts')).user_ids);
  // One collator serves the whole sort; `compare` is a bound getter and works detached from it.
  const { compare } = new Intl.Collator();
  return users.sort((a, b) => compare(fullName(a).toLowerCase(), fullName(b).toLowerCase()));
}

export interface BlockedRow {
  /**
   * Tells rows apart across both kinds of sender: user 5 is "u-5" and chat 5 is "c-5".
   */
  key: string;
  sender: Td.MessageSender;
  name: string;
}

const readBlockedSenders = (offset: number, limit: number) =>
  invokeOrThrow('getBlockedMessageSenders', { block_list: { _: 'blockListMain' }, offset, limit });

async function toBlockedRow(sender: Td.MessageSender): Promise<BlockedRow> {
  const isUser = sender._ === 'messageSenderUser';
  const key = isUser ? `u-${sender.user_id}` : `c-${sender.chat_id}`;
  // The error is caught for each sender, since one rejection would otherwise make Promise.all in
  // readBlocked lose the whole page. A sender without a readable name can still be unblocked.
  try {
    const name = isUser
      ? fullName(await invokeOrThrow('getUser', { user_id: sender.user_id })) || 'User'
      : (await invokeOrThrow('getChat', { chat_id: sender.chat_id })).title || 'Chat';
    return { key, sender, name };
  } catch (error) {
    logFailure('BlockedUsersDialog: enrich failed', error);
    return { key, sender, name: 'Unknown' };
  }
}

/**
 * Asks for a single sender because only the total is used.
 */
export const readBlockedCount = async () => (await readBlockedSenders(0, 1)).total_count;

export async function readBlocked(offset: number, limit: number) {
  const { senders, total_count } = await readBlockedSenders(offset, limit);
  // Rows keep Telegram's order, whichever name arrives first. `total` covers the whole list and
  // not just this page.
  return { rows: await Promise.all(senders.map(toBlockedRow)), total: total_count };
}

/**
 * A null block list takes the sender off the list it is on.
 */
export const unblock = (sender: Td.MessageSender) =>
  invokeOrThrow('setMessageSenderBlockList', { sender_id: sender, block_list: null });
