/*
 * Connects the import watcher to the pages that ask for it and to the events that can change its
 * answer. A page opens a watch over IPC and gets the first snapshot as the reply; later ones are
 * pushed on 'contacts:importChanged'. Database, sync and Telegram events only ask the watcher for
 * a read, whereas a retry makes it read at once. The caches `presences` and `people` live as long
 * as the registration and must be emptied whenever their basis changes or the account leaves.
 */
import { transaction } from '../../../services/sqlite';
import { codedError } from '../../../shared/coded-error';
import { isFilledText } from '../../../shared/records';
import { undoAll } from '../../../shared/undo';
import { WorkspacePresentationService } from '../../../sync';
import { type ContactChannelServices, whenAccountLeaves } from '../channel-services';
import { DirectoryChanges } from '../people/directory';
import { readContactImportState } from './import-state';
import { ContactImportWatcher } from './import-watcher';
import { touchesAny, WindowWatches } from './window-watches';

const contactTables: ReadonlySet<string> = new Set([
  'workspace_contacts',
  'workspace_contact_lifecycle',
  'workspace_contact_access_paths',
  'workspace_contact_viewer_overlays',
  'contact_projection_state',
]);
/**
 * A change of memberships or organizations calls for a new read too, but leaves `presences` as
 * they are.
 */
const watchedTables: ReadonlySet<string> = new Set([...contactTables, 'memberships', 'organizations']);

/** Serves the three channels of the import's availability; returns a function that unregisters them. */
export function registerContactImportWatch(services: ContactChannelServices): () => void {
  const { registry, broadcasts, clock, getDb, runtime, supervisor } = services;
  const { accountLifecycle } = services.account;
  const presentation = new WorkspacePresentationService(getDb, () =>
    accountLifecycle.getActiveTelegramUserId(),
  );
  const presences = new Map<string, string>();
  // Whatever throws in this callback is caught by the watcher, which then falls back on the last
  // state it knew.
  const watcher = new ContactImportWatcher((organizationId) => {
    accountLifecycle.assertActive();
    const readiness = runtime.ensurePeopleProjection();
    const db = getDb();
    // One transaction covers all the reads, so access, candidates and projection state describe
    // the same moment of the database.
    return transaction(db, () =>
      readContactImportState(db, organizationId, presentation.read(organizationId), readiness, presences),
    );
  }, clock);
  const people = new DirectoryChanges(getDb);
  const watches = new WindowWatches((key) => watcher.unwatch(key));
  const reset = () => {
    // The watcher goes first: its last snapshot needs the watches it still holds, and an unwatch
    // that comes later finds nothing left to end.
    watcher.reset();
    people.forget();
    presences.clear();
    presentation.reset();
    watches.clear();
  };

  return undoAll([
    reset,
    whenAccountLeaves(accountLifecycle, reset),
    broadcasts.onDbChanged((event) => {
      if (touchesAny(event, contactTables)) presences.clear();
      if (touchesAny(event, watchedTables)) watcher.changed();
    }),
    broadcasts.onSyncState(() => watcher.changed()),
    broadcasts.onTdChanged(({ peopleChanged, usersChanged, chatsChanged }) => {
      // Without a watch there is nothing to update, so what `people` remembers is dropped instead
      // of being kept up to date.
      if (!watcher.isWatched) return people.forget();
      if (peopleChanged) people.forget();
      const viewerId = accountLifecycle.getActiveTelegramUserId();
      if (people.touches(viewerId, [...usersChanged, ...chatsChanged])) watcher.changed();
    }),
    registry.registerIpcHandler('contacts:watchImport', ({ sender }, request) => {
      if (!isFilledText(request?.subscriptionId) || !isFilledText(request.organizationId)) {
        throw codedError('INVALID_IMPORT_WATCH');
      }
      // The key contains the page's id, so two windows may use the same subscription id.
      const { key, send } = watches.open(sender, request.subscriptionId, 'contacts:importChanged');
      return watcher.watch(key, request.organizationId, send);
    }),
    registry.registerIpcHandler('contacts:unwatchImport', ({ sender }, subscriptionId) =>
      watches.close(sender, subscriptionId),
    ),
    registry.registerIpcHandler('contacts:retryImport', async (_event, request) => {
      if (!isFilledText(request?.organizationId)) throw codedError('INVALID_IMPORT_SCOPE');
      runtime.ensurePeopleProjection(true);
      // Shows the state before the reconciliation, which may take a while; the read in `finally`
      // shows the outcome even when it fails, and the error still reaches the page.
      watcher.refresh();
      try {
        await supervisor.reconcileOrganizationIfActive(request.organizationId);
      } finally {
        watcher.refresh();
      }
    }),
  ]);
}
