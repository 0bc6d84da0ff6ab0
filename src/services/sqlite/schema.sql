-- The whole local database, installed into an empty file and after every cache reset.
--
--   app_meta                   key and value: schema version, account owner, pending resets  core
--   td_*                       mirror of the Telegram account                               telegram
--   td_bulk_membership_*       paced membership jobs, kept across cache resets              operations
--   group_creations            groups that are not in their workspace yet, kept likewise   operations
--   dismissed_chat_repairs     what the user has read of failed repairs, kept likewise    operations
--   membership_workflows       membership changes under way, kept across cache resets       operations
--   organizations … org_*      workspaces, their sync state, notifications and activity     sync
--   workspace_contact*, contact_*   contacts, in contacts-schema.sql                        contacts
--
-- Conventions
--   Telegram ids are text. Flags are 0 or 1. Names ending in _ms or Ms are milliseconds since the epoch;
--   so is updated_at. Telegram's own dates are seconds.
--   Long JSON stands last in a row, so that reading the short columns does not walk through it.
--   GENERATED columns lift out of the JSON what lists filter and join by; nobody writes them.
--   No index or column may call a function of ours: the file must stay open to any SQLite tool.

CREATE TABLE IF NOT EXISTS app_meta (
  k TEXT PRIMARY KEY,
  v TEXT NOT NULL
);

-- Telegram: chats and their places in the chat lists ------------------------------------------------------

-- raw_json is valid JSON or null; anything else is refused.
CREATE TABLE td_chats (
  chat_id TEXT PRIMARY KEY NOT NULL,
  title TEXT,
  type TEXT,
  access_state TEXT,
  unread_count INTEGER,
  is_muted INTEGER NOT NULL DEFAULT 0,
  last_message_id TEXT,
  last_message_date INTEGER,
  last_message_is_outgoing INTEGER NOT NULL DEFAULT 0,
  last_read_outbox_message_id TEXT,
  can_be_deleted_for_all_users INTEGER,
  avatar_small_file_id TEXT,
  updated_at INTEGER NOT NULL DEFAULT 0,
  supergroup_id TEXT GENERATED ALWAYS AS (json_extract(raw_json, '$.type.supergroup_id')) STORED,
  basic_group_id TEXT GENERATED ALWAYS AS (json_extract(raw_json, '$.type.basic_group_id')) STORED,
  peer_user_id TEXT GENERATED ALWAYS AS (json_extract(raw_json, '$.type.user_id')) STORED,
  is_channel INTEGER GENERATED ALWAYS AS (json_extract(raw_json, '$.type.is_channel')) STORED,
  is_forum INTEGER GENERATED ALWAYS AS (json_extract(raw_json, '$.type.is_forum')) STORED,
  is_marked_as_unread INTEGER GENERATED ALWAYS AS (json_extract(raw_json, '$.is_marked_as_unread')) STORED,
  draft_json TEXT GENERATED ALWAYS AS (raw_json -> '$.draft_message') STORED,
  folded_title TEXT,
  username TEXT,
  avatar_small_local_path TEXT,
  last_message_text TEXT,
  last_message_sending_state_json TEXT,
  block_list TEXT,
  permissions_json TEXT,
  raw_json TEXT
);

-- Serves WHERE clauses that spell out both JSON conditions and the cast exactly as here.
CREATE INDEX idx_td_chats_supergroup_id
  ON td_chats (CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT))
  WHERE raw_json IS NOT NULL AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup';

-- A search walks this index alone, newest chat first. folded_title is the title as searches compare it; username is that
-- of the chat's user or supergroup, kept current by the triggers below their tables.
CREATE INDEX td_chats_search
  ON td_chats (last_message_date DESC, CAST(chat_id AS INTEGER) DESC, folded_title, username, access_state, chat_id);

CREATE INDEX td_chats_of_user ON td_chats (peer_user_id) WHERE peer_user_id IS NOT NULL;

-- folder_id is -1 in the main list and the archive. A list is read by
--   ORDER BY is_pinned DESC, sort_key DESC, chat_number DESC
-- and continued by (is_pinned, sort_key, chat_number) < (…): both run on the index alone.
CREATE TABLE td_chat_positions (
  list_kind TEXT NOT NULL CHECK (list_kind IN ('main', 'archive', 'folder')),
  folder_id INTEGER NOT NULL DEFAULT -1,
  chat_id TEXT NOT NULL,
  is_pinned INTEGER NOT NULL DEFAULT 0,
  order_key INTEGER,
  pin_order_key INTEGER,
  updated_at INTEGER NOT NULL DEFAULT 0,
  hydration_generation TEXT,
  json_payload TEXT,
  sort_key INTEGER GENERATED ALWAYS AS (COALESCE(pin_order_key, order_key)) STORED,
  chat_number INTEGER GENERATED ALWAYS AS (CAST(chat_id AS INTEGER)) STORED,
  PRIMARY KEY (chat_id, list_kind, folder_id)
) WITHOUT ROWID;

CREATE INDEX td_chat_positions_in_list
  ON td_chat_positions (list_kind, folder_id, is_pinned DESC, sort_key DESC, chat_number DESC);

CREATE TABLE td_unread_counts (
  list_kind TEXT NOT NULL,
  folder_id INTEGER NOT NULL DEFAULT -1,
  unread_count INTEGER NOT NULL DEFAULT 0,
  unread_unmuted_count INTEGER NOT NULL DEFAULT 0,
  marked_as_unread_count INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (list_kind, folder_id)
) WITHOUT ROWID;

-- What the user has set for all private chats, all groups and all channels.
CREATE TABLE td_notification_scopes (
  scope TEXT PRIMARY KEY NOT NULL,
  settings_json TEXT NOT NULL
) WITHOUT ROWID;

CREATE TABLE td_folders (
  folder_id INTEGER PRIMARY KEY,
  title TEXT,
  icon_name TEXT,
  order_index INTEGER,
  updated_at INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE td_forum_topics (
  chat_id TEXT NOT NULL,
  message_thread_id TEXT NOT NULL,
  name TEXT,
  icon_custom_emoji_id TEXT,
  icon_color INTEGER,
  is_general INTEGER NOT NULL DEFAULT 0,
  is_closed INTEGER NOT NULL DEFAULT 0,
  is_hidden INTEGER NOT NULL DEFAULT 0,
  is_pinned INTEGER NOT NULL DEFAULT 0,
  unread_count INTEGER NOT NULL DEFAULT 0,
  last_message_date INTEGER,
  order_key INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL DEFAULT 0,
  raw_json TEXT,
  PRIMARY KEY (chat_id, message_thread_id)
);

-- A forum's unread count is the sum over its topics, while these know its newest message.
CREATE INDEX td_forum_topics_unread ON td_forum_topics (chat_id, unread_count, last_message_date);

-- Telegram: people and groups -----------------------------------------------------------------------------

CREATE TABLE td_users (
  user_id TEXT PRIMARY KEY NOT NULL,
  first_name TEXT,
  last_name TEXT,
  username TEXT,
  phone_number TEXT,
  is_contact INTEGER NOT NULL DEFAULT 0,
  is_bot INTEGER GENERATED ALWAYS AS (
    CASE WHEN json_valid(raw_json)
      THEN COALESCE(json_extract(raw_json, '$.type._'), json_extract(raw_json, '$.type.@type'), '') = 'userTypeBot'
      ELSE 0 END) STORED,
  avatar_small_file_id TEXT,
  avatar_small_local_path TEXT,
  updated_at INTEGER NOT NULL DEFAULT 0,
  raw_json TEXT
);

CREATE INDEX td_users_contacts ON td_users (user_id) WHERE is_contact = 1;

-- The few whom the mirror cannot name. Serves WHERE clauses that spell out this condition exactly.
CREATE INDEX td_users_nameless ON td_users (user_id)
  WHERE raw_json IS NULL OR TRIM(COALESCE(first_name, '') || COALESCE(last_name, '') || COALESCE(username, '')) = '';

CREATE TRIGGER td_users_named AFTER INSERT ON td_users WHEN NEW.username IS NOT NULL BEGIN
  UPDATE td_chats SET username = NEW.username WHERE peer_user_id = NEW.user_id;
END;

CREATE TRIGGER td_users_renamed AFTER UPDATE OF username ON td_users WHEN NEW.username IS NOT OLD.username BEGIN
  UPDATE td_chats SET username = NEW.username WHERE peer_user_id = NEW.user_id;
END;

CREATE TABLE td_basic_groups (
  basic_group_id TEXT PRIMARY KEY NOT NULL,
  member_count INTEGER,
  updated_at INTEGER NOT NULL DEFAULT 0,
  status_raw TEXT,
  raw_json TEXT
);

CREATE TABLE td_basic_group_full_info (
  basic_group_id TEXT PRIMARY KEY NOT NULL,
  description TEXT,
  invite_link TEXT,
  updated_at INTEGER NOT NULL DEFAULT 0,
  raw_json TEXT
);

CREATE TABLE td_supergroups (
  supergroup_id TEXT PRIMARY KEY NOT NULL,
  username TEXT,
  member_count INTEGER,
  is_channel INTEGER NOT NULL DEFAULT 0,
  is_forum INTEGER GENERATED ALWAYS AS (
    CASE WHEN json_valid(raw_json) THEN json_extract(raw_json, '$.is_forum') END) STORED,
  has_linked_chat INTEGER NOT NULL DEFAULT 0,
  updated_at INTEGER NOT NULL DEFAULT 0,
  status_raw TEXT,
  raw_json TEXT
);

CREATE TRIGGER td_supergroups_named AFTER INSERT ON td_supergroups WHEN NEW.username IS NOT NULL BEGIN
  UPDATE td_chats SET username = NEW.username WHERE raw_json IS NOT NULL
    AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup'
    AND CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT) = NEW.supergroup_id;
END;

CREATE TRIGGER td_supergroups_renamed AFTER UPDATE OF username ON td_supergroups WHEN NEW.username IS NOT OLD.username BEGIN
  UPDATE td_chats SET username = NEW.username WHERE raw_json IS NOT NULL
    AND json_extract(raw_json, '$.type._') = 'chatTypeSupergroup'
    AND CAST(json_extract(raw_json, '$.type.supergroup_id') AS TEXT) = NEW.supergroup_id;
END;

CREATE TABLE td_supergroup_full_info (
  supergroup_id TEXT PRIMARY KEY NOT NULL,
  description TEXT,
  member_count INTEGER,
  can_get_members INTEGER NOT NULL DEFAULT 0,
  invite_link TEXT,
  slow_mode_delay INTEGER,
  upgraded_from_basic_group_id TEXT GENERATED ALWAYS AS (
    CASE WHEN json_valid(raw_json) THEN json_extract(raw_json, '$.upgraded_from_basic_group_id') END) STORED,
  updated_at INTEGER NOT NULL DEFAULT 0,
  raw_json TEXT
);

CREATE INDEX td_supergroup_full_info_upgraded_from
  ON td_supergroup_full_info (upgraded_from_basic_group_id)
  WHERE upgraded_from_basic_group_id IS NOT NULL;

-- Membership work that must outlive a cache reset ---------------------------------------------------------

-- Listed newest first by rowid.
CREATE TABLE IF NOT EXISTS membership_workflows (
  id TEXT PRIMARY KEY,
  viewer_id TEXT NOT NULL,
  request_id TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  UNIQUE (viewer_id, request_id)
);

-- A group that was asked of Telegram for a workspace, until it is there; subgroup_id is '' for none.
CREATE TABLE IF NOT EXISTS group_creations (
  organization_id TEXT NOT NULL,
  subgroup_id TEXT NOT NULL,
  title TEXT NOT NULL,
  begun_at INTEGER NOT NULL, -- by Telegram's clock, in seconds
  chat_id TEXT, -- NULL until Telegram has told it
  PRIMARY KEY (organization_id, subgroup_id, title)
);

-- Failed repairs of workspace chats that the user has dismissed, by what had failed.
CREATE TABLE IF NOT EXISTS dismissed_chat_repairs (
  organization_id TEXT NOT NULL,
  chat_id TEXT NOT NULL,
  signature TEXT NOT NULL,
  PRIMARY KEY (organization_id, chat_id)
);

CREATE TABLE IF NOT EXISTS td_bulk_membership_jobs (
  job_id TEXT PRIMARY KEY NOT NULL,
  account_user_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  subgroup_id TEXT NOT NULL DEFAULT '',
  action TEXT NOT NULL,
  status TEXT NOT NULL,
  total_assignments INTEGER NOT NULL DEFAULT 0,
  total_tasks INTEGER NOT NULL DEFAULT 0,
  completed_tasks INTEGER NOT NULL DEFAULT 0,
  succeeded_assignments INTEGER NOT NULL DEFAULT 0,
  failed_assignments INTEGER NOT NULL DEFAULT 0,
  cancelled_assignments INTEGER NOT NULL DEFAULT 0,
  min_delay_ms INTEGER NOT NULL,
  max_delay_ms INTEGER NOT NULL,
  pause_until_ms INTEGER NOT NULL DEFAULT 0,
  error_message TEXT,
  created_at_ms INTEGER NOT NULL,
  updated_at_ms INTEGER NOT NULL,
  completed_at_ms INTEGER,
  dismissed_at_ms INTEGER,
  -- Everybody whom the job concerns; its tasks only know who is left.
  user_ids_json TEXT NOT NULL DEFAULT '[]',
  -- Why the job waits, when neither the user nor a time says so.
  hold_reason TEXT
);

CREATE TABLE IF NOT EXISTS td_bulk_membership_tasks (
  task_id TEXT PRIMARY KEY NOT NULL,
  job_id TEXT NOT NULL REFERENCES td_bulk_membership_jobs (job_id) ON DELETE CASCADE,
  chat_id TEXT NOT NULL,
  chunk_index INTEGER NOT NULL,
  execution_mode TEXT NOT NULL DEFAULT 'bulk' CHECK (execution_mode IN ('bulk', 'single')),
  user_ids_json TEXT NOT NULL,
  logical_count INTEGER NOT NULL,
  success_count INTEGER NOT NULL DEFAULT 0,
  failed_users_json TEXT,
  status TEXT NOT NULL,
  attempt_count INTEGER NOT NULL DEFAULT 0,
  next_attempt_at_ms INTEGER NOT NULL DEFAULT 0,
  error_code TEXT,
  error_message TEXT,
  started_at_ms INTEGER,
  completed_at_ms INTEGER,
  -- Under which the workspace knew the chat, where the task has moved to the supergroup that it became.
  managed_chat_id TEXT
);

CREATE INDEX IF NOT EXISTS td_bulk_membership_tasks_of_job
  ON td_bulk_membership_tasks (job_id, chunk_index, chat_id);

-- The queue takes every chat's first slice before any second one.
CREATE INDEX IF NOT EXISTS td_bulk_membership_tasks_open
  ON td_bulk_membership_tasks (job_id, chunk_index, chat_id) WHERE status IN ('pending', 'running');

CREATE INDEX IF NOT EXISTS td_bulk_membership_tasks_failed
  ON td_bulk_membership_tasks (job_id, chunk_index, chat_id) WHERE failed_users_json IS NOT NULL;

-- Workspaces ----------------------------------------------------------------------------------------------

-- The four record tables hold the backend's values with the JSON type in which they came: hashes are computed
-- over them. Hence no declared types, and no further column: each would change every hash.

CREATE TABLE organizations (
  id PRIMARY KEY NOT NULL,
  name,
  creatorTelegramId,
  creationDate,
  subgroupsCount,
  chatsCount,
  usersCount,
  avatarType,
  avatarColor,
  avatarIcon,
  avatarImage,
  quickLinks,
  rev TEXT NOT NULL DEFAULT '',
  status,
  updated_at_ms INTEGER
);

CREATE TABLE subgroups (
  id PRIMARY KEY NOT NULL,
  organizationId,
  name,
  creatorTelegramId,
  creationDate,
  chatsCount,
  usersCount,
  avatarType,
  avatarColor,
  avatarIcon,
  avatarImage,
  rev TEXT NOT NULL DEFAULT '',
  status,
  updated_at_ms INTEGER
);

CREATE INDEX subgroups_of_organization ON subgroups (organizationId);

CREATE TABLE group_chats (
  id PRIMARY KEY NOT NULL,
  organizationId,
  telegramChatId,
  onboardedByOrgId,
  onboardedByUserId,
  subgroupId,
  subgroupAddedByUserId,
  creationDate,
  type,
  rev TEXT NOT NULL DEFAULT '',
  status,
  updated_at_ms INTEGER
);

CREATE INDEX group_chats_of_organization ON group_chats (organizationId, telegramChatId);

CREATE TABLE memberships (
  id PRIMARY KEY NOT NULL,
  organizationId,
  entityId,
  entityType,
  telegramUserId,
  role,
  joinedAt,
  invitationStatus,
  invitedByTelegramId,
  invitedAt,
  invitationNote,
  rev TEXT NOT NULL DEFAULT '',
  status,
  updated_at_ms INTEGER
);

-- Who belongs to a workspace or subgroup, and the counts by role.
CREATE INDEX memberships_of_entity
  ON memberships (organizationId, entityType, entityId, telegramUserId, status, role, invitationStatus);

-- Where one person belongs, and in which role.
CREATE INDEX memberships_of_user
  ON memberships (telegramUserId, organizationId, entityType, status, role, entityId);

CREATE TABLE organization_quick_links (
  organization_id TEXT PRIMARY KEY NOT NULL,
  links_json TEXT NOT NULL,
  links_is_set INTEGER CHECK (links_is_set IN (0, 1)),
  revision TEXT NOT NULL DEFAULT '',
  updated_at_ms INTEGER
);

CREATE TABLE org_sync_state (
  org_id TEXT PRIMARY KEY NOT NULL,
  status TEXT NOT NULL,
  cursor TEXT,
  last_ok_ms INTEGER,
  last_error_code TEXT,
  retry_at_ms INTEGER,
  loaded_at_ms INTEGER,
  updated_at_ms INTEGER
);

CREATE TABLE org_integrity_state (
  org_id TEXT PRIMARY KEY NOT NULL,
  audit_cursor TEXT,
  backend_root_hash TEXT,
  local_root_hash TEXT,
  hash_version INTEGER,
  result TEXT,
  mismatch_count INTEGER NOT NULL DEFAULT 0,
  consecutive_failures INTEGER NOT NULL DEFAULT 0,
  last_checked_ms INTEGER,
  last_error TEXT,
  last_repair_attempt_ms INTEGER
);

CREATE TABLE org_notifications (
  cursor TEXT PRIMARY KEY NOT NULL,
  orgId TEXT NOT NULL,
  tsMs INTEGER,
  op TEXT,
  entityType TEXT,
  entityId TEXT,
  payloadJson TEXT,
  fetchedAtMs INTEGER
);

CREATE INDEX org_notifications_of_organization ON org_notifications (orgId, cursor DESC);

CREATE TABLE org_notification_state (
  orgId TEXT PRIMARY KEY NOT NULL,
  oldestLoadedCursor TEXT,
  newestLoadedCursor TEXT,
  nextCursor TEXT,
  readCursor TEXT,
  readAtMs INTEGER,
  unreadCount INTEGER NOT NULL DEFAULT 0,
  hasMore INTEGER NOT NULL DEFAULT 0,
  updatedAtMs INTEGER
);

CREATE TABLE workspace_activity_cache (
  viewer_id TEXT NOT NULL,
  org_id TEXT NOT NULL,
  event_id TEXT NOT NULL,
  position TEXT NOT NULL,
  ts_ms INTEGER NOT NULL,
  audience TEXT NOT NULL,
  contact_id TEXT,
  entry_json TEXT NOT NULL,
  PRIMARY KEY (viewer_id, org_id, event_id)
);

CREATE INDEX workspace_activity_cache_order
  ON workspace_activity_cache (viewer_id, org_id, ts_ms DESC, event_id);

CREATE TABLE workspace_activity_cache_state (
  viewer_id TEXT NOT NULL,
  org_id TEXT NOT NULL,
  cursor TEXT,
  older_cursor TEXT,
  read_position TEXT NOT NULL DEFAULT '0',
  unread_count INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (viewer_id, org_id)
);

-- CONTACTS_DOMAIN_SCHEMA_INSTALL_POINT
