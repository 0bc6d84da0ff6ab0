import type { OrgPatchBatch } from '../../shared/workspace-records';
import type { BatchMutation, WorkspaceBackend } from '../backend';
import { reported } from '../serve';

/** A command that consists of one mutation. */
export interface PlainCommand<Request> {
  /** May refuse the request before anything is sent. */
  before?(request: Request): void;
  mutation: BatchMutation;
  /** The fields of the request that make up the mutation's input. */
  fields: readonly (keyof Request)[];
  /** The tables that are announced as changed. */
  tables: readonly string[];
  /** Runs once the change is stored and announced. */
  after?(request: Request): void;
  /** The message that is logged to the console on failure. */
  failure: string;
}

export function plainCommand<Request>(
  backend: WorkspaceBackend,
  { before, mutation, fields, tables, after, failure }: PlainCommand<Request>,
): (request: Request) => Promise<OrgPatchBatch> {
  return reported(failure, async (request) => {
    before?.(request);
    const batch = backend.publish(await backend.mutate(mutation, pick(request, fields)), tables);
    after?.(request);
    return batch;
  });
}

/** Copies the named fields that are present: to the backend a missing one means "keep", null "clear". */
export function pick<Request>(request: Request, fields: readonly (keyof Request)[]): object {
  return Object.fromEntries(
    fields.filter((field) => request[field] !== undefined).map((field) => [field, request[field]]),
  );
}
