import type { ContactDescription, DirectoryDescription } from '../../world/contacts';
import { createCursorSource } from '../cursors';
import { isoTime } from '../times';
import type { Workspace } from '../workspace';
import { type Contact, type ContactChange, type Deed, isVisibleTo, type Label } from './records';

/** The revision and the time of the current change. */
export interface Stamp {
  rev: string;
  at: string;
}

export interface DirectoryListener {
  onContactChanged(directory: Directory, change: ContactChange): void;
  onLabelChanged(directory: Directory, label: Label): void;
}

/** The contacts and labels of one workspace, with the logs of their changes. Only `write` and `writeLabel` write. */
export class Directory {
  /** Deleted ones included. */
  readonly contacts = new Map<string, Contact>();
  readonly labels = new Map<string, Label>();
  readonly log: ContactChange[] = [];
  /** Every state that a label has had since the start; its revision is its cursor. */
  readonly labelLog: Label[] = [];
  /** Increased whenever somebody's rights may have changed. */
  policyRevision: string;
  /** Catch-up from a cursor before this one is refused. */
  oldestUsableCursor = '';
  private readonly cursors = createCursorSource();
  private readonly firstCursor: string;
  private readonly contactIdByUser = new Map<string, string>();
  private lastNumber = 0;

  constructor(
    readonly workspace: Workspace,
    described: DirectoryDescription,
    private readonly clock: () => number,
    private readonly listener: DirectoryListener,
  ) {
    const rev = this.cursors.next(clock());
    this.firstCursor = rev;
    this.policyRevision = rev;
    const at = workspace.organization.creationDate ?? isoTime(clock());
    for (const { id, type, name, isArchived } of described.labels) {
      this.labels.set(id, {
        ...this.newLabel(id, type, name, { rev, at }),
        status: isArchived ? 'archived' : 'active',
      });
    }
    for (const contact of described.contacts) this.store(this.fromDescription(contact, rev));
  }

  get tipCursor(): string {
    return this.log.at(-1)?.cursor ?? this.firstCursor;
  }

  get labelTipCursor(): string {
    return this.labelLog.at(-1)?.rev ?? this.firstCursor;
  }

  /** What this member's copy must contain in the end. */
  visibleTo(userId: string): Contact[] {
    return [...this.contacts.values()].filter((contact) => isVisibleTo(contact, userId));
  }

  /** The contact of that Telegram user that is not deleted, whoever may see it. */
  contactOf(telegramUserId: string): Contact | undefined {
    const contact = this.contacts.get(this.contactIdByUser.get(telegramUserId) ?? '');
    return contact?.isDeleted ? undefined : contact;
  }

  isMember(userId: string): boolean {
    return this.workspace.memberOf(userId)?.invitationStatus === 'accepted';
  }

  /** Ids of equal length, so that they sort in the order of their creation. */
  newId(kind: 'contact' | 'note' | 'label' | 'snapshot'): string {
    return `${kind}-${String(++this.lastNumber).padStart(6, '0')}`;
  }

  /** Makes earlier cursors too old to continue from, as if time had passed. */
  forgetChanges(): void {
    this.oldestUsableCursor = this.tipCursor;
  }

  /** Replaces a contact by what `make` returns, sets its new revisions, and notifies the listeners. */
  write(deed: Deed, make: (stamp: Stamp) => Contact): ContactChange {
    const atMs = this.clock();
    const stamp = { rev: this.cursors.next(atMs), at: isoTime(atMs) };
    const after = { ...make(stamp) };
    const before = this.contacts.get(after.id);
    if (!deed.isPrivate) Object.assign(after, { sharedRev: stamp.rev, updatedAt: stamp.at });
    const accessFields = ['visibility', 'ownerId', 'holders'] as const;
    if (accessFields.some((field) => after[field] !== before?.[field])) after.accessRev = stamp.rev;
    this.store(after);
    const change = { ...deed, cursor: stamp.rev, atMs, before, after };
    this.log.push(change);
    this.listener.onContactChanged(this, change);
    return change;
  }

  writeLabel(make: (stamp: Stamp) => Label): Label {
    const stamp = { rev: this.cursors.next(this.clock()), at: isoTime(this.clock()) };
    const label = { ...make(stamp), rev: stamp.rev, updatedAt: stamp.at };
    this.labels.set(label.id, label);
    this.labelLog.push(label);
    this.listener.onLabelChanged(this, label);
    return label;
  }

  newLabel(id: string, type: Label['type'], name: string, { rev, at }: Stamp): Label {
    const normalizedName = comparisonForm(name);
    const organizationId = this.workspace.id;
    return {
      id,
      organizationId,
      type,
      name,
      normalizedName,
      status: 'active',
      deleted: false,
      createdAt: at,
      updatedAt: at,
      rev,
    };
  }

  /** A private contact that its owner has just imported. */
  newContact(
    person: Pick<Contact, 'telegramUserId' | 'name' | 'firstName' | 'lastName' | 'username'>,
    ownerId: string,
    { rev, at }: Stamp,
  ): Contact {
    return {
      ...person,
      id: this.newId('contact'),
      telegramAccountState: 'active',
      visibility: 'private',
      ownerId,
      holders: [{ userId: ownerId, importedAt: at, grant: null, blockedAt: null }],
      labelIds: { company: [], position: [] },
      subgroup: null,
      notes: [],
      sharedNotesRev: null,
      privateNotesRevs: {},
      isDeleted: false,
      createdAt: at,
      updatedAt: at,
      lifecycleRev: rev,
      sharedRev: rev,
      accessRev: rev,
    };
  }

  /** Recomputes the rights after a change of members or subgroups, and drops references to those gone. */
  followWorkspace(): void {
    this.policyRevision = this.cursors.next(this.clock());
    for (const contact of this.contacts.values()) {
      if (contact.isDeleted) continue;
      const holders = contact.holders.filter(({ userId }) => this.isMember(userId));
      const hasLostPeople = holders.length < contact.holders.length;
      const hasLostSubgroup =
        contact.subgroup && this.workspace.find('subgroup', contact.subgroup.id)?.status !== 'active';
      if (hasLostSubgroup)
        this.write({ action: 'contact_updated', actorId: null }, () => ({ ...contact, subgroup: null }));
      if (hasLostPeople) this.handOver(this.contacts.get(contact.id)!, holders);
    }
  }

  /**
   * Passes the contact on to a remaining holder or the workspace's creator; deletes it when only people
   * who have left could see it.
   */
  private handOver(contact: Contact, holders: Contact['holders']): void {
    const write = (action: string, make: (stamp: Stamp) => Partial<Contact>) =>
      this.write({ action, actorId: null }, (stamp) => ({ ...contact, holders, ...make(stamp) }));
    const heir = this.workspace.organization.creatorTelegramId ?? '';
    if (this.isMember(contact.ownerId)) write('member_departed', () => ({}));
    else if (holders[0]) write('ownership_inherited', () => ({ ownerId: holders[0]!.userId }));
    else if (contact.visibility !== 'workspace' || !this.isMember(heir))
      write('contact_deleted', () => ({ isDeleted: true }));
    else {
      write('ownership_inherited', ({ at }) => ({
        ownerId: heir,
        holders: [{ userId: heir, importedAt: null, grant: { at, byUserId: heir }, blockedAt: null }],
      }));
    }
  }

  private store(contact: Contact): void {
    this.contacts.set(contact.id, contact);
    this.contactIdByUser.set(contact.telegramUserId, contact.id);
  }

  private fromDescription(described: ContactDescription, rev: string): Contact {
    const { person, ownerId, subgroupId } = described;
    const { id: telegramUserId, firstName, lastName, username } = person;
    const at = isoTime(described.createdAtMs);
    const name = `${firstName} ${lastName}`.trim();
    const notes = described.notes.map(({ authorId, body, isShared, createdAtMs }) => ({
      id: this.newId('note'),
      authorTelegramUserId: authorId,
      body,
      visibility: isShared ? ('shared' as const) : ('only_me' as const),
      createdAt: isoTime(createdAtMs),
      updatedAt: isoTime(createdAtMs),
      rev,
    }));
    const privateNotes = notes.filter(({ visibility }) => visibility === 'only_me');
    return {
      ...this.newContact({ telegramUserId, name, firstName, lastName, username }, ownerId, { rev, at }),
      telegramAccountState: described.isAccountDeleted ? 'deleted' : 'active',
      visibility: described.visibility,
      holders: [ownerId, ...described.importerIds, ...described.grantedIds].map((userId) => {
        const isGranted = described.grantedIds.includes(userId);
        return {
          userId,
          importedAt: isGranted ? null : at,
          grant: isGranted ? { at, byUserId: ownerId } : null,
          blockedAt: described.blockedIds.includes(userId) ? at : null,
        };
      }),
      labelIds: described.labelIds,
      subgroup: subgroupId ? { id: subgroupId, rev } : null,
      notes,
      sharedNotesRev: notes.length > privateNotes.length ? rev : null,
      privateNotesRevs: Object.fromEntries(privateNotes.map((note) => [note.authorTelegramUserId, rev])),
    };
  }
}

export function comparisonForm(name: string): string {
  return name.trim().toLowerCase();
}
