/*
 * Supplies the contact tests with matching records and with repositories over a test database. The
 * builders fill in a complete record and apply the caller's fields last, so a test names only what
 * matters to it. They share one viewer, workspace and policy revision, the same ones under which
 * `load` stores its baseline.
 */
import { openTestDatabase } from '../../services/sqlite/testing';
import {
  type ContactAttributeOption,
  type ContactNote,
  type ContactNotesPayload,
  type ContactProjectionBundle,
  type ContactProjectionEvent,
  type ContactSharedCore,
  defaultContactCapabilities,
} from '../../shared/contact-records';
import { createContactRepositories } from './persistence';
import { contactNotesHash } from './persistence/notes-store';

export const viewer = '1000';
export const org = 'workspace-1';
export const policy = 'P1';

/** A revision in the backend's form; a higher number gives a later one. */
export const rev = (number: number) => String(number).padStart(26, '0');

/** A contact shared with the workspace, with every revision at `at`. */
export function bundleOf(id: string, core: Partial<ContactSharedCore> = {}, at = 1): ContactProjectionBundle {
  // `core` overrides fields of the shared core only. By default the viewer does not own the
  // contact and sees it through the workspace's access, not through a grant of their own.
  return {
    policyRevision: policy,
    sharedCore: {
      id,
      organizationId: org,
      telegramUserId: `user-${id}`,
      name: id,
      firstName: null,
      lastName: null,
      knownByUserIds: [],
      username: null,
      telegramAccountState: 'active',
      lifecycleRev: rev(1),
      sharedRev: rev(at),
      visibilityMode: 'workspace',
      accessCount: 1,
      accessRev: rev(at),
      recordOwnerId: '2000',
      companyOptionIds: [],
      positionOptionIds: [],
      subgroupAssignment: null,
      sharedNotesRev: null,
      createdAt: '2026-01-01',
      updatedAt: '2026-01-02',
      rev: rev(at),
      ...core,
    },
    viewerOverlay: {
      contactId: id,
      viewerId: viewer,
      privateNotesRev: null,
      overlayRev: rev(at),
      viewerAccessGranted: false,
      viewerAccessRev: rev(at),
      viewerAccess: null,
    },
    capabilities: { ...defaultContactCapabilities, canView: true },
    workspaceAccess: { granted: true, rev: rev(at) },
    viewerAccess: { granted: false, rev: rev(at) },
  };
}

export function eventOf(
  contactId: string,
  at: number,
  fields: Partial<ContactProjectionEvent>,
): ContactProjectionEvent {
  // The id depends on `at` alone, so events of different contacts at one revision share it.
  // Passing `bundle: undefined` keeps the key, which is how a test makes an event that lacks a
  // part.
  return { id: `event-${at}`, op: 'UPSERT', contactId, rev: rev(at), changeKind: 'contacts', ...fields };
}

export function optionOf(id: string, fields: Partial<ContactAttributeOption> = {}): ContactAttributeOption {
  // The name follows the id, so options with different ids do not clash unless a test sets the
  // name.
  return { id, organizationId: org, type: 'company', name: id, status: 'active', rev: rev(1), ...fields };
}

/** One shared note, with the shared notes at revision `at`. */
export function notesOf(at: number): ContactNotesPayload {
  const items: ContactNote[] = [
    {
      id: 'note',
      authorTelegramUserId: viewer,
      body: 'Hello',
      visibility: 'shared',
      createdAt: '2026-01-01',
      updatedAt: '2026-01-01',
      rev: rev(at),
      capabilities: { canEdit: true, canDelete: true },
    },
  ];
  // The hash is computed from the items themselves, so the payload stays consistent when the
  // revision changes.
  return {
    items,
    sharedCount: 1,
    privateCount: 0,
    sharedNotesRev: rev(at),
    privateNotesRev: null,
    policyRevision: policy,
    integrityHash: contactNotesHash(items),
    hashVersion: 1,
  };
}

/** Both repositories over a real database. */
export function createTestRepositories(db = openTestDatabase()) {
  const repositories = createContactRepositories(() => db);
  const contacts = repositories.workspaceContactRepository;
  return {
    db,
    repositories,
    contacts,
    labels: repositories.contactAttributeRepository,
    /** Takes a whole baseline, which ends at the cursor "c1". */
    load(...bundles: ContactProjectionBundle[]) {
      contacts.beginBaseline(viewer, org);
      contacts.stagePage('snapshot', viewer, org, policy, bundles);
      // Both loops work through their calls' results alone: each call is repeated until it returns
      // a falsy value. Rows are staged before these steps, and the cursor is stored last.
      while (contacts.dropUnstaged('snapshot', viewer, org));
      while (contacts.mergeStaged('snapshot', viewer, org));
      contacts.finishBaseline(viewer, org, 'c1', policy);
    },
  };
}
