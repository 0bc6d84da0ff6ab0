/*
 * Holds at most one subscription to the main process's snapshots and copies the accepted ones into
 * the stores. A change of selection or user, or the account becoming active, replaces the
 * subscription. Its first snapshot comes as the answer to `watch`, later ones through `onChanged`,
 * and both pass the same checks in `apply`. `publish` then writes the stores and may itself select
 * another workspace, which starts the next subscription.
 */
import { sameJson } from '../../../shared/equality';
import { undoAll } from '../../../shared/undo';
import type { WorkspacePresentationSnapshot as Snapshot } from '../../../shared/workspace-records';
import { logFailure } from '../../foundation/observability';
import {
  useOrganizationsStore,
  useSelectedWorkspaceStore,
  useUserStore,
  useWorkspaceSnapshotStore,
} from '../../foundation/stores';
import { settleDeparture } from '../../workspace-kit/client';
import { storeSelectedWorkspace } from './selectedWorkspace';

interface Subscription {
  subscriptionId: string;
  organizationId: string | null;
  /** The revision of the last accepted snapshot. */
  revision: number;
}

/**
 * Updates the workspace stores from the main process's snapshots. `onLost` is called with the name of the selected
 * workspace when another one takes its place because the user no longer has it, though they have not given it up
 * themselves. Returns a function to stop.
 */
export function watchWorkspacePresentation(onLost: (name: string) => void): () => void {
  const { account, workspace } = window.zulvo;
  let current: Subscription | null = null;
  let accountGeneration = -1;

  function unwatch(): void {
    // Refused after a sign-out, which has already ended the subscription.
    if (current) workspace.unwatch(current.subscriptionId).catch(() => {});
    current = null;
  }

  function rewatch(): void {
    unwatch();
    if (!useUserStore.getState().user_id) return;
    // A fresh id per subscription lets `apply` drop late answers to the one before.
    const subscriptionId = crypto.randomUUID();
    const organizationId = useSelectedWorkspaceStore.getState().organization?.id ?? null;
    current = { subscriptionId, organizationId, revision: -1 };
    workspace.watch({ organizationId, subscriptionId }).then(
      (snapshot) => apply({ subscriptionId, snapshot }),
      (error: unknown) => {
        if (current?.subscriptionId === subscriptionId)
          logFailure('Workspace presentation unavailable:', error);
      },
    );
  }

  function apply({ subscriptionId, snapshot }: { subscriptionId: string; snapshot: Snapshot }): void {
    if (current?.subscriptionId !== subscriptionId || snapshot.organizationId !== current.organizationId)
      return;
    if (snapshot.viewerId !== useUserStore.getState().user_id) return;
    // The generation decides, and the revision only if generations are equal. With generation 2
    // and revision 9 held, (3, 1) is accepted, while (2, 9) and (1, 20) are dropped.
    if ((snapshot.accountGeneration - accountGeneration || snapshot.revision - current.revision) <= 0) return;
    accountGeneration = snapshot.accountGeneration;
    // Must precede `publish`, which can change the selection and so replace `current` with a new
    // subscription.
    current.revision = snapshot.revision;
    // Read before `publish` overwrites both stores: the loop below compares the old list with the
    // new one.
    const { organization } = useSelectedWorkspaceStore.getState();
    const { organizations: listed } = useOrganizationsStore.getState();
    publish(snapshot);
    for (const { id, name } of listed) {
      if (snapshot.organizations.some((other) => other.id === id)) continue;
      // Called for every vanished workspace, selected or not, so it must not move behind the `id`
      // test, which would skip it for the others.
      const isOwnWish = settleDeparture(id);
      if (id === organization?.id && !isOwnWish) onLost(name);
    }
  }

  const undo = [
    workspace.onChanged(apply),
    useSelectedWorkspaceStore.subscribe((state, previous) => {
      if (state.organization?.id !== previous.organization?.id) rewatch();
    }),
    useUserStore.subscribe((state, previous) => {
      if (state.user_id === previous.user_id) return;
      // Otherwise a new user's snapshots would be dropped if their generation were lower than the
      // previous user's.
      accountGeneration = -1;
      rewatch();
    }),
    account.onStateChanged(({ state }) => {
      if (state === 'active') return rewatch();
      unwatch();
      useWorkspaceSnapshotStore.setState({ snapshot: null });
    }),
    unwatch,
  ];
  // Comes after the listeners are in place, so no change is missed between the first request and
  // listening.
  rewatch();
  return undoAll(undo);
}

function publish(received: Snapshot): void {
  const snapshot = keepUnchangedFields(useWorkspaceSnapshotStore.getState().snapshot, received);
  const { organizations, invitations, subgroups, groupChats, organization, myRole, recoveryState } = snapshot;
  useWorkspaceSnapshotStore.setState({ snapshot });
  useOrganizationsStore.setState((held) =>
    keepUnchangedFields(held, { organizations, workspaceInvitations: invitations, subgroups, groupChats }),
  );

  const selection = useSelectedWorkspaceStore.getState();
  if (organization) {
    useSelectedWorkspaceStore.setState({
      organization: keepIfJsonEqual(selection.organization, organization),
      myRole,
      roleChecking: !snapshot.resolved,
      recoveryState,
    });
  } else {
    useSelectedWorkspaceStore.setState({ recoveryState });
    const first = organizations[0] ?? null;
    // With C selected and only A and B left, A is selected. An unchanged id is not set again.
    if (selection.organization?.id !== first?.id) selection.setOrganization(first);
  }
  storeSelectedWorkspace();
}

/** Keeps the identity of unchanged values, so that their readers do not re-render. */
function keepIfJsonEqual<Value>(old: unknown, fresh: Value): Value {
  return sameJson(old, fresh) ? (old as Value) : fresh;
}

function keepUnchangedFields<Fields extends object>(
  old: Record<keyof Fields, unknown> | null,
  fresh: Fields,
): Fields {
  if (!old) return fresh;
  const fields = Object.keys(fresh) as Array<keyof Fields>;
  // The object itself is always new; only its field values keep their identity, so readers should
  // select single fields.
  return Object.fromEntries(
    fields.map((field) => [field, keepIfJsonEqual(old[field], fresh[field])]),
  ) as Fields;
}
