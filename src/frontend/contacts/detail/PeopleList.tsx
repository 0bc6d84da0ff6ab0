import type { ReactNode } from 'react';
import { Virtuoso } from 'react-virtuoso';

/** Longer lists are virtualized; a large workspace has thousands of members. */
const PLAIN_ROWS = 50;
const MAX_HEIGHT = 'min(340px, 38vh)';

export function PeopleList<Person extends { telegramUserId: string }>({
  people,
  renderRow,
}: {
  people: readonly Person[];
  renderRow(person: Person): ReactNode;
}) {
  if (people.length > PLAIN_ROWS)
    return (
      <Virtuoso
        style={{ height: MAX_HEIGHT, flex: 'none' }}
        data={people}
        computeItemKey={(_, person) => person.telegramUserId}
        itemContent={(_, person) => renderRow(person)}
      />
    );
  return (
    <div style={{ maxHeight: MAX_HEIGHT, overflowY: 'auto' }}>
      {people.map((person) => (
        <div key={person.telegramUserId}>{renderRow(person)}</div>
      ))}
    </div>
  );
}
