/*
 * Turns the stored contacts into what one member may see and do. A `DirectoryView` fixes the
 * member's role and subgroups when it is created, and its methods derive rights, bundles, notes,
 * access entries and events from them. `capabilities` is the common base: `bundle` and
 * `includedPeople` compute it once and hand it to `accessEntry`. `events` compares a logged change
 * with the present state of the contact, and either sends a full bundle or withdraws the contact.
 * The functions outside the class build the parts that are the same for every viewer.
 */
import { isManagerRole } from '../access';
import { Refusal } from '../errors';
import type { Directory } from './directory';
import { byCodeUnits, NOTES_HASH_VERSION, notesHash } from './hashes';
import {
  type Contact,
  type ContactChange,
  type Holder,
  holderOf,
  isSharedWithWorkspace,
  isVisibleTo,
  type Note,
} from './records';

/** A refusal whose whole message is its code. */
export function refuse(code: string): Refusal {
  return new Refusal(code, 'ContactError');
}

/** A directory as one member sees it, with the rights that they have when the view is created. */
export class DirectoryView {
  /**
   * Copied at creation, so all answers from one view carry the same revision, even if the
   * directory's own moves on.
   */
  readonly policyRevision: string;
  readonly isManager: boolean;
  /** The subgroups to which they may add contacts, and from which they may remove them. */
  readonly subgroupIds: string[];

  constructor(
    readonly directory: Directory,
    readonly userId: string,
  ) {
    const { workspace } = directory;
    this.policyRevision = directory.policyRevision;
    // Without a membership the role is `undefined`, which `isManagerRole` has to accept.
    this.isManager = isManagerRole(workspace.memberOf(userId)?.role);
    // A manager gets every active subgroup, other members just those they belong to.
    this.subgroupIds = workspace
      .active('subgroup')
      .map(({ id }) => id)
      .filter((id) => this.isManager || workspace.subgroupMemberOf(id, userId));
  }

  /** A hidden contact is refused like one that does not exist. */
  contact(contactId: string): Contact {
    const contact = this.directory.contacts.get(contactId);
    // One code covers both cases, so the answer does not reveal that a hidden contact exists.
    if (!contact || !isVisibleTo(contact, this.userId)) throw refuse('CONTACT_NOT_FOUND');
    return contact;
  }

  /**
   * Does not test visibility: `canView` and `canAddNote` are constants, so callers must pass a
   * contact that the member may see.
   */
  capabilities(contact: Contact) {
    const holder = holderOf(contact, this.userId);
    const isRecordOwner = contact.ownerId === this.userId;
    const isInCharge = isRecordOwner || this.isManager;
    // The owner, a manager and anyone who imported the contact may share it. A member who was
    // merely granted access cannot pass it on.
    const mayShare = isInCharge || Boolean(holder?.importedAt);
    return {
      canView: true,
      canEditFields: this.isManager || holder !== undefined,
      canAddNote: true,
      canStartChat: contact.telegramAccountState !== 'deleted' && !holder?.blockedAt,
      canManageVisibility: mayShare,
      canManageIncludedPeople: mayShare,
      canModerateSharedNotes: this.isManager,
      canTransferOwnership: isInCharge,
      canDeleteFromWorkspace: isInCharge,
      canRemoveSelf: holder !== undefined && !isRecordOwner,
      isRecordOwner,
      hasImportedAccess: Boolean(holder?.importedAt),
      hasGrantedAccess: Boolean(holder?.grant),
      assignableSubgroupIds: this.subgroupIds,
      removableSubgroupIds: this.subgroupIds.filter((id) => id === contact.subgroup?.id),
    };
  }

  /**
   * `overlayRev` is the later of the member's private notes revision and `sharedRev`: with private
   * 07 and shared 05 it is 07, and without private notes it is 05. A change to either part thus
   * moves the overlay forward. `viewerAccess` is null for a member who sees the contact without
   * being one of its holders.
   */
  bundle(contact: Contact) {
    const capabilities = this.capabilities(contact);
    const holder = holderOf(contact, this.userId);
    const privateNotesRev = contact.privateNotesRevs[this.userId] ?? null;
    // A member who first learns of a contact from the workspace's stream uses that event's
    // revision for the personal path.
    const viewerAccess = { granted: holder !== undefined, rev: contact.sharedRev };
    return {
      policyRevision: this.policyRevision,
      sharedCore: sharedCoreOf(this.directory, contact),
      viewerOverlay: {
        contactId: contact.id,
        viewerId: this.userId,
        privateNotesRev,
        overlayRev:
          privateNotesRev && privateNotesRev > contact.sharedRev ? privateNotesRev : contact.sharedRev,
        viewerAccessGranted: viewerAccess.granted,
        viewerAccessRev: viewerAccess.rev,
        viewerAccess: holder ? this.accessEntry(contact, holder, capabilities) : null,
      },
      capabilities,
      workspaceAccess: { granted: isSharedWithWorkspace(contact), rev: contact.accessRev },
      viewerAccess,
    };
  }

  /** By Telegram id. */
  includedPeople(contact: Contact) {
    // These are the rights of the viewer, not of the listed people, so one computation serves
    // every entry.
    const capabilities = this.capabilities(contact);
    // `toSorted` returns a copy; an in-place sort would reorder the stored holders.
    return contact.holders
      .toSorted((one, other) => byCodeUnits(one.userId, other.userId))
      .map((holder) => this.accessEntry(contact, holder, capabilities));
  }

  mayRead(note: Note): boolean {
    return note.visibility === 'shared' || note.authorTelegramUserId === this.userId;
  }

  /**
   * A manager may change other people's shared notes, but not their private ones, which `mayRead`
   * hides from managers too.
   */
  mayChange(note: Note): boolean {
    return note.authorTelegramUserId === this.userId || (this.isManager && note.visibility === 'shared');
  }

  /**
   * Newest first, with the higher id first when two notes have the same time, so the order is the
   * same on every call. `filter` has already made a new array, so the in-place `sort` leaves the
   * contact's own list alone. The counts and the hash cover just the notes that this member may
   * read, so two members can get different hashes for one contact.
   */
  notes(contact: Contact) {
    const items = contact.notes
      .filter((note) => this.mayRead(note))
      .sort((one, other) => byCodeUnits(other.createdAt, one.createdAt) || byCodeUnits(other.id, one.id))
      .map((note) => ({
        ...note,
        capabilities: { canEdit: this.mayChange(note), canDelete: this.mayChange(note) },
      }));
    const sharedCount = items.filter(({ visibility }) => visibility === 'shared').length;
    return {
      items,
      sharedCount,
      privateCount: items.length - sharedCount,
      sharedNotesRev: contact.sharedNotesRev,
      privateNotesRev: contact.privateNotesRevs[this.userId] ?? null,
      policyRevision: this.policyRevision,
      integrityHash: notesHash(items),
      hashVersion: NOTES_HASH_VERSION,
    };
  }

  /**
   * The events that update the changed contact to its current state, never to a state that is hidden by now.
   */
  events(change: ContactChange) {
    // Read afresh because `change.after` may be out of date. The assertion relies on deleted
    // contacts staying in the map, marked with `isDeleted`.
    const contact = this.directory.contacts.get(change.after.id)!;
    // `fields` is spread last so that it can replace the defaults of `eventOf`, as the deletion
    // does with `op` and `rev`.
    const event = (eventKind: string, fields: object) => ({ ...eventOf(change, eventKind), ...fields });
    if (contact.isDeleted) return [event('CONTACT_DELETE', { op: 'REMOVE', rev: contact.sharedRev })];
    const { sharedRev, accessRev } = contact;
    if (isVisibleTo(contact, this.userId))
      return [event('SHARED_CORE_UPSERT', { bundle: this.bundle(contact) })];
    // The contact is hidden from this member now, so nothing of its content is sent. Both paths to
    // it are closed, the workspace's with `accessRev` and the personal one with `sharedRev`, and
    // then the overlay is cleared.
    return [
      event('WORKSPACE_ACCESS_SET', { granted: false, rev: accessRev }),
      event('VIEWER_ACCESS_SET', { granted: false, rev: sharedRev }),
      event('VIEWER_OVERLAY_CLEAR', { rev: sharedRev }),
    ];
  }

  /**
   * Combines the rights of the viewer with the state of the holder. The record owner's own entry
   * offers neither removal nor transfer, and an entry that rests on an import alone has no grant
   * to remove.
   */
  private accessEntry(
    contact: Contact,
    holder: Holder,
    rights: { canManageIncludedPeople: boolean; canTransferOwnership: boolean },
  ) {
    const isRecordOwner = holder.userId === contact.ownerId;
    return {
      id: `${contact.id}:${holder.userId}`,
      organizationId: this.directory.workspace.id,
      contactId: contact.id,
      telegramUserId: holder.userId,
      isRecordOwner,
      hasImportedAccess: holder.importedAt !== null,
      hasGrantedAccess: holder.grant !== null,
      importedAt: holder.importedAt,
      grantedAt: holder.grant?.at ?? null,
      grantedByUserId: holder.grant?.byUserId ?? null,
      telegramState: holder.blockedAt ? 'blocked' : 'active',
      blockedAt: holder.blockedAt,
      rev: contact.accessRev,
      capabilities: {
        canRemoveGrant: rights.canManageIncludedPeople && holder.grant !== null && !isRecordOwner,
        canTransferOwnershipTo: rights.canTransferOwnership && !isRecordOwner,
      },
    };
  }
}

/** The fields that every event of a change has. */
export function eventOf({ cursor, atMs, after, action }: ContactChange, eventKind: string) {
  // Any action that does not end in `_note` counts as a change to the contact itself.
  const changeKind = action.endsWith('_note') ? 'notes' : 'contacts';
  // The id joins cursor and kind, because one change can produce three events that share a cursor.
  return {
    id: `${cursor}:${eventKind}`,
    op: 'UPSERT',
    contactId: after.id,
    rev: cursor,
    tsMs: atMs,
    changeKind,
    eventKind,
  };
}

/**
 * Takes no viewer, so the result is the same for all members. `knownByUserIds` lists just the
 * holders who imported the contact, while `accessCount` counts all holders: one importer and two
 * people with grants give one id and a count of 3.
 */
export function sharedCoreOf({ workspace }: Directory, contact: Contact) {
  const { id, subgroup } = contact;
  const organizationId = workspace.id;
  return {
    id,
    organizationId,
    telegramUserId: contact.telegramUserId,
    name: contact.name,
    firstName: contact.firstName,
    lastName: contact.lastName,
    knownByUserIds: contact.holders.filter(({ importedAt }) => importedAt).map(({ userId }) => userId),
    username: contact.username,
    telegramAccountState: contact.telegramAccountState,
    lifecycleRev: contact.lifecycleRev,
    sharedRev: contact.sharedRev,
    visibilityMode: contact.visibility,
    accessCount: contact.holders.length,
    accessRev: contact.accessRev,
    recordOwnerId: contact.ownerId,
    companyOptionIds: contact.labelIds.company,
    positionOptionIds: contact.labelIds.position,
    subgroupAssignment: subgroup && {
      id: `${id}:${subgroup.id}`,
      organizationId,
      contactId: id,
      subgroupId: subgroup.id,
      rev: subgroup.rev,
    },
    sharedNotesRev: contact.sharedNotesRev,
    createdAt: contact.createdAt,
    updatedAt: contact.updatedAt,
    rev: contact.sharedRev,
  };
}
