import type { GraphqlClient } from '../graphql/client';
import type { IsActiveOrg, SyncCancelToken } from './cancel-token';
import type { SyncEventEmitter } from './events';

const MAX_EVENTS = 100;
const changeKinds: ReadonlySet<unknown> = new Set(['contacts', 'attributes', 'notes', 'activity']);

/** One change of a workspace's contacts, as it arrives in real time. */
export interface ContactLiveEvent {
  id: string;
  op: 'UPSERT' | 'REMOVE';
  changeKind: 'contacts' | 'attributes' | 'notes' | 'activity';
  eventKind: string;
  rev: string;
}

export interface ContactLiveBatch {
  organizationId: string;
  /** The one person whom the batch concerns; empty for everybody in the workspace. */
  viewerId?: string | null;
  events: ContactLiveEvent[];
}

export function isContactLiveBatch(value: unknown): value is ContactLiveBatch {
  const { organizationId, events } = (value ?? {}) as Partial<ContactLiveBatch>;
  return (
    typeof organizationId === 'string' &&
    Array.isArray(events) &&
    events.length <= MAX_EVENTS &&
    events.every(isContactLiveEvent)
  );
}

function isContactLiveEvent(event: ContactLiveEvent | null): boolean {
  return (
    typeof event?.id === 'string' &&
    (event.op === 'UPSERT' || event.op === 'REMOVE') &&
    changeKinds.has(event.changeKind) &&
    typeof event.eventKind === 'string' &&
    typeof event.rev === 'string'
  );
}

/** The labels are the `attributes`. */
export type ContactPart = 'contacts' | 'attributes';

/** The contact half of a workspace, which the supervisor drives but knows nothing of. */
export interface ContactSync {
  /** The GraphQL texts of the two streams of contact changes. */
  readonly subscriptions: { workspace: string; viewer: string };
  /** Names the signed-in person; another one's contacts are forgotten. */
  activateViewer(viewerId: string): void;
  applyLiveBatch(viewerId: string, orgId: string, batch: ContactLiveBatch): void;
  /** Bring the labels, and then the contacts, up to date; fail with any failure. */
  runAttributes(
    orgId: string,
    viewerId: string,
    token: SyncCancelToken,
    isActiveOrg: IsActiveOrg,
  ): Promise<void>;
  runContacts(
    orgId: string,
    viewerId: string,
    token: SyncCancelToken,
    isActiveOrg: IsActiveOrg,
  ): Promise<void>;
  /** Applies the latest changes, and audits nothing. Contacts come also while their labels cannot be had. */
  refresh(
    part: ContactPart,
    orgId: string,
    viewerId: string,
    token: SyncCancelToken,
    isActiveOrg: IsActiveOrg,
  ): Promise<void>;
  markAttributeFailure(viewerId: string, orgId: string, message: string): void;
  markContactFailure(viewerId: string, orgId: string, message: string): void;
}

export type CreateContactSync = (gql: GraphqlClient, emitter: SyncEventEmitter) => ContactSync;
