/*
 * Creates, changes and deletes workspaces and subgroups, and translates the avatar fields of the
 * forms into those of the requests. Workspaces are saved through
 * `window.zulvo.orgs.saveOrganization`, which can also take a picture upload and reports failures
 * in an `error` field that is turned into a thrown error here. Subgroups go through
 * `workspaceClient` after `subgroupFields` has replaced the picture type. Deletions need the id of
 * a privileged session, so a session has to be obtained first.
 */
import type {
  AvatarFields,
  AvatarUpload,
  PrivilegedSessionRequest,
} from '../../../shared/workspace-commands';
import { logged } from '../../foundation/observability';
import { depart } from './departures';
import { workspaceClient } from './workspaceClient';

export type AvatarType = 'initials' | 'icon' | 'image';

/** An avatar as the forms return it. */
interface AvatarDetails {
  avatar_type?: AvatarType;
  avatar_color?: string;
  avatar_icon?: string;
  avatar_image?: string | null;
  /** A new picture; ignored unless the type is "image". */
  avatar_upload?: AvatarUpload | null;
}

export interface NamedAvatarDetails extends AvatarDetails {
  name: string;
}

export const DEFAULT_WORKSPACE_AVATAR = {
  avatar_type: 'initials',
  avatar_color: '#8B5DFF',
  avatar_icon: 'rocket',
} as const;
export const DEFAULT_SUBGROUP_AVATAR = {
  avatar_type: 'initials',
  avatar_color: '#66e0c7',
  avatar_icon: 'rocket',
} as const;

/**
 * Defaults fill in only what is undefined or null, so an empty string is kept. The picture has no
 * default. Without defaults, as in the updates, a field that was not given stays undefined.
 */
function avatarFields(details: AvatarDetails, defaults: AvatarDetails = {}): AvatarFields {
  return {
    avatarType: details.avatar_type ?? defaults.avatar_type,
    avatarColor: details.avatar_color ?? defaults.avatar_color,
    avatarIcon: details.avatar_icon ?? defaults.avatar_icon,
    avatarImage: details.avatar_image,
  };
}

/** Subgroups have no pictures. */
function subgroupFields<Details extends Partial<NamedAvatarDetails>>(
  details: Details,
  defaults?: AvatarDetails,
) {
  // A missing type stays undefined, so that a new subgroup gets the default type and an update
  // does not name one.
  const avatar_type = details.avatar_type === 'image' ? 'initials' : details.avatar_type;
  // Null and an empty text both become undefined here, so neither reaches the request.
  const avatar_image = details.avatar_image || undefined;
  return {
    name: details.name as Details['name'],
    ...avatarFields({ ...details, avatar_type, avatar_image }, defaults),
  };
}

/** Creates a workspace. One with a picture has the default avatar until the upload is complete. */
export function saveNewOrganization(name: string, details: AvatarDetails = {}) {
  return logged('Error creating organization:', async () => {
    // An upload counts only together with the type "image". The last operand turns the false or
    // null that the condition can yield into undefined.
    const upload = (details.avatar_type === 'image' && details.avatar_upload) || undefined;
    const { ok, orgId, error } = await window.zulvo.orgs.saveOrganization({
      requestId: crypto.randomUUID(),
      name,
      ...avatarFields(upload ? {} : details, DEFAULT_WORKSPACE_AVATAR),
      upload,
    });
    // An id can come together with an error when the workspace exists but a later step failed.
    // That is thrown as well, for example as "Upload failed (workspace w1 was created)", so
    // callers receive an id only after full success.
    if (orgId && !error) return { ok, orgId };
    const reason = error || 'Organization creation failed';
    throw new Error(orgId ? `${reason} (workspace ${orgId} was created)` : reason);
  });
}

/** Saves the given name and avatar fields. A picture stays unless another type or a new upload is given. */
export function updateOrganizationAvatar(
  organizationId: string,
  {
    name,
    avatar_upload: upload,
    avatar_had_image: hadImage = false,
    ...details
  }: Partial<NamedAvatarDetails> & { avatar_had_image?: boolean },
) {
  return logged('Error updating organization avatar:', async () => {
    if (!organizationId) throw new Error('Missing organizationId for updateOrganizationAvatar');
    // An omitted type is not plain: a change of the name alone must not remove the picture. With
    // the type "icon" and `avatar_had_image` set, `removeAvatar` is true, `avatarImage` is null
    // and any upload is ignored.
    const isPlain = details.avatar_type !== undefined && details.avatar_type !== 'image';
    // A new upload is sent without type, colour and icon; otherwise the avatar fields are sent
    // without an upload.
    const result = await window.zulvo.orgs.saveOrganization({
      requestId: crypto.randomUUID(),
      organizationId,
      name,
      removeAvatar: isPlain && hadImage,
      ...(upload && !isPlain
        ? { upload }
        : avatarFields({ ...details, avatar_image: isPlain ? null : undefined })),
    });
    if (result.error) throw new Error(result.error);
    return result;
  });
}

export function createSubgroupWithDefaults(organizationId: string, details: NamedAvatarDetails) {
  return logged('Error creating subgroup:', () =>
    workspaceClient.createSubgroup({ organizationId, ...subgroupFields(details, DEFAULT_SUBGROUP_AVATAR) }),
  );
}

export function updateSubgroupDetails(
  organizationId: string,
  subgroupId: string,
  details: Partial<NamedAvatarDetails>,
) {
  return logged('Error updating subgroup:', () =>
    workspaceClient.updateSubgroup({ organizationId, subgroupId, ...subgroupFields(details) }),
  );
}

export function beginPrivilegedSession(request: PrivilegedSessionRequest) {
  return workspaceClient.startPrivilegedSession(request);
}

/**
 * The departure is recorded before the request is sent, so a workspace that disappears before the
 * response arrives is already known to be the user's own doing.
 */
export function deleteOrganizationWithSession(organizationId: string, privSessionId: string) {
  return depart(organizationId, () => workspaceClient.deleteOrganization({ organizationId, privSessionId }));
}

/**
 * This is not a departure, because the user's place in the workspace itself remains.
 */
export function deleteSubgroupWithSession(organizationId: string, subgroupId: string, privSessionId: string) {
  return workspaceClient.deleteSubgroup({ organizationId, subgroupId, privSessionId });
}
