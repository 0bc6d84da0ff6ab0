/** Reading the people on offer without ever mixing pages of different revisions. */
import type {
  ImportCandidate,
  PeopleDirectoryCursor,
  PeopleDirectoryPage,
} from '../../../shared/people-directory';

const PAGE_SIZE = 50;
const MAX_PASSES = 3;

export const INCOMPLETE_DATA = 'Contact import data is incomplete. Please retry.';

export type CandidatePage = PeopleDirectoryPage<ImportCandidate>;

/** What the user is told when a reading cannot be finished. */
interface FailureTexts {
  notReady: string;
  repeatedCursor: string;
  keepsChanging: string;
}

export const LIST_FAILURES: FailureTexts = {
  notReady: INCOMPLETE_DATA,
  repeatedCursor: 'Contacts changed while refreshing. Please retry.',
  keepsChanging: 'Contacts changed while refreshing. Please retry.',
};

export const ADD_ALL_FAILURES: FailureTexts = {
  notReady: 'Contacts changed or are incomplete. Please retry Add All.',
  repeatedCursor: 'Contacts changed. Please retry Add All.',
  keepsChanging: 'Contacts changed or are incomplete. Please retry Add All.',
};

const ELIGIBILITY_FAILURES: FailureTexts = {
  notReady: 'Contact eligibility is still syncing. Please retry when synchronization completes.',
  repeatedCursor: 'Could not finish checking contact eligibility. Please retry.',
  keepsChanging: 'Contacts changed while checking eligibility. Please retry.',
};

export function fetchImportCandidates(
  organizationId: string,
  search: string,
  cursor: PeopleDirectoryCursor | null = null,
): Promise<CandidatePage> {
  return window.zulvo.contacts.importCandidates({
    organizationId,
    search,
    cursor,
    limit: PAGE_SIZE,
    retry: false,
  });
}

interface Reading {
  organizationId: string;
  search: string;
  failures: FailureTexts;
  isCurrent(): boolean;
  /** A first page that was read already. */
  firstPage?: CandidatePage;
  /** Sees the people read so far; true ends the reading early. */
  isEnough?(items: readonly ImportCandidate[]): boolean;
}

/** All pages of one revision, starting over when it changes. Returns null once the reading is no longer wanted. */
export async function readCandidates(
  reading: Reading,
): Promise<{ items: ImportCandidate[]; revision: string } | null> {
  const { organizationId, search, failures, isCurrent } = reading;
  for (let pass = 0; pass < MAX_PASSES; pass += 1) {
    let page = (pass === 0 && reading.firstPage) || (await fetchImportCandidates(organizationId, search));
    const { revision } = page;
    const items: ImportCandidate[] = [];
    const cursors = new Set<string>();
    while (isCurrent() && !page.restartRequired && page.revision === revision) {
      if (page.readiness !== 'ready') throw new Error(failures.notReady);
      items.push(...page.items);
      if (!page.nextCursor || reading.isEnough?.(items)) return { items, revision };
      const cursor = JSON.stringify(page.nextCursor);
      if (cursors.has(cursor)) throw new Error(failures.repeatedCursor);
      cursors.add(cursor);
      page = await fetchImportCandidates(organizationId, search, page.nextCursor);
    }
    if (!isCurrent()) return null;
  }
  throw new Error(failures.keepsChanging);
}

/** The current records of those of the people who are still on offer. */
export async function recheckContactEligibility(
  organizationId: string,
  userIds: ReadonlySet<string>,
  isCurrent: () => boolean,
): Promise<Map<string, ImportCandidate> | null> {
  const wanted = (items: readonly ImportCandidate[]) =>
    items.filter((item) => userIds.has(item.telegramUserId));
  const read = await readCandidates({
    organizationId,
    search: '',
    failures: ELIGIBILITY_FAILURES,
    isCurrent,
    isEnough: (items) => wanted(items).length === userIds.size,
  });
  return read && new Map(wanted(read.items).map((item) => [item.telegramUserId, item]));
}
