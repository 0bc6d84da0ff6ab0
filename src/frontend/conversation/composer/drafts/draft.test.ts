import { expect, it, vi } from 'vitest';
import { ManualClock } from '../../../../shared/concurrency';
import { deferred } from '../../../foundation/testing';
import { plainFormattedText } from '../../../telegram/content';
import { Draft } from './draft';
import { shownContent } from './draftMachine';

function openDraft({ local = '', remote = '', isTopic = false } = {}) {
  const clock = new ManualClock();
  const device = { text: local };
  const saveRemote = vi.fn(async (_text: string, _replyTo: number | null) => true);
  const storage = {
    readLocal: () => device.text,
    writeLocal(text: string) {
      device.text = text;
    },
  };
  const draft = new Draft(isTopic ? storage : { ...storage, saveRemote }, clock, remote);
  return {
    clock,
    device,
    saveRemote,
    draft,
    close: draft.open(),
    type: (text: string) => draft.dispatch({ type: 'typed', content: plainFormattedText(text) }),
    hear: (text: string) => draft.dispatch({ type: 'remoteRead', text }),
    shown: () => shownContent(draft.state.getState()).text,
  };
}

it('saves a second after the last change, with the reply, and a blank text as none', async () => {
  const { clock, draft, type, saveRemote, device } = openDraft();
  type('a');
  await clock.advance(999);
  type('ab');
  draft.setReply(7);
  await clock.advance(999);
  expect(saveRemote).not.toHaveBeenCalled();
  await clock.advance(1);
  expect(device.text).toBe('');
  type(' ');
  await clock.advance(1000);
  expect(saveRemote.mock.calls).toEqual([
    ['ab', 7],
    ['', null],
  ]);
});

it("follows Telegram's draft until the user types, and again once that is saved and reopened", async () => {
  const { clock, draft, type, hear, shown, close, saveRemote } = openDraft({ remote: 'old' });
  hear('from the phone');
  expect(shown()).toBe('from the phone');

  const saving = deferred<boolean>();
  saveRemote.mockReturnValue(saving.promise);
  type('mine');
  hear('late');
  close();
  draft.open();
  hear('still the old one');
  expect(shown()).toBe('mine');

  saving.resolve(true);
  await clock.advance(0);
  hear('newer');
  expect(shown()).toBe('newer');
});

it('keeps on the device what Telegram has not confirmed, and saves it after a restart', async () => {
  const before = openDraft();
  before.saveRemote.mockResolvedValue(false);
  before.type('precious');
  await before.clock.advance(1000);

  const after = openDraft({ local: before.device.text, remote: 'stale' });
  after.hear('stale');
  expect(after.shown()).toBe('precious');
  await after.clock.advance(1000);
  expect(after.saveRemote).toHaveBeenCalledWith('precious', null);
  expect(after.device.text).toBe('');
});

it.each([
  ['a draft that was there before', 'half a thought', [['half a thought', null]]],
  ['no draft where there was none', '', []],
])("leaves %s after a request that clears Telegram's", async (_case, remote, saves) => {
  const { clock, draft, hear, shown, saveRemote } = openDraft({ remote });
  await draft.keepThrough(async () => hear(''));
  await clock.advance(0);
  expect(shown()).toBe(remote);
  expect(saveRemote.mock.calls).toEqual(saves);
});

it("writes a topic's draft to the device at once, and never an edit", () => {
  const { draft, type, device, shown } = openDraft({ isTopic: true });
  type('unsent');
  draft.dispatch({ type: 'editStarted', messageId: 1, content: plainFormattedText('sent') });
  type('sent, edited');
  expect([shown(), device.text]).toEqual(['sent, edited', 'unsent']);
  draft.dispatch({ type: 'editEnded' });
  expect(shown()).toBe('unsent');
});

it('writes nothing once the account has gone', async () => {
  const { clock, draft, type, close, saveRemote, device } = openDraft();
  type('secret');
  draft.dispose();
  close();
  await clock.advance(1000);
  expect([saveRemote.mock.calls, device.text]).toEqual([[], '']);
});
