import { lazy, type ReactNode, Suspense } from 'react';
import { TelegramFileContext } from '../../foundation/avatars';
import {
  AccountSessionProvider,
  ActiveLifecycleGate,
  type AuthController,
  AuthProvider,
  useAccountLifecycle,
} from '../../foundation/session';
import { ToastProvider, TooltipHost } from '../../foundation/ui';
import { useTelegramFile } from '../../telegram/data';
import { UnopenedLinkNotice } from '../../telegram/media';
import { ActiveAppServices } from './ActiveAppServices';
import { AppRoutes } from './AppRoutes';
import {
  useAccentColors,
  useActiveWorkspaceSync,
  useConnectivityReporter,
  useOwnUser,
  useStartupState,
  useTelegramClock,
  useUserPresenceReporter,
} from './startupHooks';

// Loaded lazily: its module includes every dialog about chats, which the first screen should not wait for.
const PremiumFeatureDialog = lazy(async () => ({
  default: (await import('../../telegram/dialogs')).PremiumFeatureDialog,
}));

/** The providers for all screens. The lifecycle provider reads the sign-in state of the auth provider. */
export function AppRoot({ auth }: { auth: AuthController }) {
  return (
    <AuthProvider controller={auth}>
      <AccountSessionProvider>
        <TelegramFileContext value={useTelegramFile}>
          <AccountToasts>
            <AppContent />
          </AccountToasts>
          <TooltipHost />
        </TelegramFileContext>
      </AccountSessionProvider>
    </AuthProvider>
  );
}

/** Toasts name people, chats and workspaces, so a locked account shows none. */
function AccountToasts({ children }: { children: ReactNode }) {
  return <ToastProvider hidden={!useAccountLifecycle().active}>{children}</ToastProvider>;
}

function AppContent() {
  useConnectivityReporter();
  useStartupState();
  useOwnUser();
  useTelegramClock();
  useActiveWorkspaceSync();
  useUserPresenceReporter();
  useAccentColors();
  return (
    <>
      <ActiveLifecycleGate>
        <ActiveAppServices />
      </ActiveLifecycleGate>
      <Suspense>
        <PremiumFeatureDialog />
      </Suspense>
      <AppRoutes />
      <UnopenedLinkNotice />
    </>
  );
}
