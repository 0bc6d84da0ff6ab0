import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { useStore } from 'zustand';
import type { AuthController } from './authController';
import type { AuthContextValue } from './authState';

export const AuthControllerContext = createContext<AuthController | null>(null);

/** Provides the sign-in state. Its controller is started by the caller, which need not wait for the first drawing. */
export function AuthProvider({ controller, children }: { controller: AuthController; children: ReactNode }) {
  return <AuthControllerContext value={controller}>{children}</AuthControllerContext>;
}

/** The sign-in state for code outside React. */
export function useAuthController(): AuthController {
  const controller = useContext(AuthControllerContext);
  if (!controller) throw new Error('useAuth must be used within AuthProvider');
  return controller;
}

export function useAuth(): AuthContextValue {
  const { store, actions } = useAuthController();
  const state = useStore(store);
  return useMemo(() => ({ ...state, ...actions }), [state, actions]);
}
