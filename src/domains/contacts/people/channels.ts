/*
 * Answers the requests for the people directory and for a workspace's import candidates, and
 * remembers which pages got a 'loading' answer to the second. The import handler hands such a
 * request to a map that it shares with a timer. While the map holds entries, the timer reads their
 * readiness again, and an entry leaves the map with one message to its page once the state is no
 * longer 'loading'. Unregistering empties the map and stops the timer, so no wait outlives the
 * handlers.
 */
import type { ShellContents } from '../../../platform/shell';
import { CoalescingTimer } from '../../../shared/concurrency';
import { errorName } from '../../../shared/error-text';
import { logEvent } from '../../../shared/log-record';
import type { PeopleReadiness } from '../../../shared/people-directory';
import { undoAll } from '../../../shared/undo';
import { type ContactChannelServices, whenAccountLeaves } from '../channel-services';
import { queryPeopleDirectory } from './directory';
import { queryImportCandidates } from './import-candidates';

const POLL_MS = 1_000;

/** A page that got only some of a workspace's candidates because the rest were still loading. */
interface Waiting {
  page: ShellContents;
  viewerId: string;
  organizationId: string;
}

/** Serves the people directory, and tells a page when candidates that were loading can be requested. */
export function registerImportReadinessPoller(services: ContactChannelServices): () => void {
  const { clock, getDb, runtime } = services;
  const { accountLifecycle } = services.account;
  // The key joins page and workspace: asking again replaces the page's entry and still brings one
  // message, while two workspaces on one page wait separately.
  const waiting = new Map<string, Waiting>();

  function readinessOf({ viewerId, organizationId }: Waiting): PeopleReadiness {
    try {
      // Only the readiness of the answer is used, so one row is enough.
      const query = { organizationId, limit: 1 };
      return queryImportCandidates(getDb(), viewerId, query, runtime.ensurePeopleProjection()).readiness;
    } catch (error) {
      logEvent('warn', 'contacts.import_readiness_unreadable', { errorName: errorName(error) });
      return 'partial'; // ends the wait; the page's next request will report the failure
    }
  }

  const poll = new CoalescingTimer(clock, POLL_MS, () => {
    for (const [key, request] of waiting) {
      const { page, viewerId, organizationId } = request;
      // Null stands for a page that is gone: its entry is dropped below without a message.
      const readiness = page.isDestroyed() ? null : readinessOf(request);
      if (readiness === 'loading') continue;
      // A Map may lose the current entry during iteration; the remaining ones are still visited.
      waiting.delete(key);
      if (readiness) page.send('contacts:importReadinessChanged', { viewerId, organizationId, readiness });
    }
    // Without waiting pages the timer stays off until the next 'loading' answer schedules it.
    if (waiting.size > 0) poll.schedule();
  });
  const reset = () => {
    poll.cancel();
    waiting.clear();
  };

  return undoAll([
    reset,
    whenAccountLeaves(accountLifecycle, reset),
    registerPeopleQueries(services, (request) => {
      waiting.set(`${request.page.id}:${request.organizationId}`, request);
      poll.schedule();
    }),
  ]);
}

function registerPeopleQueries(
  services: ContactChannelServices,
  onLoading: (request: Waiting) => void,
): () => void {
  const { registry, getDb, runtime, files } = services;
  const { accountLifecycle } = services.account;
  return undoAll([
    registry.registerIpcHandler('td:listPeople', (_event, query) => {
      const viewerId = accountLifecycle.getActiveTelegramUserId();
      const readiness = runtime.ensurePeopleProjection(query?.retry === true);
      const answer = queryPeopleDirectory(getDb(), viewerId, query ?? {}, readiness);
      files.allowEmbeddedLocalFiles(answer);
      return answer;
    }),
    registry.registerIpcHandler('contacts:importCandidates', ({ sender }, query) => {
      const viewerId = accountLifecycle.getActiveTelegramUserId();
      const readiness = runtime.ensurePeopleProjection(query?.retry === true);
      const answer = queryImportCandidates(getDb(), viewerId, query, readiness);
      files.allowEmbeddedLocalFiles(answer);
      // The query above throws when the organization is missing, so a wait is only registered with
      // an id.
      if (answer.readiness === 'loading')
        onLoading({ page: sender, viewerId, organizationId: query.organizationId });
      return answer;
    }),
  ]);
}
