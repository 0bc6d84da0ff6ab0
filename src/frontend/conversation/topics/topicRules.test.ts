/*
 * Runs topicCapabilities over a table of memberships and compares the rights it grants, written as
 * one line of text, with the expected ones.
 */
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { topicCapabilities } from './topicRules';

const manager = { _: 'chatMemberStatusAdministrator', rights: { can_manage_topics: true } };

it.each([
  ['the creator, General', { _: 'chatMemberStatusCreator' }, true, false, 'canMute canPin'],
  ['a manager of topics', manager, false, false, 'canMute canPin canClose canEdit'],
  ["the topic's author", { _: 'chatMemberStatusMember' }, false, true, 'canMute canClose canEdit'],
  ['an author who left', { _: 'chatMemberStatusLeft' }, false, true, 'canMute'],
  ['an unknown status', null, false, false, 'canMute'],
])('grants the rights of %s', (_name, status, isGeneral, isOutgoing, expected) => {
  const rights = topicCapabilities(status as Td.ChatMemberStatus | null, { isGeneral, isOutgoing });
  // The names come out in the order in which topicCapabilities builds its result, so the expected
  // texts must list them in that order too.
  const granted = Object.entries(rights).flatMap(([name, isGranted]) => (isGranted ? name : []));
  expect(granted.join(' ')).toBe(expected);
});
