import { setActiveSyncOrganization } from '../../foundation/clients';
import { useAsyncAction } from '../../foundation/kit';
import { useWorkspaceSnapshot } from '../../foundation/stores';
import { Button, EmptyState } from '../../foundation/ui';

/** Shown in place of a number that is not known yet. */
export const UNKNOWN_FIGURE = '–';

/** Whether the workspace's members, chats and subgroups have loaded, and what to show when that fails. */
export function useWorkspaceLoading(orgId: string) {
  const snapshot = useWorkspaceSnapshot(orgId);
  const retry = useAsyncAction(() => setActiveSyncOrganization(orgId), { scope: orgId, failed: null });
  return {
    isKnown: snapshot?.membershipProjectionReady !== false,
    failure: snapshot?.membershipProjectionFailed && (
      <EmptyState
        tone="error"
        title="Could not load this workspace"
        description="Its members, chats and subgroups are not known yet. Trying again automatically…"
      >
        <Button variant="secondary" busy={retry.busy} onClick={() => retry.run()}>
          Retry now
        </Button>
      </EmptyState>
    ),
  };
}
