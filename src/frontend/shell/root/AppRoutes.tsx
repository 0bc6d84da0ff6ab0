/*
 * Draws the window and decides what fills the space under the title bar. While the session is
 * starting, a loader takes the place of the routes, and CleanupGate around both can replace
 * either. Once the table is shown, the guest and protected guards act as layout routes: each
 * renders its children through an outlet or redirects. Unknown paths end at the Telegram sign-in.
 */
import { type ReactNode, useEffect } from 'react';
import { Navigate, Route, Routes } from 'react-router';
import { paths } from '../../foundation/routes';
import { useAuth } from '../../foundation/session';
import { FullPageLoader } from '../../foundation/ui';
import { TitleBar } from '../frame';
import { SignInFlow } from '../sign-in';
import styles from './AppRoutes.module.css';
import { CleanupGate, GuestRoute, ProtectedRoute } from './guards';
import { MainLayout } from './MainLayout';
import { AppsScreen, MainChatView, MarketplaceScreen, SettingsScreen } from './screens';

/**
 * The redirects replace the history entry, so that going back does not land on the old address and
 * redirect again.
 */
const toSignIn = <Navigate to={paths.telegramSignIn} replace />;
const toChats = <Navigate to={paths.chats} replace />;

/** The whole window: the title bar and the routes with their guards. */
export function AppRoutes() {
  const { isStarting, isAuthenticated } = useAuth();
  // Loads the chats' code while the session is being confirmed.
  useEffect(() => {
    if (isAuthenticated) MainChatView.preload();
  }, [isAuthenticated]);

  return (
    <AppBackground>
      <div className={styles.window}>
        <TitleBar />
        <div id="main-container" className={`flex ${styles.main}`}>
          {/* Later checks belong to a sign-in, whose page must stay mounted through them. */}
          <CleanupGate>{isStarting ? <FullPageLoader /> : <RouteTable />}</CleanupGate>
        </div>
      </div>
    </AppBackground>
  );
}

/**
 * The Telegram sign-in stands outside both guards. Under GuestRoute, a verified user without a
 * Telegram session would be sent to the chats, back from there by ProtectedRoute, and so on
 * without end. Routes with a null element are still needed: they let the guard and MainLayout
 * match, which then picks its view from the path.
 */
function RouteTable() {
  return (
    <Routes>
      <Route element={<GuestRoute />}>
        <Route path={paths.signIn} element={toSignIn} />
        <Route path={paths.signUp} element={toSignIn} />
      </Route>
      <Route path={paths.telegramSignIn} element={<SignInFlow />} />
      <Route element={<ProtectedRoute />}>
        <Route element={<MainLayout />}>
          {/* The layout itself keeps the chats and the workspace mounted. */}
          <Route index element={null} />
          <Route path="/bulk-messaging" element={toChats} />
          <Route path="/mail-merge" element={toChats} />
          <Route path={paths.workspace} element={null} />
          <Route path="/organization-chat-view" element={toChats} />
          <Route path={paths.apps} element={<AppsScreen />} />
          <Route path={paths.marketplace} element={<MarketplaceScreen />} />
          <Route path={paths.settings} element={<SettingsScreen />} />
        </Route>
      </Route>
      <Route path="*" element={toSignIn} />
    </Routes>
  );
}

function AppBackground({ children }: { children: ReactNode }) {
  return (
    <div className={`app-bg ${styles.background}`}>
      <div className={`app-bg-content ${styles.content}`}>{children}</div>
    </div>
  );
}
