/** The signed-in user: the Zulvo account and its tokens, the sign-in state, and signing out. */
export {
  type AccountLifecycle,
  AccountSessionProvider,
  ActiveLifecycleGate,
  useAccountLifecycle,
} from './AccountSessionProvider';
export { AuthProvider, useAuth, useAuthController } from './AuthProvider';
export { establishAccountSession } from './accountSession';
export { type AuthController, createAuthController } from './authController';
export {
  type AccountCleanup,
  type AuthActions,
  type AuthState,
  initialAuthState,
  isFullySignedIn,
} from './authState';
export * from './identityProvider';
export { clearIdTokenCache, getIdToken, installTokenProvider, replaceIdToken } from './idToken';
export { type OpenSessions, useOpenSessionsStore } from './openSessions';
export * from './recoveryEmail';
export { resetRendererSession, runDeviceCleanup, SELECTED_WORKSPACE_KEY } from './sessionReset';
export { arePasswordsPaused, isServerUnreachable, passwordAttemptsMessage } from './signInErrors';
