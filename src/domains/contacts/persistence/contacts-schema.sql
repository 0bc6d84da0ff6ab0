-- Workspace contacts as one viewer (the signed-in Telegram user) sees them, with the caches filled on demand.
-- Revisions (…rev, …revision) are text and compare as text. Values "as sent" by the backend have no declared
-- type, so that they are read exactly as they were written.

-- The lifecycle row is the anchor of a contact: deleting it deletes the contact's projection with it, and a
-- "deleted" row stays as a tombstone. The caches of notes, timeline and people outlive a new baseline
-- that still holds their contact.
CREATE TABLE workspace_contact_lifecycle (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  status TEXT NOT NULL,
  lifecycle_rev TEXT,
  deletion_rev TEXT,
  updated_at_ms INTEGER,
  PRIMARY KEY (viewer_id, organization_id, contact_id)
) WITHOUT ROWID;

CREATE TABLE workspace_contacts (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  telegram_user_id TEXT,
  name TEXT,
  normalized_name TEXT NOT NULL DEFAULT '',
  folded_name TEXT,
  username TEXT,
  telegram_account_state TEXT,
  lifecycle_rev TEXT,
  shared_rev TEXT NOT NULL DEFAULT '',
  visibility_mode TEXT,
  access_count INTEGER,
  access_rev TEXT,
  record_owner_id TEXT,
  policy_revision TEXT NOT NULL DEFAULT '',
  shared_notes_rev TEXT,
  created_at,
  updated_at,
  rev TEXT,
  cached_at_ms INTEGER,
  profile_json TEXT,
  capabilities_json TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id),
  FOREIGN KEY (viewer_id, organization_id, contact_id)
    REFERENCES workspace_contact_lifecycle (viewer_id, organization_id, contact_id) ON DELETE CASCADE
);

-- The contacts in their order. A search walks this index alone; folded_name is the name as searches compare it.
CREATE INDEX workspace_contacts_search
  ON workspace_contacts (viewer_id, organization_id, normalized_name, contact_id, folded_name, username);

CREATE INDEX workspace_contacts_by_user
  ON workspace_contacts (viewer_id, organization_id, telegram_user_id);

CREATE TABLE workspace_contact_access_paths (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  workspace_granted INTEGER NOT NULL DEFAULT 0,
  workspace_rev TEXT NOT NULL DEFAULT '',
  viewer_granted INTEGER NOT NULL DEFAULT 0,
  viewer_rev TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (viewer_id, organization_id, contact_id),
  FOREIGN KEY (viewer_id, organization_id, contact_id)
    REFERENCES workspace_contact_lifecycle (viewer_id, organization_id, contact_id) ON DELETE CASCADE
) WITHOUT ROWID;

CREATE TABLE workspace_contact_viewer_overlays (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  viewer_access_json TEXT,
  private_notes_rev TEXT,
  overlay_rev TEXT NOT NULL DEFAULT '',
  viewer_access_granted INTEGER,
  viewer_access_rev TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id),
  FOREIGN KEY (viewer_id, organization_id, contact_id)
    REFERENCES workspace_contact_lifecycle (viewer_id, organization_id, contact_id) ON DELETE CASCADE
);

-- A contact is in one subgroup at most.
CREATE TABLE workspace_contact_subgroups (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  subgroup_id TEXT NOT NULL,
  rev TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id),
  FOREIGN KEY (viewer_id, organization_id, contact_id)
    REFERENCES workspace_contact_lifecycle (viewer_id, organization_id, contact_id) ON DELETE CASCADE
) WITHOUT ROWID;

-- An option that the backend names twice counts once.
CREATE TABLE workspace_contact_attribute_assignments (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  type TEXT NOT NULL,
  option_id TEXT NOT NULL,
  PRIMARY KEY (viewer_id, organization_id, contact_id, type, option_id) ON CONFLICT IGNORE,
  FOREIGN KEY (viewer_id, organization_id, contact_id)
    REFERENCES workspace_contact_lifecycle (viewer_id, organization_id, contact_id) ON DELETE CASCADE
) WITHOUT ROWID;

CREATE TABLE workspace_contact_snapshot_stage (
  snapshot_id TEXT NOT NULL,
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  payload_json TEXT NOT NULL,
  PRIMARY KEY (viewer_id, organization_id, snapshot_id, contact_id)
);

-- People with access to a contact, and their stage -------------------------------------------------------

CREATE TABLE workspace_contact_access_stage (
  snapshot_id TEXT NOT NULL,
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  access_id TEXT NOT NULL,
  telegram_user_id TEXT,
  is_record_owner INTEGER NOT NULL DEFAULT 0,
  has_imported_access INTEGER NOT NULL DEFAULT 0,
  has_granted_access INTEGER NOT NULL DEFAULT 0,
  imported_at,
  granted_at,
  granted_by_user_id TEXT,
  telegram_state,
  blocked_at,
  rev TEXT,
  capabilities_json TEXT,
  PRIMARY KEY (snapshot_id, access_id)
);

CREATE TABLE workspace_contact_user_access (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  access_id TEXT NOT NULL,
  telegram_user_id TEXT,
  is_record_owner INTEGER NOT NULL DEFAULT 0,
  has_imported_access INTEGER NOT NULL DEFAULT 0,
  has_granted_access INTEGER NOT NULL DEFAULT 0,
  imported_at,
  granted_at,
  granted_by_user_id TEXT,
  telegram_state,
  blocked_at,
  rev TEXT,
  capabilities_json TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id, access_id)
);

CREATE TABLE workspace_contact_access_state (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  access_rev TEXT,
  policy_revision TEXT,
  expected_count INTEGER NOT NULL DEFAULT 0,
  root_hash TEXT,
  initialized INTEGER NOT NULL DEFAULT 0,
  updated_at_ms INTEGER,
  PRIMARY KEY (viewer_id, organization_id, contact_id)
) WITHOUT ROWID;

-- Notes and timeline --------------------------------------------------------------------------------------

CREATE TABLE workspace_contact_notes (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  note_id TEXT NOT NULL,
  author_telegram_user_id TEXT,
  body TEXT,
  visibility TEXT,
  created_at,
  updated_at,
  rev TEXT,
  capabilities_json TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id, note_id)
);

CREATE TABLE workspace_contact_note_state (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  shared_notes_rev TEXT,
  private_notes_rev TEXT,
  policy_revision TEXT,
  integrity_hash TEXT,
  hash_version INTEGER,
  shared_count INTEGER NOT NULL DEFAULT 0,
  private_count INTEGER NOT NULL DEFAULT 0,
  updated_at_ms INTEGER,
  PRIMARY KEY (viewer_id, organization_id, contact_id)
) WITHOUT ROWID;

CREATE TABLE workspace_contact_timeline (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  contact_id TEXT NOT NULL,
  entry_id TEXT NOT NULL,
  kind TEXT,
  sort_key TEXT NOT NULL DEFAULT '',
  cached_at_ms INTEGER,
  payload_json TEXT,
  PRIMARY KEY (viewer_id, organization_id, contact_id, entry_id)
);

CREATE INDEX workspace_contact_timeline_newest
  ON workspace_contact_timeline (viewer_id, organization_id, contact_id, sort_key DESC, entry_id DESC);

-- Company and position labels -----------------------------------------------------------------------------

CREATE TABLE contact_attribute_options (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  type TEXT NOT NULL,
  option_id TEXT NOT NULL,
  name TEXT,
  normalized_name TEXT NOT NULL DEFAULT '',
  status TEXT,
  rev TEXT NOT NULL DEFAULT '',
  created_at,
  updated_at,
  deleted INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (viewer_id, organization_id, type, option_id)
);

-- One living label of a kind per name. A violation means that the local labels have to be reloaded.
CREATE UNIQUE INDEX contact_attribute_options_by_name
  ON contact_attribute_options (viewer_id, organization_id, type, normalized_name)
  WHERE deleted = 0;

CREATE TABLE contact_attribute_snapshot_stage (
  snapshot_id TEXT NOT NULL,
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  type TEXT NOT NULL,
  option_id TEXT NOT NULL,
  name TEXT,
  normalized_name TEXT NOT NULL DEFAULT '',
  status TEXT,
  rev TEXT NOT NULL DEFAULT '',
  created_at,
  updated_at,
  deleted INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (viewer_id, organization_id, snapshot_id, type, option_id)
);

-- How far the projections are in step with the backend ---------------------------------------------------

CREATE TABLE contact_projection_state (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'UNINITIALIZED',
  initialized INTEGER NOT NULL DEFAULT 0,
  cursor TEXT,
  policy_revision TEXT,
  projection_epoch INTEGER NOT NULL DEFAULT 0,
  integrity_cursor TEXT,
  integrity_root_hash TEXT,
  last_ok_ms INTEGER,
  last_error_code TEXT,
  retry_at_ms INTEGER,
  updated_at_ms INTEGER,
  PRIMARY KEY (viewer_id, organization_id)
);

CREATE TABLE contact_attribute_projection_state (
  viewer_id TEXT NOT NULL,
  organization_id TEXT NOT NULL,
  status TEXT NOT NULL DEFAULT 'UNINITIALIZED',
  initialized INTEGER NOT NULL DEFAULT 0,
  cursor TEXT,
  integrity_cursor TEXT,
  integrity_root_hash TEXT,
  last_ok_ms INTEGER,
  last_error_code TEXT,
  updated_at_ms INTEGER,
  PRIMARY KEY (viewer_id, organization_id)
);
