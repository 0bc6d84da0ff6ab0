/*
 * Runs contact operations against a real backend and checks who sees a contact, who may change it
 * and who inherits it. Before each test a fresh backend is made and `owner` imports one private
 * contact, whose id goes into `scope`. The helpers add that scope to their input, so they work
 * only after this setup. Most calls go through `act` in the name of a chosen member, while the
 * documents are sent over HTTP.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { contactOperationDocuments } from '../../../src/domains/contacts/backend/documents';
import { generateWorld } from '../../world';
import { ask } from '../client';
import { type Backend, createBackend } from '../index';

const world = generateWorld({ workspaceSizes: [12] });
const organizationId = 'workspace-1';
const manager = world.userId;
/**
 * Plain members who accepted their invitation, so none of them has a manager's rights. The cast
 * holds only while the generated world has at least three.
 */
const [owner, guest, other] = world.workspaces[0]!.members.filter(
  ({ role, invitation }) => role === 'member' && invitation === 'accepted',
).map(({ telegramUserId }) => telegramUserId) as [string, string, string];

let backend: Backend;
let scope: { organizationId: string; contactId: string };

const change = (actor: string, field: string, input: object = {}) =>
  backend.act(actor, field, { input: { ...scope, ...input } });
const share = (mode: string, ...grantedUserIds: string[]) =>
  change(owner, 'updateContactAccess', { mode, grantedUserIds });
/**
 * Reads the record straight from the directory, past the rights of any viewer.
 */
const stored = () => backend.contacts.of(organizationId).contacts.get(scope.contactId)!;

beforeEach(async () => {
  backend = await createBackend({ world });
  const contacts = [{ telegramUserId: '7', name: 'Secret', sharingMode: 'private' }];
  await backend.act(owner, 'importContacts', { input: { organizationId, contacts } });
  scope = { organizationId, contactId: backend.contacts.of(organizationId).contactOf('7')!.id };
});
afterEach(() => backend.close());

it('knows every document of the program', async () => {
  for (const { document } of Object.values(contactOperationDocuments)) {
    // No variables are sent, so other errors may well occur; only a validation error shows that a
    // document doesn't fit the schema.
    const { errors } = await ask(backend, { telegramUserId: manager }, document);
    expect(errors.filter(({ message }) => message.startsWith('Validation error'))).toEqual([]);
  }
});

it('says nothing of a contact or a note to those who may not see it, whatever their role', async () => {
  // Taken before anything is shared, so each later sync from it covers all the changes of this
  // test.
  const cursor = stored().lifecycleRev;
  // Joins everything that a member can hear from three feeds into one text, so that a leak in any
  // of them is found by a plain search.
  const heardBy = async (userId: string) =>
    JSON.stringify([
      await backend.act(userId, 'syncContacts', { organizationId, cursor }),
      await backend.act(userId, 'contactNotifications', { organizationId }),
      await backend.act(userId, 'syncWorkspaceActivity', { orgId: organizationId }),
    ]);
  await share('limited', guest);
  await change(owner, 'addContactNote', { body: 'Mine', visibility: 'only_me' });
  expect(await heardBy(guest)).toContain('Secret');
  // Managing the workspace gives no sight of a limited contact, not even of its id.
  expect(await heardBy(manager)).not.toContain(scope.contactId);
  // The guest sees the contact but not the owner's private note, and the null revision doesn't
  // hint at one either.
  expect(await backend.act(guest, 'contactNotes', scope)).toMatchObject({ items: [], privateNotesRev: null });

  await share('private');
  expect(await heardBy(guest)).not.toContain('Secret');
  await expect(backend.act(guest, 'contactNotes', scope)).rejects.toThrow('CONTACT_NOT_FOUND');
  // A snapshot serves only the member who started it; for the guest its id counts as expired.
  const { snapshotId } = (await backend.act(owner, 'contactSnapshotStart', scope)) as { snapshotId: string };
  await expect(backend.act(guest, 'snapshotContacts', { organizationId, snapshotId })).rejects.toThrow(
    'EXPIRED',
  );
});

// Each row gives the actor, the operation, its input beyond the scope, and the code expected in
// the error. The note of 241 characters is one over the limit.
it.each<[string, string, object, string]>([
  [other, 'updateContact', { firstName: 'A', lastName: '' }, 'contact_edit_not_allowed'],
  [other, 'deleteContact', {}, 'global_contact_delete_not_allowed'],
  [other, 'updateContactAccess', { mode: 'limited', grantedUserIds: [] }, 'contact_owner_required'],
  [
    manager,
    'updateContactAccess',
    { mode: 'private', grantedUserIds: [] },
    'contact_private_record_owner_required',
  ],
  [other, 'transferContactOwnership', { targetUserId: other }, 'contact_ownership_transfer_not_allowed'],
  [owner, 'transferContactOwnership', { targetUserId: '1' }, 'contact_transfer_target_not_found'],
  [owner, 'removeMyContactAccess', {}, 'contact_delete_not_allowed'],
  [owner, 'setContactSubgroup', { subgroupId: 'subgroup-3' }, 'contact_subgroup_assignment_not_allowed'],
  [owner, 'addContactNote', { body: 'x'.repeat(241), visibility: 'shared' }, 'CONTACT_NOTE_TOO_LONG'],
  [owner, 'deleteContactAttributeOption', {}, 'CONTACT_ATTRIBUTE_ADMIN_REQUIRED'],
])('refuses %s to %s', async (actor, field, input, code) => {
  // Everyone must see the contact first; otherwise the members without access would be refused
  // because it can't be found, and the missing right would go untested.
  await share('workspace');
  await expect(change(actor, field, input)).rejects.toThrow(code);
});

it('hands a contact on when its owner leaves the workspace', async () => {
  await share('limited', guest);
  await backend.act(manager, 'removeUserFromOrg', { input: { organizationId, targetUserTelegramId: owner } });
  // The guest, the only other holder, becomes the owner, and the former owner is gone from the
  // holders.
  expect(stored()).toMatchObject({ ownerId: guest, holders: [{ userId: guest }] });
});
