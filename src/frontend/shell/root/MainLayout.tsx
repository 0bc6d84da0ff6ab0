import { Outlet, useLocation } from 'react-router';
import { paths } from '../../foundation/routes';
import { FullPageLoader, PAGE_CONTAINER_ID, PersistentView } from '../../foundation/ui';
import { useTelegramReadyStore } from '../../telegram/data';
import { NavigationRail } from '../frame';
import styles from './MainLayout.module.css';
import { MainChatView, OrganizationDashboard } from './screens';

/** The navigation rail and the page beside it. The chats and the workspace stay mounted on other routes. */
export function MainLayout() {
  const { pathname } = useLocation();
  const telegramReady = useTelegramReadyStore((state) => state.telegramReady);
  const showsChats = pathname === paths.chats;
  const showsWorkspace = pathname.startsWith(paths.workspace);
  return (
    <>
      <NavigationRail />
      <main id={PAGE_CONTAINER_ID} className={styles.page}>
        <PersistentView active={showsChats} className={styles.view}>
          {!telegramReady && <FullPageLoader />}
          {/* Drawn off screen while the account opens, so that the chats are there as soon as it has. */}
          <PersistentView
            active={telegramReady}
            mountOnFirstActive={false}
            mode="measured"
            className={styles.view}
          >
            <MainChatView />
          </PersistentView>
        </PersistentView>
        <PersistentView active={showsWorkspace} mode="measured" className={styles.view}>
          <OrganizationDashboard />
        </PersistentView>
        <div className={styles.view} hidden={showsChats || showsWorkspace}>
          <Outlet />
        </div>
      </main>
    </>
  );
}
