/*
 * Fills the store of workflows from a full list and from change events, both passing through
 * `accept`, so their order of arrival doesn't matter. The list is read at the start, when the
 * account becomes active and when the user changes. Leaving the active state empties the store and
 * shuts out late events.
 */
import type { MembershipWorkflow } from '../../../shared/membership-workflows';
import { ScopeGuard } from '../../foundation/kit';
import { logFailureAs } from '../../foundation/observability';
import { useMembershipOperationsStore, useUserStore } from '../../foundation/stores';

/** Keeps the viewer's membership workflows current. Returns a function to stop. */
export function syncMembershipOperations(): () => void {
  const { membershipWorkflows, account } = window.zulvo;
  let active = true;
  const lists = new ScopeGuard();
  const clear = () => useMembershipOperationsStore.setState({ operations: [] });

  function accept(record: MembershipWorkflow): void {
    // Compares as strings, because the record's viewer id is one and the stored user id may not
    // be.
    if (!active || record.viewerId !== String(useUserStore.getState().user_id)) return;
    const { operations } = useMembershipOperationsStore.getState();
    const held = operations.find(({ id }) => id === record.id);
    // An equal revision is ignored too, so a record that comes both by event and by list is stored
    // once.
    if (held && held.revision >= record.revision) return;
    const others = operations.filter((other) => other !== held);
    const listed = record.dismissedAt ? others : [record, ...others];
    // `listed` is a new array in either case, so sorting it in place doesn't alter the state that
    // subscribers hold.
    useMembershipOperationsStore.setState({ operations: listed.sort((a, b) => b.startedAt - a.startedAt) });
  }

  function reload(): void {
    const isLatest = lists.beginLatest();
    membershipWorkflows
      .list()
      .then(
        (records) => isLatest() && records.forEach(accept),
        logFailureAs('Operation reports unavailable'),
      );
  }

  const subscriptions = [
    membershipWorkflows.onChanged(accept),
    account.onStateChanged(({ state }) => {
      // Comes first, so that a list requested before the change of state is no longer applied when
      // it arrives.
      lists.leave();
      active = state === 'active';
      if (active) reload();
      else clear();
    }),
    useUserStore.subscribe((user, before) => {
      if (user.user_id === before.user_id) return;
      // Empties the store before reading, so the previous user's workflows aren't shown while the
      // new list is under way.
      clear();
      reload();
    }),
  ];
  reload();

  return () => {
    lists.leave();
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}
