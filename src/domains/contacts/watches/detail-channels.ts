/*
 * Connects the windows that show a contact's details to one shared watcher. A window opens a watch
 * under a key made from its sender and subscription id, and the watcher answers through that
 * watch's `send`. Database and sync broadcasts tell the watcher which workspace to look at again,
 * and it then reads members, notes and freshness from the local database. All watches end together
 * when the account leaves or the channels are unregistered.
 */
import { type Db, prepared, transaction } from '../../../services/sqlite';
import type { ContactDetailMember } from '../../../shared/contact-requests';
import { isFilledText } from '../../../shared/records';
import { isSyncStateReadable } from '../../../shared/roles';
import { undoAll } from '../../../shared/undo';
import { readOrgSyncState } from '../../../sync';
import { type ContactChannelServices, whenAccountLeaves } from '../channel-services';
import type { ContactsService } from '../service/contacts-service';
import { missingNotes } from '../service/notes';
import {
  type ContactDetailPresentation,
  type ContactDetailScope,
  ContactDetailWatcher,
} from './detail-watcher';
import { touchesAny, WindowWatches } from './window-watches';

/**
 * A change in a table that is not listed leaves open drawers as they are. The projection state
 * must be listed because a repair request announces that table alone.
 */
const watchedTables: ReadonlySet<string> = new Set([
  'memberships',
  'org_sync_state',
  'workspace_contacts',
  'workspace_contact_viewer_overlays',
  'workspace_contact_notes',
  'workspace_contact_note_state',
  'contact_projection_state',
]);

/** Serves the four channels of the contact drawer; returns a function that unregisters them. */
export function registerContactDetailWatch(
  services: ContactChannelServices,
  service: ContactsService,
): () => void {
  const { registry, broadcasts, clock, getDb, repositories } = services;
  const { accountLifecycle } = services.account;

  function read(scope: ContactDetailScope): ContactDetailPresentation {
    const { viewerId, organizationId, contactId } = scope;
    const contact = repositories.workspaceContactRepository.get(viewerId, organizationId, contactId);
    // A contact that is absent counts as settled, so its notes are reported as missing. Null is
    // kept for a contact still refreshing, whose notes are not known yet.
    const isSettled = contact?.capabilityFreshness !== 'refreshing';
    const canRefresh = contact?.capabilityFreshness === 'fresh' && contact.viewerCapabilities.canView;
    // For an absent contact the key is [null,null,null,false], since undefined becomes null in a
    // JSON array. A new notes or policy revision gives another key, as does a change of
    // `canRefresh`.
    return {
      ...readMembers(getDb(), organizationId),
      canRefresh,
      notes: canRefresh ? service.notesCached(viewerId, scope) : isSettled ? missingNotes : null,
      freshnessKey: JSON.stringify([
        contact?.sharedNotesRev,
        contact?.privateNotesRev,
        contact?.policyRevision,
        canRefresh,
      ]),
    };
  }

  const watcher = new ContactDetailWatcher({
    // One transaction, so that the contact, its notes and the members come from the same state of
    // the database.
    read: (scope) => transaction(getDb(), () => read(scope)),
    refresh: (scope, isAlive) => service.refreshNotes(scope.viewerId, scope, isAlive),
    clock,
  });
  const watches = new WindowWatches((key) => watcher.unwatch(key));
  const reset = () => {
    watcher.reset();
    service.invalidatePendingNotes();
    watches.clear();
  };

  // `reset` is listed beside the undo functions so that unregistering also ends the open watches.
  return undoAll([
    reset,
    whenAccountLeaves(accountLifecycle, reset),
    broadcasts.onDbChanged((event) => {
      if (touchesAny(event, watchedTables)) watcher.changed(event.orgId);
    }),
    broadcasts.onSyncState(({ orgId, status }) => {
      // Every status counts, not only SYNCED, because `membersReady` depends on it.
      watcher.changed(orgId);
      if (status === 'SYNCED') watcher.resume();
    }),
    registry.registerIpcHandler('contacts:watchDetail', ({ sender }, request) => {
      const viewerId = accountLifecycle.getActiveTelegramUserId();
      // Spreading turns an absent request into an empty object, which then fails the check below
      // with the intended error.
      const { subscriptionId, organizationId, contactId, notesVisible } = { ...request };
      if (
        ![subscriptionId, organizationId, contactId].every(isFilledText) ||
        typeof notesVisible !== 'boolean'
      ) {
        throw new Error('Invalid contact subscription');
      }
      const { key, send } = watches.open(sender, subscriptionId, 'contacts:detailChanged');
      return watcher.watch(key, { viewerId, organizationId, contactId }, notesVisible, send);
    }),
    registry.registerIpcHandler('contacts:unwatchDetail', ({ sender }, subscriptionId) =>
      watches.close(sender, subscriptionId),
    ),
    registry.registerIpcHandler('contacts:setDetailVisibility', ({ sender }, request) => {
      accountLifecycle.assertActive();
      // Anything but true hides the notes here, whereas opening a watch rejects a value that is
      // not a boolean.
      watcher.visibility(watches.keyOf(sender, request?.subscriptionId), request?.notesVisible === true);
    }),
    registry.registerIpcHandler('contacts:retryDetail', ({ sender }, subscriptionId) => {
      accountLifecycle.assertActive();
      watcher.retry(watches.keyOf(sender, subscriptionId));
    }),
  ]);
}

function readMembers(
  db: Db,
  organizationId: string,
): Pick<ContactDetailPresentation, 'members' | 'membersReady'> {
  // Members are returned even when they are not ready, so the caller has to look at
  // `membersReady`. A DEGRADED workspace is not ready even if its state counts as readable. The id
  // is bound twice because memberships of the organization itself carry it as `entityId` too.
  const state = readOrgSyncState(db, organizationId);
  return {
    members: prepared<ContactDetailMember>(
      db,
      `SELECT telegramUserId, status, invitationStatus FROM memberships
       WHERE organizationId = ? AND entityType = 'organization' AND entityId = ? ORDER BY telegramUserId`,
    ).all(organizationId, organizationId),
    membersReady: isSyncStateReadable(state) && state?.status !== 'DEGRADED',
  };
}
