import type { ContactDirectories } from '../contacts/directories';
import type { Viewer } from '../identity';
import type { ObjectStore } from '../object-store';
import type { PrivilegedSessions } from '../privileged-sessions';
import type { EntityType, OrgPatchBatch, OrgPatchEvent } from '../records';
import type { Accounts } from '../sign-in/accounts';
import type { BackendWorld } from '../world';

/** A family of operations: its part of the schema and the resolvers of its root fields. */
export interface OperationFamily {
  /** Types, and `extend type Query`, `Mutation` or `Subscription` for the root fields. */
  schema: string;
  /** One function for each query and mutation field. */
  resolvers: Record<string, Resolver>;
  /** One function for each subscription field; it fails unless the viewer may listen. */
  admissions?: Record<string, Resolver>;
}

/** The services that the families use. */
export interface Services {
  world: BackendWorld;
  contacts: ContactDirectories;
  clock: () => number;
  objectStore: ObjectStore;
  privilegedSessions: PrivilegedSessions;
  accounts: Accounts;
}

export interface RequestContext {
  /** Always somebody with a Telegram account: others are refused before an operation runs. */
  viewer: LinkedViewer;
}

export type LinkedViewer = Viewer & { telegramUserId: string };

/** Arguments have been checked against the schema, so each resolver declares their type itself. */
export type Resolver = (args: never, context: RequestContext) => unknown;

/**
 * The answer of a mutation. Some documents select only certain kinds of record; those mutations return no
 * other kinds, and the caller gets the rest of the change through the log and the subscriptions.
 */
export function batchOf(orgId: string, events: OrgPatchEvent[], kinds?: EntityType[]): OrgPatchBatch {
  return { orgId, events: kinds ? events.filter((event) => kinds.includes(event.entityType)) : events };
}

/** Those of the named fields that the input gives a value, null included. */
export function given<Input extends object, Field extends keyof Input>(
  input: Input,
  fields: readonly Field[],
): Partial<Pick<Input, Field>> {
  return Object.fromEntries(
    fields.filter((field) => input[field] !== undefined).map((field) => [field, input[field]]),
  ) as Partial<Pick<Input, Field>>;
}
