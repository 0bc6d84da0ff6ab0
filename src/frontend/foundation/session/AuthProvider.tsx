import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { type AuthController, createAuthController } from './authController';
import type { AuthContextValue } from './authState';

export const AuthControllerContext = createContext<AuthController | null>(null);

/** Provides the sign-in state, and runs the start-up checks. */
export function AuthProvider({ children }: { children: ReactNode }) {
  const [controller] = useState(createAuthController);
  useEffect(() => controller.start(), [controller]);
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
