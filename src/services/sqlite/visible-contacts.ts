/**
 * The contacts of the workspace `@workspaceId` that `@viewerId` may see, as a sub-select: `contact_id`, `user_id`,
 * `name`, `username`, and `subgroup_id` while that subgroup exists.
 */
export const visibleContactsSql = `
  SELECT contact_id, contact.telegram_user_id AS user_id, contact.name, contact.username, subgroup.id AS subgroup_id
  FROM workspace_contacts contact
    JOIN workspace_contact_lifecycle lifecycle USING (viewer_id, organization_id, contact_id)
    JOIN workspace_contact_access_paths access USING (viewer_id, organization_id, contact_id)
    LEFT JOIN workspace_contact_subgroups placed USING (viewer_id, organization_id, contact_id)
    LEFT JOIN subgroups subgroup
      ON subgroup.id = placed.subgroup_id AND subgroup.organizationId = @workspaceId AND subgroup.status = 'active'
  WHERE viewer_id = @viewerId AND organization_id = @workspaceId AND lifecycle.status = 'active'
    AND (access.workspace_granted = 1 OR access.viewer_granted = 1)
    AND CASE WHEN json_valid(capabilities_json) THEN json_extract(capabilities_json, '$.canView') END = 1`;
