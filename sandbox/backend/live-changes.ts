import type { Realtime } from './realtime';
import type { OrgPatchEvent, WorkspaceRecord } from './records';
import type { WorkspaceChange } from './workspace';
import type { BackendWorld } from './world';

/** Large changes are split because the protocol limits the size of a message. */
const MAX_EVENTS_PER_BATCH = 100;

/** Sends every change of a workspace to the subscribers; returns a function that stops this. */
export function publishChanges(world: BackendWorld, realtime: Realtime): () => void {
  return world.onChange((change) => {
    const orgId = change.workspace.id;
    for (let start = 0; start < change.events.length; start += MAX_EVENTS_PER_BATCH) {
      const events = change.events.slice(start, start + MAX_EVENTS_PER_BATCH);
      realtime.emit('onOrgChange', { orgId, events });
    }
    for (const { viewer, args, end } of realtime.subscribers('onOrgChange')) {
      // Somebody who has left is notified of that, but of nothing after it.
      if (args.orgId === orgId && !belongs(viewer.telegramUserId, change)) end();
    }
    for (const { viewer, send } of realtime.subscribers('onMyOrgsChange')) {
      const { telegramUserId } = viewer;
      const events = change.events.filter((event) => concerns(telegramUserId, event, change));
      if (events.length > 0) send({ telegramUserId, events });
    }
  });
}

function belongs(telegramUserId: string, { workspace }: WorkspaceChange): boolean {
  const invitation = workspace.memberOf(telegramUserId)?.invitationStatus;
  return invitation === 'accepted' && workspace.organization.status === 'active';
}

/** Whether an event changes what the person sees in the list of workspaces. */
function concerns(telegramUserId: string, event: OrgPatchEvent, change: WorkspaceChange): boolean {
  const record = event.payload;
  if (record.__typename === 'Membership') return record.telegramUserId === telegramUserId;
  if (record.__typename !== 'Organization' || !change.workspace.memberOf(telegramUserId)) return false;
  const before = change.previous.get(event.cursor);
  return !before || describe(before) !== describe(record);
}

/** The workspace's record without its counters. */
function describe(record: WorkspaceRecord): string {
  return JSON.stringify({ ...record, rev: 0, usersCount: 0, chatsCount: 0, subgroupsCount: 0 });
}
