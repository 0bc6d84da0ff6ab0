/*
 * Checks how a member is named in the mention list and in the inserted text, for one user with a
 * username and one without.
 */
import { screen } from '@testing-library/react';
import type * as Td from 'tdlib-types';
import { expect, it } from 'vitest';
import { renderInPage, scriptBridge } from '../../../foundation/testing';
import { MentionList, mentionText } from './suggestionLists';
import type { Completion } from './useCompletions';

scriptBridge();

it('mentions a member by username, and one who has none by first name', () => {
  // The cast allows partial users, so they need to hold only the fields that the list and
  // mentionText read.
  const items = [
    { id: 1, first_name: 'Amara', last_name: '', usernames: { active_usernames: ['amara_45'] } },
    { id: 2, first_name: 'Uma', last_name: '' },
  ] as Td.user[];
  renderInPage(
    <MentionList mentions={{ items, activeIndex: 0 } as unknown as Completion<Td.user>} onPick={() => {}} />,
  );

  expect(screen.getAllByText(/^@/).map(({ textContent }) => textContent)).toEqual(['@amara_45', '@Uma']);
  // Unlike the list, the inserted text has no "@" before a first name.
  expect(items.map(mentionText)).toEqual(['@amara_45 ', 'Uma ']);
});
