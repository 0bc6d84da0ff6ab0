/** A refusal that reaches the caller as a GraphQL error with its type and details. */
export class Refusal extends Error {
  override readonly name = 'BackendRefusal';

  constructor(
    message: string,
    readonly errorType: string,
    readonly errorInfo: Record<string, unknown> | null = null,
  ) {
    super(message);
  }
}

/** Recognised by its name: the backend may belong to the built sandbox, which has a class of its own. */
export const isRefusal = (error: unknown) => error instanceof Error && error.name === 'BackendRefusal';

/** Refusals that several operations use. */
export const refusals = {
  forbidden: (why: string) => new Refusal(`Permission denied: ${why}`, 'ForbiddenError'),
  invalid: (why: string) => new Refusal(why, 'BadRequestError'),
  unknownWorkspace: (id: string) =>
    new Refusal(`ORG_NOT_FOUND: there is no workspace ${id}`, 'NotFoundError', { reason: 'ORG_NOT_FOUND' }),
  unknownSubgroup: (id: string) => new Refusal(`There is no subgroup ${id}`, 'NotFoundError'),
  unknownChat: (id: string) => new Refusal(`There is no workspace chat ${id}`, 'NotFoundError'),
  unknownMember: () =>
    new Refusal('Active workspace membership not found', 'NotFoundError', { reason: 'MEMBERSHIP_NOT_FOUND' }),
  reauthenticate: () =>
    new Refusal('The password must be confirmed again', 'UnauthorizedError', { reason: 'REAUTH_REQUIRED' }),
};
