import { expect, it } from 'vitest';
import { type Entry, findFault, type Standing } from './book';

const place = { field: 'Write a message...', kind: 'message', ownerId: '7', topic: null } as const;
const written: Entry = { word: 'vu0001', place, mayBeGone: false };
const draft: Standing = { id: 'draft', kind: 'message', ownerId: '7', topic: null, text: 'vu0001' };
const message: Standing = { ...draft, id: 'message 1', topic: 'General' };
const edited: Standing = { ...message, kind: 'edit' };

it.each<[string, Partial<Entry>, Standing[], RegExp | null]>([
  ['a draft', {}, [draft], null],
  ['a sent message that was edited since', {}, [message, edited], null],
  ['a word that nobody finds', {}, [], /lost/],
  ['a word that the user has deleted', { mayBeGone: true }, [], null],
  ['a sent message that is still a draft', {}, [message, draft], /twice/],
  ['another chat', {}, [{ ...message, ownerId: '8' }], /stands in/],
  ['another topic', { place: { ...place, topic: 'Tools' } }, [message], /stands in/],
  ['a new message written into an edited one', {}, [edited], /stands in/],
  ['an edit sent as a new message', { place: { ...place, kind: 'edit' } }, [message], /stands in/],
  ['a search', { place: { ...place, kind: 'other' } }, [], null],
  [
    'a search posted in a chat',
    { place: { ...place, kind: 'other', ownerId: null } },
    [message],
    /stands in/,
  ],
])('judges %s', (_, change, found, fault) => {
  const judgement = findFault({ ...written, ...change }, found);
  if (fault) expect(judgement).toMatch(fault);
  else expect(judgement).toBeNull();
});
