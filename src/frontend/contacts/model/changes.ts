import { subscribeDbChanged } from '../../foundation/clients';

/** Listens for changes that name one of the tables, in this workspace or the whole account. Returns its undo. */
export function onTablesChanged(
  organizationId: string,
  watched: readonly string[],
  listener: () => void,
): () => void {
  return subscribeDbChanged(({ orgId, tables }) => {
    if ((!orgId || orgId === organizationId) && tables.some((table) => watched.includes(table))) listener();
  });
}
