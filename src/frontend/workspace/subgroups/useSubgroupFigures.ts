/*
 * Counts the members, group chats and contacts of each subgroup in a workspace. Members and
 * contacts are read as rows for the whole workspace and turned into maps by subgroup id, while
 * chats are counted from the store. The returned function only looks ids up, so drawing many cards
 * costs no further reads.
 */
import { useMemo } from 'react';
import { localDbClient } from '../../foundation/clients';
import { activeGroupChatsOf, useOrganizationsStore } from '../../foundation/stores';
import { useWorkspaceLoading, useWorkspaceRead } from '../common';

const REREAD_DELAY_MS = 150;

/** A number that a subgroup's card shows, such as its members. */
export interface Figure {
  /** Null while it is not known. */
  count: number | null;
  /** "member" or "members", depending on the count. */
  noun: string;
}

/**
 * The default replaces undefined but not null: an id that is missing from a map gives 0 and
 * "members", while null stays unknown. A count of 1 gives "member".
 */
const figure = (noun: string, count: number | null = 0): Figure => ({
  count,
  noun: count === 1 ? noun : `${noun}s`,
});

/** Returns a function that gives a subgroup's numbers of members, group chats and contacts. */
export function useSubgroupFigures(orgId: string): (subgroupId: string) => Figure[] {
  const { value: members } = useWorkspaceRead({
    orgId,
    tables: ['memberships'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error loading subgroup member counts:',
    async read() {
      const rows = await localDbClient.memberships.subgroupCounts(orgId);
      return new Map(rows.map(({ entityId, count }) => [entityId, count]));
    },
  });
  const { isKnown } = useWorkspaceLoading(orgId);
  const groupChats = useOrganizationsStore((state) => state.groupChats);
  const chats = useMemo(() => {
    // Chats outside a subgroup are counted under null, a key that no subgroup id matches.
    const counts = new Map<string | null, number>();
    for (const { subgroupId } of activeGroupChatsOf({ groupChats }, orgId))
      counts.set(subgroupId, (counts.get(subgroupId) ?? 0) + 1);
    return counts;
  }, [groupChats, orgId]);
  const { value: contacts } = useWorkspaceRead({
    orgId,
    tables: ['workspace_contacts', 'workspace_contact_subgroups', 'contact_projection_state'],
    delayMs: REREAD_DELAY_MS,
    failure: 'Error loading subgroup contact counts:',
    async read() {
      const rows = await window.zulvo.contacts.subgroupCounts({ organizationId: orgId });
      // A missing answer is passed on rather than made an empty map, which would show 0 contacts
      // for each subgroup.
      return rows && new Map(rows.map(({ subgroupId, count }) => [subgroupId, count]));
    },
  });
  return (id) => [
    figure('member', isKnown && members ? members.get(id) : null),
    figure('group chat', isKnown ? chats.get(id) : null),
    figure('contact', contacts ? contacts.get(id) : null),
  ];
}
