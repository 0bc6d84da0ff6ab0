import { refusals } from './errors';
import type { LinkedViewer } from './operations/family';

export type PrivilegedScope = 'ACCOUNT_DELETE' | 'ORG_DELETE' | 'SUBGROUP_DELETE';

export interface PrivilegedSession {
  id: string;
  scope: PrivilegedScope;
  viewerId: string;
  organizationId: string | null;
  expiresAtMs: number;
}

/** Short-lived permissions for irreversible operations; opening one requires a recent password entry. */
export interface PrivilegedSessions {
  start(viewer: LinkedViewer, scope: PrivilegedScope, organizationId: string | null): PrivilegedSession;
  /** Consumes the session; fails unless it was opened by this viewer for exactly this operation. */
  use(id: string, viewer: LinkedViewer, scope: PrivilegedScope, organizationId: string | null): void;
}

/** How old the sign-in may be that opens a session. */
const FRESH_SIGN_IN_MS = 5 * 60 * 1000;
const SESSION_LIFETIME_MS = 5 * 60 * 1000;

export function createPrivilegedSessions(clock: () => number, newId: () => string): PrivilegedSessions {
  const sessions = new Map<string, PrivilegedSession>();
  return {
    start(viewer, scope, organizationId) {
      if (clock() - viewer.authenticatedAtMs > FRESH_SIGN_IN_MS) throw refusals.reauthenticate();
      const session: PrivilegedSession = {
        id: newId(),
        scope,
        viewerId: viewer.telegramUserId,
        organizationId,
        expiresAtMs: clock() + SESSION_LIFETIME_MS,
      };
      sessions.set(session.id, session);
      return session;
    },
    use(id, viewer, scope, organizationId) {
      const session = sessions.get(id);
      sessions.delete(id);
      if (!session || session.expiresAtMs <= clock()) throw refusals.reauthenticate();
      const isMeant =
        session.scope === scope &&
        session.viewerId === viewer.telegramUserId &&
        session.organizationId === organizationId;
      if (!isMeant) throw refusals.forbidden('this privileged session was opened for something else');
    },
  };
}
