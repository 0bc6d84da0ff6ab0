/*
 * Provides the option values that a device is told and answers requests to read or set them. The
 * values come in three groups: fixed ones, ones that need the clock, and ones that need the
 * account. Reading goes to device.options, except for the time, and a change is passed to
 * device.tellOption.
 */
import type { Clock } from '../../../src/shared/concurrency';
import type { Account } from '../account';
import { invalid } from '../refusal';
import type { Td } from '../td';
import { type Handlers, ok } from './handlers';

const text = (value: string): Td.OptionValue => ({ _: 'optionValueString', value });
/**
 * Integers travel as strings, so 200 is sent as '200'.
 */
const integer = (value: number): Td.OptionValue => ({ _: 'optionValueInteger', value: String(value) });
const boolean = (value: boolean): Td.OptionValue => ({ _: 'optionValueBoolean', value });

/**
 * The clock counts milliseconds and the option whole seconds, rounded down: 1999 gives 1.
 */
const timeOf = (clock: Clock) => integer(Math.floor(clock.now() / 1000));

/** The options that the library sends by itself, in its order. */
export const optionsOf = {
  library: { version: text('1.8.63'), commit_hash: text('sandbox') },

  // A function, because the time has to be taken when the options are sent and not when the module
  // loads.
  start: (clock: Clock): Record<string, Td.OptionValue> => ({
    unix_time: timeOf(clock),
    utc_time_offset: integer(0),
    telegram_service_notifications_chat_id: integer(777_000),
    message_caption_length_max: integer(1024),
    message_reply_quote_length_max: integer(1024),
    bio_length_max: integer(70),
    chat_folder_count_max: integer(10),
    chat_folder_chosen_chat_count_max: integer(100),
    pinned_forum_topic_count_max: integer(5),
    chat_available_reaction_count_max: integer(100),
    poll_answer_count_max: integer(12),
    favorite_stickers_limit: integer(5),
    pinned_chat_count_max: integer(5),
    pinned_archived_chat_count_max: integer(100),
    can_set_new_chat_privacy_settings: boolean(true),
    can_enable_paid_messages: boolean(false),
    paid_message_star_count_max: integer(10_000),
  }),

  // These depend on who is logged in, so they can be built only once there is an account.
  account: ({ people, viewerId }: Account): Record<string, Td.OptionValue> => ({
    my_id: integer(viewerId),
    is_premium: boolean(people.viewer.is_premium),
    is_premium_available: boolean(true),
    basic_group_size_max: integer(200),
    supergroup_size_max: integer(200_000),
    message_text_length_max: integer(4096),
    forwarded_message_count_max: integer(100),
  }),
} as const;

/** Options that programs may set; the library accepts only those that it knows. */
const settable = new Set([
  'always_parse_markdown',
  'disable_contact_registered_notifications',
  'disable_persistent_network_statistics',
  'disable_sent_scheduled_message_notifications',
  'disable_top_chats',
  'ignore_background_updates',
  'ignore_file_names',
  'language_pack_id',
  'notification_group_count_max',
  'notification_group_size_max',
  'online',
  'prefer_ipv6',
  'storage_max_files_size',
  'use_storage_optimizer',
]);

export const optionRequests = {
  getOption({ name = '' }, device) {
    // The library sends the time once, and computes it whenever it is asked.
    if (name === 'unix_time') return timeOf(device.telegram.clock);
    // An unknown name is no error; it gives the empty value, just like an option that was cleared.
    return device.options.get(name) ?? { _: 'optionValueEmpty' };
  },

  setOption({ name = '', value }, device) {
    // Names outside the set are refused before anything changes, which protects values such as
    // my_id from being overwritten.
    if (!settable.has(name)) throw invalid("Option can't be set");
    // A missing value and an empty one both clear the option.
    if (!value || value._ === 'optionValueEmpty') device.options.delete(name);
    // Runs after clearing too, with the empty value, so the device is told about the removal as
    // well.
    device.tellOption(name, (value as Td.OptionValue | undefined) ?? { _: 'optionValueEmpty' });
    return ok;
  },
} satisfies Handlers;
