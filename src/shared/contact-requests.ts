/** The page's requests about a workspace's contacts, and their results. */
import type {
  ContactAttributeOption,
  ContactAttributeType,
  ContactNotesPayload,
  ContactNotesState,
  ContactNoteVisibility,
  ContactNotification,
  ContactPresenceStatus,
  ContactProjectionBundle,
  ContactProjectionEvent,
  ContactProjectionStatus,
  ContactRecord,
  ContactTimelineEntry,
  ContactVisibility,
} from './contact-records';

export interface WorkspaceScope {
  organizationId: string;
}

export interface ContactScope extends WorkspaceScope {
  contactId: string;
}

interface Paged {
  limit?: number | null;
  /** The `nextToken` of the page before. */
  nextToken?: string | null;
}

/** How far the local copy from which a page was read is in sync with the backend. */
export interface ProjectionSummary {
  projectionRevision: string | null;
  /** False until the first full load has ended. */
  initialized: boolean;
  status: ContactProjectionStatus;
  errorCode: string | null;
}

export interface ContactListRequest extends WorkspaceScope, Paged {
  /** Occurs anywhere in the name or the username. */
  search?: string | null;
  subgroupId?: string | null;
}

export interface ContactListCursor {
  sortName: string;
  contactId: string;
}

export interface ContactListPage extends ProjectionSummary {
  items: ContactRecord[];
  nextCursor: ContactListCursor | null;
  /** The matches on all pages. */
  total: number;
}

export interface AttributeOptionRequest extends WorkspaceScope, Paged {
  type: ContactAttributeType;
  /** The beginning of the name. */
  search?: string | null;
  /** Labels that are listed although archived: those that a contact carries. */
  includeArchivedOptionIds?: string[] | null;
}

export interface AttributeOptionCursor {
  normalizedName: string;
  optionId: string;
}

export interface AttributeOptionPage extends ProjectionSummary {
  items: ContactAttributeOption[];
  /** Those of `includeArchivedOptionIds` that still exist, and the ids of those that were deleted. */
  selectedOptions: ContactAttributeOption[];
  deletedOptionIds: string[];
  nextCursor: AttributeOptionCursor | null;
}

/** A page with the token that asks for the next one; null on the last. */
export type WithNextToken<Page> = Page & { nextToken: string | null };

export interface ContactStats {
  total: number;
  /** Those in no subgroup. */
  unassigned: number;
}

export interface SubgroupContactCount {
  subgroupId: string;
  count: number;
}

export interface ContactPresence {
  telegramUserId: string;
  status: ContactPresenceStatus;
}

export type ContactTimelinePage = WithNextToken<{ items: ContactTimelineEntry[] }>;

/** The reads by their key, each with its arguments and its answer. */
export interface ContactQueries {
  list: { args: ContactListRequest; answer: WithNextToken<ContactListPage> };
  get: { args: ContactScope; answer: ContactRecord | null };
  activity: { args: ContactScope & Paged; answer: ContactTimelinePage | null };
  timeline: { args: ContactScope & Paged; answer: ContactTimelinePage | null };
  attributeOptions: { args: AttributeOptionRequest; answer: WithNextToken<AttributeOptionPage> };
  importPresence: { args: WorkspaceScope & { telegramUserIds?: string[] }; answer: ContactPresence[] };
  notifications: {
    args: WorkspaceScope & { beforeCursor?: string | null; limit?: number | null };
    answer: ContactNotification[] | null;
  };
  /** The Telegram ids of those who may become the owner. */
  transferCandidates: { args: ContactScope; answer: string[] | null };
  stats: { args: WorkspaceScope; answer: ContactStats };
  /** Leaves out subgroups without contacts; null until the contacts have been loaded once. */
  subgroupCounts: { args: WorkspaceScope; answer: SubgroupContactCount[] | null };
}

/** One person to import. */
export interface ContactImportEntry {
  telegramUserId: string;
  name: string;
  firstName?: string;
  lastName?: string;
  username?: string | null;
  isBot?: boolean;
  sharingMode?: 'workspace' | 'private';
}

export interface Discardable {
  /** The backend has made the change, but the local copy is being rebuilt and does not show it yet. */
  discarded?: boolean;
}

export interface ContactChangeResult extends Discardable {
  status: string;
  events: ContactProjectionEvent[];
  /** The changed contacts that the viewer still sees; absent when discarded. */
  contacts?: ContactRecord[];
}

interface AccessChange {
  status: string;
  events: ContactProjectionEvent[];
  /** The change took the viewer's own access away. */
  accessLost: boolean;
}

/** A discarded answer holds the contact as the backend sent it. */
export type ContactAccessResult =
  | (AccessChange & { contact: ContactRecord | null; discarded?: false })
  | (AccessChange & { contact: ContactProjectionBundle | null; discarded: true });

export interface ContactNoteResult extends Discardable {
  status: string;
  events: ContactProjectionEvent[];
  /** All notes after the change. */
  notes: ContactNotesPayload;
  contact?: ContactRecord | null;
}

export interface AttributeOptionResult extends ContactAttributeOption {
  /** With "confirmation_required" and "stale" the change was not made. */
  mutationStatus?: string | null;
}

interface NoteInput extends ContactScope {
  body: string;
  visibility: ContactNoteVisibility;
}

/**
 * Fields that the backend replaces whole. `seen` holds them as the user saw them: with it, only what differs is
 * changed in what the backend has now.
 */
type Replacing<Fields> = Fields & { seen?: Fields };

interface OptionScope extends WorkspaceScope {
  optionId: string;
  type: ContactAttributeType;
}

export interface AttributeOptionChange extends OptionScope {
  /** The revision that the user saw. */
  expectedRev: string;
  requestId: string;
  /** The user has agreed to change a label that contacts carry. */
  confirmInUse: boolean;
}

/** The changes by their key, each with its input and its answer. */
export interface ContactMutations {
  import: { input: WorkspaceScope & { contacts: ContactImportEntry[] }; answer: ContactChangeResult };
  update: { input: ContactScope & Replacing<ContactName>; answer: ContactChangeResult };
  setAttributeOptions: {
    input: ContactScope & { type: ContactAttributeType } & Replacing<{ optionIds: string[] }>;
    answer: ContactChangeResult;
  };
  updateAccess: {
    input: ContactScope & Replacing<{ mode: ContactVisibility; grantedUserIds: string[] }>;
    answer: ContactAccessResult;
  };
  removeMyAccess: { input: ContactScope; answer: ContactChangeResult };
  setSubgroup: { input: ContactScope & { subgroupId: string | null }; answer: ContactChangeResult };
  addNote: { input: NoteInput; answer: ContactNoteResult };
  updateNote: { input: NoteInput & { noteId: string }; answer: ContactNoteResult };
  deleteNote: { input: ContactScope & { noteId: string }; answer: ContactNoteResult };
  transferOwnership: { input: ContactScope & { targetUserId: string }; answer: ContactChangeResult };
  delete: { input: ContactScope; answer: ContactChangeResult };
  createAttributeOption: {
    input: WorkspaceScope & { type: ContactAttributeType; name: string };
    answer: AttributeOptionResult;
  };
  deleteAttributeOption: { input: AttributeOptionChange; answer: AttributeOptionResult };
  renameAttributeOption: { input: AttributeOptionChange & { name: string }; answer: AttributeOptionResult };
  setAttributeOptionArchived: { input: OptionScope & { archived: boolean }; answer: AttributeOptionResult };
}

export type ContactQueryKey = keyof ContactQueries;
export type ContactMutationKey = keyof ContactMutations;

export interface ContactName {
  firstName: string;
  lastName: string;
}

interface ReplacedFields {
  name?: ContactName;
  /** Label ids. */
  company?: string[];
  position?: string[];
}

/** The edits of one contact; what is absent stays as it is. */
export interface ContactChanges extends ReplacedFields {
  /** Null takes the contact out of its subgroup. */
  subgroupId?: string | null;
  /** The changed fields as the user saw them, so that a colleague's change beside them stays. */
  seen?: ReplacedFields;
}

/** A command of several mutations; a repeated `requestId` gets the first outcome. */
export type ContactWorkflowRequest = WorkspaceScope & { requestId: string } & (
    | { kind: 'import'; contacts: ContactImportEntry[] }
    | { kind: 'save'; contactId: string; changes: ContactChanges }
    | {
        kind: 'assign';
        contactIds: string[];
        subgroupId: string | null;
        /** The subgroups that the user saw the contacts in. Whoever is in another one by now is not moved. */
        seenIn?: Record<string, string | null>;
      }
  );

export interface ContactWorkflowProgress extends WorkspaceScope {
  requestId: string;
  kind: ContactWorkflowRequest['kind'];
  /** Steps processed, failed ones included. */
  completed: number;
  total: number;
  status: 'running' | 'completed' | 'needs_attention';
  /** The present step failed for a moment and will be sent again. */
  isInterrupted: boolean;
  failed: number;
}

export interface ContactWorkflowResult {
  contacts: ContactRecord[];
  /** Telegram ids for an import, contact ids for an assignment, the names of the changes for a save. */
  succeeded: string[];
  failures: { key: string; error: string }[];
}

export interface ContactDetailMember {
  telegramUserId: string;
  status: string;
  invitationStatus: string | null;
}

/** What is shown around one contact. Revisions rise, but not one by one. */
export interface ContactDetailSnapshot extends ContactScope {
  viewerId: string;
  members: ContactDetailMember[];
  membersReady: boolean;
  notes: ContactNotesState;
  /** The notes are being fetched. */
  refreshing: boolean;
  /** Why fetching them was given up. */
  recoveryError: string | null;
  revision: number;
}
