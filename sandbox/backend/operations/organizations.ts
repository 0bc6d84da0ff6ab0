/*
 * Creates, updates and deletes workspaces, and holds the helpers for names and avatars that the
 * subgroup operations share. Updating and deleting begin with the viewer's seat and a right, while
 * creating needs neither, because the workspace does not exist yet. In updates a missing field
 * leaves the stored value alone, whereas null is a value of its own. Deleting also needs a
 * privileged session and only marks the record as removed.
 */
import type { QuickLink } from '../../world/types';
import { requireRight, seatOf } from '../access';
import { refusals } from '../errors';
import { membershipId } from '../records';
import { isoTime } from '../times';
import { batchOf, given, type OperationFamily, type Services } from './family';

/**
 * Null and absence differ in updates: null is written to the record, an absent field is left out
 * of the patch.
 */
export interface AvatarInput {
  avatarType?: string | null;
  avatarColor?: string | null;
  avatarIcon?: string | null;
  avatarImage?: string | null;
}
/**
 * `as const` keeps the literal names, which `given` needs to check them against the keys of the
 * input.
 */
export const avatarFields = ['avatarType', 'avatarColor', 'avatarIcon', 'avatarImage'] as const;

/** Making, changing and deleting workspaces. */
export function organizationOperations(services: Services): OperationFamily {
  const { world, clock, privilegedSessions } = services;
  return {
    schema,
    resolvers: {
      createOrganization({ input }: { input: AvatarInput & { name: string } }, { viewer }) {
        const userId = viewer.telegramUserId;
        // Read once, so that the creation of the workspace and the owner's joining carry the same
        // time.
        const now = isoTime(clock());
        const { workspace, events } = world.createWorkspace((draft, id) => {
          const name = validName(input.name);
          draft.put({
            __typename: 'Organization',
            id,
            name,
            creatorTelegramId: userId,
            creationDate: now,
            subgroupsCount: 0,
            chatsCount: 0,
            usersCount: 0,
            ...allAvatarFields(input),
            quickLinks: null,
            status: 'active',
          });
          // The creator is seated as owner without an invitation. This is the membership that a
          // later transfer of ownership moves on from.
          draft.put({
            __typename: 'Membership',
            id: membershipId(id, userId),
            organizationId: id,
            entityId: id,
            entityType: 'organization',
            telegramUserId: userId,
            role: 'owner',
            joinedAt: now,
            invitationStatus: 'accepted',
            invitedByTelegramId: null,
            invitedAt: null,
            invitationNote: null,
            status: 'active',
          });
          draft.tell({
            category: 'organization',
            action: 'created',
            actorId: userId,
            origin: 'user',
            targetId: id,
            targetName: name,
          });
        });
        return batchOf(workspace.id, events);
      },

      updateOrganization({ input }: { input: UpdateOrganizationInput }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'updateOrganization');
        const id = input.organizationId;
        const before = seat.workspace.organization;
        // An absent name keeps the old one. Null is not a way to clear it: `validName` refuses
        // null like an empty name.
        const name = input.name === undefined ? before.name : validName(input.name);
        // Absent keeps the links and null clears them. A list replaces all the old ones, so the
        // caller must send every link that is to stay.
        const quickLinks =
          input.quickLinks === undefined ? before.quickLinks : (input.quickLinks?.map(fullLink) ?? null);
        const events = world.change(seat.workspace, (draft) => {
          // `given` leaves out absent avatar fields, so the patch does not touch them; name and
          // links are written each time, with their old values if nothing new came.
          draft.patch('organization', id, { ...given(input, avatarFields), name, quickLinks });
          draft.tell({
            category: 'organization',
            action: name === before.name ? 'updated' : 'renamed',
            actorId: seat.userId,
            origin: 'user',
            targetId: id,
            targetName: name,
          });
        });
        return batchOf(id, events);
      },

      deleteOrganization(
        { input }: { input: { organizationId: string; privSessionId: string } },
        { viewer },
      ) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'deleteOrganization');
        // Used only after the right has been checked, so a viewer without the right is refused
        // before the session is touched.
        privilegedSessions.use(input.privSessionId, viewer, 'ORG_DELETE', input.organizationId);
        const events = world.change(seat.workspace, (draft) =>
          draft.patch('organization', input.organizationId, { status: 'removed' }),
        );
        return batchOf(input.organizationId, events);
      },
    },
  };
}

/**
 * Null for the name passes the schema and is refused only by `validName`.
 */
interface UpdateOrganizationInput extends AvatarInput {
  organizationId: string;
  name?: string | null;
  quickLinks?: (Partial<QuickLink> & Pick<QuickLink, 'id' | 'displayText' | 'url'>)[] | null;
}

/** Trims the name; fails when it is empty. */
export function validName(name: string | null): string {
  // Null counts as empty. `"  Sales "` becomes `"Sales"`, while a name of spaces alone is trimmed
  // to nothing and refused.
  const trimmed = name?.trim() ?? '';
  if (trimmed === '') throw refusals.invalid('A name is required');
  return trimmed;
}

/** The avatar of a new record: missing fields of the input are null. */
export function allAvatarFields(input: AvatarInput) {
  // Unlike `given`, this fills every field, because a new record has no earlier values to fall
  // back on.
  return {
    avatarType: input.avatarType ?? null,
    avatarColor: input.avatarColor ?? null,
    avatarIcon: input.avatarIcon ?? null,
    avatarImage: input.avatarImage ?? null,
  };
}

/**
 * Turns a link from the input into a complete one: the optional parts become null, and the
 * caller's id is kept.
 */
function fullLink(link: Partial<QuickLink> & Pick<QuickLink, 'id' | 'displayText' | 'url'>): QuickLink {
  return {
    id: link.id,
    displayText: link.displayText,
    url: link.url,
    description: link.description ?? null,
    iconType: link.iconType ?? null,
    iconValue: link.iconValue ?? null,
  };
}

/**
 * The name is required for creating but nullable for updating, which is what lets an update leave
 * it out.
 */
const schema = /* GraphQL */ `
  input CreateOrganizationInput {
    name: String!
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
  }

  input QuickLinkInput {
    id: ID!
    displayText: String!
    url: String!
    description: String
    iconType: String
    iconValue: String
  }

  input UpdateOrganizationInput {
    organizationId: ID!
    name: String
    avatarType: String
    avatarColor: String
    avatarIcon: String
    avatarImage: String
    quickLinks: [QuickLinkInput!]
  }

  input DeleteOrganizationInput {
    organizationId: ID!
    privSessionId: ID!
  }

  extend type Mutation {
    createOrganization(input: CreateOrganizationInput!): OrgPatchBatch
    updateOrganization(input: UpdateOrganizationInput!): OrgPatchBatch
    deleteOrganization(input: DeleteOrganizationInput!): OrgPatchBatch
  }
`;
