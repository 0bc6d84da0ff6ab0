import { expect, it } from 'vitest';
import { mergeEdits } from './merge-edits';

it('keeps what others have changed beside an edit', () => {
  const base = { name: 'Work', chats: { ids: [1, 2, 3], muted: false } };
  const edited = { name: 'Work', chats: { ids: [1, 3, 9], muted: true } };
  const current = { name: 'Projects', chats: { ids: [5, 1, 2, 9], muted: false } };
  expect(mergeEdits(base, edited, current)).toEqual({
    name: 'Projects',
    chats: { ids: [5, 1, 9], muted: true },
  });
});
