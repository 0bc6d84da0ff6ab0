/*
 * Turns each contact or label change of a directory into events for two realtime streams and, for
 * contacts, into an entry of the activity feed. The viewer stream gets events built for one
 * person's view, while the workspace stream gets the same events for each subscriber. The
 * directory stores and logs a change before it calls the listener, so lookups made here already
 * see the new state.
 */
import type { Realtime } from '../realtime';
import type { ContactDirectories } from './directories';
import type { Directory } from './directory';
import { type ContactChange, concerns, holderOf, isSharedWithWorkspace, isVisibleTo } from './records';
import { DirectoryView, eventOf, sharedCoreOf } from './view';

const workspaceStream = 'onContactWorkspaceProjectionChanged';
const viewerStream = 'onMyContactProjectionChanged';

/** Sends each change of a directory to subscribers and the activity feed; returns a function that stops it. */
export function publishContactChanges(directories: ContactDirectories, realtime: Realtime): () => void {
  function send(directory: Directory, stream: string, eventsFor: (userId: string) => object[]): void {
    const organizationId = directory.workspace.id;
    for (const { viewer, args, send } of realtime.subscribers(stream)) {
      // Membership is checked at each send, so a subscription that outlives its member's place in
      // the workspace delivers nothing.
      if (args.organizationId !== organizationId || !directory.isMember(viewer.telegramUserId)) continue;
      const events = eventsFor(viewer.telegramUserId);
      if (events.length > 0) send({ organizationId, viewerId: args.viewerId ?? null, events });
    }
  }

  return directories.listen({
    onContactChanged(directory, change) {
      send(directory, viewerStream, (userId) =>
        isPersonal(change, userId) ? new DirectoryView(directory, userId).events(change) : [],
      );
      send(directory, workspaceStream, () => workspaceEvents(directory, change));
      tellFeed(directory, change);
    },
    onLabelChanged(directory, option) {
      const { rev, deleted } = option;
      const event = { id: rev, rev, op: deleted ? 'REMOVE' : 'UPSERT', changeKind: 'attributes', option };
      send(directory, workspaceStream, () => [{ ...event, eventKind: 'ATTRIBUTE_OPTION_SET' }]);
    },
  });
}

function isPersonal({ isPrivate, actorId, before, after }: ContactChange, userId: string): boolean {
  if (isPrivate) return actorId === userId;
  // Looking at both states lets somebody who has just lost their place among the holders still
  // receive the change that removed them.
  return [before, after].some((contact) => contact && holderOf(contact, userId));
}

/** The events for every member: without anybody's rights, and only for contacts that are shared with all. */
function workspaceEvents(directory: Directory, change: ContactChange): object[] {
  const [wasShared, isShared] = [isSharedWithWorkspace(change.before), isSharedWithWorkspace(change.after)];
  if (change.isPrivate || (!wasShared && !isShared)) return [];
  // Must come before the access event: a deleted contact no longer counts as shared, so its
  // deletion would otherwise be sent as `WORKSPACE_ACCESS_SET` with `granted` false.
  if (change.after.isDeleted) return [{ ...eventOf(change, 'CONTACT_DELETE'), op: 'REMOVE' }];
  const sharedCore = isShared ? sharedCoreOf(directory, change.after) : null;
  if (wasShared && isShared) return [{ ...eventOf(change, 'SHARED_CORE_UPSERT'), sharedCore }];
  // Exactly one of the two states is shared here. Going from private to workspace sends `granted`
  // true with the core; the reverse sends false and a null core.
  return [{ ...eventOf(change, 'WORKSPACE_ACCESS_SET'), granted: isShared, sharedCore }];
}

function tellFeed({ workspace: { feed }, contacts }: Directory, change: ContactChange): void {
  const { action, actorId, after } = change;
  if (actorId === null || change.isPrivate) return;
  feed.push({
    position: feed.length + 1,
    tsMs: change.atMs,
    event: {
      category: 'contact',
      action,
      actorId,
      origin: 'user',
      targetId: after.id,
      targetName: after.name,
    },
    // Evaluated when the feed asks, against the contact as it is then, so people who have since
    // lost sight of it lose the entry too. The entry of a deletion is exempt, because a deleted
    // contact is visible to nobody.
    isFor: (userId) =>
      concerns(change, userId) && (after.isDeleted || isVisibleTo(contacts.get(after.id), userId)),
  });
}
