import type { MembershipEntityType } from '../../../shared/workspace-records';
import { createStore } from './createStore';

/** How long an unconfirmed role overrides the stored one. */
const OVERLAY_LIFETIME_MS = 30_000;

type RoleOverlay = ReadonlyMap<string, { role: string; ts: number }>;

interface RoleOverlayState {
  /** Roles that the user has set, shown before the backend confirms them, by `roleOverlayKey`. */
  overlay: RoleOverlay;
  setOverlay(key: string, role: string): void;
  clearOverlay(key: string): void;
  /** Drops the entries that match the confirmed roles, and those that have expired. */
  reconcile(confirmed: ReadonlyMap<string, string>): void;
}

export const useRoleOverlayStore = createStore<RoleOverlayState>('account', (set, get) => {
  const drop = (isDone: (key: string, entry: { role: string; ts: number }) => boolean) => {
    const { overlay } = get();
    const kept = [...overlay].filter(([key, entry]) => !isDone(key, entry));
    if (kept.length < overlay.size) set({ overlay: new Map(kept) });
  };
  return {
    overlay: new Map(),
    setOverlay: (key, role) => set({ overlay: new Map(get().overlay).set(key, { role, ts: Date.now() }) }),
    clearOverlay: (cleared) => drop((key) => key === cleared),
    reconcile(confirmed) {
      const now = Date.now();
      drop((key, { role, ts }) => confirmed.get(key) === role || now - ts > OVERLAY_LIFETIME_MS);
    },
  };
});

export function roleOverlayKey(
  entityType: MembershipEntityType,
  entityId: string,
  userId: string | number,
): string {
  return `${entityType}:${entityId}:${userId}`;
}

export function overlaidRole(overlay: RoleOverlay, key: string, fallback: string): string {
  return overlay.get(key)?.role ?? fallback;
}
