/**
 * A workspace's contacts as one viewer sees them. Revisions are opaque texts of the backend: a later one sorts after
 * an earlier one.
 */

export type ContactVisibility = 'workspace' | 'limited' | 'private';

/** What the viewer may do with a contact. */
export interface ContactCapabilities {
  canView: boolean;
  canEditFields: boolean;
  canAddNote: boolean;
  canStartChat: boolean;
  canManageVisibility: boolean;
  canManageIncludedPeople: boolean;
  canModerateSharedNotes: boolean;
  canTransferOwnership: boolean;
  canDeleteFromWorkspace: boolean;
  canRemoveSelf: boolean;
  isRecordOwner: boolean;
  hasImportedAccess: boolean;
  hasGrantedAccess: boolean;
  assignableSubgroupIds: string[];
  removableSubgroupIds: string[];
}

/** Stands in for capabilities that are missing or unreadable: nothing is allowed. */
export const defaultContactCapabilities: ContactCapabilities = {
  canView: false,
  canEditFields: false,
  canAddNote: false,
  canStartChat: false,
  canManageVisibility: false,
  canManageIncludedPeople: false,
  canModerateSharedNotes: false,
  canTransferOwnership: false,
  canDeleteFromWorkspace: false,
  canRemoveSelf: false,
  isRecordOwner: false,
  hasImportedAccess: false,
  hasGrantedAccess: false,
  assignableSubgroupIds: [],
  removableSubgroupIds: [],
};

/** One of the two ways by which a contact reaches the viewer: through the workspace, or personally. */
export interface ContactAccessPath {
  granted: boolean;
  rev: string;
}

/** One person's access to one contact. */
export interface ContactAccessEntry {
  id: string;
  organizationId: string;
  contactId: string;
  telegramUserId: string;
  isRecordOwner: boolean;
  hasImportedAccess: boolean;
  hasGrantedAccess: boolean;
  importedAt: string | null;
  grantedAt: string | null;
  grantedByUserId: string | null;
  /** "blocked" when this person's Telegram relation with the contact is blocked. */
  telegramState: string;
  blockedAt: string | null;
  rev: string;
  /** What the viewer may do with this entry. */
  capabilities: { canRemoveGrant: boolean; canTransferOwnershipTo: boolean } | null;
}

export type ContactAttributeType = 'company' | 'position';

/** A company or position label of a workspace. */
export interface ContactAttributeOption {
  id: string;
  organizationId: string;
  type: ContactAttributeType;
  name: string;
  /** The backend's comparison form of the name; absent on a label that is not known locally. */
  normalizedName?: string;
  status: 'active' | 'archived';
  rev: string;
  createdAt?: string;
  updatedAt?: string;
  /** Absent on the labels inside a contact. */
  deleted?: boolean;
}

/** What all who see a contact see alike, apart from its labels and subgroup. */
interface ContactProfile {
  id: string;
  organizationId: string;
  telegramUserId: string;
  name: string;
  firstName?: string | null;
  lastName?: string | null;
  /** Telegram ids of the workspace's people who know this person. */
  knownByUserIds?: string[] | null;
  username: string | null;
  /** "deleted" for an account that no longer exists. */
  telegramAccountState: string;
  lifecycleRev: string;
  sharedRev: string;
  visibilityMode: ContactVisibility;
  /** The number of included people, and the revision of their list. */
  accessCount: number;
  accessRev: string;
  recordOwnerId: string;
  companyOptionIds: string[];
  positionOptionIds: string[];
  sharedNotesRev: string | null;
  createdAt: string;
  updatedAt: string;
  rev: string;
}

/** A contact as the page gets it. */
export interface ContactRecord extends ContactProfile {
  workspaceAccess: ContactAccessPath;
  viewerAccessPath: ContactAccessPath;
  overlayRev: string | null;
  /** The policy under which `viewerCapabilities` were computed. */
  policyRevision: string;
  /** Whether `viewerCapabilities` may be relied on now. */
  capabilityFreshness: 'fresh' | 'refreshing' | 'missing';
  viewerCapabilities: ContactCapabilities;
  /** The viewer's own entry among the included people. */
  viewerAccess: ContactAccessEntry | null;
  /** The included people as far as they are known locally. */
  includedPeople: ContactAccessEntry[];
  companies: ContactAttributeOption[];
  positions: ContactAttributeOption[];
  privateNotesRev: string | null;
  subgroupId: string | null;
  /** Absent on a record that was not read from the local copy. */
  subgroupRev?: string | null;
}

/** The part of a contact that the whole workspace shares, as the backend sends it. */
export interface ContactSharedCore extends ContactProfile {
  subgroupAssignment: {
    id: string;
    organizationId: string;
    contactId: string;
    subgroupId: string;
    rev: string;
  } | null;
}

/** The part of a contact that belongs to the viewer alone, as the backend sends it. */
export interface ContactViewerOverlay {
  contactId: string;
  viewerId: string;
  privateNotesRev: string | null;
  overlayRev: string | null;
  viewerAccessGranted: boolean;
  viewerAccessRev: string | null;
  viewerAccess: ContactAccessEntry | null;
}

/** One whole contact as the backend sends it to one viewer. */
export interface ContactProjectionBundle {
  policyRevision: string;
  sharedCore: ContactSharedCore;
  viewerOverlay: ContactViewerOverlay;
  capabilities: ContactCapabilities;
  workspaceAccess: ContactAccessPath;
  viewerAccess: ContactAccessPath;
}

export type ContactChangeKind = 'contacts' | 'attributes' | 'notes' | 'activity';

/** One change of one contact, from a catch-up page, a real-time batch or the answer to a mutation. */
export interface ContactProjectionEvent {
  id: string;
  op: 'UPSERT' | 'REMOVE';
  contactId: string;
  rev: string;
  /** In catch-up pages only. */
  tsMs?: number;
  changeKind: ContactChangeKind;
  /** What happened; without it, `op` decides between a deletion and an update. */
  eventKind?: string | null;
  /** The new grant of an event that sets an access path. */
  granted?: boolean | null;
  bundle?: ContactProjectionBundle | null;
  /** These three are in real-time batches only. */
  sharedCore?: ContactSharedCore | null;
  viewerOverlay?: ContactViewerOverlay | null;
  option?: ContactAttributeOption | null;
}

export type ContactNoteVisibility = 'shared' | 'only_me';

export interface ContactNote {
  id: string;
  authorTelegramUserId: string;
  body: string;
  visibility: ContactNoteVisibility;
  createdAt: string;
  updatedAt: string;
  rev: string;
  capabilities: { canEdit: boolean; canDelete: boolean };
}

/** All notes on one contact that the viewer may read. */
export interface ContactNotesPayload {
  /** Newest first. */
  items: ContactNote[];
  sharedCount: number;
  privateCount: number;
  sharedNotesRev: string | null;
  privateNotesRev: string | null;
  policyRevision: string;
  integrityHash: string;
  hashVersion: number;
}

/** The stored notes, and how they compare with the revisions that the contact names. */
export interface ContactNotesState {
  payload: ContactNotesPayload | null;
  status: 'missing' | 'invalid' | 'fresh' | 'ahead' | 'stale';
}

export interface ContactTimelineEntry {
  id: string;
  kind: string;
  /** Its `createdAt` orders the entries. */
  payload: Record<string, unknown>;
}

export interface ContactNotification {
  id: string;
  contactId: string;
  contactName: string | null;
  eventType: string;
  createdAt: string;
  actorId: string | null;
  subgroupId: string | null;
  subgroupName: string | null;
}

/** How the viewer relates to a contact that they see. */
export type ContactPresenceStatus = 'record_owner' | 'imported_by_me' | 'granted_to_me' | 'workspace_visible';

export type ContactProjectionStatus =
  'UNINITIALIZED' | 'BASELINE_LOADING' | 'SYNCED' | 'DEGRADED' | 'REPAIRING';
