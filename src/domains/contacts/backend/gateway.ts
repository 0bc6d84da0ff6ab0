/*
 * Gives each contact operation a typed result and sends it by key. The same key picks the
 * document, the root field under which the answer lies, and the entry in `Results` that types it.
 * Nothing compares the answer with that type at run time, so a change to a selection in the
 * documents has to be repeated here. Callers choose between `request`, which turns an absent
 * result into null, and `require`, which throws for it.
 */
import { codedError } from '../../../shared/coded-error';
import type {
  ContactAccessEntry,
  ContactAttributeOption,
  ContactNotesPayload,
  ContactNotification,
  ContactProjectionBundle,
  ContactProjectionEvent,
} from '../../../shared/contact-records';
import type {
  AttributeOptionResult,
  ContactChangeResult,
  ContactMutationKey,
  ContactNoteResult,
} from '../../../shared/contact-requests';
import type { GraphqlClient } from '../../../sync';
import type { AccessSnapshot, ListDigest } from '../persistence/access-store';
import type { AttributeOptionEvent } from '../persistence/attribute-repository';
import { contactOperationDocuments } from './documents';

/**
 * Declares only what callers are given to use; the documents select further fields, such as
 * `startedAtMs` and `expiresAt`.
 */
export interface SnapshotStart {
  snapshotId: string;
  baselineCursor: string | null;
}

export interface SnapshotPage<Item> {
  items: Item[];
  /** Null or empty on the last page. */
  nextToken: string | null;
}

export interface CatchUpPage<Event> {
  events: Event[];
  nextCursor: string | null;
  tipCursor: string | null;
}

export interface Audit extends ListDigest {
  auditCursor: string | null;
}

/**
 * Mixed into results of contact operations whose rights depend on a policy. The label operations
 * select no such revision, so their results go without it.
 */
export interface UnderPolicy {
  policyRevision: string;
}

/** A timeline entry whose payload is still as it travelled. */
export interface RawTimelineItem {
  id: string;
  kind: string;
  /**
   * Typed as unknown so that a reader has to check its form before using it.
   */
  payload: unknown;
}

/**
 * `status` and `events` are what the mutation documents select. `discarded` is not in their
 * selection, so the server's answer does not bring it.
 */
type ChangeResult = Pick<ContactChangeResult, 'status' | 'events' | 'discarded'>;
type NoteResult = Pick<ContactNoteResult, 'status' | 'events' | 'notes'>;

/** The result of each mutation, as its document selects it. */
export interface MutationResults extends Record<ContactMutationKey, object> {
  import: ChangeResult;
  update: ChangeResult;
  setAttributeOptions: ChangeResult;
  /**
   * The contact may be null here, as when the viewer has given up their own access by the change.
   */
  updateAccess: ChangeResult & { accessLost: boolean; contact: ContactProjectionBundle | null };
  removeMyAccess: ChangeResult;
  setSubgroup: ChangeResult;
  addNote: NoteResult;
  updateNote: NoteResult;
  deleteNote: NoteResult;
  transferOwnership: ChangeResult;
  delete: ChangeResult;
  createAttributeOption: AttributeOptionResult;
  deleteAttributeOption: AttributeOptionResult;
  renameAttributeOption: AttributeOptionResult;
  setAttributeOptionArchived: AttributeOptionResult;
}

/** The result of each operation. */
interface Results extends MutationResults {
  snapshotStart: SnapshotStart & UnderPolicy;
  snapshotPage: SnapshotPage<ContactProjectionBundle>;
  sync: CatchUpPage<ContactProjectionEvent> & UnderPolicy;
  integrityStart: Audit & UnderPolicy & { hashVersion: number };
  attributeSnapshotStart: SnapshotStart;
  attributeSnapshotPage: SnapshotPage<ContactAttributeOption>;
  attributeSync: CatchUpPage<AttributeOptionEvent>;
  attributeIntegrityStart: Audit;
  notes: ContactNotesPayload;
  timeline: SnapshotPage<RawTimelineItem>;
  activity: SnapshotPage<RawTimelineItem>;
  includedPeopleStart: AccessSnapshot;
  includedPeoplePage: SnapshotPage<ContactAccessEntry>;
  /**
   * Plain ids, matching the empty selection in the document.
   */
  transferCandidates: string[];
  notifications: ContactNotification[];
}

/**
 * Narrowed to the one method that is used, so a simple object with `request` is enough in its
 * place.
 */
export type ContactsClient = Pick<GraphqlClient, 'request'>;

/** Sends the contact operations by their key. It adds no retry, cache or time-out. */
export class ContactsGraphqlGateway {
  constructor(private readonly client: ContactsClient) {}

  /** The result under the operation's root field; null when there is none. */
  async request<Key extends keyof Results>(key: Key, variables: object): Promise<Results[Key] | null> {
    const { document, rootField } = contactOperationDocuments[key];
    // A rejection of the client passes through unchanged, so callers see its original error and
    // decide themselves whether to try again.
    const data = await this.client.request(document, variables as Record<string, unknown>);
    // An answer without data, without the field or with a null field all end as null. Values such
    // as an empty list, `0` or `false` are kept, since `??` replaces only null and undefined.
    return (data?.[rootField] ?? null) as Results[Key] | null;
  }

  /** The same for a result whose absence must not pass for "nothing there". */
  async require<Key extends keyof Results>(key: Key, variables: object): Promise<Results[Key]> {
    const result = await this.request(key, variables);
    // For `transferCandidates`, `[]` is returned as a valid answer and only null throws, so an
    // incomplete answer is not taken for "no candidates".
    if (result === null) throw codedError('INVALID_SERVER_RESPONSE');
    return result;
  }
}
