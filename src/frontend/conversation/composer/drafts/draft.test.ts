/*
 * Runs a Draft on a manual clock, with a plain object as this device's storage and a mock as
 * Telegram's. Tests act through the helpers of openDraft, which dispatch events, and then read the
 * shown text, the message set aside, the device record and the remote saves. Advancing the clock
 * is what makes a scheduled save come due. Opening a second draft on the same device and clock
 * stands for a page reload if the runId is the same, and for a restart of the program if it
 * differs.
 */
import { describe, expect, it, vi } from 'vitest';
import { ManualClock } from '../../../../shared/concurrency';
import type { ComposerDraft } from '../../../foundation/stores';
import { deferred } from '../../../foundation/testing';
import { plainFormattedText } from '../../../telegram/content';
import { Draft } from './draft';
import { type DraftState, NO_TELEGRAM_DRAFT, refusedMessage, shownContent, shownEdit } from './draftMachine';

type Device = { record?: ComposerDraft };

/**
 * Opens a draft and shows it at once, as a composer would. The clock starts at 1,000,000 ms, so a
 * test can date a text some seconds back. Each call makes its own saveRemote mock, so a reopened
 * draft counts its saves separately even when device and clock are shared.
 */
function openDraft({
  device = {} as Device,
  isTopic = false,
  runId = 'run',
  clock = new ManualClock(1e6),
} = {}) {
  // Succeeds unless a test overrides it. The mock records a call when it is made, so saves that
  // fail or stay unanswered are counted too.
  const saveRemote = vi.fn(async (_draft: Pick<DraftState, 'content' | 'reply'>) => true);
  const storage = {
    runId,
    readLocal: () => device.record,
    writeLocal(record: Omit<ComposerDraft, 'updatedAt'> | null) {
      // The JSON round trip keeps a copy with only what can be serialized, so a reopened draft
      // cannot lean on objects shared with the first one. A null record removes the entry.
      device.record = record ? JSON.parse(JSON.stringify({ ...record, updatedAt: clock.now() })) : undefined;
    },
  };
  // Without saveRemote no remote save is ever scheduled, and the device holds the only stored
  // copy.
  const draft = new Draft(isTopic ? storage : { ...storage, saveRemote }, clock);
  return {
    clock,
    device,
    saveRemote,
    draft,
    close: draft.show(),
    type: (text: string) => draft.dispatch({ type: 'typed', content: plainFormattedText(text) }),
    edit(messageId: number, text: string) {
      const content = plainFormattedText(text);
      draft.dispatch({
        type: 'editStarted',
        edit: { messageId, original: content, content, caption: null },
      });
    },
    // An empty text means that Telegram has no draft. Tests vary writtenAt, the time by which the
    // heard text is compared with the one here; date stays at the present.
    hear: (text: string, writtenAt = clock.now()) =>
      draft.dispatch({
        type: 'heard',
        draft: text
          ? { content: plainFormattedText(text), reply: null, date: clock.now() }
          : NO_TELEGRAM_DRAFT,
        writtenAt,
      }),
    shown: () => shownContent(draft.state.getState()).text,
    saved: () => saveRemote.mock.calls.map(([{ content, reply }]) => [content.text, reply?.messageId]),
  };
}

it('saves a second after the last change, with the reply', async () => {
  const { clock, draft, type, saved, device } = openDraft();
  type('a');
  await clock.advance(999);
  type('ab');
  draft.dispatch({ type: 'replied', reply: { messageId: 7 } });
  expect(device.record?.text).toBe('ab');
  // The reply came at 999 ms and restarted the delay, so the save is due at 1999 ms. This step
  // ends at 1998 ms, the next one reaches it.
  await clock.advance(999);
  expect(saved()).toEqual([]);
  await clock.advance(1);
  // Once Telegram has confirmed the text, the device keeps no copy.
  expect(device.record).toBeUndefined();
  // An emptied field is still news while Telegram holds 'ab', so the blank text is saved too.
  type('');
  await clock.advance(1000);
  expect(saved()).toEqual([
    ['ab', 7],
    ['', 7],
  ]);
});

it('takes the newer of a text here and a text from another device', async () => {
  const { clock, type, hear, shown, saveRemote } = openDraft();
  hear('from the phone');
  expect(shown()).toBe('from the phone');

  // Holds the first save open, so that the next words and the echo arrive while it has no answer.
  const saving = deferred<boolean>();
  saveRemote.mockReturnValueOnce(saving.promise);
  type('mine');
  hear('older', clock.now() - 1);
  expect(shown()).toBe('mine');
  await clock.advance(1000);
  type('mine, and more');
  hear('mine', clock.now() + 5000); // the echo of the save, by a clock that is ahead
  expect(shown()).toBe('mine, and more');

  saving.resolve(true);
  await clock.advance(1000);
  hear('mine', clock.now() - 3000); // an old copy, though everything here is saved
  expect(shown()).toBe('mine, and more');
  type('mine, and more to');
  // Dated 200 ms after the last keystroke, yet it does not displace words that are still unsaved.
  // Once they are saved, 'newer' replaces them.
  hear('put away on the phone', clock.now() + 200);
  expect(shown()).toBe('mine, and more to');
  await clock.advance(1000);
  expect(saveRemote.mock.lastCall?.[0].content.text).toBe('mine, and more to');
  hear('newer');
  expect(shown()).toBe('newer');
  hear('');
  expect(shown()).toBe('');
});

it('repeats a save that has failed, ever more rarely', async () => {
  const { clock, type, saved, saveRemote } = openDraft();
  saveRemote.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  type('a');
  const counts = [];
  // The seconds add up to 1, 2, 3, 6, 7 and 67. The first save goes out at 1 s and fails; the wait
  // doubles to 2 s, so the second goes out at 3 s and fails; after 4 s more the third succeeds at
  // 7 s. Nothing follows in the last minute.
  for (const seconds of [1, 1, 1, 3, 1, 60]) {
    await clock.advance(seconds * 1000);
    counts.push(saved().length);
  }
  expect(counts).toEqual([1, 1, 2, 2, 3, 3]);
});

// The second text is due for saving 1000 ms after it was typed: a delay of 500 ms ends before that
// save, one of 5000 ms after it.
it.each([
  ['a save that seemed to fail', false, 500],
  ['a save that seemed to fail, after the next one', false, 5000],
  ['a confirmed save, after the next one', true, 5000],
])('knows its own text when Telegram tells late of %s', async (_case, isConfirmed, delayMs) => {
  const { clock, type, hear, shown, saveRemote } = openDraft();
  const saving = deferred<boolean>();
  saveRemote.mockReturnValueOnce(saving.promise);
  type('I am');
  await clock.advance(1000);
  type('I am late');
  saving.resolve(isConfirmed);
  await clock.advance(delayMs);
  hear(''); // as it was before the first save
  // Dated three seconds ahead, so its date alone would make it look newer than 'I am late'. It has
  // to be recognised as a text that was saved from here.
  hear('I am', clock.now() + 3000);
  expect(shown()).toBe('I am late');
});

it('keeps what was written here when Telegram drops its draft, until those words are sent elsewhere', async () => {
  const { clock, draft, type, hear, shown, device, saveRemote } = openDraft();
  type('half a page');
  await clock.advance(1000);
  draft.dispatch({ type: 'sentElsewhere', text: 'ok, coming' });
  // Telegram's draft is gone, but the message sent meanwhile had other words, so these were not
  // sent. They stay on the device without being saved to Telegram again.
  hear('');
  await clock.advance(1000);
  expect(openDraft({ device, clock, runId: 'next' }).shown()).toBe('half a page');
  expect(saveRemote).toHaveBeenCalledTimes(1);
  draft.dispatch({ type: 'sentElsewhere', text: 'half a page' });
  await clock.advance(1000);
  expect([shown(), device.record]).toEqual(['', undefined]);
});

// The draft is 'Could you bring the'. A sent text that goes on from it, even with a word changed,
// uses it up. One that is only its beginning leaves words unsent, so the whole draft is set aside
// as a refused message. An unrelated text leaves the field alone.
it.each([
  ['gives up', 'finished', 'Could you bring the lanterns tomorrow?', '', undefined],
  ['gives up', 'finished with a correction', 'Could you carry the lanterns?', '', undefined],
  ['gives up', 'corrected at its beginning', 'Would you bring the', '', undefined],
  ['sets aside', 'shortened', 'Could you bring', '', 'Could you bring the'],
  ['keeps', 'left for another', 'Ok, coming', 'Could you bring the', undefined],
])('%s a text that was %s on the phone and sent', async (_effect, _case, text, left, waiting) => {
  const { clock, draft, type, shown } = openDraft();
  type('Could you bring the');
  await clock.advance(1000);
  draft.dispatch({ type: 'sentElsewhere', text });
  expect([shown(), refusedMessage(draft.state.getState())?.content.text]).toEqual([left, waiting]);
});

it('saves a text again ever more rarely when Telegram stores another one, and what is typed next at once', async () => {
  const { clock, type, hear, saved, saveRemote } = openDraft();
  // Telegram's version comes back before the save resolves and differs from the saved one, so the
  // draft is not settled by the save.
  saveRemote.mockImplementation(async ({ content }) => {
    hear(content.text.replace('...', '…'));
    return true;
  });
  type('Well...');
  await clock.advance(60_000);
  // With waits of 1, 2, 4, 8 and 16 s, the fifth save falls at 31 s and a sixth not before 63 s,
  // beyond this minute.
  expect(saved().length).toBeLessThan(6);
  // New words set the count of attempts back to zero, so one second is enough; otherwise the
  // doubled wait would still apply.
  type('Well... yes');
  await clock.advance(1000);
  expect(saved().at(-1)).toEqual(['Well... yes', undefined]);
});

it('lets a text that was replaced on the phone go on waiting after a restart', async () => {
  const { clock, device, type, hear } = openDraft();
  type('Shall we go by train?');
  await clock.advance(3000);
  hear('I would rather stay at home');
  const { draft, shown } = openDraft({ device, clock, runId: 'next' });
  const waiting = () => refusedMessage(draft.state.getState())?.content.text;
  // The reopened draft has heard nothing from Telegram yet, so its field is empty; only the
  // replaced text comes from the device.
  expect([shown(), waiting()]).toEqual(['', 'Shall we go by train?']);
  // The sent text need not be identical: 'take the train' for 'go by train' is close enough to end
  // the waiting.
  draft.dispatch({ type: 'sentElsewhere', text: 'Shall we take the train?' });
  expect(waiting()).toBeUndefined();
});

it('lets a refused text wait no longer once the phone has sent it', () => {
  const { draft, type } = openDraft();
  type('on my way');
  draft.dispatch({ type: 'taken', id: 'a', files: [] });
  // These words occupy the field, so the refused text has to wait beside them instead of returning
  // to it.
  type('and');
  draft.dispatch({ type: 'refused', id: 'a' });
  draft.dispatch({ type: 'sentElsewhere', text: 'Yes' });
  expect(refusedMessage(draft.state.getState())?.content.text).toBe('on my way');
  draft.dispatch({ type: 'sentElsewhere', text: 'on my way' });
  expect(refusedMessage(draft.state.getState())).toBeNull();
});

it('sends a reply that was given on the phone no second time', () => {
  const { draft } = openDraft();
  const repliedTo = () => draft.state.getState().reply?.messageId;
  draft.dispatch({ type: 'replied', reply: { messageId: 7 } });
  draft.dispatch({ type: 'sentElsewhere', text: 'Yes', repliedId: 6 });
  expect(repliedTo()).toBe(7);
  draft.dispatch({ type: 'sentElsewhere', text: 'Yes', repliedId: 7 });
  expect(repliedTo()).toBeUndefined();
});

// Saves go out after 1000 ms, so at 500 ms the text here is unsaved and the phone's has to wait,
// while later the phone's wins. Where the third value is undefined, the default applies and the
// field is expected to show the phone's text. A tab in place of a space does not count as another
// text.
it.each([
  ['a saved text that a newer one from the phone replaces', 3000, 'Hi', 'Hi', 'a long sentence'],
  ['a text from the phone that comes while one writes', 500, 'Hi', 'a long sentence', 'Hi'],
  ['nothing of a text that the phone goes on with', 3000, 'a long sentence, really', undefined, undefined],
  ['nothing of a text that the phone corrects', 3000, 'one longer sentence', undefined, undefined],
  ['nothing of a text that Telegram has changed', 1500, 'a long\tsentence', 'a long sentence', undefined],
])('lets wait %s', async (_case, ms, fromPhone, left = fromPhone, waiting) => {
  const { clock, draft, type, hear, shown } = openDraft();
  type('a long sentence');
  await clock.advance(ms);
  hear(fromPhone);
  expect([shown(), refusedMessage(draft.state.getState())?.content.text]).toEqual([left, waiting]);
});

it('empties the field when the phone sends what it has written, though something was sent from here before', async () => {
  const { clock, draft, type, hear, shown } = openDraft();
  type('from here');
  await clock.advance(1000);
  draft.dispatch({ type: 'taken', id: 'a', files: [] });
  await clock.advance(1000);
  hear('from the phone', clock.now() + 1000);
  expect(shown()).toBe('from the phone');
  // The text standing here came from the phone, so it goes when Telegram drops it. A text written
  // here would stay.
  hear('');
  expect(shown()).toBe('');
});

it('is being written only once the user has gone on with what stands there', () => {
  const { draft, type, edit, hear, close } = openDraft();
  const isWrittenAfter = (act: () => void) => {
    act();
    return draft.isBeingWritten;
  };
  const files = [{ awaitedId: 'a', fileName: 'poster.png' }];
  expect(isWrittenAfter(() => hear('Half a'))).toBe(false);
  expect(isWrittenAfter(() => type('Half a word'))).toBe(true);
  expect(isWrittenAfter(() => edit(1, 'An old message'))).toBe(true);
  // Cancelling is not itself writing. The draft beneath the edit counts because its own text was
  // typed earlier.
  expect(isWrittenAfter(() => draft.dispatch({ type: 'editCancelled', messageId: 1 }))).toBe(true);
  const send = () => draft.dispatch({ type: 'taken', id: 'a', files: [] });
  expect(isWrittenAfter(send)).toBe(false);
  expect(isWrittenAfter(() => draft.dispatch({ type: 'refused', id: 'a' }))).toBe(true);
  send();
  expect(isWrittenAfter(() => hear('Begun on the phone'))).toBe(false);
  expect(isWrittenAfter(() => type(''))).toBe(false);
  expect(isWrittenAfter(() => draft.dispatch({ type: 'filesAdded', files }))).toBe(true);
  // Leaving the screen forgets which texts were written, so the file that is still attached no
  // longer counts when the draft is shown again.
  close();
  expect(isWrittenAfter(() => draft.show())).toBe(false);
});

describe('an edit whose message is changed on the phone', () => {
  const [meeting, begun] = ['The meeting is at 5', 'The meeting is at 5, room'];
  // The columns after the name are the text typed into the edit, the message's new text or null if
  // it was deleted, whether a composer shows the draft, the text then shown, and the message set
  // aside. Seeing 'unsent' means that the edit is off the screen and the draft beneath it is back.
  it.each<[string, string, string | null, boolean, string, string | undefined]>([
    ['ends when it was finished there', begun, `${begun} 4`, true, 'unsent', undefined],
    ['ends if nothing was changed here', meeting, 'The meeting is at 6', false, 'unsent', undefined],
    ['takes the new text while it is on screen', meeting, 'At 6', true, 'At 6', undefined],
    ['stays on screen, being changed here', begun, 'At 6', true, begun, undefined],
    ['waits, once the chat was left', begun, 'At 6', false, 'unsent', undefined],
    ['waits as a message when the old one was deleted', begun, null, true, 'unsent', begun],
  ])('%s', (_case, written, text, isOnScreen, left, waiting) => {
    const { draft, type, edit, shown } = openDraft();
    type('unsent');
    edit(1, meeting);
    type(written);
    const content = text === null ? null : plainFormattedText(text);
    draft.dispatch({ type: 'messageChanged', messageId: 1, content, isOnScreen });
    expect([shown(), refusedMessage(draft.state.getState())?.content.text]).toEqual([left, waiting]);
  });
});

it('keeps formats and all that Telegram has not confirmed through a restart', async () => {
  const before = openDraft();
  before.saveRemote.mockResolvedValue(false);
  const bold = { _: 'textEntity', offset: 4, length: 4, type: { _: 'textEntityTypeBold' } } as const;
  const content = { ...plainFormattedText('def __init__'), entities: [bold] };
  before.draft.dispatch({ type: 'typed', content });
  before.draft.dispatch({ type: 'replied', reply: { messageId: 7, topicId: 2 } });
  await before.clock.advance(1000);

  // Only device and clock are taken from the first draft; the new saveRemote succeeds.
  const after = openDraft({ ...before, runId: 'next' });
  // The clock stands at 1,001,000 ms and the text was typed at 1,000,000, so this one, dated
  // 999,000, is older and loses.
  after.hear('stale', before.clock.now() - 2000);
  expect(after.draft.state.getState()).toMatchObject({ content, reply: { messageId: 7, topicId: 2 } });
  await after.clock.advance(1000);
  expect(after.saved()).toEqual([['def __init__', 7]]);
});

it.each([
  ['is back in its draft after a restart', 'next', 'unanswered\nbegun since', 0],
  ['is asked for again after a reload', 'run', 'begun since', 1],
])('a message without an answer %s', async (_case, runId, text, interrupted) => {
  const before = openDraft();
  // The save never settles, so the draft remains unconfirmed and stays on the device.
  before.saveRemote.mockReturnValue(new Promise(() => {}));
  before.type('unanswered');
  before.draft.dispatch({ type: 'taken', id: 'a', files: [] });
  const [message] = before.draft.state.getState().outgoing;
  const request = { requestId: 'a', method: 'sendMessage', preserveDraft: false, params: {} } as const;
  before.draft.dispatch({ type: 'divided', id: 'a', parts: [{ ...message!, request }] });
  before.type('begun since');
  await before.clock.advance(1000);

  const after = openDraft({ ...before, runId });
  after.hear('begun since', before.clock.now() + 1000); // this device's own save, whose answer never came
  expect(after.shown()).toBe(text);
  expect(after.draft.takeInterrupted()).toHaveLength(interrupted);

  // Ten seconds newer, this text takes the field, and what stood there is set aside whole,
  // including the unanswered words joined to it after a restart.
  after.hear('a newer one from the phone', after.clock.now() + 10_000);
  expect(refusedMessage(after.draft.state.getState())?.content.text).toBe(text);
});

it.each([
  ['a draft that was there before', 'half a thought', [['half a thought', undefined]]],
  ['no draft where there was none', '', []],
])("leaves %s after a request that clears Telegram's", async (_case, text, saves) => {
  const { clock, draft, hear, shown, saved } = openDraft();
  hear(text);
  await draft.keepThrough(async () => {
    // Two seconds outlast the save delay, but a save that comes due during the request is turned
    // away. The text goes out once, when the request has ended; a blank one that Telegram lacks as
    // well is not sent.
    await clock.advance(2000);
    hear('');
  });
  await clock.advance(0);
  expect(shown()).toBe(text);
  expect(saved()).toEqual(saves);
});

it('keeps the text of an edit beside that of another, until it is confirmed or cancelled', () => {
  const { draft, type, edit, shown, device } = openDraft({ isTopic: true });
  type('unsent');
  edit(1, 'one');
  type('one, corrected');
  edit(2, 'two');
  edit(3, 'three');
  type('three, corrected');
  expect(device.record?.text).toBe('unsent');
  expect(openDraft({ device, isTopic: true }).shown()).toBe('three, corrected');
  expect(openDraft({ device, isTopic: true, runId: 'next' }).shown()).toBe('unsent');

  // Read before the edit is sent, since sending takes it off the screen.
  const { content } = shownEdit(draft.state.getState())!;
  draft.dispatch({ type: 'editSent', messageId: 3 });
  expect(shown()).toBe('unsent');
  draft.dispatch({ type: 'editSaved', messageId: 3, content });
  expect(shown()).toBe('unsent');
  // The edit starts with the original text, but the correction kept for this message is shown
  // instead.
  edit(1, 'one');
  expect(shown()).toBe('one, corrected');
  draft.dispatch({ type: 'editCancelled', messageId: 1 });
  expect(shown()).toBe('unsent');
});

it.each([
  ['stays with a text', 'an answer', 7],
  ['goes with the sticker if there is no text', '', undefined],
])('a reply %s when a sticker is sent', (_case, text, messageId) => {
  const { draft, type } = openDraft();
  draft.dispatch({ type: 'replied', reply: { messageId: 7 } });
  type(text);
  // The sticker carries the reply itself, so with an empty field nothing is left to answer with. A
  // text in the field keeps the reply for its own sending.
  const sticker = { id: 'a', content: plainFormattedText(''), reply: { messageId: 7 }, files: [] };
  draft.dispatch({ type: 'dispatched', message: sticker });
  expect(draft.state.getState().reply?.messageId).toBe(messageId);
});

it('writes nothing once the account has gone', async () => {
  const { clock, draft, type, close, saved, device } = openDraft();
  draft.dispose();
  type('secret');
  // Closing normally saves at once; after dispose that save stops before reaching Telegram, and
  // the typed text was not even taken into the state.
  close();
  await clock.advance(1000);
  expect([saved(), device.record]).toEqual([[], undefined]);
});
