import type { ReactNode } from 'react';
import { Virtuoso } from 'react-virtuoso';

/** Longer lists are virtualized; a large workspace has thousands of members. */
const PLAIN_ROWS = 50;
const MAX_HEIGHT = 'min(340px, 38vh)';
/** The rows' pictures line up with the text around the list. */
const MARGIN = '0 calc(-1 * var(--spacing-lg))';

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
        style={{ height: MAX_HEIGHT, flex: 'none', margin: MARGIN }}
        tabIndex={-1}
        data={people}
        computeItemKey={(_, person) => person.telegramUserId}
        itemContent={(_, person) => renderRow(person)}
      />
    );
  return (
    <div style={{ maxHeight: MAX_HEIGHT, overflowY: 'auto', margin: MARGIN }}>
      {people.map((person) => (
        <div key={person.telegramUserId}>{renderRow(person)}</div>
      ))}
    </div>
  );
}
