/*
 * Lets a member who may update a workspace give it a picture or return it to initials. Uploading
 * takes two requests: createAvatarUploadUrl checks the announced type and size and answers with an
 * object-store form for a fresh key, and once the object is stored,
 * setOrganizationAvatarFromUpload takes that key and records the object's address. Both derive the
 * folder from the organization id, which ties a key to its workspace. Setting and removing end in
 * the same function, which changes the record and announces it in one world change.
 */
import { randomUUID } from 'node:crypto';
import { requireRight, type Seat, seatOf } from '../access';
import { refusals } from '../errors';
import type { OrgPatchBatch } from '../records';
import { isoTime } from '../times';
import { batchOf, type OperationFamily, type Services } from './family';
import { oneOf } from './members';

/**
 * The keys double as the list of accepted content types, so an entry added here is accepted for
 * upload as well as given its file ending.
 */
const extensions: Record<string, string> = { 'image/png': 'png', 'image/jpeg': 'jpg', 'image/webp': 'webp' };
const MAX_AVATAR_BYTES = 5 * 1024 * 1024;

/** Pictures of workspaces: a form to upload one, then the uploaded object as the avatar. */
export function avatarOperations({ world, objectStore }: Services): OperationFamily {
  // Checks no rights itself; both callers do so first. Type and image are patched together, so
  // that 'initials' does not keep the address of an earlier picture.
  function setAvatar(seat: Seat, avatar: { avatarType: string; avatarImage: string | null }): OrgPatchBatch {
    const { id, name } = seat.workspace.organization;
    const events = world.change(seat.workspace, (draft) => {
      draft.patch('organization', id, avatar);
      draft.tell({
        category: 'organization',
        action: 'updated',
        actorId: seat.userId,
        origin: 'user',
        targetId: id,
        targetName: name,
      });
    });
    return batchOf(id, events, ['organization']);
  }

  return {
    schema,
    resolvers: {
      createAvatarUploadUrl({ input }: { input: CreateAvatarUploadUrlInput }, { viewer }) {
        requireRight(seatOf(world, viewer, input.organizationId), 'updateOrganization');
        oneOf(input.uploadProtocol, ['post-v1']);
        oneOf(input.entityType, ['organization']);
        const contentType = oneOf(input.contentType, Object.keys(extensions));
        // Both bounds are inclusive: 1 to 5,242,880 bytes pass, while 0 and 5,242,881 are refused.
        if (input.fileSizeBytes < 1 || input.fileSizeBytes > MAX_AVATAR_BYTES) {
          throw refusals.invalid('A picture may have up to 5 MiB');
        }
        // A random name gives each upload its own key, so a new picture does not overwrite the
        // current one before it is set. For 'image/jpeg' the name is a UUID followed by '.jpg'.
        const name = `${randomUUID()}.${extensions[contentType]}`;
        const form = objectStore.createForm(
          `${avatarFolder(input.organizationId)}${name}`,
          contentType,
          input.fileSizeBytes,
        );
        return { ...form, expiresAt: isoTime(form.expiresAtMs) };
      },

      setOrganizationAvatarFromUpload(
        { input }: { input: { organizationId: string; objectKey: string } },
        { viewer },
      ) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'updateOrganization');
        // The key comes from the client, so it must lie in this workspace's folder and name a
        // stored object. Either failure gets the same answer, which does not reveal whether a key
        // of another workspace exists.
        const isOwn = input.objectKey.startsWith(avatarFolder(input.organizationId));
        if (!isOwn || !objectStore.find(input.objectKey)) {
          throw refusals.invalid('There is no such uploaded picture');
        }
        return setAvatar(seat, {
          avatarType: 'image',
          avatarImage: objectStore.addressOf(input.objectKey),
        });
      },

      removeOrganizationAvatar({ input }: { input: { organizationId: string } }, { viewer }) {
        const seat = seatOf(world, viewer, input.organizationId);
        requireRight(seat, 'updateOrganization');
        // Only the record changes; the uploaded object is not touched here.
        return setAvatar(seat, { avatarType: 'initials', avatarImage: null });
      },
    },
  };
}

/**
 * The closing slash matters twice: the file name is appended directly to it, and it keeps the
 * prefix test for workspace 'a1' from accepting keys of 'a12'.
 */
function avatarFolder(organizationId: string): string {
  return `avatars/organizations/${organizationId}/`;
}

interface CreateAvatarUploadUrlInput {
  organizationId: string;
  uploadProtocol: string;
  entityType: string;
  entityId: string;
  contentType: string;
  fileSizeBytes: number;
}

const schema = /* GraphQL */ `
  input CreateAvatarUploadUrlInput {
    organizationId: ID!
    uploadProtocol: String!
    entityType: String!
    entityId: ID!
    contentType: String!
    fileSizeBytes: Int!
  }

  type AvatarUploadTarget {
    uploadUrl: String!
    method: String!
    fields: AWSJSON!
    objectKey: String!
    contentType: String!
    expiresAt: String!
  }

  input SetOrganizationAvatarFromUploadInput {
    organizationId: ID!
    objectKey: String!
  }

  input RemoveOrganizationAvatarInput {
    organizationId: ID!
  }

  extend type Mutation {
    createAvatarUploadUrl(input: CreateAvatarUploadUrlInput!): AvatarUploadTarget
    setOrganizationAvatarFromUpload(input: SetOrganizationAvatarFromUploadInput!): OrgPatchBatch
    removeOrganizationAvatar(input: RemoveOrganizationAvatarInput!): OrgPatchBatch
  }
`;
