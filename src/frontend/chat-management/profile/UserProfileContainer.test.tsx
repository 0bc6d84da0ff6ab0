/*
 * Tests the folding of long bios, and how a profile copes with failed reads, late answers and
 * repeated key presses. Answers to Telegram calls are scripted on one shared bridge, and the tests
 * of failures rely on calls for which nothing was scripted.
 */
import { act, fireEvent, renderHook, screen, waitFor } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it, vi } from 'vitest';
import { currentPath, deferred, renderInPage, scriptBridge } from '../../foundation/testing';
import { UserInfoSection } from './UserInfoSection';
import { UserProfileContainer } from './UserProfileContainer';
import { useUserProfile } from './useUserProfile';

const bridge = scriptBridge();
const person = (id: number, first_name: string) => ({ _: 'user', id, first_name, last_name: '' }) as Td.user;

// The lengths sit on both sides of the limit: 140 is still short, because the component compares
// with "greater than", and 141 is the first long one.
it.each([
  [140, false],
  [141, true],
])('offers to unfold a bio of %i characters: %s', (length, isOffered) => {
  renderInPage(<UserInfoSection bio={{ _: 'formattedText', text: 'a'.repeat(length), entities: [] }} />);
  expect(screen.queryByRole('button', { name: 'More' }) !== null).toBe(isOffered);
});

it('waits for no biography that could not be read', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { result } = renderHook(() => useUserProfile(person(1, 'Ada')));
  expect(result.current.bio).toBeUndefined();
  await waitFor(() => expect(result.current.bio).toBeNull());
});

it('drops a late answer about the user before, and saves the contact who is shown', async () => {
  // Holds back the answer about user 1 until user 2 is on screen, so that the older request
  // finishes last.
  const late = deferred<Td.user>();
  bridge.answerTelegram('getUser', ({ user_id }) => (user_id === 1 ? late.promise : person(2, 'Bea')));
  bridge.answerTelegram('createPrivateChat', { _: 'chat', id: 2 });
  bridge.answerTelegram('addContact', { _: 'ok' });
  bridge.answer('entity:read', {});
  const { rerender } = renderInPage(<UserProfileContainer user={person(1, 'Ada')} />);
  // The prop says "B" but the scripted answer says "Bea", so the heading shows that user 2 was
  // really read before the late answer is released.
  rerender(<UserProfileContainer user={person(2, 'B')} />);
  await screen.findByRole('heading', { name: 'Bea' });
  await act(async () => late.resolve(person(1, 'Ada')));

  fireEvent.click(screen.getByRole('button', { name: 'Add to Contacts' }));
  const lastName = screen.getByLabelText('Last Name');
  fireEvent.change(lastName, { target: { value: 'Stone' } });
  // Presses Enter twice, yet the list expected below has one entry, so a second addContact call
  // would fail the test.
  for (let press = 1; press <= 2; press++) fireEvent.keyDown(lastName, { key: 'Enter' });
  await screen.findByRole('button', { name: 'Edit Contact' });
  expect(bridge.telegramCalls('addContact')).toMatchObject([
    { user_id: 2, contact: { first_name: 'Bea', last_name: 'Stone' } },
  ]);
});

it('says so when no private chat can be made, and leaves the profile for the chat when one can', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const onClose = vi.fn();
  renderInPage(<UserProfileContainer user={person(2, 'Bea')} onClose={onClose} />);
  const message = screen.getByRole('button', { name: 'Message' });
  fireEvent.click(message);
  await screen.findByText("Couldn't open a chat with Bea");
  expect(onClose).not.toHaveBeenCalled();

  // The first click failed for lack of this answer; the same button must work once it exists.
  bridge.answerTelegram('createPrivateChat', { _: 'chat', id: 2 });
  fireEvent.click(message);
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce());
  expect(currentPath()).toBe('/?chatId=2');
});
