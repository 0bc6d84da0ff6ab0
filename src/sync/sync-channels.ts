import type { ChannelRegistry } from '../core/ipc';
import type { SyncSupervisor } from './supervisor/supervisor';

/** The channels by which the page reports its connectivity and selects the open workspace. */
export function registerSyncIpc(
  registry: ChannelRegistry,
  supervisor: Pick<SyncSupervisor, 'setOnline' | 'setActiveOrg'>,
): void {
  // Only a plain "no" pauses the sync.
  const isOnline = (payload: { online?: unknown } | undefined) => payload?.online !== false;
  registry.registerIpcHandler(
    'sync:setConnectivity',
    (_event, payload) => {
      supervisor.setOnline(isOnline(payload));
      return { ok: true as const };
    },
    { summarizeArgs: (payload) => ({ online: isOnline(payload) }) },
  );
  registry.registerIpcHandler(
    'sync:setActiveOrg',
    async (_event, payload) => {
      await supervisor.setActiveOrg(payload?.orgId);
      return { ok: true as const };
    },
    { summarizeArgs: () => ({ org_selected: true }) },
  );
}
