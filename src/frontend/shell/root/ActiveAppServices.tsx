/*
 * Gathers what must run beside the screens of an active account. Most of the parts draw nothing:
 * they subscribe in an effect on mounting and unsubscribe when unmounted, so this component's
 * lifetime is theirs. The operation reports load as a separate module when first rendered.
 */
import { useContext, useEffect, useLayoutEffect } from 'react';
import { clearAnnouncements } from '../../foundation/kit';
import {
  refreshAllMembershipPresence,
  refreshMembershipPresence,
  subscribeGridDbChanges,
} from '../../foundation/stores';
import { lazyScreen, ToastContext } from '../../foundation/ui';
import { NotificationClickRouter } from './NotificationClickRouter';
import { ServiceNotifications } from './ServiceNotifications';
import { useRestoreSelectedWorkspace } from './selectedWorkspace';
import { watchWorkspacePresentation } from './workspacePresentation';

const OperationReportsHost = lazyScreen(async () => (await import('../reports')).OperationReportsHost, null);

/** Background services that run only while the account is active. */
export function ActiveAppServices() {
  useRestoreSelectedWorkspace();
  // Returns the function instead of calling it, so announcements are cleared on unmounting and not
  // at the start.
  useEffect(() => clearAnnouncements, []);
  return (
    <>
      <GridDbChangeBinding />
      <WorkspacePresentationWatcher />
      <NotificationClickRouter />
      <ServiceNotifications />
      <OperationReportsHost />
    </>
  );
}

/** Repeats membership lookups when memberships change. */
function GridDbChangeBinding() {
  // A layout effect, so the subscription exists before the passive effects of the same commit run.
  useLayoutEffect(
    () =>
      subscribeGridDbChanges(({ orgId, revision = 0 }) => {
        // A change that names no organization may concern any of them, so all lookups are
        // repeated. A missing revision counts as 0.
        if (orgId) refreshMembershipPresence(orgId, revision);
        else refreshAllMembershipPresence(revision);
      }),
    [],
  );
  return null;
}

/** Long, since the user may have been writing in that workspace. */
const LOST_WORKSPACE_NOTICE_MS = 30_000;

/**
 * Subscribes again if the toast context changes, so a notice goes to the current one. Without a
 * provider, `?.` drops the notice.
 */
function WorkspacePresentationWatcher() {
  const toasts = useContext(ToastContext);
  useEffect(
    () =>
      watchWorkspacePresentation((name) =>
        toasts?.show({
          variant: 'info',
          title: `“${name}” is no longer among your workspaces.`,
          duration: LOST_WORKSPACE_NOTICE_MS,
        }),
      ),
    [toasts],
  );
  return null;
}
