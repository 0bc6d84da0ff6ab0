import type { LabelType, Visibility } from '../../world/contacts';

/** Records are never changed in place, so that a snapshot is a plain list of them. */
export interface Contact {
  id: string;
  telegramUserId: string;
  name: string;
  firstName: string | null;
  lastName: string | null;
  username: string | null;
  telegramAccountState: 'active' | 'deleted';
  visibility: Visibility;
  ownerId: string;
  /** The included people, the owner among them. */
  holders: readonly Holder[];
  labelIds: Record<LabelType, readonly string[]>;
  subgroup: { id: string; rev: string } | null;
  notes: readonly Note[];
  sharedNotesRev: string | null;
  /** By the Telegram id of their author. */
  privateNotesRevs: Readonly<Record<string, string>>;
  isDeleted: boolean;
  createdAt: string;
  updatedAt: string;
  /** The revisions of its creation, its last change visible to others, and its last change of access. */
  lifecycleRev: string;
  sharedRev: string;
  accessRev: string;
}

/** Somebody who sees a contact whatever its visibility. */
export interface Holder {
  userId: string;
  importedAt: string | null;
  grant: { at: string; byUserId: string } | null;
  /** When the contact blocked them on Telegram. */
  blockedAt: string | null;
}

export interface Note {
  id: string;
  authorTelegramUserId: string;
  body: string;
  visibility: 'shared' | 'only_me';
  createdAt: string;
  updatedAt: string;
  rev: string;
}

export interface Label {
  id: string;
  organizationId: string;
  type: LabelType;
  name: string;
  normalizedName: string;
  status: 'active' | 'archived';
  deleted: boolean;
  createdAt: string;
  updatedAt: string;
  rev: string;
}

/** Who did what to a contact. */
export interface Deed {
  /** The name in the activity feed, such as `contact_updated`. */
  action: string;
  /** Null for the backend itself. */
  actorId: string | null;
  /** Only the actor can see that it happened. */
  isPrivate?: boolean;
}

/** One entry of a directory's log. */
export interface ContactChange extends Deed {
  cursor: string;
  atMs: number;
  /** Absent for a new contact. */
  before: Contact | undefined;
  after: Contact;
}

export function holderOf(contact: Contact, userId: string): Holder | undefined {
  return contact.holders.find((holder) => holder.userId === userId);
}

export function isSharedWithWorkspace(contact: Contact | undefined): boolean {
  return contact?.visibility === 'workspace' && !contact.isDeleted;
}

/** Whether a member may see the contact. No role sees more than another. */
export function isVisibleTo(contact: Contact | undefined, userId: string): boolean {
  if (!contact || contact.isDeleted) return false;
  return contact.visibility === 'workspace' || holderOf(contact, userId) !== undefined;
}

/** Whether a member is notified of the change: only those who saw the contact before it or see it now. */
export function concerns(change: ContactChange, userId: string): boolean {
  if (change.isPrivate) return change.actorId === userId;
  return isVisibleTo(change.before, userId) || isVisibleTo(change.after, userId);
}
