/*
 * Creates, updates and deletes the subgroups of a workspace, following the same course as the
 * workspace operations: seat, right, checked input, then one change with an entry that tells of
 * it. Names and avatars go through the helpers of the organization operations, so both kinds of
 * record obey the same rules. Deleting reaches further than the subgroup itself, since memberships
 * and chats refer to it by id.
 */
import { requireRight, requireSubgroupRight, seatOf } from '../access';
import { noSubgroup } from '../records';
import { isoTime } from '../times';
import { batchOf, given, type OperationFamily, type Services } from './family';
import { type AvatarInput, allAvatarFields, avatarFields, validName } from './organizations';

/** Making, changing and deleting the subgroups of a workspace. */
export function subgroupOperations(services: Services): OperationFamily {
  const { world, clock, privilegedSessions } = services;
  return {
    schema,
    resolvers: {
      createSubgroup(
        { input }: { input: AvatarInput & { organizationId: string; name: string } },
        { viewer },
      ) {
        const seat = seatOf(world, viewer, input.organizationId);
        // Creating is a right in the workspace, as there is no subgroup yet to hold a right in;
        // the other two operations ask for rights in the subgroup itself.
        requireRight(seat, 'createSubgroup');
        const name = validName(input.name);
        // Taken after the name has been checked, so a refused name uses up no id. Both the record
        // and the entry about it need the id.
        const id = world.newId('subgroup');
        const events = world.change(seat.workspace, (draft) => {
          draft.put({
            __typename: 'Subgroup',
            id,
            organizationId: input.organizationId,
            name,
            creatorTelegramId: seat.userId,
            creationDate: isoTime(clock()),
            chatsCount: 0,
            usersCount: 0,
            ...allAvatarFields(input),
            status: 'active',
          });
          draft.tell({
            category: 'subgroup',
            action: 'created',
            actorId: seat.userId,
            origin: 'user',
            targetId: id,
            targetName: name,
          });
        });
        return batchOf(input.organizationId, events);
      },

      updateSubgroup({ input }: { input: UpdateSubgroupInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        // Returns the subgroup as it was before the change; its name serves as the fallback and
        // for the comparison below.
        const before = requireSubgroupRight(seat, input.subgroupId, 'editInfo');
        const name = input.name === undefined ? before.name : validName(input.name);
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('subgroup', before.id, { ...given(input, avatarFields), name });
          // The trimmed name is compared, so sending the old name with extra spaces counts as
          // `updated`, not `renamed`.
          draft.tell({
            category: 'subgroup',
            action: name === before.name ? 'updated' : 'renamed',
            actorId: seat.userId,
            origin: 'user',
            targetId: before.id,
            targetName: name,
          });
        });
        return batchOf(input.organizationId, events);
      },

      deleteSubgroup({ input }: { input: DeleteSubgroupInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        const subgroup = requireSubgroupRight(seat, input.subgroupId, 'delete');
        // As with workspaces, the right comes first, and the session is used only for a viewer who
        // may delete.
        privilegedSessions.use(input.privSessionId, viewer, 'SUBGROUP_DELETE', input.organizationId);
        // Subgroup, memberships and chats change together, so no event batch shows a deleted
        // subgroup that still has people or chats.
        const events = world.change(seat.workspace, (draft) => {
          draft.patch('subgroup', subgroup.id, { status: 'removed' });
          // Only memberships whose `entityId` is the subgroup end; the people stay in the
          // workspace. They must end here, because `removeEverywhere` visits active subgroups only
          // and would not reach them later.
          for (const member of seat.workspace.active('membership')) {
            if (member.entityId === subgroup.id) draft.patch('membership', member.id, { status: 'removed' });
          }
          for (const chat of seat.workspace.active('group_chat')) {
            if (chat.subgroupId !== subgroup.id) continue;
            // Chats outlive the subgroup: they stay in the workspace, marked as belonging to none,
            // and lose the note of who had added them.
            draft.patch('group_chat', chat.id, { subgroupId: noSubgroup, subgroupAddedByUserId: null });
          }
          draft.tell({
            category: 'subgroup',
            action: 'deleted',
            actorId: seat.userId,
            origin: 'user',
            targetId: subgroup.id,
            targetName: subgroup.name,
          });
        });
        return batchOf(input.organizationId, events);
      },
    },
  };
}

/**
 * An absent field means no change, as in the update of a workspace.
 */
interface UpdateSubgroupInput extends AvatarInput {
  organizationId: string;
  subgroupId: string;
  name?: string | null;
}

interface DeleteSubgroupInput {
  organizationId: string;
  subgroupId: string;
  privSessionId: string;
}

/**
 * The inputs carry `organizationId` beside `subgroupId`, because the viewer's seat is looked up in
 * the workspace before the subgroup is.
 */
const schema = /* GraphQL */ `
  input CreateSubgroupInput {
    organizationId: ID!
    name: String!
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
  }

  input UpdateSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    name: String
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
  }

  input DeleteSubgroupInput {
    organizationId: ID!
    subgroupId: ID!
    privSessionId: ID!
  }

  extend type Mutation {
    createSubgroup(input: CreateSubgroupInput!): OrgPatchBatch
    updateSubgroup(input: UpdateSubgroupInput!): OrgPatchBatch
    deleteSubgroup(input: DeleteSubgroupInput!): OrgPatchBatch
  }
`;
