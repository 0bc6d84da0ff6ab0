/*
 * Checks the rules by which a written word is judged, without a running program. Each case changes
 * one basic entry, hands it to findFault with the texts in which the word was found, and expects
 * either no fault or a message that fits a pattern. The texts are built from one another, so they
 * share the word and, where it matters, the id.
 */
import { expect, it } from 'vitest';
import { type Entry, findFault, type Standing } from './book';

/**
 * Belongs in chat 7 as a whole, so a text in any topic of that chat will do.
 */
const written: Entry = {
  word: 'vu0001',
  field: 'Write a message...',
  place: 'chat 7',
  owner: '7',
  mayBeGone: false,
  fault: null,
};
const draft: Standing = { id: 'draft in chat 7', places: ['chat 7'], text: 'vu0001' };
const message: Standing = { ...draft, id: 'message 1 in 7', places: ['chat 7', 'topic 2 in 7'] };
/**
 * Keeps the id of the message, so the two count as versions of one text. Listed after the message,
 * it is ignored and the older place is judged.
 */
const edited: Standing = { ...message, places: ['edit 1 in 7'] };
const link = { _: 'textEntityTypeTextUrl', url: 'https://link1.invalid' } as const;
const linked = { ...message, pieces: [{ text: 'vu0001', format: link }] };

// The columns are the name, the change to the entry, the texts found, and the expected fault,
// where null means none. The order of the texts matters when they share an id.
it.each<[string, Partial<Entry>, Standing[], RegExp | null]>([
  ['a draft', {}, [draft], null],
  ['a sent message that was edited since', {}, [message, edited], null],
  ['a word that nobody finds', {}, [], /lost/],
  ['a word that the user has deleted', { mayBeGone: true }, [], null],
  ['a sent message that is still a draft', {}, [message, draft], /twice/],
  ['a draft that also waits as not sent', {}, [{ ...draft, text: 'vu0001\nvu0001' }], /twice/],
  ['a word in another chat', { place: 'chat 8' }, [message], /stands in/],
  ['a word in another topic', { place: 'topic 3 in 7' }, [message], /stands in/],
  ['a new message written into an edited one', {}, [edited], /stands in/],
  ['an edit', { place: 'edit 1 in 7' }, [edited], null],
  ['an edit of another message', { place: 'edit 2 in 7' }, [edited], /stands in/],
  ['an edit sent as a new message', { place: 'edit 1 in 7' }, [message], /stands in/],
  ['a comment under another post', { place: 'post 4 in 6' }, [message], /stands in/],
  ['a word with its link', { format: link }, [linked], null],
  ['a word without its link', { format: link }, [message], /lost its/],
  ['a word with another link', { format: { ...link, url: 'https://link2.invalid' } }, [linked], /lost its/],
  ['a search', { place: null }, [], null],
  ['a search posted in a chat', { place: null }, [message], /stands in/],
  ['a caption', { place: undefined }, [message], null],
  ['a word of which a part went elsewhere', { place: null, fault: 'was torn' }, [], /torn/],
])('judges %s', (_, change, found, fault) => {
  // A change to undefined still overrides the basic place, which is how the caption is allowed to
  // stand anywhere.
  const judgement = findFault({ ...written, ...change }, found);
  if (fault) expect(judgement).toMatch(fault);
  else expect(judgement).toBeNull();
});
