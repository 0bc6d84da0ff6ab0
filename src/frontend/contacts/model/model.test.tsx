/*
 * Tests the contact model through its index, with a scripted bridge giving the answers that
 * requests would get. The wording and capability cases are plain tables of input and result. The
 * other tests script their answers first, then call the client or render a hook and wait until the
 * loaded facts arrive.
 */
import { renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import {
  contactsClient,
  describeContactError,
  getContactCapabilities,
  useTelegramProfileExtras,
  useTelegramUsernames,
  useUserDisplayNames,
} from '.';
import { sampleContact } from './testing';

const bridge = scriptBridge();

// The second and third codes each contain a shorter code of the table, so these cases fail if the
// shorter one is moved ahead.
it.each([
  [new Error('Error invoking: CONTACT_NOT_FOUND'), 'This contact is no longer available.'],
  ['global_contact_delete_not_allowed', 'You do not have permission to delete this contact for everyone.'],
  ['primary_contact_owner_required', 'Only the primary contact owner can transfer ownership.'],
  [
    'contact_not_found after ECONNRESET',
    'Zulvo could not reach the workspace service. Check your connection and retry.',
  ],
  [42, '42'],
])('describes the failure %s', (failure, sentence) => {
  expect(describeContactError(failure)).toBe(sentence);
});

// Only fresh capabilities with a connection count as online. While refreshing, the last known
// rights still apply; when they are missing, editing is refused as well.
it.each([
  ['fresh', true, { canEditFields: true, offline: false }],
  ['fresh', false, { canEditFields: true, offline: true }],
  ['refreshing', true, { canEditFields: true, offline: true }],
  ['missing', true, { canEditFields: false, offline: true, assignableSubgroupIds: [] }],
] as const)(
  'relies on %s capabilities as far as it can (online: %s)',
  (capabilityFreshness, online, expected) => {
    expect(getContactCapabilities(sampleContact({ capabilityFreshness }), online)).toMatchObject(expected);
  },
);

it.each([sampleContact({ recordOwnerId: '2' }), null])(
  'counts a discarded answer as made, and reads the contact again',
  async (stored) => {
    // Both calls must return what `contacts:get` delivers, including null for a contact that is
    // gone, and not the contact inside the discarded answer.
    bridge.answer('contacts:transferOwnership', { discarded: true });
    bridge.answer('contacts:updateAccess', { discarded: true, contact: { policyRevision: '2' } });
    bridge.answer('contacts:get', stored);
    expect(await contactsClient.transferOwnership(sampleContact(), '2')).toEqual(stored);
    expect(
      await contactsClient.updateAccess(sampleContact(), { mode: 'private', grantedUserIds: [] }),
    ).toEqual(stored);
  },
);

it('knows the names and usernames of more people than one request may name', async () => {
  // The ids run from 1000 to 2499. The scripted answer covers at most 600 ids per request, so 2499
  // is known only if the ids were split over several requests.
  const ids = Array.from({ length: 1500 }, (_, place) => String(1000 + place));
  bridge.answer('td:getUsers', ({ userIds }) =>
    userIds.slice(0, 600).map((id) => ({ userId: String(id), firstName: `P${id}`, username: null })),
  );
  const { result } = renderHook(() => ({ names: useUserDisplayNames(ids), ...useTelegramUsernames(ids) }));
  await waitFor(() =>
    expect([result.current.names.get('2499'), result.current.knownUserIds.has('2499')]).toEqual([
      'P2499',
      true,
    ]),
  );
  // A null username is a known fact and replaces the sample's own; only an unknown user would
  // leave the contact as it was.
  expect(result.current.displayContact(sampleContact({ telegramUserId: '2499' })).username).toBeNull();
});

it('waits for no biography of somebody whom Telegram has not described here', async () => {
  bridge.answer('td:getUsers', []);
  const { result } = renderHook(() => useTelegramProfileExtras('5'));
  expect(result.current.bio).toBeUndefined();
  await waitFor(() => expect(result.current.bio).toBeNull());
  // With no user found, the biography must settle on null without a request for it.
  expect(bridge.calls('entity:read')).toEqual([]);
});
