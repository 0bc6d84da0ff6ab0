/*
 * Types the requests and pushed events for workspace contacts and the people directory, and exists
 * only at compile time. Part of the request map is computed from the shared query and mutation
 * tables, and the rest is written out by hand. The contract's index merges both into its channel
 * maps and compares the names with the channel lists, so a key added to a shared table breaks the
 * build until its channel is named there.
 */
import type { ContactAccessEntry, ContactNotesState } from '../../../shared/contact-records';
import type {
  ContactDetailSnapshot,
  ContactMutationKey,
  ContactMutations,
  ContactQueries,
  ContactQueryKey,
  ContactScope,
  ContactWorkflowProgress,
  ContactWorkflowRequest,
  ContactWorkflowResult,
  WorkspaceScope,
} from '../../../shared/contact-requests';
import type {
  ContactImportAvailability,
  ImportCandidate,
  ImportCandidatesQuery,
  PeopleDirectoryPage,
  PeopleDirectoryQuery,
} from '../../../shared/people-directory';
import type { Channel } from './kinds';

/**
 * The key gives the channel its name: a query key `example` would become `contacts:example`, with
 * `args` as payload and `answer` as answer. A key whose `args` is void also needs an `ask` entry
 * in `channelKinds`.
 */
type QueryInvokes = {
  [Key in ContactQueryKey as `contacts:${Key}`]: Channel<
    ContactQueries[Key]['args'],
    ContactQueries[Key]['answer']
  >;
};

/**
 * Same naming as for the queries, but the payload is taken from `input`. Both maps share the
 * `contacts:` prefix, so a key in both tables with different types would stop `ContactsInvokes`
 * from compiling.
 */
type MutationInvokes = {
  [Key in ContactMutationKey as `contacts:${Key}`]: Channel<
    ContactMutations[Key]['input'],
    ContactMutations[Key]['answer']
  >;
};

/**
 * The page supplies this id when it starts to watch, and the events repeat it so that an answer
 * can be matched to its watcher.
 */
interface Subscribed {
  subscriptionId: string;
}

/**
 * What the channels of the workspace contacts and the people directory carry. A bare text is the id of a subscription
 * or of a workflow's request.
 */
export interface ContactsInvokes extends QueryInvokes, MutationInvokes {
  'td:listPeople': Channel<PeopleDirectoryQuery | undefined, PeopleDirectoryPage>;
  'contacts:runWorkflow': Channel<ContactWorkflowRequest, ContactWorkflowResult>;
  'contacts:abandonWorkflow': Channel<string, void>;
  'contacts:watchImport': Channel<Subscribed & WorkspaceScope, ContactImportAvailability>;
  'contacts:unwatchImport': Channel<string, void>;
  'contacts:retryImport': Channel<WorkspaceScope, void>;
  'contacts:importCandidates': Channel<ImportCandidatesQuery, PeopleDirectoryPage<ImportCandidate>>;
  'contacts:watchDetail': Channel<
    Subscribed & ContactScope & { notesVisible: boolean },
    ContactDetailSnapshot
  >;
  'contacts:unwatchDetail': Channel<string, void>;
  'contacts:setDetailVisibility': Channel<Subscribed & { notesVisible: boolean }, void>;
  'contacts:retryDetail': Channel<string, void>;
  'contacts:notesCached': Channel<ContactScope, ContactNotesState>;
  'contacts:refreshNotes': Channel<ContactScope, ContactNotesState>;
  'contacts:includedPeople': Channel<ContactScope & { accessRevision: string }, ContactAccessEntry[]>;
}

/**
 * `importChanged` and `detailChanged` carry the same snapshot type that the matching watch request
 * answers with, so one handler can take both the first state and later ones.
 * `importReadinessChanged` has no subscription id: a listener has to compare the workspace scope
 * and `viewerId` itself.
 */
export interface ContactsEvents {
  'contacts:workflowProgress': ContactWorkflowProgress;
  'contacts:importChanged': Subscribed & { snapshot: ContactImportAvailability };
  'contacts:importReadinessChanged': WorkspaceScope & { viewerId: string; readiness: 'partial' | 'ready' };
  'contacts:detailChanged': Subscribed & { snapshot: ContactDetailSnapshot };
}
