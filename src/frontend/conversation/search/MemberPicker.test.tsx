/*
 * Checks that a failed member search shows its own sentence as an alert, and that the sentence
 * depends on the kind of refusal.
 */
import { render, screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../foundation/testing';
import { MemberPicker } from './MemberPicker';

const bridge = scriptBridge();
const channel = { id: 5, type: { _: 'chatTypeSupergroup', supergroup_id: 9, is_channel: true } } as Td.chat;

// The first refusal is one that the picker words specially; the second stands for other failures,
// which share a general sentence.
it.each([
  ['CHAT_ADMIN_REQUIRED', 'Only administrators can search by member here'],
  ['Timeout', "Couldn't search the members"],
])('tells the refusal %s from a search without results', async (refusal, sentence) => {
  bridge.fail('entity:members', refusal);
  render(<MemberPicker chat={channel} onSelect={() => {}} onCancel={() => {}} />);
  expect((await screen.findByRole('alert')).textContent).toBe(sentence);
  // A failure also leaves the member list empty, so the hint for an empty result must be
  // suppressed explicitly.
  expect(screen.queryByText('No members found')).toBeNull();
});
