/*
 * Checks the text and lifetime of a badge by applying leads for one person and reading the badge
 * back. Each call replaces what the previous one set for that person.
 */
import { expect, test } from 'vitest';
import { runResets } from '../../foundation/stores';
import { applyTeamLeadBadges, readTeamLeadBadge } from './teamLeadBadges';

const names = new Map([
  ['s', 'Sales'],
  ['d', 'Design'],
]);
const lead = (...subgroupIds: string[]) =>
  applyTeamLeadBadges(
    'w',
    ['1'],
    subgroupIds.map((entityId) => ({ telegramUserId: '1', entityId })),
    names,
  );

test('a badge names the known subgroups in order, and ends with the last of them or at sign-out', () => {
  // The id 'gone' has no entry in names, so it is left out, and Design comes before Sales despite
  // the order given.
  lead('s', 'gone', 'd');
  expect(readTeamLeadBadge('w', '1')).toEqual({ isTeamLead: true, tooltip: 'Team Lead:\n- Design\n- Sales' });
  lead('gone');
  expect(readTeamLeadBadge('w', '1').isTeamLead).toBe(false);
  lead('s');
  runResets('account');
  expect(readTeamLeadBadge('w', '1').isTeamLead).toBe(false);
});
