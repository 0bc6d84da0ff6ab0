/*
 * Checks which menu labels a message ends up with, and in which order, by running
 * messageActionList on small hand-made facts. Each row names a situation, the facts that differ
 * from an ordinary supergroup, and the labels expected. Rows without properties exercise the
 * defaults used before Telegram has answered; rows with them show that an explicit answer replaces
 * those defaults.
 */
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import type { Sample } from '../../foundation/testing';
import { type ActionFacts, messageActionList } from './messageActionList';

const supergroup = { id: -100, type: { _: 'chatTypeSupergroup' } } as const;
/**
 * No sending_state here, so the message counts as sent unless a row adds one.
 */
const text = { content: { _: 'messageText', text: { text: 'Hello' } } } as const;
const photo = { content: { _: 'messagePhoto', caption: { text: 'A view' } } } as const;
/**
 * The poll has to say is_closed: false outright, since a poll whose state is missing is not
 * treated as open.
 */
const poll = { is_outgoing: true, content: { _: 'messagePoll', poll: { is_closed: false } } } as const;

/** Message properties that allow only these actions. */
const only = (...rights: (keyof Td.messageProperties)[]) =>
  new Proxy({}, { get: (_, right) => rights.includes(right as keyof Td.messageProperties) });

// only() answers false, not undefined, for a right that is not listed, so no default steps in. The
// last row grants editing and reporting, yet neither is offered: the chat is with a bot and the
// message is the user's own.
it.each<[string, Sample<ActionFacts>, string[]]>([
  [
    'a message on its way',
    { message: { ...text, sending_state: { _: 'messageSendingStatePending' } } },
    ['Copy Text', 'Select', 'Cancel Sending'],
  ],
  [
    'a message that failed',
    { message: { ...text, sending_state: { _: 'messageSendingStateFailed', can_retry: true } } },
    ['Retry', 'Copy Text', 'Select', 'Delete'],
  ],
  [
    "another member's text before Telegram has answered",
    { message: text, ownStatus: { _: 'chatMemberStatusMember' } },
    ['Reply', 'Copy Text', 'Copy Message Link', 'Forward', 'Select', 'Report'],
  ],
  [
    'a text in a protected chat before Telegram has answered',
    { message: text, chat: { ...supergroup, has_protected_content: true } },
    ['Reply', 'Copy Message Link', 'Select'],
  ],
  ['a text that may not be saved', { message: text, properties: only() }, ['Select']],
  ['a photo that may not be saved', { message: photo, properties: only() }, ['Select']],
  [
    'a link in the caption of a photo',
    {
      message: photo,
      properties: only('can_be_saved'),
      entityTarget: { kind: 'link', url: 'https://a.invalid' },
    },
    ['Copy Media', 'Copy Link', 'Save As...', 'Select'],
  ],
  ['an own open poll', { message: poll, properties: only('can_be_edited') }, ['Stop Poll', 'Select']],
  [
    'an own pinned text to a bot',
    {
      message: { ...text, is_outgoing: true, is_pinned: true },
      properties: only('can_be_edited', 'can_be_pinned', 'can_report_chat'),
      isBotChat: true,
    },
    ['Unpin', 'Select'],
  ],
])('offers the right actions for %s', (_, facts, labels) => {
  // The supergroup comes first so that a row can put its own chat in its place, as the protected
  // one does.
  const actions = messageActionList({ chat: supergroup, ...facts } as ActionFacts);
  expect(actions.filter(({ enabled }) => enabled).map(({ label }) => label)).toEqual(labels);
});
