import { subscribeDbChanged } from '../../foundation/clients';

/** Calls back when one of the tables changes, in this workspace or account-wide. Returns the unsubscriber. */
export function onTablesChanged(
  organizationId: string,
  watched: readonly string[],
  listener: () => void,
): () => void {
  return subscribeDbChanged(({ orgId, tables }) => {
    if ((!orgId || orgId === organizationId) && tables.some((table) => watched.includes(table))) listener();
  });
}
