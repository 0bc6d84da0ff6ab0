/*
 * Renders components under a signed-in controller and an active account, supplying both contexts
 * directly so that neither provider component has to be mounted.
 */
import { type ReactNode, useState } from 'react';
import { AccountLifecycleContext } from './AccountSessionProvider';
import { AuthControllerContext } from './AuthProvider';
import { type AuthController, createAuthController } from './authController';
import type { AuthActions } from './authState';

const ACTIVE = { lifecycle: { state: 'active' }, active: true } as const;

/** For component tests: a fully signed-in user with an active account, without the start-up checks. */
export function SignedIn({ actions, children }: { actions?: Partial<AuthActions>; children: ReactNode }) {
  // The state initializer runs once per mount, so re-renders keep the same controller and store;
  // `actions` passed on a later render have no effect.
  const [controller] = useState((): AuthController => {
    const real = createAuthController();
    real.store.setState({
      isAuthenticated: true,
      isVerified: true,
      isTelegramAuthenticated: true,
      isLoading: false,
      isStarting: false,
    });
    // Overrides are spread last, so an action that is not passed stays the real one.
    return { ...real, actions: { ...real.actions, ...actions } };
  });
  return (
    <AuthControllerContext value={controller}>
      <AccountLifecycleContext value={ACTIVE}>{children}</AccountLifecycleContext>
    </AuthControllerContext>
  );
}
