/** Reads the import candidates without mixing pages of different revisions. */
import type {
  ImportCandidate,
  PeopleDirectoryCursor,
  PeopleDirectoryPage,
} from '../../../shared/people-directory';

const PAGE_SIZE = 50;
const MAX_PASSES = 3;

export const INCOMPLETE_DATA = 'Contact import data is incomplete. Please retry.';

type CandidatePage = PeopleDirectoryPage<ImportCandidate>;

/** The messages for a read that cannot be completed. */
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
  /** The first page, if it has been read already. */
  firstPage?: CandidatePage;
  /** Receives the candidates read so far; returning true stops the read early. */
  isEnough?(items: readonly ImportCandidate[]): boolean;
}

/**
 * Reads all pages of one revision, and starts over when it changes. Returns null once `isCurrent` is false.
 */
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

/** Returns the current records of those people who are still candidates. */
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
