/*
 * Puts the people and the subgroup of a decision into one line of text.
 */
import type { MembershipPeople } from '../../../shared/membership-jobs';
import { formatCount } from '../../foundation/format';

const list = new Intl.ListFormat('en', { type: 'conjunction' });

function describePeople({ names, total }: MembershipPeople): string {
  if (names.length === 0) return formatCount(total, 'person', 'people');
  // Names may cover only part of the total: two names with a total of 5 leave 3 others, joined as
  // the list's last element.
  const others = total - names.length;
  return list.format(others > 0 ? [...names, formatCount(others, 'other')] : names);
}

interface DecisionLineProps {
  people: MembershipPeople;
  subgroupName: string | null;
}

/** The people and the subgroup that a membership decision is about. */
export function DecisionLine({ people, subgroupName }: DecisionLineProps) {
  // Filtering first keeps a missing subgroup name from leaving a dangling separator.
  return <p>{[describePeople(people), subgroupName].filter(Boolean).join(' · ')}</p>;
}
