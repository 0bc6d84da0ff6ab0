/*
 * Gathers the route, the session and several stores into the items that NavigationRibbon draws.
 * The top items work with computed slots, an active index and an indicator offset, while the
 * settings item carries its own active flag. Signing out passes through a confirmation whose text
 * depends on unfinished operations and the connection.
 */
import { useState } from 'react';
import { useLocation } from 'react-router';
import { LogOut, Message, Settings } from '../../foundation/icons';
import { usePageOnline } from '../../foundation/kit';
import { always, navigate, paths } from '../../foundation/routes';
import { useAuth } from '../../foundation/session';
import {
  useBulkMembershipJobsStore,
  useMembershipOperationsStore,
  useSelectedWorkspaceStore,
} from '../../foundation/stores';
import { ConfirmDialog } from '../../foundation/ui';
import { useRecoveryEmailSettingsBadge } from '../../settings/recovery-badge';
import { useFolderUnreadCounts } from '../../telegram/data';
import { OrganizationAvatar } from '../../workspace-kit/avatar';
import { NavigationRibbon } from './NavigationRibbon';
import { buildTopSlots, findActiveIndex, indicatorOffsetOf, type NavigationItem } from './navigationSlots';
import { isAnythingUnfinished } from './operationSummary';

/**
 * These texts are joined with spaces into one message, so each must be a complete sentence.
 */
const SIGN_OUT = 'You will be signed out of Zulvo on this device.';
const UNFINISHED = 'Operations that are still running in your chats will not be finished.';
const OFFLINE =
  'You are offline: your sessions will stay open on the servers of Telegram and Zulvo unless you connect first.';

/**
 * Spread into an item, it sets the path and the click from one value, so the two cannot differ.
 */
const leadingTo = (path: string) => ({ path, onClick: () => navigate(path, always) });

/** Links to the workspace, the chats and the settings, and the sign-out button. */
export function NavigationRail() {
  const { pathname } = useLocation();
  const { signOut } = useAuth();
  const workspace = useSelectedWorkspaceStore((state) => state.organization);
  const unread = useFolderUnreadCounts().categories.all;
  const needsRecoveryEmail = useRecoveryEmailSettingsBadge();
  const workflows = useMembershipOperationsStore((state) => state.operations);
  const jobs = useBulkMembershipJobsStore((state) => state.jobs);
  const isOnline = usePageOnline();
  const [isConfirming, setIsConfirming] = useState(false);

  // The order matters: the active index and the slots refer to positions in this array.
  const topItems: NavigationItem[] = [
    {
      key: 'org',
      title: workspace ? `Organization dashboard (${workspace.name})` : 'Workspaces',
      label: 'Z',
      avatarNode: workspace && <OrganizationAvatar organization={workspace} size={48} />,
      ...leadingTo(paths.workspace),
    },
    { key: 'all-chats', title: 'All Chats', icon: <Message />, badge: unread, ...leadingTo(paths.chats) },
  ];
  // Settings is matched by the start of the path, so its sub-pages keep it active. Sign Out has no
  // path because it opens the dialog instead of a page.
  const bottomItems: NavigationItem[] = [
    {
      key: 'settings',
      title: 'Settings',
      icon: <Settings />,
      warningBadge: needsRecoveryEmail,
      isActive: pathname.startsWith(paths.settings),
      ...leadingTo(paths.settings),
    },
    { key: 'logout', title: 'Sign Out', icon: <LogOut />, onClick: () => setIsConfirming(true) },
  ];
  // The number of slots follows the items, so an added top item needs no change here.
  const topSlots = buildTopSlots(topItems.length);
  const activeIndex = findActiveIndex(topItems, pathname);

  // Built on each render, so an open dialog follows the connection and the operations. Offline
  // with nothing running, it holds the first and the third sentence.
  const question = [
    SIGN_OUT,
    ...(isAnythingUnfinished({ workflows, jobs }) ? [UNFINISHED] : []),
    ...(isOnline ? [] : [OFFLINE]),
  ].join(' ');

  // Closes the dialog at once instead of waiting for the sign-out to settle. The user is taken to
  // the sign-in page only if it succeeds, and otherwise stays on the current page.
  function confirmSignOut(): void {
    setIsConfirming(false);
    // Replacing the history entry keeps Back from leading straight to the page just left. Both
    // handlers go to one call of then, so the empty one covers a failed sign-out but not an error
    // thrown by the navigation.
    signOut().then(
      () => navigate(paths.signIn, always, { replace: true }),
      () => {}, // a failed sign-out shows its own message over the whole window
    );
  }

  return (
    <>
      <NavigationRibbon
        topItems={topItems}
        topSlots={topSlots}
        bottomItems={bottomItems}
        activeIndex={activeIndex}
        indicatorOffset={indicatorOffsetOf(topSlots, activeIndex)}
      />
      <ConfirmDialog
        isOpen={isConfirming}
        title="Sign out"
        heading="Are you sure?"
        message={question}
        confirmLabel="Sign out"
        onConfirm={confirmSignOut}
        onClose={() => setIsConfirming(false)}
      />
    </>
  );
}
