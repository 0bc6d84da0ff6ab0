/** The Telegram people whom the user can pick from, and whether they can be imported into a workspace. */
import type { ContactPresenceStatus } from './contact-records';
import type { ChatSummary, UserSummary } from './telegram-records';

/** How complete the local list of people is. */
export type PeopleReadiness = 'loading' | 'partial' | 'ready';

export interface PeopleDirectoryCursor {
  revision: string;
  name: string;
  userId: string;
}

export interface PeopleDirectoryQuery {
  search?: string | null;
  limit?: number | null;
  cursor?: PeopleDirectoryCursor | null;
  /** Loads the Telegram contacts again. */
  retry?: boolean;
}

export interface ImportCandidatesQuery extends PeopleDirectoryQuery {
  organizationId: string;
}

export interface PeopleDirectoryEntry {
  telegramUserId: string;
  name: string;
  firstName: string;
  lastName: string;
  username: string | null;
  isBot: boolean;
  profile: UserSummary | null;
  /** The private chat, when it is in the main list or the archive. */
  chat: ChatSummary | null;
}

export interface ImportCandidate extends PeopleDirectoryEntry {
  /** Null for somebody who is no contact that the viewer sees. */
  presenceStatus: ContactPresenceStatus | null;
  /** Why the person cannot be picked. */
  disabledReason: string | null;
}

export interface PeopleDirectoryPage<Entry = PeopleDirectoryEntry> {
  items: Entry[];
  nextCursor: PeopleDirectoryCursor | null;
  /** Changes with the people and with the search text. */
  revision: string;
  readiness: PeopleReadiness;
  /** The cursor belongs to another revision: the list must be read from its start. */
  restartRequired: boolean;
}

/** Whether the viewer can import contacts into a workspace now. Revisions rise, but not one by one. */
export interface ContactImportAvailability {
  organizationId: string;
  viewerId: string | null;
  access: 'allowed' | 'denied' | 'unresolved';
  canImport: boolean;
  readiness: PeopleReadiness;
  refreshing: boolean;
  /** The revision of the candidates, once they are ready. */
  candidateRevision: string | null;
  error: string | null;
  /** The import dialog may be open; stays true while the data is refreshed. */
  canOpen: boolean;
  canSubmit: boolean;
  revision: number;
}
