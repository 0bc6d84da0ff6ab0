/*
 * Lets a viewer open a privileged session, ask whether the account can be deleted, and delete it.
 * The deletion presents the session first, then looks for owned workspaces, then takes the person
 * out of each workspace, and removes the account last. The eligibility query and the deletion
 * share one ownership test, so they agree on what blocks.
 */
import { seatOf } from '../access';
import type { PrivilegedScope } from '../privileged-sessions';
import { isoTime } from '../times';
import type { LinkedViewer, OperationFamily, Services } from './family';
import { oneOf, removeEverywhere } from './members';

const scopes: PrivilegedScope[] = ['ACCOUNT_DELETE', 'ORG_DELETE', 'SUBGROUP_DELETE'];
/** The backend's own process that removes people from workspaces after their account was deleted. */
const departureProcess = 'system:member-departure';

/** The viewer's own account: privileged sessions for irreversible operations, and its deletion. */
export function accountOperations(services: Services): OperationFamily {
  const { world, clock, privilegedSessions, accounts } = services;

  /** Every workspace needs an owner, so owners can't delete their account. */
  function ownedWorkspaces({ telegramUserId }: LinkedViewer): { id: string; name: string }[] {
    // Somebody who isn't a member has no role here, so such workspaces drop out along with those
    // where the role is another one.
    return world
      .activeWorkspaces()
      .filter((workspace) => workspace.memberOf(telegramUserId)?.role === 'owner')
      .map(({ organization }) => ({ id: organization.id, name: organization.name }));
  }

  return {
    schema,
    resolvers: {
      startPrivilegedSession(
        { input }: { input: { scope: string; organizationId?: string | null } },
        { viewer },
      ) {
        const scope = oneOf(input.scope, scopes);
        // An omitted id and an explicit null both become null, the value with which
        // deleteMyAccount presents its session.
        const organizationId = input.organizationId ?? null;
        // Deleting an account concerns no single workspace, so only the other scopes look up the
        // viewer's seat in one.
        if (scope !== 'ACCOUNT_DELETE') seatOf(world, viewer, organizationId ?? '');
        const session = privilegedSessions.start(viewer, scope, organizationId);
        return { id: session.id, expiresAt: isoTime(session.expiresAtMs) };
      },

      accountDeletionEligibility(_: never, { viewer }) {
        const blockingOwnedWorkspaces = ownedWorkspaces(viewer);
        return { eligible: blockingOwnedWorkspaces.length === 0, blockingOwnedWorkspaces };
      },

      deleteMyAccount({ input }: { input: { privSessionId: string } }, { viewer }) {
        // Comes before the ownership check, so even an attempt that ends as BLOCKED has to present
        // a session.
        privilegedSessions.use(input.privSessionId, viewer, 'ACCOUNT_DELETE', null);
        // Checked again because the viewer may have become an owner since asking for eligibility.
        // It returns before the first change, so a blocked deletion leaves all memberships in
        // place.
        const blockingOwnedWorkspaces = ownedWorkspaces(viewer);
        if (blockingOwnedWorkspaces.length > 0) {
          return { status: 'BLOCKED', requestedAt: null, blockingOwnedWorkspaces };
        }
        const { telegramUserId } = viewer;
        for (const workspace of world.activeWorkspaces()) {
          // Without this, workspaces the person never belonged to would also report a removal.
          if (!workspace.memberOf(telegramUserId)) continue;
          world.change(workspace, (draft) => {
            removeEverywhere(draft, workspace, telegramUserId);
            // The person is the target and the system process the actor, so the removal isn't
            // shown as the person's own action.
            draft.tell({
              category: 'member',
              action: 'removed',
              actorId: departureProcess,
              origin: 'system',
              targetId: telegramUserId,
            });
          });
        }
        // There may be no linked account; the memberships are gone by then and the answer is still
        // REQUESTED.
        const account = accounts.linkedTo(telegramUserId);
        if (account) accounts.delete(account);
        return { status: 'REQUESTED', requestedAt: isoTime(clock()), blockingOwnedWorkspaces: [] };
      },
    },
  };
}

/**
 * Both mutations are nullable, so an error in one nulls that field alone and not the whole answer.
 */
const schema = /* GraphQL */ `
  input StartPrivilegedSessionInput {
    scope: String!
    organizationId: ID
  }

  type PrivilegedSession {
    id: ID!
    expiresAt: String!
  }

  type OwnedWorkspace {
    id: ID!
    name: String!
  }

  type AccountDeletionEligibility {
    eligible: Boolean!
    blockingOwnedWorkspaces: [OwnedWorkspace!]!
  }

  input DeleteMyAccountInput {
    privSessionId: ID!
  }

  type DeleteMyAccountAnswer {
    status: String!
    requestedAt: String
    blockingOwnedWorkspaces: [OwnedWorkspace!]!
  }

  extend type Query {
    accountDeletionEligibility: AccountDeletionEligibility!
  }

  extend type Mutation {
    startPrivilegedSession(input: StartPrivilegedSessionInput!): PrivilegedSession
    deleteMyAccount(input: DeleteMyAccountInput!): DeleteMyAccountAnswer
  }
`;
