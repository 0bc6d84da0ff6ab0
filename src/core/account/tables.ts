/** The tables that hold account data, in the order in which they are emptied. A new table belongs in one of the lists. */

/** What is fetched about single contacts on demand, and deleted with its contact. */
export const contactCacheTables = [
  'workspace_contact_access_stage',
  'workspace_contact_timeline',
  'workspace_contact_notes',
  'workspace_contact_note_state',
  'workspace_contact_user_access',
  'workspace_contact_access_state',
] as const;

export const contactTables = [
  ...contactCacheTables,
  'workspace_contact_snapshot_stage',
  'workspace_contact_attribute_assignments',
  'workspace_contact_subgroups',
  'workspace_contact_viewer_overlays',
  'workspace_contact_access_paths',
  'workspace_contacts',
  'workspace_contact_lifecycle',
  'contact_projection_state',
  'contact_attribute_snapshot_stage',
  'contact_attribute_options',
  'contact_attribute_projection_state',
] as const;

export const accountWorkspaceTables = [
  ...contactTables,
  'workspace_activity_cache',
  'workspace_activity_cache_state',
  'org_notifications',
  'org_notification_state',
  'org_integrity_state',
  'org_sync_state',
  'organization_quick_links',
  'memberships',
  'group_chats',
  'subgroups',
  'organizations',
] as const;

export const accountTelegramTables = [
  'membership_workflows',
  'group_creations',
  'dismissed_chat_repairs',
  'td_bulk_membership_tasks',
  'td_bulk_membership_jobs',
  'td_forum_topics',
  'td_unread_counts',
  'td_notification_scopes',
  'td_chat_positions',
  'td_chats',
  'td_folders',
  'td_users',
  'td_basic_group_full_info',
  'td_basic_groups',
  'td_supergroup_full_info',
  'td_supergroups',
] as const;
